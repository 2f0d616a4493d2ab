#!/usr/bin/env python3
"""Tells left, top, width and height that Chromium gives each box of boxes.txt: measure_boxes.py FONT."""

import json
import pathlib
import re
import subprocess
import sys
import tempfile

PAGE = """<!doctype html><meta charset=utf-8><style>
@font-face {{ font-family: Ours; src: url({font}); font-weight: 100 900; font-style: oblique 0deg 10deg }}
* {{ box-sizing: border-box; min-width: 0; min-height: 0; margin: 0; border: 0 solid }}
::-webkit-scrollbar {{ width: 12px; height: 12px }}
section {{ position: absolute; left: 0; top: 0; width: 800px; height: 600px; font: 20px/24px Ours;
           font-feature-settings: "liga" 0, "calt" 0; font-optical-sizing: none; text-rendering: geometricPrecision }}
</style>{trees}<script>
onload = () => document.body.textContent = JSON.stringify([...document.querySelectorAll("div")].map(box => {{
    const area = box.getBoundingClientRect();
    return [area.x, area.y, area.width, area.height];
}}));
</script>"""

trees, depth = "<section>", 0
for line in pathlib.Path(__file__).with_name("boxes.txt").read_text().splitlines():
    is_box = bool(line) and line[0] != "#"
    own_depth = (len(line) - len(line.lstrip())) // 2
    trees += "</div>" * (depth - own_depth)
    depth = own_depth + is_box
    if is_box:
        style, _, text = line.partition(" | ")
        trees += f'<div style="{style}">{text}'
    else:
        trees += "</section><section>"

with tempfile.NamedTemporaryFile("w", suffix=".html") as page:
    page.write(PAGE.format(font=pathlib.Path(sys.argv[1]).resolve().as_uri(), trees=trees))
    page.flush()
    shown = subprocess.run(["chromium", "--headless", "--no-sandbox", "--allow-file-access-from-files", "--dump-dom", page.name],
                           check=True, capture_output=True, text=True).stdout
for area in json.loads(re.search(r"\[\[.*\]\]", shown)[0]):
    print(*area)
