#pragma once

#include <memory>
#include <optional>

#include "Lumra/Base/Text.h"

struct nettle_hash;

namespace Lumra {

enum class THashAlgorithm { MD5, SHA1, SHA256, SHA384, SHA512 };

/// Computes the digest of bytes that may come in pieces.
class TDigest {
 public:
  /// EArgumentException for a number that is no algorithm.
  explicit TDigest(THashAlgorithm algorithm);

  TDigest& Update(std::string_view bytes);
  std::string Finish();

 private:
  const nettle_hash& FAlgorithm;
  const std::unique_ptr<char[]> FContext;
};

enum class TCipherDirection { Encrypt, Decrypt };

// Blowfish, with the encryption of zeros as first vector. Both modes give as many bytes as they
// get. A wrong key gives wrong bytes.

/// Cipher feedback, 8 bits at a time.
std::string BlowfishFeedback(TCipherDirection direction, std::string_view key, std::string bytes);
/// Cipher-block chaining. What is left after the last whole block is masked with the encryption of
/// that block.
std::string BlowfishChain(TCipherDirection direction, std::string_view key, std::string bytes);

// AES, block by block, the last one filled up. The key has 32 bytes.

std::string EncryptAES256(std::string_view key, std::string bytes);
/// Nothing when the end shows that the key or the bytes are wrong.
std::optional<std::string> DecryptAES256(std::string_view key, std::string bytes);

// AES in a form that tells every change of its bytes, and never gives the same twice.

std::string SealAES256(std::string_view key, std::string_view bytes);
/// Nothing when the key is wrong or a byte was changed.
std::optional<std::string> OpenAES256(std::string_view key, std::string_view sealed);

/// By which a password is known again, but cannot be found out.
std::string MakePasswordDigest(std::string_view password);
/// Nothing when the text is no such digest.
std::optional<bool> MatchesPasswordDigest(std::string_view password, std::string_view digest);

std::string RandomBytes(size_t size);

/// Two lower-case digits for each byte.
std::string ToHex(std::string_view bytes);

/// Without line breaks.
String EncodeBase64(std::string_view bytes);
/// Skips all characters that have no meaning.
std::string DecodeBase64(StringView text);

}  // namespace Lumra
