"""What each kind of action does in a run."""

from Model import (COUNTS, DECISIONS, NO_BRANCHES, SEPARATOR, Failure, LoopLeft,
                   RunStopped, Scope, TargetLeft, Text, Untried, Variable, compare,
                   get_action_before, is_empty, read_value)


class Actions:
    """For the interpreter. Each method does the work of an action, and tells whether its children run."""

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
                self.run_alone([child], scope, step)
            except Failure as error:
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
        name = action.properties["variable"]
        owner = scope.find_known(name)
        former = owner.kept.get(name, owner.values[name])
        try:
            self.set_output(scope, name, text)
        except Failure:
            self.set_output(scope, name, "")
            owner.kept[name] = former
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
            owner.kept[name] = former
            raise Failure
        return True

    def set_output(self, scope, name, text):
        """The next attempt begins with what the variable had."""
        former = scope.get(name)
        scope.set(name, text)
        latest = scope.get(name)
        self.attempts[-1].append(lambda: scope.get(name) == latest and scope.set(name, former))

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
        letters = state["letters"] if "letters" in state else list(action.properties["text"].evaluate(scope))
        if not letters:
            return False
        scope.set(action.properties["variable"], letters.pop(0))
        state["letters"] = letters  # only now has the loop begun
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
