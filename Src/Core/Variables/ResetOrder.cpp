#include "Core/Variables/ResetOrder.h"

#include <unordered_map>

#include "Core/Variables/Exceptions.h"

namespace Lumra {

/// The text up to the parenthesis that closes it.
static StringView UpToEnd(StringView text) {
  int depth = 1;
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] == u'(') ++depth;
    if (text[i] == u')' && --depth == 0) return text.substr(0, i);
  }
  throw EVariableException(u"Missing end ) after : " + String(text.substr(0, 20)));
}

std::vector<StringView> BuildVariableDependancyList(StringView text) {
  std::vector<StringView> names;
  for (size_t i = 0; i < text.size(); ++i) {
    const StringView rest = text.substr(i);
    if (rest.starts_with(u"%%") || rest.starts_with(u"$$")) {
      ++i;
    } else if (rest.starts_with(u"$(")) {
      names.push_back(UpToEnd(rest.substr(2)));  // which may have others in it
    } else if (rest[0] == u'%') {
      names.push_back(rest.substr(1, rest.find(u'%', 1) - 1));
      i += names.back().size() + 1;
    }
  }
  return names;
}

namespace {

class TResetOrder {
 public:
  TResetOrder(const std::vector<Ref<IVariable>>& variables, StringView nameSpace)
      : FVariables(variables), FNameSpace(nameSpace), FSteps(variables.size()) {
    size_t place = 0;
    for (const auto& variable : variables) {
      FPlaces.emplace(LowerCase(variable->GetName()), place++);
    }
    for (size_t i = 0; i < variables.size(); ++i) FindNeeds(i);
  }

  std::vector<Ref<IVariable>> Make() {
    for (size_t i = 0; i < FVariables.size(); ++i) Visit(i);
    return std::move(FOrdered);
  }

 private:
  struct TStep {
    std::vector<size_t> Needs;  // not yet visited
    bool IsBegun = false, IsDone = false;
  };

  void FindNeeds(size_t place) {
    if (FVariables[place]->GetIsPassword()) return;  // never expanded
    const String text = FVariables[place]->GetDefaultValue();
    for (const StringView name : BuildVariableDependancyList(text)) {
      const auto needed = Find(name);
      if (needed != FPlaces.end() && needed->second != place) {
        FSteps[place].Needs.push_back(needed->second);
      }
    }
  }

  /// A reference may say more than the name: "!Name", "Project.Name", "Name.Length".
  std::unordered_map<String, size_t>::const_iterator Find(StringView name) const {
    if (name.starts_with(u'!')) name.remove_prefix(1);
    const auto whole = FPlaces.find(LowerCase(name));
    const size_t dot = name.find(u'.');
    if (whole != FPlaces.end() || dot == name.npos) return whole;
    const StringView first = name.substr(0, dot);
    return SameText(first, FNameSpace) ? Find(name.substr(dot + 1))
                                       : FPlaces.find(LowerCase(first));
  }

  /// Without recursion, since each variable of a large project may refer to the next.
  void Visit(size_t first) {
    std::vector<size_t> path = {first};
    while (!path.empty()) {
      const size_t place = path.back();
      TStep& step = FSteps[place];
      step.IsBegun = true;
      if (step.Needs.empty()) {
        if (!step.IsDone) FOrdered.push_back(FVariables[place]);
        step.IsDone = true;
        path.pop_back();
        continue;
      }
      const size_t needed = step.Needs.back();
      step.Needs.pop_back();
      if (FSteps[needed].IsDone) continue;
      if (FSteps[needed].IsBegun) {
        throw EKWVariableRecursionException(
            u"Infinite loop in TKWVariablesNameSpace.ResetVariables - probably a recursive "
            u"variable reference!");
      }
      path.push_back(needed);
    }
  }

  const std::vector<Ref<IVariable>>& FVariables;
  const StringView FNameSpace;
  std::unordered_map<String, size_t> FPlaces;
  std::vector<TStep> FSteps;
  std::vector<Ref<IVariable>> FOrdered;
};

}  // namespace

std::vector<Ref<IVariable>> InResetOrder(const std::vector<Ref<IVariable>>& variables,
                                         StringView nameSpace) {
  return TResetOrder(variables, nameSpace).Make();
}

}  // namespace Lumra
