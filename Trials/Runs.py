#!/usr/bin/env python3
"""Runs random projects beside a small interpreter, which tells what must come: the steps in their order,
each with its status and what it says of variables, the end of the run and its exit status.

    Trials/Runs.py                     some projects, always the same
    Trials/Runs.py --seconds 3600      new ones, for an hour
    Trials/Runs.py --seed 42 --keep    that one again, and its folder stays

Of a project with a difference it prints the smallest that still has one."""

import copy
import os
import random
import re
import subprocess
import xml.etree.ElementTree

from Projects import WAIT, node, run_trial, script

MOST_STEPS, LONGEST_TEXT = 300, 1000  # of a run; others are not tried


# What a project holds.

class Action:
    """A step with its children. `kind` is its name in files without "action.", or "block" for the members
    of a try block."""

    def __init__(self, kind, *children, **properties):
        self.kind = kind
        self.children = list(children)
        self.properties = properties
        self.name = ""
        self.variables = {}  # of a group, with their defaults
        self.is_enabled = True
        self.condition = None  # an expression
        self.before = []  # statements of a script

    def walk(self):
        yield self
        for child in self.children:
            yield from child.walk()

    def write(self):
        if self.kind == "block":
            return "\n".join(child.write() for child in self.children)
        parts = [node("variable", name=name, defaultvalue=value) for name, value in self.variables.items()]
        if self.condition:
            parts.append(script(self.condition.write(), name="Condition"))
        if self.before:
            parts.append(script("\n".join(statement.write() for statement in self.before)))
        properties = {"description": self.name, **self.properties}
        if not self.is_enabled:
            properties["enabled"] = False
        return node("action." + self.kind, *parts, *(child.write() for child in self.children), **properties)


class Compare:
    """A condition on a variable."""

    def __init__(self, variable, operator, value):
        self.variable, self.operator, self.value = variable, operator, value

    def write(self):
        return f"String({self.variable}) {self.operator} '{self.value}'"

    def evaluate(self, scope):
        text = str(scope.get(self.variable))
        return {"==": text == self.value, "!=": text != self.value}[self.operator]


class Tell:
    def __init__(self, variables):
        self.variables = variables

    def write(self):
        return "\n".join(f"Action.Echo('~{name}=' + {name})" for name in self.variables)

    def run(self, scope, step):
        step.texts += [f"~{name}={scope.get(name)}" for name in self.variables]


# What must come of it.

class Failure(Exception):
    pass


class RunStopped(Exception):
    def __init__(self, result):
        super().__init__()
        self.result = result


class TargetLeft(Exception):
    pass


class LoopLeft(Exception):
    pass


class FatalError(Exception):
    """Ends a target past its try blocks."""


class TooLong(Exception):
    pass


class Scope:
    def __init__(self, variables, parent=None):
        self.values = dict(variables)
        self.parent = parent

    def find(self, name):
        scope = self
        while scope and name not in scope.values:
            scope = scope.parent
        return scope

    def get(self, name):
        return self.find(name).values[name]

    def set(self, name, value):
        if len(value) > LONGEST_TEXT:
            raise TooLong
        self.find(name).values[name] = value

    def expand(self, text):
        return re.sub("%([^%]+)%", lambda found: str(self.get(found[1])), text)


class Step:
    def __init__(self, name, status="Completed"):
        self.name = name
        self.status = status
        self.texts = []
        self.steps = []

    def get_lines(self, indent=""):
        yield indent + " ".join([self.name, self.status, *self.texts])
        for step in self.steps:
            yield from step.get_lines(indent + "  ")


LOOPS = "forloop", "while"


def read_value(text):
    """What a comparison takes it for."""
    return int(text) if re.fullmatch(r"[+-]?\d+", text) else text


class Interpreter:
    def __init__(self, project):
        self.project = project
        self.count = 0
        self.loops = 0  # around the current action

    def run(self):
        """The steps, and whether the run succeeds."""
        scope = Scope(self.project.variables)
        top = Step("Default")
        try:
            self.run_all(self.project.children, scope, top)
        except RunStopped as stop:
            return top, stop.result
        except TargetLeft:
            return top, True
        except (Failure, FatalError):
            return top, False
        return top, True

    def run_all(self, actions, scope, parent):
        decision = None  # of the latest If
        for action in actions:
            if not action.is_enabled or action.kind == "comment":
                continue
            if action.kind == "block":
                self.run_block(action, scope, parent)
                continue
            if action.kind == "else":
                self.run_else(action, decision, scope, parent)
                continue
            self.run_action(action, scope, parent)
            if action.kind == "ifthen":
                decision = action.decision

    def add_step(self, action, parent, status="Completed"):
        self.count += 1
        if self.count > MOST_STEPS:
            raise TooLong
        step = Step(action.name, status)
        parent.steps.append(step)
        return step

    def run_else(self, action, decision, scope, parent):
        if decision is None:
            self.add_step(action, parent, "Error")
            raise FatalError
        step = self.add_step(action, parent, "Skipped" if decision else "Completed")
        if not decision:
            self.run_all(action.children, scope, step)

    def run_action(self, action, scope, parent):
        """With its children, and again while it is a loop that goes on."""
        state = {}
        action.decision = False
        while True:
            step = self.add_step(action, parent)
            inner = Scope(action.variables, scope) if action.kind == "group" else scope
            if action.condition and not action.condition.evaluate(inner):
                step.status = "Skipped"
                return
            for statement in action.before:
                statement.run(inner, step)
            try:
                enters = getattr(self, "do_" + action.kind.replace(".", "_"))(action, inner, step, state)
            except Failure:
                if not action.properties.get("ignorefailure"):
                    step.status = "Error"
                    raise
                step.status = "Error Ignored"
                return
            if not enters:
                return
            if action.kind not in LOOPS:
                self.run_all(action.children, inner, step)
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

    def run_block(self, block, scope, parent):
        members = {member.kind: member for member in block.children}
        for _ in range(members["try"].properties.get("maxretryattempts", 0)):
            departure, has_failed = self.run_members(members, scope, parent, True)
            if not has_failed:
                break
        else:
            departure, _ = self.run_members(members, scope, parent, False)
        if departure:
            raise departure

    def run_members(self, members, scope, parent, can_retry):
        """How the block is left, and whether it is to run again."""
        departure = self.run_part(members["try"], scope, parent)
        if isinstance(departure, Failure) and can_retry:
            return None, True
        if "catch" in members:
            if isinstance(departure, Failure):
                departure = self.run_part(members["catch"], scope, parent)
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
            return RunStopped(False)
        if isinstance(later, (TargetLeft, LoopLeft)) and isinstance(earlier, (RunStopped, Failure)):
            return earlier
        return later or earlier

    def run_part(self, member, scope, parent):
        try:
            self.run_all(member.children, scope, self.add_step(member, parent))
        except (Failure, RunStopped, TargetLeft, LoopLeft) as departure:
            return departure
        return None

    # Each does the work of an action, and tells whether its children run.

    def do_group(self, *_):
        return True

    def do_delay(self, *_):
        return True

    def do_ifthen(self, action, scope, step, _):
        left, right = (read_value(scope.expand(action.properties[side + "storagestring"])) for side in ("lhs", "rhs"))
        if isinstance(left, str) or isinstance(right, str):
            left, right = (str(side).lower() for side in (left, right))
        action.decision = (left == right) == (action.properties["operatorsstoragestring"] == "=")
        if not action.decision:
            step.status = "Skipped"
        return action.decision

    def do_variable_set(self, action, scope, *_):
        scope.set(action.properties["variablename"], scope.expand(action.properties["newvalue"]))
        return True

    def do_variable_append(self, action, scope, *_):
        name = action.properties["variablename"]
        scope.set(name, scope.get(name) + scope.expand(action.properties["newvalue"]))
        return True

    def do_raise(self, *_):
        raise Failure

    def do_loop_exit(self, *_):
        raise LoopLeft if self.loops else Failure

    def do_actionlist_exit(self, *_):
        raise TargetLeft

    def do_build_stop(self, action, _, step, __):
        result = action.properties["buildresult"]
        if not result:
            step.status = "Error"
        raise RunStopped(result)

    def do_while(self, *_):
        return True

    def do_forloop(self, action, scope, _, state):
        """Steps that change the variable of the loop change its course."""
        if state:
            state["value"] = self.get_loop_value(action, scope, state) + action.properties["stepvalue"]
        else:
            state["value"] = action.properties["fromvalue"]
        scope.set(action.properties["kwvariable"], str(state["value"]))
        return not self.is_over(action, scope, state)

    @staticmethod
    def get_loop_value(action, scope, state):
        text = scope.get(action.properties["kwvariable"])
        return int(text) if re.fullmatch(r"-?\d+", text) else state["value"]

    def is_over(self, action, scope, state):
        value, end = self.get_loop_value(action, scope, state), action.properties["tovalue"]
        return value < end if action.properties["stepvalue"] < 0 else value > end


# Random projects.

class Maker:
    def __init__(self, seed):
        self.random = random.Random(seed)
        self.names = [f"V{i}" for i in range(4)]
        self.loops = []

    def make_project(self):
        project = Action("project", *self.make_actions(0, False))
        project.variables = {name: str(self.random.randrange(3)) for name in self.names}
        for loop in range(len(self.loops)):
            project.variables[f"W{loop}"] = ""
        for i, action in enumerate(project.walk()):
            action.name = f"a{i}"
        return project

    def make_actions(self, depth, is_in_loop):
        return [self.make_action(depth, is_in_loop) for _ in range(self.random.randint(1, 4 if depth else 8))]

    def get_text(self):
        return "".join(self.random.choice([str(self.random.randrange(3)), f"%{self.random.choice(self.names)}%"])
                       for _ in range(self.random.choice([1, 1, 2])))

    def make_action(self, depth, is_in_loop):
        kinds = ["variable.set"] * 4 + ["variable.append"] * 2 + ["delay"]
        if depth < 4:
            kinds += ["group"] * 2 + ["block"] * 2 + ["ifthen"] * 3 + ["forloop", "while", "else", "comment"]
        if depth:
            kinds += ["raise", "raise"]
            if self.random.random() < 0.3:
                kinds += ["actionlist.exit", "build.stop"]
        if is_in_loop:
            kinds += ["loop.exit"]
        action = self.make(self.random.choice(kinds), depth + 1, is_in_loop)
        if action.kind != "block":
            if self.random.random() < 0.05:
                action.is_enabled = False
            if self.random.random() < 0.1 and not action.condition and action.kind not in ("else", "comment"):
                action.condition = Compare(self.random.choice(self.names), self.random.choice(["==", "!="]),
                                           str(self.random.randrange(3)))
            if action.kind in ("variable.set", "delay", "group", "forloop", "ifthen") and self.random.random() < 0.4:
                action.before = [Tell(self.names)]
        return action

    def make(self, kind, depth, is_in_loop):
        choose = self.random.choice
        name = choose(self.names)
        if kind == "group":
            group = Action(kind, *self.make_actions(depth, is_in_loop))
            if choose([True, False]):
                group.variables = {name: str(self.random.randrange(5, 9))}
            return group
        if kind == "variable.set":
            return Action(kind, variablename=name, newvalue=self.get_text())
        if kind == "variable.append":
            return Action(kind, variablename=name, newvalue=self.get_text())
        if kind == "delay":
            return Action(kind, delay=0)
        if kind == "block":
            members = [Action("try", *self.make_actions(depth, is_in_loop))]
            if choose([True, False, False]):
                members[0].properties["maxretryattempts"] = choose([1, 2])
            parts = choose([["catch"], ["finally"], ["catch", "finally"]])
            members += [Action(part, *self.make_actions(depth, is_in_loop)) for part in parts]
            return Action(kind, *members, Action("end"))
        if kind == "ifthen":
            return Action(kind, *self.make_actions(depth, is_in_loop), lhsstoragestring=self.get_text(),
                          rhsstoragestring=self.get_text(), operatorsstoragestring=choose(["=", "<>"]))
        if kind == "else":
            return Action(kind, *self.make_actions(depth, is_in_loop))
        if kind == "comment":
            return Action(kind, *self.make_actions(depth, is_in_loop))
        if kind == "build.stop":
            return Action(kind, buildresult=choose([True, False]))
        if kind == "forloop":
            return Action(kind, *self.make_actions(depth, True), kwvariable=name, fromvalue=self.random.randrange(4),
                          tovalue=self.random.randrange(4), stepvalue=choose([1, 1, 2, -1]))
        if kind == "while":
            counter = f"W{len(self.loops)}"
            self.loops.append(counter)
            loop = Action(kind, Action("variable.append", variablename=counter, newvalue="x"),
                          *self.make_actions(depth, True))
            loop.condition = Compare(counter, "!=", "x" * self.random.randrange(4))
            return loop
        return Action(kind)


# Both beside each other.

def read_steps(element):
    step = Step(element.get("name").split("  [")[0], element.get("statusText") or "")
    for child in element:
        if child.tag == "action":
            step.steps.append(read_steps(child))
        elif child.tag in ("message", "messagegroup"):
            step.texts += [line for text in child.itertext() for line in text.split("\n") if line.startswith("~")]
    return step


def write_project(project):
    variables = [node("variable", name=name, defaultvalue=value) for name, value in project.variables.items()]
    root = node("rootaction", *(action.write() for action in project.children))
    return node("project", *variables, node("target", root, name="Default", targetid="Default"), name="Runs")


def get_difference(host, project, folder):
    """What the host does otherwise than the interpreter, if it does."""
    steps, succeeds = Interpreter(project).run()
    file, log = folder / "Runs.kwp8", folder / "Runs.xml"
    file.write_text(write_project(project))
    environment = {**os.environ, "HOME": str(folder)}
    result = subprocess.run([host, file, "--log", log], env=environment, capture_output=True, text=True,
                            timeout=WAIT, stdin=subprocess.DEVNULL, check=False)
    expected = [*list(steps.get_lines())[1:], "Run succeeded" if succeeds else "Run failed"]
    if result.returncode == 2:
        return "" if "no action to run" in result.stderr else "Does not run: " + result.stderr
    found = [line for target in xml.etree.ElementTree.parse(log).getroot() for step in target
             for line in read_steps(step).get_lines("  ")]
    found.append(re.findall("^Run (?:succeeded|failed)", result.stdout, re.MULTILINE)[-1])
    if found == expected:
        return ""
    place = next((i for i, pair in enumerate(zip(expected, found)) if pair[0] != pair[1]),
                 min(len(expected), len(found)))
    return "\n".join(["Expected:", *expected[:place], *("> " + line for line in expected[place:][:5]),
                      "But came:", *("> " + line for line in found[place:][:5])])


def get_smaller(project):
    """The project with one thing less, in all ways."""
    for place, action in enumerate(project.walk()):
        for i, child in enumerate(action.children):
            if action.kind == "block" and (child.kind in ("try", "end") or len(action.children) < 4):
                continue
            smaller = copy.deepcopy(project)
            parent = next(other for at, other in enumerate(smaller.walk()) if at == place)
            del parent.children[i]
            yield smaller
            if child.children and action.kind != "block" and child.kind != "block":
                smaller = copy.deepcopy(project)
                parent = next(other for at, other in enumerate(smaller.walk()) if at == place)
                parent.children[i:i + 1] = parent.children[i].children
                yield smaller


def shrink(host, project, folder):
    """The smallest project that still shows a difference, and that."""
    difference = get_difference(host, project, folder)
    has_shrunk = True
    while has_shrunk:
        has_shrunk = False
        for smaller in get_smaller(project):
            try:
                other = get_difference(host, smaller, folder)
            except TooLong:
                continue
            if other:
                project, difference, has_shrunk = smaller, other, True
                break
    return project, difference


def get_faults(host, seed, folder):
    project = Maker(seed).make_project()
    try:
        difference = get_difference(host, project, folder)
    except TooLong:
        return []
    if not difference:
        return []
    project, difference = shrink(host, project, folder)
    return [f"{difference}\n{write_project(project)}"]


if __name__ == "__main__":
    run_trial(__doc__, 200, get_faults)
