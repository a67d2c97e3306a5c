#!/usr/bin/env python3
"""Shows the folders of the library by floor. Each includes only what stands above it here. Ends with
1 for a circle, and when the map in Lumra/Core/README.md has another order."""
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

# On the map, where the top comes first, each includes only what stands in its row or below that.
rows = re.findall(r"^\| (`.+?) \|", (root / "Lumra/Core/README.md").read_text(), re.MULTILINE)
places = {"Core/" + name: place for place, row in enumerate(rows) for name in re.findall(r"\w+", row)}
places["Core/Interfaces"] = len(rows)
for here in includes:
    if here.startswith("Core/") and here not in places:
        sys.exit(f"The map in Lumra/Core/README.md lacks {here}")
    for there in includes[here] & places.keys():
        if places[there] < places.get(here, len(rows)):
            sys.exit(f"{here} includes {there}, which stands above it in Lumra/Core/README.md")

floor = 0
while includes:
    lowest = sorted(here for here in includes if not includes[here] & includes.keys())
    if not lowest:
        sys.exit("These include one another: " + ", ".join(sorted(includes)))
    floor += 1
    print(floor, *lowest)
    for here in lowest:
        del includes[here]
