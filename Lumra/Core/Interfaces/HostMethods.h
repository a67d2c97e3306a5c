#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "Lumra/Base/Text.h"

namespace Lumra {

class IKWAction;
class IStringExpand;

/// A computer, folder or printer of the network, or a group of them.
struct TNetworkItem {
  bool IsServer = false, IsContainer = false;
  String LocalName, RemoteName, Comment, Provider;
  std::vector<TNetworkItem> SubItems = {};
};
struct TServerData {
  String Name, Comment;
  int VerMajor = 0, VerMinor = 0;
  bool Connected = true;
};

/// What only a host program with windows can do for scripts and actions. It sets what it has before
/// anything runs, and is called on the thread of the run.
struct THostMethods {
  /// Gives the number of the button. The style is a sum of script constants, "mbOKCANCEL" for one.
  std::function<int(const String& text, const String& title, uint32_t style)> MessageBoxMethod;
  // Empty when the user chose nothing.
  std::function<String(const String& initialFile, const String& filter, const String& title,
                       const String& defaultExt)>
      BrowseForFileMethod;
  std::function<String(const String& currentDir, const String& title)> BrowseForDirectoryMethod;
  std::function<void(const String& value)> SetCaptionMethod;
  std::function<void(const String& value)> KWCopyToClipBoardMethod;
  std::function<String()> KWGetClipBoardTextMethod;
  std::function<void()> SaveProjectFromScriptMethod;
  std::function<void(int value)> SetEstimatedProgressTotalMethod;
  std::function<void(const String& value)> SetBuildStatusMethod;
  std::function<void(const String& value, bool setColour, uint32_t colour, bool setBold,
                     bool isBold)>
      SetBuildStatusMethodEx;
  /// Comes before a statement that has a breakpoint, where scripts may be debugged. The script goes
  /// on when it returns.
  std::function<void(IKWAction& action, const String& scriptName, int line)> ScriptBreakPointMethod;
  /// Lets the user edit a long text. False when he has given up.
  std::function<bool(String& text, IStringExpand* expander, int cursorPosition)> EditTextFieldFunc;
  std::function<void(const String& page)> KWShowActionPropertiesMethod;
  /// What the network has in a container, or at its top if that is none.
  std::function<std::vector<TNetworkItem>(const TNetworkItem* container)> EnumerateNetMethod;
  /// Nothing when the computer gives no information.
  std::function<std::optional<TServerData>(const String& remoteName)> GetServerInfoMethod;
};

/// Those of the whole process.
THostMethods& HostMethods();

/// In a box that the host shows, or else in the error output.
void ShowMessage(const String& text);

}  // namespace Lumra
