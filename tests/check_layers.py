"""Holds every #include of src against the order of the layers."""
import pathlib
import re
import sys

LAYERS = ["base", "platform", "model", "display", "formats", "commands", "app", "ui"]

source = pathlib.Path(sys.argv[1])
wrong = []
for file in sorted(source.rglob("*")):
    if file.suffix not in (".h", ".cpp") or file.parent == source:
        continue
    layer = file.relative_to(source).parts[0]
    for number, line in enumerate(file.read_text().splitlines(), 1):
        include = re.match(r'\s*#include "(\w+)/', line)
        if include and LAYERS.index(include[1]) > LAYERS.index(layer):
            wrong.append(f"{file}:{number}: {layer} may not include {include[1]}")
print("\n".join(wrong) or "every include points downwards")
sys.exit(bool(wrong))
