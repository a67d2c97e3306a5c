#pragma once

#include "Lumra/Base/Text.h"

namespace Lumra {

// Helpers for texts beside those of Utils/Strings.h, which the core uses itself. Positions count
// from 1, and 0 is "not found". "Ignoring case" concerns the letters A to Z only.

int FastPos(StringView source, StringView find, int startPos = 1);
int FastPosNoCase(StringView source, StringView find, int startPos = 1);
/// The last one that does not begin before the start.
int FastPosBack(StringView source, StringView find, int startPos = 1);
/// The first one from the start on, or the last one.
int SmartPos(StringView find, StringView source, bool caseSensitive, int startPos = 1,
             bool forward = true);
/// The place behind an occurrence, of which the first is 1; -1 when there are fewer.
int StrPosChar(StringView text, char16_t ch, int occurrence);
/// How often it occurs, none within another.
int StrCountSubStr(StringView text, StringView subStr);
/// Whether there is a line feed, other than at the end.
bool IsStringMultiline(StringView text);

// Pieces of a text, empty when there is none. The first occurrence is 1.

String StrBeforeChar(StringView text, char16_t ch, int occurrence = 1);
String StrAfterChar(StringView text, char16_t ch, int occurrence = 1);
/// The last one that does not end the text.
String StrBeforeLastChar(StringView text, char16_t ch);
String StrAfterLastChar(StringView text, char16_t ch);
/// Occurrence 0 of "before" is the start of the text. Those of "after" count from there on.
String StrBetweenChar(StringView text, char16_t before, int beforeOccurrence, char16_t after,
                      int afterOccurrence);
String StrBetween(StringView text, StringView before, StringView after, int beforeOccurrence,
                  int afterOccurrence);
String StrBetween(StringView text, StringView before, StringView after, bool ignoreCase = false);
/// Takes the start off a text: no more than the length, and if possible up to the last such
/// character in it.
String SplitLongString(String& text, char16_t ch, size_t maxLength);

// Both ignore case.
String StrEnsureFirst(StringView text, StringView head);
String StrEnsureLast(StringView text, StringView tail);
// An empty text stays so.
void EnsureFirstChar(String& text, char16_t ch);
void EnsureLastChar(String& text, char16_t ch);
/// Of a text of such characters only, one is left.
void EnsureFirstCharNot(String& text, char16_t ch);
void EnsureLastCharNot(String& text, char16_t ch);

/// Replaces those that lie within the range, which counts from 0, ignoring case. EArgumentException
/// when the text has no such range.
void ReplaceNoCase(String& text, StringView oldValue, StringView newValue, size_t startIndex = 0,
                   size_t count = String::npos);

/// Whatever is not "True" is false.
bool StringToBoolean(StringView text);
/// "41" for "A".
String CharToHex(char16_t ch);

}  // namespace Lumra
