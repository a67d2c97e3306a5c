#include <gtest/gtest.h>

#include "Lumra/Core/Toolbox/InterfacedStringList.h"

namespace Lumra {
namespace {

class TItem : public TWeakReferencedObject {};

TEST(InterfacedStringList, KeepsObjectsAsLongAsTheirEntries) {
  const auto list = New<TInterfacedStringList>();
  const auto addItem = [&](const String& text) {
    const Ref<TItem> item = New<TItem>();
    list->AddObject(text, item);
    return TWeakReference(item);
  };
  const auto deleted = addItem(u"alpha");
  EXPECT_EQ(list->IndexOf(u"ALPHA"), 0);
  for (const int outside : {-1, 1}) list->Delete(outside);
  EXPECT_TRUE(deleted.IsAlive());
  list->Delete(0);
  EXPECT_FALSE(deleted.IsAlive());

  const auto replaced = addItem(u"beta");
  list->SetText(u"gamma\r\ndelta");
  EXPECT_FALSE(replaced.IsAlive());
  EXPECT_EQ(list->GetCount(), 2);
}

TEST(InterfacedStringList, RemovesTheFirstEntryOfAnObject) {
  const auto list = New<TInterfacedStringList>();
  const Ref<TItem> item = New<TItem>();
  list->Add(u"bare");
  list->AddObject(u"first", item);
  list->AddObject(u"second", item);
  list->Remove(New<TItem>());
  list->Remove(nullptr);
  EXPECT_EQ(list->GetCount(), 3);
  list->Remove(item);
  EXPECT_EQ(list->GetText(), u"bare\r\nsecond\r\n");
  EXPECT_FALSE(list->GetObject(0));
}

}  // namespace
}  // namespace Lumra
