#pragma once

#include <vector>

#include "Lumra/Base/Text.h"

namespace Lumra::Http {

/// As it stands in the address, with its percent signs.
struct TQueryParam {
  String Name, Value;
  bool HasValue = true;  // whether there is a "="
};

enum class TStringSplitOptions { None, ExcludeEmpty };

/// The texts between the separators. One that ends the text begins no further piece; what comes
/// after the last of "count" pieces is dropped.
std::vector<String> Split(StringView text, StringView separators, size_t count = SIZE_MAX,
                          TStringSplitOptions options = TStringSplitOptions::None);
/// Of "a=1&b": the value is all after the first "=".
std::vector<TQueryParam> SplitQueryString(StringView text);

/// An address in its parts.
struct TUri {
  String Original;  // the text that was parsed
  String Scheme;
  String Username, Password;
  String Host;   // that of an IPv6 address with its brackets
  int Port = 0;  // -1 if the scheme has none
  String Path;   // without the "/" that it begins with
  String Fragment;
  std::vector<TQueryParam> QueryParams;
  bool HasAuthority = false;  // whether "//" follows the scheme

  bool GetIsEmpty() const { return Scheme.empty(); }
  bool GetIsFile() const { return SameText(Scheme, u"file"); }
  /// Whether it is a file of another machine.
  bool GetIsUnc() const { return GetIsFile() && !Host.empty(); }

  String GetAbsoluteUri() const;
  /// The path of a file as this machine or Windows writes it.
  String GetLocalPath() const;
  String GetAbsolutePath() const { return u"/" + Path; }
  String GetQueryString() const;
  String GetPathAndQuery() const;
  /// Scheme, host and port.
  String GetBaseUriString() const;

  // EArgumentException for what is no address, which changes nothing.
  /// Takes over scheme, host and port.
  void SetBaseUriString(StringView text);
  void SetPathAndQuery(StringView text);
  void SetQueryString(StringView text) { QueryParams = SplitQueryString(text); }
};

struct TUriFactory {
  /// Of an address, or of the path of a file. EArgumentException or Exception for other texts.
  static TUri Parse(StringView text);
  // Both ignore blanks at the ends.
  static bool TryParse(StringView text, TUri& uri);
  static bool TryParseWithError(StringView text, TUri& uri, String& error);
};

}  // namespace Lumra::Http
