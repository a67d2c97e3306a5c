#pragma once

#include <list>

#include "Core/Messaging/Messaging.h"
#include "Platform/Database.h"

namespace Lumra {

/// Writes a build to its log while it runs: a row for the build, one for each run of a target or of
/// an action, and their messages.
class TBuildWriter {
 public:
  /// What is written here stays whatever happens to the rows that follow.
  TBuildWriter(TDatabase& database, const TCoreBuildStartMessage& message);

  /// Whatever else the record tells.
  void Write(const TMessage& message) { FWrite(message); }
  void EndBuild(const TCoreBuildEndMessage& message);
  int64_t GetLogID() const { return FLogID; }

 private:
  using T = TBuildWriter;

  /// A run that more may be told of.
  struct TRun {
    String ID;
    int Instance;
    int64_t LogID;
    bool HasChildren = false;
    std::vector<int64_t> Groups = {};  // the open ones, by their first messages
  };

  bool GoOnWithLatest(const String& serverProjectID);
  void FinishBuild(const TCoreBuildEndMessage& message);
  void SetLogTitle(const TCoreBuildSetLogTitleMessage& message);
  void StartActionList(const TCoreActionListStartMessage& message);
  void EndActionList(const TCoreActionListEndMessage& message);
  void LogTargetMessage(const TCoreTargetStatusMessage& message);
  void StartAction(const TCoreActionStartMessage& message);
  void EndAction(const TCoreActionEndMessage& message);
  void LogMessage(const TCoreActionStatusMessage& message);
  void SetActionLogTitle(const TCoreActionSetLogTitleMessage& message);
  void StartMessageGroup(const TCoreActionStartMessageGroupMessage& message);
  void EndMessageGroup(const TCoreActionEndMessageGroupMessage& message);
  void ActionChildrenDone(const TCoreActionChildrenDoneMessage& message);

  TRun* FindRun(StringView id, int instance);
  TRun* FindAction(const String& id, int instance);
  [[noreturn]] static void RaiseUnknown(const String& actionID, int instance,
                                        const String& details);
  TRun& AddRun(const String& id, int instance, int64_t logID);
  void EndRun(const TRun* run);
  int64_t AddMessage(int64_t logID, StringView text, TStatusTag tag);

  TDatabase& FDatabase;
  const TMessageTarget FWrite;
  String FBuildID;
  int64_t FLogID = 0;
  std::list<TRun> FRuns;  // the newest first, as most records are about that
  int FTotalActions = 0, FSuccessfulActions = 0, FSkippedActions = 0, FErrorActions = 0,
      FIgnoredActions = 0;
};

}  // namespace Lumra
