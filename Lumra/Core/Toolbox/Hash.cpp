#include "Lumra/Core/Toolbox/Hash.h"

namespace Lumra {

std::string THash::GetHashBytes(TStream& stream, THashAlgorithm algorithm) {
  TDigest digest(algorithm);
  std::string piece(1 << 20, '\0');
  while (const size_t size = stream.Read(piece.data(), piece.size())) {
    digest.Update(std::string_view(piece).substr(0, size));
  }
  return digest.Finish();
}

String THash::GetHashString(TStream& stream, THashAlgorithm algorithm) {
  return DigestAsString(GetHashBytes(stream, algorithm));
}

std::string THash::GetHashBytesFromFile(StringView fileName, THashAlgorithm algorithm) {
  TFileStream file(fileName, TFileMode::Read);
  return GetHashBytes(file, algorithm);
}

String THash::GetHashStringFromFile(StringView fileName, THashAlgorithm algorithm) {
  return DigestAsString(GetHashBytesFromFile(fileName, algorithm));
}

String THash::DigestAsString(std::string_view bytes) { return FromUtf8(ToHex(bytes)); }

}  // namespace Lumra
