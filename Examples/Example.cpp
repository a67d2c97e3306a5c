#include <iostream>

#include "Base/Format.h"

using namespace Lumra;

int main() { std::cout << ToUtf8(Format(u"%s at %s\n", u"Lumra", DateTimeToText(Now()))); }
