#!/usr/bin/env python3
"""Checks how the game's code is laid out: a folder includes only those below it, and no two variables share a byte.

Called with the compiler and its flags, which tell the size of each variable.
"""
import concurrent.futures
import pathlib
import re
import subprocess
import sys

floors = "library core sound scene text track vehicle saves race menus hud results battle frontend loop".split()
declaration = re.compile(r"^(?:inline )?(?:constexpr|const) [\w:]+(?:<[^;{]*>)?\s+(\w+ ?\{ ?0x8[^;]*);", re.M)
game = pathlib.Path("src/game")

# How many bytes a variable holds in the game's memory. A table of open length counts with its first element, and a record of
# several places with a word for each.
rooms = """
template <class T> constexpr u64 room = 4;
template <class T> constexpr u64 room<guest::Global<T>> = sizeof(T);
template <class T> constexpr u64 room<guest::Global<T[]>> = sizeof(T);
template <class T> constexpr u64 room<guest::Live<T>> = sizeof(T);
template <class T> constexpr u64 room<guest::Ptr<T>> = sizeof(T);
template <> constexpr u64 room<guest::Ptr<void>> = 0;
"""


def includes_from_above():
    for path in sorted(game.glob("*/**/*.*")):
        own = path.relative_to(game).parts[0]
        for other in re.findall(r'#include "game/(\w+)/', path.read_text()):
            if floors.index(other) > floors.index(own):
                yield f"{path} includes {other}, which stands above {own}"


def questions_about(path):
    """Lines of C++ that make the compiler tell of each variable."""
    text = path.read_text()
    for found in declaration.finditer(text):
        space = re.findall(r"^namespace ([\w:]+) \{", text[: found.start()], re.M)[-1]
        space = space if space.startswith("game") else f"game::{space}"
        for name, addresses in re.findall(r"(\w+) ?\{ ?(0x[^}]*)\}", found[1]):
            for address in re.findall(r"0x8\w+", addresses):
                yield (f'namespace {space} {{ void size_of_{name}_{address}() {{ asm("#@ {address} %c0 {space} {name} ({path})" '
                       f'::"i"(room<std::remove_cv_t<decltype({name})>>)); }} }}')


def variables_of(paths):
    """Their addresses, sizes, overlays and names."""
    lines = [line for path in paths for line in questions_about(path)]
    if not lines:
        return []
    source = "\n".join([f'#include "{path}"' for path in paths] + [rooms] + lines)
    code = subprocess.run(sys.argv[1:] + "-I. -w -S -o - -x c++ -".split(), input=source, text=True, check=True,
                          stdout=subprocess.PIPE).stdout
    return [(int(address, 16), int(size), space, name)
            for address, size, space, name in re.findall(r"#@ (\S+) (\d+) (\S+) (.*)", code)]


def files_with_variables(folder):
    return [path for path in sorted(folder.glob("*.cpp")) if declaration.search(path.read_text())]


def overlaps():
    # All headers at once, so that the compiler also finds a name that two of them give to different things. The files of a
    # folder make one, as in the build.
    units = [sorted(game.rglob("*.h")), *map(files_with_variables, game.rglob("*/"))]
    with concurrent.futures.ThreadPoolExecutor(8) as pool:
        variables = sorted(sum(pool.map(variables_of, units), []))
    assert variables
    for i, (address, size, space, name) in enumerate(variables):
        for other_address, _, other_space, other in variables[i + 1:]:
            take_turns = address >= 0x8038A400 and {space, other_space} == {"game::frontend", "game::battle"}
            if other_address < address + size and not take_turns:
                yield f"{name} and {other} both hold 0x{other_address:08X}"


faults = [*includes_from_above(), *overlaps()]
print(*faults, sep="\n")
sys.exit(bool(faults))
