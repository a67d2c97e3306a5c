#include "Lumra/Base/Environment.h"
#include "Lumra/Core/Toolbox/IPC.h"
#include "Lumra/Core/Utils/Path.h"
#include "Tests/OwnFolders.h"

namespace Lumra {
namespace {

using enum TKWCloseMessageType;

class IPC : public TOwnFolders {
 protected:
  IPC() { Environment::Set(u"XDG_RUNTIME_DIR", GetPath({})); }
  ~IPC() override { Environment::Remove(u"XDG_RUNTIME_DIR"); }
};

TEST_F(IPC, AsksForOneProjectToBeClosed) {
  THostInbox inbox;
  KWSendBroadcastCloseRequest(u"/tmp/t/demo.kwp8", true, 5);
  const THostMessage message = inbox.Take().value();
  EXPECT_EQ(message.LParam, 0x01831C38);
  EXPECT_EQ(KWCheckForCloseKestrelworksRequest(message, u"/TMP/T/Demo.KWP8", 6),
            kwForceCloseMessage);
  EXPECT_EQ(KWCheckForCloseKestrelworksRequest(message, u"/tmp/t/demo.kwp8", 5), kwNotCloseMessage);
  EXPECT_EQ(KWCheckForCloseKestrelworksRequest(message, u"/tmp/t/other.kwp8", 6),
            kwNotCloseMessage);
  EXPECT_FALSE(KWMessageIsPackageReloadRequest(message));

  KWSendBroadcastCloseRequest(u"Ä.kwp8", false, 5);
  const THostMessage second = inbox.Take().value();
  const String folder = TPathUtils::GetCurrentDir();
  EXPECT_EQ(KWCheckForCloseKestrelworksRequest(second, JoinPath(folder, u"Ä.kwp8"), 6),
            kwCloseNiceMessage);
  EXPECT_EQ(KWCheckForCloseKestrelworksRequest(second, JoinPath(folder, u"ä.kwp8"), 6),
            kwNotCloseMessage);
}

TEST_F(IPC, AsksForPackagesToBeLoadedAgain) {
  THostInbox inbox;
  KWSendReloadPackagesMessage();
  const THostMessage message = inbox.Take().value();
  EXPECT_TRUE(KWMessageIsPackageReloadRequest(message));
  EXPECT_EQ(KWCheckForCloseKestrelworksRequest(message, u"/tmp/t/demo.kwp8", 6), kwNotCloseMessage);
}

}  // namespace
}  // namespace Lumra
