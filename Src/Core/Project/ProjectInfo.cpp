#include "Core/Project/ProjectInfo.h"

#include "Base/Paths.h"

namespace Lumra {

static auto FindValue(auto& values, StringView name) {
  return std::ranges::find_if(values,
                              [&](const auto& value) { return SameText(value.first, name); });
}

void TPersistedValues::Set(const String& owner, const String& name, const String& value) {
  TValues& values = FOwners[owner];
  const auto found = FindValue(values, name);
  found == values.end() ? void(values.emplace_back(name, value)) : void(found->second = value);
}

String TPersistedValues::Get(StringView owner, StringView name) const {
  const auto values = FOwners.find(owner);
  if (values == FOwners.end()) return {};
  const auto found = FindValue(values->second, name);
  return found == values->second.end() ? String() : found->second;
}

void TKWProjectInfo::SetProjectFilename(const String& fileName) {
  const std::lock_guard lock(FLock);
  FProjectInfoFilename = fileName.empty() ? String() : ChangeFileExt(fileName, u".kwpInf");
}

String TKWProjectInfo::GetProjectInfoFilename() const {
  const std::lock_guard lock(FLock);
  return FProjectInfoFilename;
}

bool TKWProjectInfo::GetModified() const {
  const std::lock_guard lock(FLock);
  return FModified;
}

std::vector<String> TKWProjectInfo::GetWatchesList() const {
  const std::lock_guard lock(FLock);
  return FWatches;
}

void TKWProjectInfo::SetWatchesList(const std::vector<String>& watches) {
  const std::lock_guard lock(FLock);
  FWatches = watches;
  FModified = true;
}

std::vector<String> TKWProjectInfo::GetCollapsedNodeStates() const {
  const std::lock_guard lock(FLock);
  return FCollapsedNodes;
}

void TKWProjectInfo::SetCollapsedNodeStates(const std::vector<String>& actionIDs) {
  const std::lock_guard lock(FLock);
  FCollapsedNodes = actionIDs;
  FModified = true;
}

void TKWProjectInfo::ActionPersistValue(const String& actionID, const String& name,
                                        const String& value) {
  const std::lock_guard lock(FLock);
  FActions.Set(actionID, name, value);
  FModified = true;
}

String TKWProjectInfo::ActionRetrieveValue(StringView actionID, StringView name) const {
  const std::lock_guard lock(FLock);
  return FActions.Get(actionID, name);
}

void TKWProjectInfo::ActionClearPersistValues(StringView actionID) {
  const std::lock_guard lock(FLock);
  FActions.Clear(actionID);
  FModified = true;
}

void TKWProjectInfo::PropertySetPersistValue(const String& propertySet, const String& name,
                                             const String& value) {
  const std::lock_guard lock(FLock);
  FPropertySets.Set(propertySet, name, value);
  FModified = true;
}

String TKWProjectInfo::PropertySetRetrieveValue(StringView propertySet, StringView name) const {
  const std::lock_guard lock(FLock);
  return FPropertySets.Get(propertySet, name);
}

void TKWProjectInfo::PropertySetClearValues(StringView propertySet) {
  const std::lock_guard lock(FLock);
  FPropertySets.Clear(propertySet);
  FModified = true;
}

bool TKWProjectInfo::PropertySetSectionExists(StringView propertySet) const {
  const std::lock_guard lock(FLock);
  return FPropertySets.GetOwners().contains(propertySet);
}

std::vector<String> TKWProjectInfo::PropertySetGetNames(StringView propertySet) const {
  const std::lock_guard lock(FLock);
  std::vector<String> names;
  const auto found = FPropertySets.GetOwners().find(propertySet);
  if (found == FPropertySets.GetOwners().end()) return names;
  for (const auto& [name, value] : found->second) names.push_back(name);
  return names;
}

}  // namespace Lumra
