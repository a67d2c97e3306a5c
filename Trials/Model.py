"""What a project holds, and what its steps leave behind: the words in which random projects are made,
written and interpreted."""

import dataclasses
import json
import math
import operator
import re

MOST_STEPS, MOST_CALLS, LONGEST_TEXT = 300, 30, 1000  # of a run; others are not tried
COUNTS = ["KWERRORCOUNT", "KWIGNOREDERRORS", "KWBUILDERRORS", "KWIGNOREDBUILDERRORS"]
GROUPS = "group", "group.parallel"
NO_BRANCHES = "block", "else", "actionlist.exit"  # directly in a parallel group
PROPERTIES = ["Major", "Minor"]  # of a set
TEAM = "team"
SEPARATOR = "\r\n\n\n"  # of the actions that have failed in a parallel group
LOOPS = "forloop", "while", "each", "stack-queue.iterator"
DECISIONS = "ifthen", "if.prevfailed", "choose", "variable.ifdefined"
FLOW = "else", "case", "if.prevfailed"  # a failure at their work ends the target


# What a project holds.

@dataclasses.dataclass
class Variable:
    default: str  # or a Text, if it is a macro
    kind: str = "btVariant"
    is_kept: bool = False  # from one run to the next


class Action:
    """A step with its children. `kind` is its name in files without "action.", "block" for the members of a
    try block, or a kind of the package."""

    def __init__(self, kind, *children, **properties):
        self.kind = kind
        self.children = list(children)
        self.properties = properties
        self.name = ""
        self.variables = {}  # of a project, a group, or as parameters of a target
        self.parts = []  # projects that this one includes
        self.is_enabled = True
        self.condition = self.before = self.after = self.on_retry = None
        self.value = ""  # of a Switch
        self.switch_value = None  # with which a Case compares its own
        self.values = []  # for a called target: parameter, text, and perhaps a variable for the result
        self.terms = []  # of an If: left text, operator, right text
        self.monitors = []  # of what a program tells: behaviour, text, perhaps a variable
        self.dependencies = []  # of a target: actions that stand for calls of others

    def walk(self):
        yield self
        for child in self.children + self.parts:
            yield from child.walk()


LANGUAGES = "JavaScript", "VBScript", "Python"


class Text:
    """Of letters and variables. The latter are in a list of their own."""

    def __init__(self, *parts):
        self.parts = parts

    def __str__(self):
        return "".join(f"%{part[0]}%" if isinstance(part, list)
                       else part.replace("%", "%%").replace("$(", "$$(") for part in self.parts)

    def write(self, language):
        read = {"JavaScript": "String({})", "VBScript": "CStr({})", "Python": "str(KWVariables.{})"}[language]
        return {"VBScript": " & "}.get(language, " + ").join(
            read.format(part[0]) if isinstance(part, list) else json.dumps(part, ensure_ascii=False)
            for part in self.parts)

    def evaluate(self, scope, is_in_script=False):
        return "".join(scope.get(part[0], is_in_script) if isinstance(part, list) else part
                       for part in self.parts)


class Script:
    """Statements are tuples: ("tell", names), ("set", name, text), ("flag", name, value) or ("throw",)."""

    def __init__(self, language, *statements):
        self.language, self.statements = language, statements

    def __str__(self):
        return "\n".join(line for name, *rest in self.statements
                         for line in getattr(self, "write_" + name)(*rest))

    def write_tell(self, names):
        for name in names:
            text = Text(f"~{name}=", [name]).write(self.language)
            yield f"Action.Echo {text}" if self.language == "VBScript" else f"Action.Echo({text})"

    def write_set(self, name, text):
        yield f"{'KWVariables.' if self.language == 'Python' else ''}{name} = {text.write(self.language)}"

    def write_flag(self, name, value):
        yield f"{name} = {str(value).lower() if self.language == 'JavaScript' else value}"

    def write_throw(self):
        yield {"JavaScript": "throw new Error('no')", "VBScript": 'Err.Raise 5, "a", "no"',
               "Python": "raise ValueError('no')"}[self.language]

    def run(self, scope, step, flags=None):
        for name, *rest in self.statements:
            if name == "tell":
                step.texts += [f"~{variable}={scope.get(variable)}".splitlines()[0] for variable in rest[0]]
            elif name == "set":
                scope.set(rest[0], rest[1].evaluate(scope, True))
            elif name == "flag":
                flags[rest[0]] = rest[1]
            else:
                raise Failure


class Condition:
    def __init__(self, language, text, is_equal, value):
        self.language, self.text, self.is_equal, self.value = language, text, is_equal, value

    def __str__(self):
        operator = {"VBScript": ["<>", "="]}.get(self.language, ["!=", "=="])[self.is_equal]
        return f"{self.text.write(self.language)} {operator} {json.dumps(self.value)}"

    def evaluate(self, scope):
        return (self.text.evaluate(scope, True) == self.value) == self.is_equal


# What makes a run leave its place.

class Failure(Exception):
    is_fatal = False  # past the try blocks of its target

    def __init__(self, name=""):
        super().__init__()
        self.name = name  # of the action that has failed


class RunStopped(Exception):
    def __init__(self, result, name=""):
        super().__init__()
        self.result, self.name = result, name


class TargetLeft(Exception):
    pass


class LoopLeft(Exception):
    pass


class FatalError(Exception):
    """Ends a target past its try blocks. What waits in them joins the departure."""

    def __init__(self, name):
        super().__init__()
        self.departure = Failure(name)


class Untried(Exception):
    """The project is too large, or what is left of it makes no sense."""


# The run.

class Scope:
    def __init__(self, variables, parent=None):
        self.variables = variables
        self.values = {name: variable.default for name, variable in variables.items()}
        self.kept = {}  # for the next run, where a program has failed that gave the value
        self.parent = parent

    def find(self, name):
        scope = self
        while scope and name not in scope.values:
            scope = scope.parent
        return scope

    def find_known(self, name):
        scope = self.find(name)
        if not scope:
            raise Untried
        return scope

    def get(self, name, is_in_script=True):
        """A reference in a text reads a macro as if its text stood there."""
        scope = self.find_known(name)
        value = scope.values[name]
        return value.evaluate(scope if is_in_script else self) if isinstance(value, Text) else value

    def set(self, name, value):
        scope = self.find_known(name)
        if len(value) > LONGEST_TEXT:
            raise Untried
        kind = scope.variables[name].kind
        if value in ("True", "False") and kind != "btString":
            raise Untried  # it is no text then, and each language writes it in a way of its own
        if kind == "btInteger":
            if value and not isinstance(read_value(value), int):
                raise Failure
            value = str(int(value or 0))
        if not isinstance(scope.values[name], Text):  # a macro stays what it is
            scope.values[name] = value
        scope.kept.pop(name, None)


class Step:
    def __init__(self, name, status="Completed"):
        self.name = name
        self.status = status
        self.is_answered = False
        self.texts = []
        self.steps = []

    def walk(self):
        yield self
        for step in self.steps:
            yield from step.walk()

    def answer_errors(self):
        """Of the steps in it: they count no more."""
        for step in self.steps:
            step.is_answered = True
            step.answer_errors()

    def get_lines(self, indent=""):
        answer = ["answered"] if self.is_answered and self.status == "Error" else []
        yield indent + " ".join([self.name, self.status, *answer, *self.texts])
        lines = (line for step in self.steps for line in step.get_lines(indent + "  "))
        # Which branch does what is open where all take their work from the same queue.
        yield from sorted(lines) if self.name == TEAM else lines


def describe_history(result, *counts):
    names = "completed", "skipped", "failed", "failed and ignored", "in all"
    return f"Result {result:d}, steps: " + ", ".join(f"{count} {name}" for count, name in zip(counts, names))


def read_value(text):
    """What a comparison takes it for."""
    if re.fullmatch(r" *[+-]?\$[\da-fA-F]+ *", text):
        raise Untried  # a hexadecimal number
    if not re.fullmatch(r" *[+-]?\d+ *", text):
        return text
    if abs(int(text)) < 2**63:
        return int(text)
    return text if math.isinf(float(text)) else float(text)


def read_flag(text):
    value = read_value(text)
    return {"true": True, "false": False}.get(text.lower()) if isinstance(value, str) else bool(value)


def get_action_before(siblings, action, is_wanted):
    before = reversed(siblings[:siblings.index(action)])
    return next((other for other in before if other.is_enabled and is_wanted(other)), None)


NUMERIC = {"=": operator.eq, "<>": operator.ne, "<": operator.lt, "<=": operator.le, ">": operator.gt,
           ">=": operator.ge}
TEXTUAL = {"is in": lambda left, right: bool(left) and left in right,
           "starts with": lambda left, right: left.lower().startswith(right.lower()),
           "ends with": lambda left, right: left.lower().endswith(right.lower())}
OPPOSITES = {"is not in": "is in", "does not start with": "starts with", "does not end with": "ends with"}
OPERATORS = *NUMERIC, *TEXTUAL, *OPPOSITES


def compare(left, name, right):
    """Numbers as such, and texts without their case."""
    if name in OPPOSITES:
        return not compare(left, OPPOSITES[name], right)
    if name in TEXTUAL:
        return TEXTUAL[name](left, right)
    values = read_value(left), read_value(right)
    if any(isinstance(value, str) for value in values):
        values = read_flag(left), read_flag(right)
    if None in values:
        values = left.lower(), right.lower()
    return NUMERIC[name](*values)


def is_empty(parent):
    return all(action.kind == "comment" or not action.is_enabled for action in parent.children)
