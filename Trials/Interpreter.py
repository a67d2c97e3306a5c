"""What must come of a project: its steps in their order, each with its status and what it tells, and the end.
The interpreter follows the tree of actions as a reader does. It knows no next action, as the engine does."""

import collections
import re

from Model import (COUNTS, DECISIONS, FLOW, GROUPS, LOOPS, MOST_CALLS, MOST_STEPS, NO_BRANCHES,
                   PROPERTIES, SEPARATOR, Failure, FatalError, LoopLeft, RunStopped, Scope, Step,
                   TargetLeft, Text, Untried, Variable, compare, describe_history, get_action_before,
                   is_empty, read_value)


class Interpreter:
    def __init__(self, project, kept=None):
        self.parts = {part.name: part for part in project.parts}
        self.enter_project(project, Scope(project.variables, Scope(dict.fromkeys(COUNTS, Variable("0")))))
        self.variables.values |= (kept or {}).get("variables", {})
        self.lists = {action.properties["listname"]: [] for action in project.walk()
                      if action.kind == "stack-queue.define"}
        self.attempts = []  # what each at work has taken off lists, the innermost last
        self.properties = dict.fromkeys(PROPERTIES, "")
        kinds = {action.kind for action in project.walk()}
        if "propertyset.define" not in kinds and any(kind.startswith("propertyset") for kind in kinds):
            raise Untried
        self.kept_properties = (kept or {}).get("properties", {})
        self.count = 0
        self.loops = 0  # around the current action
        self.running = []  # the names of targets
        self.is_async = False
        self.has_run = set()  # the names of targets that others needed

    def enter_project(self, project, variables):
        self.project, self.variables = project, variables
        for name in variables.variables:
            variables.get(name)  # a macro may refer to what is not there
        self.targets = {target.name: target for target in project.children}

    def get_kept(self):
        """For the next run."""
        variables = {name: self.variables.values[name]
                     for name, variable in self.project.variables.items() if variable.is_kept}
        return {"variables": variables, "properties": self.kept_properties}

    def run(self):
        """The steps as lines, and how the run ends."""
        top = Step("", "")
        end, status = "Run succeeded", 0
        start = self.targets["Default"]
        if is_empty(start) and not start.dependencies:
            raise Untried
        try:
            self.run_with_dependencies(start, [], self.variables, top)
        except (Failure, RunStopped) as departure:
            names = ", ".join(departure.name.split(SEPARATOR))
            end, status = f"Run failed: {names}" if names else "Run failed", 1
        statuses = collections.Counter(step.status for step in top.walk() if step.status)
        history = (statuses[name] for name in ("Completed", "Skipped", "Error", "Error Ignored"))
        return [*(line for step in top.steps for line in step.get_lines()), end, f"Exit status {status}",
                describe_history(not status, *history, statuses.total())]

    # Targets.

    def get_dependencies(self, target):
        """Those that others need first."""
        for call in target.dependencies:
            yield from self.get_dependencies(self.targets[call.properties["target"]])
            yield call

    def run_with_dependencies(self, target, values, scope, parent):
        """The parameters as the target has left them."""
        for call in dict.fromkeys(self.get_dependencies(target)):
            if call.is_enabled:
                former = self.has_run
                if call.properties["resetdependencychain"]:
                    self.has_run = set()
                try:
                    self.run_dependency(call, scope, parent)
                finally:
                    self.has_run = former
        return self.run_target(target, values, scope, parent)

    def run_dependency(self, call, scope, parent):
        name = call.properties["target"]
        if name in self.has_run:
            return
        self.has_run.add(name)
        try:
            parameters = self.run_target(self.targets[name], call.values, scope, parent)
            self.give_back(call.values, parameters, scope)
        except (Failure, RunStopped):
            self.has_run.remove(name)  # who needs it again tries again
            raise

    def run_target(self, target, values, caller, parent):
        if len(self.running) > MOST_CALLS or any(name not in target.variables for name, _, __ in values):
            raise Untried
        # A copy of it runs while it is at work, and knows what its caller knows.
        is_copy = target.name in self.running or self.is_async
        scope = Scope(target.variables, caller if is_copy else self.variables)
        for name, text, _ in values:
            if value := text.evaluate(caller):  # else it keeps its default
                scope.set(name, value)
        if is_empty(target):
            return scope
        step = Step(target.name, "")
        parent.steps.append(step)
        loops, self.loops = self.loops, 0
        self.running.append(target.name)
        try:
            self.run_all(target.children, scope, step)
        except TargetLeft:
            pass
        except RunStopped as stop:
            if not stop.result:
                raise
        except FatalError as error:
            raise Failure(error.name) from error
        finally:
            self.running.pop()
            self.loops = loops
        return scope

    @staticmethod
    def give_back(values, parameters, scope):
        is_good = True
        for name, _, variable in values:
            try:
                if variable:
                    scope.set(variable, parameters.get(name))
            except Failure:
                is_good = False
        if not is_good:
            raise Failure

    # Actions.

    def run_all(self, actions, scope, parent):
        for action in actions:
            if action.kind == "block":
                self.run_block(action, scope, parent)
            elif action.is_enabled and action.kind != "comment":
                self.run_action(action, actions, scope, parent)

    def add_step(self, action, parent, status="Completed"):
        self.count += 1
        if self.count > MOST_STEPS:
            raise Untried
        step = Step(action.name, status)
        parent.steps.append(step)
        return step

    def run_action(self, action, siblings, scope, parent):
        """With its children, and again while it is a loop that goes on."""
        state = {"siblings": siblings}
        inner = scope
        while True:
            if action.kind in GROUPS:
                inner = Scope(action.variables, scope)
            step = self.add_step(action, parent)
            if not self.run_step(action, inner, step, state) or "branches" in state:
                return
            if action.kind == "switch":
                self.run_cases(action, inner, step)
                return
            if action.kind not in LOOPS:
                self.run_all(action.children, inner, step)
                action.decision = True  # which a call of the same target from there has for itself
                return
            self.loops += 1
            try:
                self.run_all(action.children, inner, step)
            except LoopLeft:
                return
            finally:
                self.loops -= 1
            if action.kind == "forloop" and self.is_over(action, inner, state):
                return

    def run_cases(self, switch, scope, parent):
        """Those until one has run, as it has the value. One without children lets the others be seen."""
        is_found = False
        for child in switch.children:
            if not child.is_enabled or child.kind == "comment":
                continue
            if child.kind == "else" and not is_found:
                self.run_all(child.children, scope, self.add_step(child, parent))
                continue
            if is_found:
                self.add_step(child, parent, "Skipped")
                continue
            child.switch_value, value = switch.value, child.switch_value
            self.run_action(child, switch.children, scope, parent)
            child.switch_value = value
            is_found = child.decision
            if is_found and not is_empty(child):
                return

    def run_step(self, action, scope, step, state):
        """Whether the children run."""
        action.decision = action.has_failed = False
        if action.condition and not action.condition.evaluate(scope):
            step.status = "Skipped"
            return False
        flags = {"SkipAction": False}
        ignores = action.properties.get("ignorefailure", False)
        enters, failure, departure = False, None, None
        try:
            if action.before:
                action.before.run(scope, step, flags)
            if flags["SkipAction"]:
                step.status = "Skipped"
                return False
            enters = self.work(action, scope, step, state)
        except Failure as error:
            failure = error
        except (RunStopped, TargetLeft, LoopLeft) as error:
            departure = error
        is_stopped = isinstance(departure, RunStopped) and not departure.result
        is_good = not failure and (not is_stopped or action.kind == "target.execute")
        flags = {"ActionResult": is_good, "Continue": is_good and not is_stopped or ignores}
        if action.after:
            try:
                action.after.run(scope, step, flags)
            except Failure:
                flags = {"ActionResult": False, "Continue": ignores}
        if not flags["ActionResult"]:
            self.count_error(scope, flags["Continue"])
        if flags["ActionResult"] and not is_good:
            flags["Continue"] = True
            # A loop that has not begun has nothing to do, any other is where it was.
            enters = action.kind not in ("forloop", "each") or "value" in state or "letters" in state
        if not flags["Continue"]:
            action.has_failed = True
            step.status = "Error"
            if action.kind in FLOW:
                raise FatalError(action.name)
            if isinstance(departure, RunStopped):
                raise departure
            raise Failure(failure and failure.name or action.name)
        if not flags["ActionResult"]:
            action.has_failed = True
            step.status = "Error Ignored"
        if is_stopped and ignores and action.kind == "project.include":
            raise FatalError(departure.name)  # that stop ends this target alone
        if action.kind == "actionlist.exit":
            raise TargetLeft  # though it may have failed
        if action.kind == "loop.exit" and flags["ActionResult"] and self.loops:
            raise LoopLeft
        ends_all = is_stopped and not (ignores and action.kind == "group.parallel")  # whatever a script says
        if departure and (flags["ActionResult"] or ends_all):
            raise departure
        if action.kind == "forloop" and "value" in state:
            enters = not self.is_over(action, scope, state)  # that script may have changed it
        action.decision = enters and flags["ActionResult"]
        return action.decision

    @staticmethod
    def count_error(scope, is_ignored):
        for name in COUNTS:
            if is_ignored or "IGNORED" not in name:
                scope.set(name, str(int(scope.get(name)) + 1))

    def work(self, action, scope, step, state):
        for attempt in range(action.properties.get("maxretryattempts", 0), -1, -1):
            self.attempts.append([])
            try:
                enters = getattr(self, "do_" + re.sub("[.-]", "_", action.kind))(action, scope, step, state)
            except Failure:
                if not attempt or not self.may_retry(action, scope, step):
                    raise
                self.undo_attempt()
            else:
                if not enters and action.kind not in LOOPS:
                    step.status = "Skipped"
                return enters
            finally:
                self.end_attempt()
        return None

    def undo_attempt(self):
        for items, item in reversed(self.attempts[-1]):
            items.insert(0, item)
        self.attempts[-1].clear()

    def end_attempt(self):
        """What it has taken concerns the one around it, which may be tried again too."""
        taken = self.attempts.pop()
        if self.attempts:
            self.attempts[-1] += taken

    def take(self, items):
        taken = items, items.pop(0)
        self.attempts[-1].append(taken)
        return taken

    @staticmethod
    def may_retry(action, scope, step):
        flags = {"AllowRetry": True}
        if action.on_retry:
            action.on_retry.run(scope, step, flags)
        return flags["AllowRetry"]

    # Try blocks.

    def run_block(self, block, scope, parent):
        members = {member.kind: member for member in block.children}
        for retries in range(members["try"].properties.get("maxretryattempts", 0), -1, -1):
            self.attempts.append([])
            try:
                departure, has_failed = self.run_members(members, scope, parent, retries > 0)
                if not has_failed:
                    break
                self.undo_attempt()
            finally:
                self.end_attempt()
        if departure:
            raise departure

    def run_members(self, members, scope, parent, can_retry):
        """How the block is left, and whether it is to run again."""
        departure = self.run_part(members["try"], scope, parent)
        if isinstance(departure, Failure) and can_retry:
            return None, True
        if "catch" in members:
            if isinstance(departure, Failure):
                departure = self.run_part(members["catch"], scope, parent, departure.name)
            elif departure is None:
                self.add_step(members["catch"], parent, "Skipped")
        if "finally" in members:
            last = self.run_part(members["finally"], scope, parent)
            if isinstance(last, Failure) and can_retry:
                return None, True
            departure = self.combine(departure, last)
        self.add_step(members["end"], parent)
        return departure, False

    @staticmethod
    def combine(earlier, later):
        """What leaves a block after its Finally, which may have been left in a way of its own."""
        if isinstance(earlier, RunStopped) and isinstance(later, Failure):
            return RunStopped(False, later.name)
        if isinstance(later, (TargetLeft, LoopLeft)) and isinstance(earlier, (RunStopped, Failure)):
            return earlier
        if isinstance(earlier, Failure) and isinstance(later, Failure):
            return Failure(SEPARATOR.join(filter(None, [earlier.name, later.name])))
        return later or earlier

    def run_part(self, member, scope, parent, error=None):
        step = self.add_step(member, parent)
        if "erroractionvariablename" in member.properties:
            try:
                scope.set(member.properties["erroractionvariablename"], error)
            except Failure as failure:
                step.status = "Error"
                self.count_error(scope, False)
                raise FatalError(member.name) from failure
        try:
            self.run_all(member.children, scope, step)
        except (Failure, RunStopped, TargetLeft, LoopLeft) as departure:
            return departure
        return None

    # Each does the work of an action, and tells whether its children run.

    def do_group(self, *_):
        return True

    do_delay = do_while = do_group

    def do_group_parallel(self, action, scope, step, state):
        if any(child.kind in NO_BRANCHES for child in action.children):
            raise Failure
        if action.properties.get("disableasync"):
            return True
        state["branches"] = "have run"
        names = []
        is_stopped = False
        former = self.is_async, self.loops
        for child in action.children:
            self.is_async, self.loops = True, 0
            try:
                self.run_all([child], scope, step)
            except (Failure, FatalError) as error:
                names.append(error.name)
            except RunStopped as stop:
                if not stop.result:
                    is_stopped = True
                    names.append(stop.name)
            except TargetLeft:
                pass
        self.is_async, self.loops = former
        if is_stopped:
            raise RunStopped(False, SEPARATOR.join(names))
        if names:
            raise Failure(SEPARATOR.join(names))
        return True

    def do_ifthen(self, action, scope, *_):
        results = [compare(left.evaluate(scope), operator, right.evaluate(scope))
                   for left, operator, right in action.terms]
        action.decision = (all if action.properties["termjoiner"] == "jwAnd" else any)(results)
        return action.decision

    def do_if_prevfailed(self, action, _, __, state):
        before = get_action_before(state["siblings"], action, lambda other: other.kind != "comment")
        if not before:
            raise Failure
        action.decision = before.kind != "block" and before.has_failed
        return action.decision

    def do_choose(self, action, scope, *_):
        action.decision = len(action.properties["text"].evaluate(scope)) % 2 == 1
        return action.decision

    def do_else(self, action, _, __, state):
        before = get_action_before(state["siblings"], action, lambda other: other.kind in DECISIONS)
        if not before:
            raise Failure
        return not before.decision

    def do_switch(self, action, scope, *_):
        value = action.properties["switchvalue"].evaluate(scope)
        if not value:
            raise Failure
        action.value = value  # a script may let the cases run in spite of a failure
        if any(child.kind not in ("case", "else", "comment") for child in action.children):
            raise Failure
        return True

    def do_case(self, action, scope, *_):
        if action.switch_value is None:
            raise Failure
        return action.switch_value.lower() == action.properties["casevalue"].evaluate(scope).lower()

    def do_variable_set(self, action, scope, *_):
        value = action.properties["newvalue"]
        scope.set(action.properties["variablename"], value.evaluate(scope, len(value.parts) == 1))
        return True

    def do_variable_append(self, action, scope, *_):
        name = action.properties["variablename"]
        scope.set(name, scope.get(name) + action.properties["newvalue"].evaluate(scope))
        return True

    def do_variable_reset(self, action, scope, *_):
        name = action.properties["kwvariable"]
        scope.set(name, scope.find_known(name).variables[name].default)
        return True

    def do_variable_ifdefined(self, action, scope, *_):
        if bool(scope.find(action.properties["kwvariable"])) != action.properties["invert"]:
            return True
        if action.properties["failifnotdefined"]:
            raise Failure
        return False

    def do_work(self, action, scope, *_):
        count = int(scope.get(action.properties["counter"])) + 1
        scope.set(action.properties["counter"], str(count))
        if count <= action.properties["failures"]:
            raise Failure
        return True

    def do_program(self, action, scope, *_):
        """Tells the text, and fails for some."""
        text = action.properties["text"].evaluate(scope)
        scope.set(action.properties["variable"], "")  # what the last run has left goes
        try:
            scope.set(action.properties["variable"], text)
        except Failure:
            if action.monitors:
                raise Untried from None  # they see an error of many words
            raise
        if any(character < " " for character in text):
            raise Untried  # several lines
        is_good = len(text.encode()) % 4 != 3
        lines = [text] + ["The exit code is 1"] * (not is_good)
        for behaviour, pattern, variable in action.monitors:
            count = sum(line.count(pattern) for line in lines)
            if variable:
                scope.set(variable, str(count))
            elif bool(count) == behaviour.endswith("IfFound"):
                is_good = behaviour.startswith("mbSucceed")
        if not is_good:
            raise Failure
        return True

    def do_propertyset_define(self, *_):
        return True

    def do_propertyset_setvalues(self, action, scope, *_):
        name = action.properties["valuestoset"].split("=")[0]
        self.properties[name] = action.properties["setvaluesto"].evaluate(scope)
        return True

    def do_propertyset_incvalue(self, action, *_):
        name = action.properties["theproperty"]
        value = read_value(self.properties[name])
        if not isinstance(value, int) or not -2**31 <= value < 2**31:
            raise Failure
        self.properties[name] = str(value + action.properties["incrementby"])
        return True

    def do_propertyset_tovariable(self, action, scope, *_):
        scope.set(action.properties["kwvariable"], self.properties[action.properties["chosenproperties"]])
        return True

    def do_propertyset_savetokwd(self, *_):
        """Keeps the values for the next run."""
        self.kept_properties = dict(self.properties)
        return True

    def do_propertyset_loadfromkwd(self, *_):
        self.properties |= self.kept_properties
        return True

    def do_raise(self, *_):
        raise Failure

    def do_loop_exit(self, *_):
        raise LoopLeft if self.loops else Failure

    def do_actionlist_exit(self, *_):
        raise TargetLeft

    def do_build_stop(self, action, *_):
        raise RunStopped(action.properties["buildresult"], action.name)

    def do_stack_queue_define(self, action, *_):
        self.lists[action.properties["listname"]].clear()
        return True

    def do_stack_queue_push(self, action, scope, *_):
        item = action.properties["item"].evaluate(scope)
        if item:
            items = self.get_list(action)
            items.insert(len(items) if action.properties["listname"] == "Queue" else 0, item)
        return True

    def get_list(self, action):
        if action.properties["listname"] not in self.lists:
            raise Untried
        return self.lists[action.properties["listname"]]

    def do_stack_queue_pop(self, action, scope, *_):
        if not self.get_list(action):
            raise Failure
        scope.set(action.properties["savetovariable"], self.get_list(action)[0])
        self.take(self.get_list(action))  # it stays if the variable cannot have it
        return True

    def do_stack_queue_peek(self, action, scope, *_):
        if not self.get_list(action):
            raise Failure
        scope.set(action.properties["savetovariable"], self.get_list(action)[0])
        return True

    def do_stack_queue_count(self, action, scope, *_):
        scope.set(action.properties["savetovariable"], str(len(self.get_list(action))))
        return True

    def do_stack_queue_insert(self, action, scope, *_):
        item = action.properties["item"].evaluate(scope)
        index = read_value(action.properties["index"].evaluate(scope))
        items = self.get_list(action)
        if not isinstance(index, int) or item and not 0 <= index <= len(items):
            raise Failure
        if item:
            items.insert(index, item)
        return True

    def do_stack_queue_isempty(self, action, scope, *_):
        return self.tell_whether(action, scope, not self.get_list(action))

    def do_stack_queue_contains(self, action, scope, *_):
        value = action.properties["containsvalue"].evaluate(scope).lower()
        return self.tell_whether(action, scope, value in map(str.lower, self.get_list(action)))

    @staticmethod
    def tell_whether(action, scope, is_so):
        scope.set(action.properties["savetovariable"], str(is_so))
        condition = action.properties["failifcondition"]
        if not condition.endswith("DontFail") and is_so != ("IfNot" in condition):
            raise Failure
        return True

    def do_stack_queue_clear(self, action, *_):
        items = self.get_list(action)
        while items:
            self.take(items)
        return True

    def do_stack_queue_iterator(self, action, scope, _, state):
        for attempt in self.attempts:  # the children are done with that
            attempt[:] = [taken for taken in attempt if taken is not state.get("taken")]
        if not scope.find(action.properties["kwvariable"]):
            raise Failure
        if not self.get_list(action):
            return False
        scope.set(action.properties["kwvariable"], self.get_list(action)[0])
        state["taken"] = self.take(self.get_list(action))
        return True

    def do_project_include(self, action, scope, step, _):
        part = self.parts[action.properties["part"]]
        is_shared = action.properties["sharehostvariablenamespace"]
        counts = Scope(dict.fromkeys(COUNTS, Variable("0")))
        variables = {name: variable for name, variable in part.variables.items()
                     if not is_shared or not scope.find(name)}
        if is_shared:  # macros refer to what is known in the other project
            variables |= {name: variable for name, variable in self.variables.variables.items()
                          if isinstance(variable.default, Text)}
        inner = Scope(variables, scope if is_shared else counts)
        values = [(name, Text(text.evaluate(scope)), variable) for name, text, variable in action.values]
        former = self.project, self.variables, self.running, self.has_run, self.is_async
        self.enter_project(part, inner)
        self.running, self.has_run, self.is_async = [], set(), False
        try:
            target = self.targets[action.properties["target"]]
            for name, text, _ in values:
                if name not in target.variables:
                    inner.set(name, text.evaluate(scope))
            values = [value for value in values if value[0] in target.variables]
            parameters = self.run_with_dependencies(target, values, inner, step)
        finally:
            for name in COUNTS[2:]:  # the others are those of the project alone
                scope.set(name, str(int(scope.get(name)) + int(counts.get(name))))
            project, variables, self.running, self.has_run, self.is_async = former
            self.enter_project(project, variables)
        if not is_empty(target) or target.dependencies:
            self.give_back(values, parameters, scope)
        return True

    def do_target_execute(self, action, scope, step, _):
        target = self.targets[action.properties["target"]]
        if is_empty(target) and not target.dependencies and action.properties.get("failifactionlistempty"):
            raise Failure
        former = self.has_run
        if self.is_async or action.properties.get("resetdependencychain"):
            self.has_run = set()  # this call runs all that it needs
        try:
            if not is_empty(target) or target.dependencies:
                parameters = self.run_with_dependencies(target, action.values, scope, step)
                self.give_back(action.values, parameters, scope)
        finally:
            self.has_run = former
        return True

    # Loops.

    def do_each(self, action, scope, _, state):
        if "letters" not in state:
            state["letters"] = list(action.properties["text"].evaluate(scope))
        if not state["letters"]:
            return False
        scope.set(action.properties["variable"], state["letters"].pop(0))
        return True

    def do_forloop(self, action, scope, _, state):
        """Steps that change the variable of the loop change its course."""
        if "value" in state:
            state["value"] = self.get_loop_value(action, scope, state) + action.properties["stepvalue"]
        else:
            state["value"] = action.properties["fromvalue"]
        scope.set(action.properties["kwvariable"], str(state["value"]))
        return not self.is_over(action, scope, state)

    @staticmethod
    def get_loop_value(action, scope, state):
        value = read_value(scope.get(action.properties["kwvariable"]))
        return value if isinstance(value, int) and abs(value) < 2**31 else state["value"]

    def is_over(self, action, scope, state):
        value, end = self.get_loop_value(action, scope, state), action.properties["tovalue"]
        return value < end if action.properties["stepvalue"] < 0 else value > end
