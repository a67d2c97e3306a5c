"""What trials of whole builds share: projects as text, and the seeds of the random ones."""

import argparse
import concurrent.futures
import itertools
import pathlib
import re
import shutil
import sys
import tempfile
import time

ROOT = pathlib.Path(__file__).resolve().parent.parent
WAIT = 120  # seconds until a host counts as hanging
AT_ONCE = 4


def quote(value):
    return '"' + re.sub(r'(["+=>\\])', r"\\\1", str(value)) + '"'


def node(kind, *children, **properties):
    lines = [kind, "begin"]
    for name, value in properties.items():
        if name == "script":
            lines += [f"{name} >", "beginscript", value, "endscript"]
        else:
            lines.append(f"{name} = " + " +\n".join(map(quote, str(value).split("\n"))))
    return "\n".join([*lines, *children, "end"])


def script(text, language="JavaScript", name="BeforeAction"):
    return node("action.script", name=name, scriptlanguage=language, script=text)


def get_seeds(arguments, count):
    if arguments.seed is not None:
        return [arguments.seed]
    if arguments.seconds is None:
        return range(count)
    end = time.monotonic() + arguments.seconds
    return itertools.takewhile(lambda _: time.monotonic() < end, itertools.count(time.time_ns() // 1000000))


def run_all(seeds, run_one):
    """The seeds with the results of their runs, of which some are under way at the same time."""
    with concurrent.futures.ThreadPoolExecutor(AT_ONCE) as pool:
        under_way = {}
        for seed in seeds:
            under_way[seed] = pool.submit(run_one, seed)
            if len(under_way) == AT_ONCE:
                first = next(iter(under_way))
                yield first, under_way.pop(first).result()
        for seed, result in under_way.items():
            yield seed, result.result()


def run_trial(text, count, get_faults):
    """Ends the program. `get_faults` takes the host, a seed and a folder of its own."""
    parser = argparse.ArgumentParser(description=text, formatter_class=argparse.RawDescriptionHelpFormatter)
    parser.add_argument("--host", default=ROOT / "Build/release/Host/lumra", help="of another build")
    parser.add_argument("--seconds", type=int)
    parser.add_argument("--seed", type=int)
    parser.add_argument("--keep", action="store_true", help="keeps the folders")
    arguments = parser.parse_args()
    place = pathlib.Path(tempfile.mkdtemp(prefix="Trial."))
    has_failed = False

    def run_one(seed):
        folder = place / str(seed)
        folder.mkdir()
        faults = get_faults(arguments.host, seed, folder)
        if not arguments.keep:
            shutil.rmtree(folder)
        return faults

    for seed, faults in run_all(get_seeds(arguments, count), run_one):
        for fault in faults:
            print(f"--seed {seed}: {fault}", flush=True)
        has_failed = has_failed or bool(faults)
    if arguments.keep:
        print(f"See {place}")
    else:
        place.rmdir()
    sys.exit(has_failed)
