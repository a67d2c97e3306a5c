#pragma once

#include <mutex>

#include "Core/Interfaces/ProjectInfo.h"

namespace Lumra {

/// Values by name, kept for owners that have names too. Those of an owner stay in the order in
/// which they came.
class TPersistedValues {
 public:
  using TValues = std::vector<std::pair<String, String>>;

  void Set(const String& owner, const String& name, const String& value);
  String Get(StringView owner, StringView name) const;
  void Clear(StringView owner) { FOwners.erase(String(owner)); }
  const TNameMap<TValues>& GetOwners() const { return FOwners; }

 private:
  TNameMap<TValues> FOwners;
};

class TKWProjectInfo : public TWeakReferencedObject, public virtual IProjectInfo {
 public:
  void SetProjectFilename(const String& fileName) override;
  String GetProjectInfoFilename() const override;
  // The files themselves are neither read nor written yet.
  void Load(bool) override {}
  void Save() override {}
  bool GetModified() const override;
  Ref<IProjectDebuggingInfo> GetDebuggingInfo() const override { return nullptr; }

  std::vector<String> GetWatchesList() const override;
  void SetWatchesList(const std::vector<String>& watches) override;
  std::vector<String> GetCollapsedNodeStates() const override;
  void SetCollapsedNodeStates(const std::vector<String>& actionIDs) override;
  void ApplyProjectProperties(const String&, const String&, TDateTime, TDateTime, bool) override {}

  void SavePersistentVariables(TCryptoAlgorithm, const IVariableNameSpace&) override {}
  void UpdatePersistentVariables(TCryptoAlgorithm, const IVariableNameSpace&) override {}
  void LoadPersistentVariables(TCryptoAlgorithm, const IVariableNameSpace&) override {}

  void ActionPersistValue(const String& actionID, const String& name, const String& value) override;
  String ActionRetrieveValue(StringView actionID, StringView name) const override;
  void ActionClearPersistValues(StringView actionID) override;

  void PropertySetPersistValue(const String& propertySet, const String& name,
                               const String& value) override;
  String PropertySetRetrieveValue(StringView propertySet, StringView name) const override;
  void PropertySetClearValues(StringView propertySet) override;
  bool PropertySetSectionExists(StringView propertySet) const override;
  std::vector<String> PropertySetGetNames(StringView propertySet) const override;

 private:
  mutable std::mutex FLock;  // around all that follows: several branches of a run may use it
  String FProjectInfoFilename;
  bool FModified = false;
  std::vector<String> FWatches, FCollapsedNodes;
  TPersistedValues FActions, FPropertySets;
};

}  // namespace Lumra
