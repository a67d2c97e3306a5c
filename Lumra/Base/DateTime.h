#pragma once

#include <compare>

#include "Lumra/Base/Text.h"

namespace Lumra {

/// Days since 30 December 1899, the time of day as fraction. Local time unless said otherwise.
/// Before that day the fraction still counts forward: -1.25 is 29 December, 6:00.
struct TDateTime {
  double Value = 0;

  friend auto operator<=>(TDateTime, TDateTime) = default;
};

struct TDateTimeFields {
  int Year = 1899, Month = 12, Day = 30;
  int Hour = 0, Minute = 0, Second = 0, Millisecond = 0;
};

TDateTime Now();
/// EConvertError when there is no such day or time.
TDateTime EncodeDateTime(const TDateTimeFields& fields);
TDateTimeFields DecodeDateTime(TDateTime value);
/// 0 is Sunday.
int DayOfWeek(TDateTime value);

// Between the time of this place and universal time, by the rules that hold at that date.
TDateTime ToUniversalTime(TDateTime local);
TDateTime ToLocalTime(TDateTime universal);

// Between seconds since 1970, universal time, and local time.
TDateTime FromUnixTime(double seconds);
double ToUnixTime(TDateTime local);

/// How people see dates. Files never depend on it.
struct TFormatSettings {
  char16_t DateSeparator = u'-';
  char16_t TimeSeparator = u':';
  String ShortDateFormat = u"yyyy-mm-dd";
  String LongDateFormat = u"dddd, mmmm d, yyyy";
  String ShortTimeFormat = u"hh:nn";
  String LongTimeFormat = u"hh:nn:ss";
};
/// Of the whole process. A host may change it before it starts anything else.
TFormatSettings& FormatSettings();

/// Pictures are made of yy, yyyy, m to mmmm, d to dddd, h, hh, n, nn, s, ss, z, zzz, am/pm, a/p,
/// ampm, the two separators "/" and ":", and quoted text. An "m" right after hours means minutes.
/// Those of the format settings are ddddd for the short date, dddddd for the long one, t for the
/// short time, tt for the long one, and c, or nothing at all, for the short date, followed by the
/// long time unless that is midnight.
String FormatDateTime(StringView picture, TDateTime value);
String DateTimeToText(TDateTime value);
/// Reads the short date, the time or both, in the order of the format settings. A year below 100 is
/// one of the 50 before this year, or of the 50 from this one on.
std::optional<TDateTime> TextToDateTime(StringView text);

}  // namespace Lumra
