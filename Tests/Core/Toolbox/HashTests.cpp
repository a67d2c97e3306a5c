#include <gtest/gtest.h>

#include "Lumra/Core/Toolbox/Hash.h"

namespace Lumra {
namespace {

TEST(Hash, GivesTheKnownDigests) {
  const struct {
    THashAlgorithm Algorithm;
    String Digest;
  } cases[] = {
      {THashAlgorithm::MD5, u"900150983cd24fb0d6963f7d28e17f72"},
      {THashAlgorithm::SHA1, u"a9993e364706816aba3e25717850c26c9cd0d89d"},
      {THashAlgorithm::SHA256, u"ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad"},
      {THashAlgorithm::SHA384,
       u"cb00753f45a35e8bb5a03d699ac65007272c32ab0eded1631a8b605a43ff5bed8086072ba1e7cc2358baeca134"
       u"c825"
       u"a7"},
      {THashAlgorithm::SHA512,
       u"ddaf35a193617abacc417349ae20413112e6fa4e89a97ea20a9eeee64b55d39a2192992a274fc1a836ba3c23a3"
       u"fee"
       u"bbd454d4423643ce80e2a9ac94fa54ca49f"},
  };
  for (const auto& [algorithm, digest] : cases) {
    TMemoryStream stream("before abc");
    stream.SetPosition(7);
    EXPECT_EQ(THash::GetHashString(stream, algorithm), digest);
  }
  EXPECT_THROW(TDigest(THashAlgorithm(5)), EArgumentException);
}

TEST(Hash, ReadsFilesWhole) {
  const auto digest = [](StringView name) {
    return THash::GetHashStringFromFile(name, THashAlgorithm::SHA256);
  };
  EXPECT_EQ(digest(u"/dev/null"),
            u"e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855");
  EXPECT_THROW(digest(u"/no/such"), EOSError);
}

}  // namespace
}  // namespace Lumra
