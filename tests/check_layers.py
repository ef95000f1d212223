"""Checks that every #include in src respects the order of the layers, and that only
ui/toolkit and ui/canvas use ImGui."""
import pathlib
import re
import sys

LAYERS = ["base", "platform", "model", "display", "formats", "commands", "app", "ui"]
# The folders of the layer "display", which have an order of their own.
DISPLAY = ["hatch", "tess", "scene", "search"]
# All other folders lay out their windows with the widgets of ui/toolkit.
MAY_USE_IMGUI = ("ui/toolkit/", "ui/canvas/")

source = pathlib.Path(sys.argv[1])
wrong = []
for file in sorted(source.rglob("*")):
    if file.suffix not in (".h", ".cpp") or file.parent == source:
        continue
    name = file.relative_to(source).as_posix()
    layer, part = name.split("/")[:2]
    for number, line in enumerate(file.read_text().splitlines(), 1):
        include = re.match(r'\s*#include ["<](\w+)', line)
        if not include:
            continue
        if include[1] in LAYERS and LAYERS.index(include[1]) > LAYERS.index(layer):
            wrong.append(f"{file}:{number}: {layer} may not include {include[1]}")
        inside = re.match(r'\s*#include "display/(\w+)/', line)
        if inside and layer == "display" and DISPLAY.index(inside[1]) > DISPLAY.index(part):
            wrong.append(f"{file}:{number}: {part} may not include {inside[1]}")
        inner = include[1].startswith("imgui") or "ui/toolkit/inside.h" in line
        if inner and not name.startswith(MAY_USE_IMGUI):
            wrong.append(f"{file}:{number}: use the widgets of ui/toolkit instead")
print("\n".join(wrong) or "every include points downwards")
sys.exit(bool(wrong))
