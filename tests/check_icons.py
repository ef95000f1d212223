"""Checks that every icon that the program names is in a table of src/ui/icons.

An icon that is in no table paints nothing, without an error. The program names icons as
`.icon = "key"`, or as the first argument of icon(…), icon_button(…), icon_toggle(…) and
paint_icon(…).
"""
import pathlib
import re
import sys

source = pathlib.Path(sys.argv[1])
drawn = set()
for table in (source / "ui/icons").glob("*_icons.cpp"):
    for keys in re.findall(r'^        \{"([a-z_ ]+)",', table.read_text(), re.MULTILINE):
        drawn.update(keys.split())

named = re.compile(r"(?:\.icon = (?!tools::icon_of)|\b(?:paint_)?icon(?:_button|_toggle)?\()([^,;)]*)")
wrong, count = [], 0
for file in sorted(source.rglob("*.cpp")):
    for found in named.finditer(file.read_text()):
        for key in re.findall(r'"([^"]+)"', found[1]):
            count += 1
            if key not in drawn:
                wrong.append(f'{file}: nobody has drawn the icon "{key}"')
print("\n".join(wrong) or f"{count} icons are drawn")
sys.exit(bool(wrong) or not count)
