#include "Lumra/Languages/Interpreters/Values.h"

#include <cmath>
#include <cstring>

#include "Lumra/Base/Exceptions.h"

namespace Lumra {

template <class T> static void Add(std::string& bytes, T value) {
  bytes.append(reinterpret_cast<const char*>(&value), sizeof value);
}

static std::string_view Take(std::string_view& bytes, size_t size) {
  if (bytes.size() < size) throw Exception(u"A value of the script has come in pieces.");
  const std::string_view taken = bytes.substr(0, size);
  bytes.remove_prefix(size);
  return taken;
}

template <class T> static T Take(std::string_view& bytes) {
  T value;
  std::memcpy(&value, Take(bytes, sizeof value).data(), sizeof value);
  return value;
}

/// Whether it has elements, by their places.
static bool IsList(IDispatch& object) {
  return object.IsMethod(IDispatch::DefaultMember) &&
         object.GetIDOfName(u"Count") != IDispatch::UnknownMember;
}

std::string TSharedValues::Pack(const Variant& value) {
  std::string bytes;
  Pack(value, bytes);
  return bytes;
}

void TSharedValues::Pack(const Variant& value, std::string& bytes) {
  if (value.GetType() & varArray) {
    const auto elements = value.AsArray();
    bytes += 'a';
    Add(bytes, uint32_t(elements.size()));
    for (const Variant& element : elements) Pack(element, bytes);
    return;
  }
  switch (value.GetType()) {
    case varEmpty:
    case varNull:
      bytes += 'N';
      break;
    case varBoolean:
      bytes += value.AsBoolean() ? 'T' : 'F';
      break;
    case varDouble: {
      // Variables hold digits so when they are too many for an int, and as text they must stay
      // digits.
      const double number = value.AsDouble();
      const bool isLong = std::abs(number) > std::numeric_limits<int>::max() &&
                          std::abs(number) < std::ldexp(1, 53) && std::trunc(number) == number;
      bytes += isLong ? 'q' : 'd';
      isLong ? Add(bytes, int64_t(number)) : Add(bytes, number);
      break;
    }
    case varDate:
      bytes += 'D';
      Add(bytes, DecodeDateTime(value.AsDateTime()));
      break;
    case varOleStr: {
      const String text = value.AsText();
      bytes += 's';
      Add(bytes, uint32_t(text.size() * sizeof(char16_t)));
      bytes.append(reinterpret_cast<const char*>(text.data()), text.size() * sizeof(char16_t));
      break;
    }
    case varDispatch:
    case varUnknown: {
      const auto object = DispatchFor(value.AsObject());
      if (!object) {
        bytes += 'N';
        break;
      }
      // The process of the script may have served others, and forget their objects late.
      static std::atomic<int64_t> lastNumber = 0;
      const int64_t number = ++lastNumber;
      FObjects[number] = object;
      bytes += 'o';
      Add(bytes, number);
      // The program may have other wrappers of the same object.
      Add(bytes, uint64_t(uintptr_t(Variant(object).AsObject().Get())));
      Add(bytes, IsList(*object));
      break;
    }
    default:
      bytes += 'q';
      Add(bytes, value.AsInteger());
  }
}

Ref<IDispatch> TSharedValues::GetObject(int64_t number) const {
  const auto object = FObjects.find(number);
  if (object == FObjects.end()) throw Exception(u"The script no longer has this object.");
  return object->second;
}

Variant TSharedValues::Unpack(std::string_view bytes) const { return TakeValue(bytes); }

Variant TSharedValues::TakeValue(std::string_view& bytes) const {
  switch (Take<char>(bytes)) {
    case 'N':
      return Variant::Null();
    case 'T':
      return true;
    case 'F':
      return false;
    case 'q': {
      const auto number = Take<int64_t>(bytes);
      return number == int(number) ? Variant(int(number)) : Variant(number);
    }
    case 'd':
      return Take<double>(bytes);
    case 'D':
      return EncodeDateTime(Take<TDateTimeFields>(bytes));
    case 's': {
      const std::string_view text = Take(bytes, Take<uint32_t>(bytes));
      String value(text.size() / sizeof(char16_t), u'\0');
      std::memcpy(value.data(), text.data(), value.size() * sizeof(char16_t));
      return value;
    }
    case 'a': {
      std::vector<Variant> elements;
      for (auto left = Take<uint32_t>(bytes); left > 0; --left) {
        elements.push_back(TakeValue(bytes));
      }
      return Variant(std::move(elements));
    }
    case 'o': {
      return GetObject(Take<int64_t>(bytes));
    }
    default:
      throw Exception(u"The script has sent what is no value.");
  }
}

}  // namespace Lumra
