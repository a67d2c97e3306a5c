"""Makes random projects, and writes them."""

import dataclasses
import random
import re

from Model import (COUNTS, DECISIONS, FLOW, LANGUAGES, NO_BRANCHES, OPERATORS, PROPERTIES, TEAM, Action,
                   Condition, Script, Text, Variable)
from Projects import node, script

PACKAGE = """<kwactionpackage name="Work" kwversion="80">
<action name="Work" id="{5F000000-0000-0000-0000-000000000001}" serialize-as="work" type="Script"
  base="Standard Action" language="JavaScript"><properties><property name="Counter" type="string"/>
<property name="Failures" type="integer"/></properties><scripts><script name="OnExecute"><scriptcode><![CDATA[
  const count = Number(Context.GetVariable(Context.Properties.Counter)) + 1;
  Context.SetVariable(Context.Properties.Counter, String(count));
  return count > Context.Properties.Failures;
]]></scriptcode></script></scripts></action>
<action name="Program" id="{5F000000-0000-0000-0000-000000000004}" serialize-as="program" type="Script"
  base="Execute Program Action" language="JavaScript"><properties><property name="Text" type="string"/>
<property name="Variable" type="string"/></properties><scripts>
<script name="GetExecutablePath"><scriptcode><![CDATA[ return '/bin/sh'; ]]></scriptcode></script>
<script name="GetCommandLine"><scriptcode><![CDATA[
  const text = Context.ExpandExpression(Context.Properties.Text, true);
  CommandLine.AddArgument('-c', 'printf "%s" "$1"; exit $((${#1} % 4 / 3))', qtDouble);
  CommandLine.AddArgument('', 'sh', qtDouble);
  CommandLine.AddArgument('', text, qtDouble);
]]></scriptcode></script>
<script name="BeforeExecute"><scriptcode><![CDATA[
  RedirectStdErr = LiveCapture = true;
  Context.OutputVariable = Context.Properties.Variable;
]]></scriptcode></script></scripts></action>
<action name="Choose" id="{5F000000-0000-0000-0000-000000000002}" serialize-as="choose" type="Script"
  base="Decision Action" language="JavaScript"><properties><property name="Text" type="string"/></properties>
<scripts><script name="OnExecute"><scriptcode><![CDATA[
  return Context.ExpandExpression(Context.Properties.Text, true).length % 2 == 1;
]]></scriptcode></script></scripts></action>
<action name="Each" id="{5F000000-0000-0000-0000-000000000003}" serialize-as="each" type="Script"
  base="Iterator Action" language="JavaScript"><properties><property name="Variable" type="string"/>
<property name="FailIfNoIterations" type="boolean"/><property name="Text" type="string"/></properties>
<scripts><script name="OnInitialiseIterator"><scriptcode><![CDATA[
  for (const letter of Context.ExpandExpression(Context.Properties.Text, true)) IteratorList.Add(letter);
]]></scriptcode></script></scripts></action>
<propertyset typename="Version" id="{5F000000-0000-0000-0000-000000000005}"><properties>
<property name="Major" type="string"/><property name="Minor" type="string"/></properties></propertyset>
</kwactionpackage>"""
PACKAGED = "work", "choose", "each", "program"
BEHAVIOURS = ["mbFailIfFound", "mbFailIfNotFound", "mbSucceedIfFound", "mbSucceedIfNotFound",
              "mbMatchCountToVariable"]
SET = "Version"
LISTS = ["Queue", "Stack"]
LETTERS = " ", "a", "A", "é", "%", "$("


# Projects as text.

def write_variables(kind, variables):
    for name, variable in variables.items():
        properties = {"name": name, "defaultvalue": variable.default}
        if variable.kind != "btVariant":
            properties["variabletype"] = variable.kind
        if isinstance(variable.default, Text):
            properties["ismacro"] = True
        if variable.is_kept:
            properties["ispersistent"] = True
        yield node(kind, **properties)


def write_values(values):
    return [node("target.argvalue", variablename=name, value=text, outvariablename=variable or "")
            for name, text, variable in values]


def write_properties(action):
    properties = dict(action.properties)
    if action.kind == "ifthen":
        names = "lhsstoragestring", "operatorsstoragestring", "rhsstoragestring"
        return dict(zip(names, ("\n".join(map(str, side)) for side in zip(*action.terms)))) | properties
    if action.kind == "project.include":
        return {"projectfile": f"%KWPROJECTDIR%/{properties.pop('part')}.kwp8",
                "runactionlist": properties.pop("target"), **properties}
    if action.kind == "target.execute":
        return {"actionlistid": properties.pop("target"), **properties}
    if action.kind in PACKAGED:
        return {f"as.{name}" if name in ("counter", "failures", "text", "variable") else name: value
                for name, value in properties.items()}
    return properties


def write(action):
    if action.kind == "block":
        return "\n".join(map(write, action.children))
    parts = [*write_variables("variable", action.variables)]
    for name, text in [("Condition", action.condition), ("BeforeAction", action.before),
                       ("AfterAction", action.after), ("OnRetry", action.on_retry)]:
        if text:
            parts.append(script(str(text), text.language, name))
    if action.kind == "propertyset.define":
        parts.append(node("propertyset.version", custompropertysettypename="Version"))
    if action.kind == "stack-queue.define":
        parts.append(node("list", listtype=f"lt{action.properties['listname']}"))
    for behaviour, text, variable in action.monitors:
        parts.append(node("action.outputmonitor", behaviour=behaviour, matchstring=text,
                          variablename=variable or ""))
    if action.kind == "project.include":
        parts.append(node("projectparametercollection", *(
            node("projectparameter", name=name, strvalue=text, outoutvariablename=variable or "")
            for name, text, variable in action.values)))
    elif action.values:
        parts.append(node("target.argvalues", *write_values(action.values)))
    kind = action.kind if action.kind in PACKAGED else "action." + action.kind
    properties = {"description": action.name, **write_properties(action)}
    if not action.is_enabled:
        properties["enabled"] = False
    return node(kind, *parts, *map(write, action.children), **properties)


def write_target(target):
    parts = [node("rootaction", *map(write, target.children))]
    if target.variables:
        parts.insert(0, node("target.args", *write_variables("target.arg", target.variables)))
    if target.dependencies:
        parts.insert(0, node("target.dependencies", *(
            node("target.dependency", *write_values(call.values), targetid=call.properties["target"],
                 enabled=call.is_enabled, resetdependencychain=call.properties["resetdependencychain"])
            for call in target.dependencies)))
    return node("target", *parts, name=target.name, targetid=target.name)


def write_project(project):
    return node("project", *write_variables("variable", project.variables),
                *map(write_target, project.children), name=project.name)


# Random projects.

@dataclasses.dataclass
class Place:
    """Where an action is made."""
    names: list  # of the variables that it may use
    constants: list  # that it may read, too
    counters: dict  # takes the variables that loops and others need
    targets: list  # that it may call
    parts: list  # projects that it may include
    depth: int = 0
    is_in_loop: bool = False
    is_async: bool = False
    has_lists: bool = False
    target: Action = None  # that may call itself


def get_shareable(parts):
    return [part for part in parts if part.is_shareable]


class Maker:
    def __init__(self, seed):
        self.random = random.Random(seed)
        self.choose = self.random.choice
        self.count = 0

    def has_luck(self, chance):
        return self.random.random() < chance

    def make_project(self):
        project = Action("project")
        project.name = "Runs"
        for i in range(self.choose([0, 0, 1, 2])):
            part = Action("project")
            part.name = f"Part{i}"
            part.is_shareable = self.has_luck(0.5)  # has only variables of its own
            self.fill_project(part, [part for part in project.parts if part.is_shareable])
            project.parts.append(part)
        self.fill_project(project, project.parts)
        for i, action in enumerate(project.walk()):
            action.name = action.name or f"a{i}"
        return project

    def fill_project(self, project, parts):
        is_whole = project.name == "Runs"
        for name in "V0", "V1", "V2":
            kind = self.choose(["btVariant", "btVariant", "btString", "btInteger"])
            project.variables[name] = Variable(self.get_digit(), kind, is_whole and self.has_luck(0.2))
        project.variables["M"] = Variable(Text(["V0"], "-", ["V1"]))
        project.variables["Found"] = Variable("", "btString")  # what actions find true or false
        has_lists = is_whole and self.has_luck(0.5)
        for i in range(self.random.randrange(4)):
            project.children.append(self.make_target(project, parts, f"T{i}", has_lists))
        project.children.append(self.make_target(project, parts, "Default", has_lists))
        if has_lists:
            start = project.children[-1].children
            if self.has_luck(0.5):
                self.make_team(project, start)
            start[:0] = [Action("propertyset.define", propertysetname=SET),
                         *(Action("stack-queue.define", listname=name) for name in LISTS)]

    def make_target(self, project, parts, name, has_lists):
        """Those that have only their parameters may run at the same time."""
        target = Action("target")
        target.name = name
        targets = list(project.children)
        if name != "Default":
            target.variables = {f"P{i}": Variable(self.get_digit()) for i in range(self.random.randrange(4))}
        target.is_shareable = bool(target.variables) and self.has_luck(0.5)
        if target.is_shareable:
            place = Place(list(target.variables), [], target.variables, get_shareable(targets),
                          get_shareable(parts), is_async=True)
        else:
            place = Place(["V0", "V1", "V2", *target.variables], ["M", "Found"], project.variables, targets,
                          parts, is_async=project.name != "Runs", has_lists=has_lists,
                          target=target if name != "Default" else None)  # another one at work has other lists
        before = dataclasses.replace(place, names=[] if target.is_shareable else ["V0", "V1", "V2"])
        while place.targets and self.has_luck(0.3):
            target.dependencies.append(self.make_dependency(before))
        target.children = self.make_actions(place)
        return target

    def make_dependency(self, place):
        target = self.choose(place.targets)
        call = Action("dependency", target=target.name, resetdependencychain=self.has_luck(0.2))
        call.values = self.make_values(target, place, True)
        call.is_enabled = self.has_luck(0.9)
        return call

    def make_team(self, project, start):
        """Calls of a target at the same time, which take their work from one queue."""
        worker = Action("target")
        worker.name = "Worker"
        worker.variables = {name: Variable("") for name in ("P0", "P1")}
        place = Place(["P0"], [], {}, [], [], is_async=True)
        work = Action("variable.set", variablename="P1", newvalue=self.make_text(place))
        work.before = Script(self.choose(LANGUAGES), ("tell", ["P0"]))
        case = Action("ifthen", Action("delay", delay=1), termjoiner="jwOr")
        case.terms = [(Text(["P0"]), "=", self.make_text(place))]
        case.after = Script(self.choose(LANGUAGES), ("tell", ["P0", "P1"]))
        worker.children = [Action("stack-queue.iterator", work, case, listname="Queue", kwvariable="P0")]
        project.children.append(worker)
        team = Action("group.parallel", *(Action("target.execute", target="Worker") for _ in range(3)),
                      maxthreads=2, limitthreads=self.choose([True, False]))
        team.name = TEAM
        pushes = [Action("stack-queue.push", listname="Queue", item=Text(str(i))) for i in range(10, 18)]
        place = self.random.randrange(len(start) + 1)
        start[place:place] = [*pushes, team]

    def get_digit(self):
        return str(self.random.randrange(3))

    def get_letter(self):
        return self.choose(LETTERS) if self.has_luck(0.1) else self.get_digit()

    def make_text(self, place):
        names = place.names + place.constants
        return Text(*([self.choose(names)] if names and self.has_luck(0.5) else self.get_letter()
                      for _ in range(self.choose([1, 1, 2]))))

    def make_values(self, target, place, has_results):
        values = [(name, self.make_text(place), self.choose([None, *place.names]) if has_results else None)
                  for name in target.variables if name[0] == "P" and self.has_luck(0.6)]
        return [value for value in values if str(value[1]) == str(value[1]).strip()]  # else it is cut

    def make_counter(self, place, value):
        self.count += 1
        name = f"C{self.count}"
        place.counters[name] = Variable(value)
        return name

    def make_script(self, place, *flags):
        statements = [("tell", place.names + place.constants + ([] if place.is_async else COUNTS))]
        if self.has_luck(0.3):
            statements.append(("set", self.choose(place.names), self.make_text(place)))
        for flag in flags:
            if self.has_luck(0.2):
                statements.append(("flag", flag, self.choose([True, False])))
        if self.has_luck(0.04):
            statements.append(("throw",))
        return Script(self.choose(LANGUAGES), *statements)

    def make_actions(self, place):
        place = dataclasses.replace(place, depth=place.depth + 1)
        actions = []
        for _ in range(self.random.randint(1, 8 if place.depth == 1 else 3)):
            actions.append(self.make_action(place))
            if actions[-1].kind in DECISIONS and self.has_luck(0.4):
                actions.append(self.make_else("else", place))
        return actions

    def make_action(self, place):
        kinds = {"variable.set": 3, "variable.append": 2, "variable.reset": 0.5, "delay": 1, "work": 2,
                 "program": 1}
        if place.depth < 5:
            kinds |= {"group": 2, "group.parallel": 1, "block": 3, "ifthen": 2, "choose": 1,
                      "variable.ifdefined": 0.5, "if.prevfailed": 0.5, "else": 0.1, "switch": 1,
                      "forloop": 1, "while": 1, "each": 1, "comment": 0.3}
        if place.depth > 1:
            kinds |= {"raise": 0.5, "actionlist.exit": 0.4, "build.stop": 0.2}
        if place.is_in_loop:
            kinds |= {"loop.exit": 1}
        if place.targets or place.target:
            kinds |= {"target.execute": 2}
        if place.has_lists:
            kinds |= {"stack-queue.push": 3, "stack-queue.pop": 1, "stack-queue.iterator": 1,
                      "stack-queue.peek": 0.5, "stack-queue.count": 0.5, "stack-queue.insert": 1,
                      "stack-queue.isempty": 0.5, "stack-queue.contains": 0.5, "stack-queue.clear": 0.3,
                      "propertyset.setvalues": 2, "propertyset.incvalue": 1, "propertyset.tovariable": 2,
                      "propertyset.savetokwd": 0.5, "propertyset.loadfromkwd": 0.5}
        if place.parts:
            kinds |= {"project.include": 1}
        kind = self.random.choices(list(kinds), list(kinds.values()))[0]
        action = getattr(self, "make_" + re.sub("[.-]", "_", kind), self.make_simple)(kind, place)
        if kind == "block":
            return action
        if kind == "comment":
            return action
        action.is_enabled = self.has_luck(0.95)
        if kind in ("raise", "build.stop"):
            return action
        if self.has_luck(0.1) and not action.condition and not action.monitors:  # these see what it tells
            action.condition = Condition(self.choose(LANGUAGES), self.make_text(place),
                                         self.choose([True, False]), self.get_digit())
        if self.has_luck(0.2) and not action.monitors and not action.before:
            action.before = self.make_script(place, "SkipAction")
        if action.properties.get("maxretryattempts") and self.has_luck(0.3):
            action.on_retry = self.make_script(place, "AllowRetry")
        if self.has_luck(0.1):
            action.after = self.make_script(place, "ActionResult", "Continue")
        if kind not in ("target.execute", "actionlist.exit", "loop.exit", *FLOW) and self.has_luck(0.2):
            action.properties["ignorefailure"] = True
        return action

    def make_simple(self, kind, _):
        return Action(kind)

    def make_delay(self, kind, _):
        return Action(kind, delay=0)

    def make_variable_set(self, kind, place):
        value = self.make_text(place)
        if str(value) == "%M%":  # which an included project reads in a way of its own
            value = Text("0", *value.parts)
        return Action(kind, variablename=self.choose(place.names), newvalue=value)

    make_variable_append = make_variable_set

    def make_variable_reset(self, kind, place):
        return Action(kind, kwvariable=self.choose(place.names))

    def make_variable_ifdefined(self, kind, place):
        return Action(kind, *self.make_actions(place), kwvariable=self.choose(["V0", "P0", "P2", "None"]),
                      invert=self.choose([True, False]), failifnotdefined=self.has_luck(0.2))

    def make_work(self, kind, place):
        return Action(kind, counter=self.make_counter(place, "0"), failures=self.choose([0, 0, 0, 1, 2, 3]),
                      maxretryattempts=self.choose([0, 0, 1, 2]), retrypauseinterval=0)

    def make_program(self, kind, place):
        action = Action(kind, text=self.make_text(place), variable=self.choose(place.names),
                        maxretryattempts=self.choose([0, 0, 1]), retrypauseinterval=0)
        for _ in range(self.choose([0, 0, 1, 2])):
            behaviour = self.choose(BEHAVIOURS)
            variable = self.choose(place.names) if behaviour.endswith("Variable") else None
            action.monitors.append((behaviour, self.get_digit(), variable))
        return action

    def make_group(self, kind, place):
        variables = {name: Variable(self.get_digit()) for name in place.names if self.has_luck(0.2)}
        group = Action(kind, *self.make_actions(place))
        group.variables = variables
        return group

    def make_group_parallel(self, kind, place):
        """Each branch has variables of its own."""
        group = Action(kind, limitthreads=self.choose([True, False]), maxthreads=2,
                       disableasync=self.has_luck(0.2))
        for i in range(self.random.randint(1, 3)):
            names = [f"L{place.depth}{i}{j}" for j in range(2)]
            group.variables |= {name: Variable(self.get_digit()) for name in names}
            branch = Place(names, [], group.variables, get_shareable(place.targets),
                           get_shareable(place.parts), place.depth + 1, place.is_in_loop, True)
            action = self.make_action(branch)
            while action.kind in NO_BRANCHES:
                action = self.make_action(branch)
            group.children.append(action)
        return group

    def make_else(self, kind, place):
        return Action(kind, *self.make_actions(place))

    make_if_prevfailed = make_comment = make_else

    def make_block(self, kind, place):
        members = [Action("try", *self.make_actions(place), maxretryattempts=self.choose([0, 0, 1, 2]),
                          retrypauseinterval=0)]
        if members[0].properties["maxretryattempts"] and self.has_luck(0.3):
            members[0].on_retry = self.make_script(place, "AllowRetry")
        for part in self.choose([["catch"], ["finally"], ["catch", "finally"]]):
            members.append(Action(part, *self.make_actions(place)))
            if part == "catch" and self.has_luck(0.5):
                members[-1].properties["erroractionvariablename"] = self.choose(place.names)
        return Action(kind, *members, Action("end"))

    def make_ifthen(self, kind, place):
        action = Action(kind, *self.make_actions(place), termjoiner=self.choose(["jwAnd", "jwOr"]))
        action.terms = [(self.make_text(place), self.choose(OPERATORS), self.make_text(place))
                        for _ in range(self.choose([1, 1, 2, 3]))]
        return action

    def make_choose(self, kind, place):
        return Action(kind, *self.make_actions(place), text=self.make_text(place))

    def make_loop_actions(self, place):
        return self.make_actions(dataclasses.replace(place, is_in_loop=True))

    def make_each(self, kind, place):
        return Action(kind, *self.make_loop_actions(place), text=self.make_text(place),
                      variable=self.choose(place.names))

    def make_forloop(self, kind, place):
        return Action(kind, *self.make_loop_actions(place), kwvariable=self.choose(place.names),
                      fromvalue=self.random.randrange(4), tovalue=self.random.randrange(4),
                      stepvalue=self.choose([1, 1, 2, -1]))

    def make_while(self, kind, place):
        counter = self.make_counter(place, "")
        loop = Action(kind, Action("variable.append", variablename=counter, newvalue=Text("x")),
                      *self.make_loop_actions(place))
        loop.condition = Condition(self.choose(LANGUAGES), Text([counter]), False,
                                   "x" * self.random.randrange(4))
        return loop

    def make_switch(self, kind, place):
        cases = [Action("case", *self.make_actions(place), casevalue=self.make_text(place))
                 for _ in range(self.random.randint(1, 3))]
        if self.has_luck(0.5):
            cases.append(self.make_else("else", place))
        return Action(kind, *cases, switchvalue=self.make_text(place))

    def make_stack_queue_push(self, kind, place):
        return Action(kind, listname=self.choose(LISTS), item=self.make_text(place))

    def make_stack_queue_pop(self, kind, place):
        return Action(kind, listname=self.choose(LISTS), savetovariable=self.choose(place.names))

    make_stack_queue_peek = make_stack_queue_count = make_stack_queue_pop

    def make_stack_queue_insert(self, kind, place):
        return Action(kind, listname=self.choose(LISTS), item=self.make_text(place),
                      index=self.make_text(place), expandvars=True)

    def make_stack_queue_isempty(self, kind, _):
        return Action(kind, listname=self.choose(LISTS), savetovariable="Found", failifcondition=self.choose(
            ["lfFailIfEmpty", "lfFailIfNotEmpty", "lfDontFail"]))

    def make_stack_queue_contains(self, kind, place):
        return Action(kind, listname=self.choose(LISTS), savetovariable="Found",
                      containsvalue=self.make_text(place), failifcondition=self.choose(
                          ["lcFailIfContains", "lcFailIfNotContains", "lcDontFail"]))

    def make_stack_queue_clear(self, kind, _):
        return Action(kind, listname=self.choose(LISTS))

    def make_stack_queue_iterator(self, kind, place):
        return Action(kind, *self.make_loop_actions(place), listname=self.choose(LISTS),
                      kwvariable=self.choose(place.names))

    def make_propertyset_setvalues(self, kind, place):
        return Action(kind, propertysetname=SET, valuestoset=f"{self.choose(PROPERTIES)}=True",
                      setvaluesto=self.make_text(place))

    def make_propertyset_incvalue(self, kind, _):
        return Action(kind, propertysetname=SET, theproperty=self.choose(PROPERTIES),
                      incrementby=self.choose([1, 10, -1]))

    def make_propertyset_tovariable(self, kind, place):
        return Action(kind, propertysetname=SET, chosenproperties=self.choose(PROPERTIES),
                      kwvariable=self.choose(place.names))

    def make_propertyset_savetokwd(self, kind, _):
        return Action(kind, propertysetname=SET)

    make_propertyset_loadfromkwd = make_propertyset_savetokwd

    def make_project_include(self, kind, place):
        part = self.choose(place.parts)
        target = self.choose(part.children)
        action = Action(kind, part=part.name, target=target.name,
                        sharehostvariablenamespace=not part.is_shareable)
        action.values = self.make_values(target, place, part.is_shareable)
        if self.has_luck(0.5):
            action.values.append(("V0", self.make_text(place), None))
        return action

    def make_build_stop(self, kind, _):
        return Action(kind, buildresult=self.choose([True, False]))

    def make_target_execute(self, kind, place):
        target = self.choose([*place.targets, *([place.target] if place.target else [])])
        action = Action(kind, target=target.name, resetdependencychain=self.has_luck(0.1),
                        failifactionlistempty=self.has_luck(0.1))
        action.values = self.make_values(target, place, True)
        if target == place.target:
            counter = self.make_counter(place, "")
            action.condition = Condition(self.choose(LANGUAGES), Text([counter]), False, "xx")
            action.before = Script(self.choose(LANGUAGES), ("set", counter, Text([counter], "x")))
        return action
