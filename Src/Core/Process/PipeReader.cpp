#include "Core/Process/PipeReader.h"

#include <algorithm>

namespace Lumra {

void TKWPipeReader::Read(std::string_view bytes) {
  const String text = FDecoder.Decode(bytes);
  const auto isControl = [](char16_t c) { return c < u' ' && c != u'\t'; };
  for (auto start = text.begin();;) {
    const auto end = std::find_if(start, text.end(), isControl);
    FCurrentLine.append(start, end);
    if (start != end) FHasReturned = false;
    if (end == text.end()) break;
    if (*end == u'\0') FCurrentLine += u' ';
    const bool returns = *end == u'\r' && !FCurrentLine.empty();
    if (returns || (*end == u'\n' && !FHasReturned)) {
      FReadProc(FCurrentLine);
      FCurrentLine.clear();
    }
    FHasReturned = returns || (FHasReturned && *end != u'\n');
    start = end + 1;
  }
  if (FCurrentLine.size() < LongestLine) return;
  FReadProc(FCurrentLine);
  FCurrentLine.clear();
}

void TKWPipeReader::ShutDown() {
  FCurrentLine += FDecoder.Finish();
  if (!FCurrentLine.empty()) FReadProc(FCurrentLine);
  FCurrentLine.clear();
}

}  // namespace Lumra
