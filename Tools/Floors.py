#!/usr/bin/env python3
"""Shows the folders of the library by floor. Each includes only what stands above it here; a circle
ends this with 1."""
import collections
import pathlib
import re
import sys

root = pathlib.Path(__file__).parent.parent


def room(path):
    parts = path.parts[1:]
    if parts[0] != "Core":
        return parts[0]
    # Application and Startup are files, not folders.
    return "Core/" + (parts[1] if len(parts) > 2 else re.match("Application|[A-Za-z]+", parts[1])[0])


includes = collections.defaultdict(set)
for file in (root / "Lumra").rglob("*"):
    if file.suffix in (".h", ".cpp"):
        here = room(file.relative_to(root))
        for name in re.findall('#include "(Lumra/.+)"', file.read_text()):
            includes[here].add(room(pathlib.Path(name)))
        includes[here].discard(here)

floor = 0
while includes:
    lowest = sorted(here for here in includes if not includes[here] & includes.keys())
    if not lowest:
        sys.exit("These include one another: " + ", ".join(sorted(includes)))
    floor += 1
    print(floor, *lowest)
    for here in lowest:
        del includes[here]
