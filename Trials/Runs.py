#!/usr/bin/env python3
"""Runs random projects beside an interpreter, which tells what must come: the steps in their order, each with
its status, whether its error counts, and what it says of variables, the end of the run and its exit status.

    Trials/Runs.py                     some projects, always the same
    Trials/Runs.py --seconds 3600      new ones, for an hour
    Trials/Runs.py --seed 42 --keep    that one again, and its folder stays

Of a project with a difference it prints the smallest that still has one."""

import contextlib
import copy
import difflib
import os
import re
import sqlite3
import subprocess
import xml.etree.ElementTree

from Interpreter import Interpreter
from Model import Step, Untried, describe_history
from Projects import WAIT, run_trial
from RandomProjects import PACKAGE, Maker, write_project

LONGEST_RUN = 10  # seconds of work, however busy the machine is


def read_steps(element):
    if element.tag == "actionlist":
        step = Step(element.get("name"), "")
    else:
        step = Step(element.get("name").split("  [")[0], element.get("statusText"))
        step.is_answered = element.get("quiet") == "1"
    for child in element:
        if child.tag in ("action", "actionlist"):
            step.steps.append(read_steps(child))
        else:
            lines = (line for text in child.itertext() for line in text.split("\n"))
            step.texts += [line for line in lines if line.startswith("~")]
    if element.get("actionname") == "ASync Action Group":
        step.steps.sort(key=lambda branch: int(branch.name[1:]))
    return step


def get_difference(host, project, folder):
    """What the host does otherwise than the interpreter, if it does. Where something is kept, another run
    finds it."""
    has_kept = any(variable.is_kept for variable in project.variables.values())
    has_kept = has_kept or any(action.kind == "propertyset.savetokwd" for action in project.walk())
    (folder / "ActionDefs").mkdir(exist_ok=True)
    (folder / "ActionDefs/Work.kwap").write_text(PACKAGE)
    for part in [project, *project.parts]:
        (folder / f"{part.name}.kwp8").write_text(write_project(part))
        (folder / f"{part.name}.kwpInf").unlink(missing_ok=True)
    kept = {}
    for _ in range(1 + has_kept):
        interpreter = Interpreter(project, kept)
        expected = interpreter.run()
        kept = interpreter.get_kept()
        found = run_host(host, folder)
        if found != expected:
            return describe(expected, found)
    return ""


def run_host(host, folder):
    file, log = folder / "Runs.kwp8", folder / "Runs.xml"
    with open(folder / "Output.txt", "w+", encoding="utf-8") as output:
        result = subprocess.run(
            ["sh", "-c", f'ulimit -t {LONGEST_RUN}; exec "$@"', "sh", host, file, "--log", log], check=False,
            env={**os.environ, "HOME": str(folder)}, stdout=output, stderr=subprocess.PIPE, text=True,
            timeout=WAIT, stdin=subprocess.DEVNULL)
        if result.returncode not in (0, 1):  # -9 for a run without end
            return [f"Exit status {result.returncode}: {result.stderr}"]
        output.seek(0)
        end = re.findall("^(?:Run succeeded|Run failed.*)", output.read(), re.MULTILINE)[-1]
    targets = xml.etree.ElementTree.parse(log).getroot()
    lines = [line for target in targets.findall("actionlist") for line in read_steps(target).get_lines()]
    return [*lines, end, f"Exit status {result.returncode}", read_history(folder / "Runs.kwl8")]


def read_history(file):
    """Of the latest run. The table has the name of the file."""
    with contextlib.closing(sqlite3.connect(f"file:{file}?immutable=1", uri=True)) as archive:
        row = archive.execute(f"""SELECT Result, SuccessfulActions, SkippedActions, ErrorActions,
            IgnoredActions, TotalActions FROM "{file.stem}:KWBuildHistory"
            ORDER BY LogID DESC LIMIT 1""").fetchone()
    return describe_history(*row)


def describe(expected, found):
    lines = [line for line in difflib.ndiff(expected, found) if line[0] != "?"]
    return "\n".join(["What must come has -, what came instead has +:", *lines])


def get_smaller(project):
    """The project with one thing less, in all ways."""
    def change(place, edit):
        smaller = copy.deepcopy(project)
        edit(next(action for at, action in enumerate(smaller.walk()) if at == place))
        return smaller

    called = {"Default"} | {action.properties.get("target") for action in project.walk()}
    called |= {call.properties["target"] for target in project.walk() for call in target.dependencies}
    included = {action.properties.get("part") for action in project.walk()}
    for i, part in enumerate(project.parts):
        if part.name not in included:
            yield change(0, lambda parent, i=i: parent.parts.pop(i))
    for place, action in enumerate(project.walk()):
        for i, child in enumerate(action.children):
            if action.kind == "block" and (child.kind in ("try", "end") or len(action.children) < 4):
                continue
            if child.name not in called:
                yield change(place, lambda parent, i=i: parent.children.pop(i))
            is_fixed = action.kind in ("block", "project", "group.parallel") or child.kind == "block"
            if child.children and not is_fixed:
                yield change(place, lambda parent, i=i: parent.children.__setitem__(
                    slice(i, i + 1), parent.children[i].children))
        for part in "before", "after", "condition", "on_retry":
            if getattr(action, part) and action.kind != "while":
                yield change(place, lambda parent, part=part: setattr(parent, part, None))
        for name in ("ignorefailure", "maxretryattempts", "limitthreads", "resetdependencychain",
                     "failifactionlistempty"):
            if action.properties.get(name):
                yield change(place, lambda parent, name=name: parent.properties.pop(name))
        for name in action.variables:
            yield change(place, lambda parent, name=name: parent.variables.pop(name))
        for name in "values", "dependencies", "monitors", "terms":
            items = getattr(action, name)
            for i in range(len(items) if name != "terms" or len(items) > 1 else 0):
                yield change(place, lambda parent, name=name, i=i: getattr(parent, name).pop(i))


def shrink(host, project, folder):
    """The smallest project that still shows a difference, and that."""
    difference = get_difference(host, project, folder)
    has_shrunk = True
    while has_shrunk:
        has_shrunk = False
        for smaller in get_smaller(project):
            try:
                other = get_difference(host, smaller, folder)
            except Untried:
                continue
            if other:
                project, difference, has_shrunk = smaller, other, True
                break
    return project, difference


def get_faults(host, seed, folder):
    project = Maker(seed).make_project()
    try:
        difference = get_difference(host, project, folder)
    except Untried:
        return []
    if not difference:
        return []
    project, difference = shrink(host, project, folder)
    get_difference(host, project, folder)  # for who keeps the folder
    files = (f"{part.name}.kwp8:\n{write_project(part)}" for part in [project, *project.parts])
    return ["\n".join([difference, *files])]


if __name__ == "__main__":
    run_trial(__doc__, 100, get_faults)
