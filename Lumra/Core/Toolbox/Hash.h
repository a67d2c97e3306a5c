#pragma once

#include "Lumra/Base/Streams.h"
#include "Lumra/Platform/Crypto.h"

namespace Lumra {

/// Digests of whole streams and files, by the algorithms of Platform/Crypto.h. As text they have
/// two lower-case digits for each byte.
struct THash {
  /// From the position of the stream to its end.
  static std::string GetHashBytes(TStream& stream, THashAlgorithm algorithm);
  static String GetHashString(TStream& stream, THashAlgorithm algorithm);
  static std::string GetHashBytesFromFile(StringView fileName, THashAlgorithm algorithm);
  static String GetHashStringFromFile(StringView fileName, THashAlgorithm algorithm);
  static String DigestAsString(std::string_view bytes);
};

}  // namespace Lumra
