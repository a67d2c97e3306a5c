#pragma once

#include "Lumra/Base/Text.h"

namespace Lumra {

enum class TOSProduct {
  osUnknown,
  osWin95,
  osWin98,
  osWinMe,
  osWinNT4,
  osWin2000,
  osWinXP,
  osWinServer2003
};
enum class TOSProductType {
  ptNA,
  ptUnknown,
  ptNTWorkstation,
  ptNTServer,
  ptNTDomainController,
  ptNTAdvancedServer
};

/// The system in the terms of another family: a recent one, and none of the products with a name.
struct TOSInfo {
  static constexpr bool IsWin9x = false, IsWinNT = true;
  static constexpr bool IsServer = false, IsMediaCenter = false, IsTablet = false;
  /// Whether this process sees other folders and settings than there are.
  static constexpr bool IsWOW64 = false;
  static constexpr auto Product = TOSProduct::osUnknown;
  static constexpr auto ProductType = TOSProductType::ptUnknown;
  static constexpr StringView Edition = u"", ServicePack = u"";
};

struct TWindowsUtils {
  static constexpr bool IsVista = true;
  static String MachineName();
  /// The name of the user whose rights this process has.
  static String WindowsUserID();
  static bool IsElevated();
  /// Whether this user may do all on the machine, if need be by asking for it.
  static bool IsAdministrator();
  static constexpr bool IsPowerUser = false;  // there is nothing between that and others
  /// Whether this is a process of 32 bits on a system of 64.
  static constexpr bool IsWin64 = false;
  /// Milliseconds from an earlier answer, or from some moment before that for 0.
  static uint32_t GetElapsedTime(uint32_t lastTick);
  /// Whether the user sits at another machine.
  static bool IsRemoteSession();
};

struct TSystemUtils {
  /// A bit for each of the first 32 processors that this process may use.
  static uint32_t GetSystemProcessorAffinity();
  /// That of this machine in its network, or "Unable to detect.".
  static String GetIPAddress();
};

}  // namespace Lumra
