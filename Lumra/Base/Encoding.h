#pragma once

#include "Lumra/Base/Text.h"

namespace Lumra {

/// A character set, known by its code page number.
class TEncoding {
 public:
  constexpr explicit TEncoding(int codePage) : FCodePage(codePage) {}
  static const TEncoding UTF8, UTF16LE, UTF16BE, ASCII, ANSI;
  /// What child processes speak: the character set of the locale, UTF-8 when that is "C".
  static TEncoding Console();
  /// By the byte-order mark, else the first of ASCII, UTF-8 and ANSI that the bytes can be.
  static TEncoding Detect(std::string_view bytes);

  int GetCodePage() const { return FCodePage; }
  /// By which libraries know it.
  std::string GetName() const;
  /// The byte-order mark, empty when there is none.
  std::string_view GetPreamble() const;
  std::string Encode(StringView text) const;
  /// Of a whole text, without its mark. Wrong bytes become U+FFFD.
  String Decode(std::string_view bytes) const;

  friend bool operator==(TEncoding, TEncoding) = default;

 private:
  int FCodePage;
};

/// What a text file holds.
struct TDecodedText {
  String Text;
  TEncoding Encoding;
  bool HasByteOrderMark;
};
/// The encoding is detected unless it is given.
TDecodedText DecodeText(std::string_view bytes, std::optional<TEncoding> encoding = {});

/// Of a file that several people edit: one in UTF-8 may have got some letters of the ANSI set,
/// which would else take the others with them.
String DecodeMergedText(std::string_view bytes);

/// Decodes a text that comes in pieces, which may end within a character.
class TDecoder {
 public:
  /// Among UTF-8 there may be names of files that are none: then wrong bytes are kept for ToSystem.
  enum TWrongBytes { Replace, Keep };

  explicit TDecoder(TEncoding encoding, TWrongBytes wrongBytes = Replace)
      : FEncoding(encoding), FKeepsBytes(wrongBytes == Keep && encoding == TEncoding::UTF8) {}

  String Decode(std::string_view bytes);
  /// What is left of an unfinished character.
  String Finish();

 private:
  TEncoding FEncoding;
  bool FKeepsBytes;
  std::string FRest;
};

}  // namespace Lumra
