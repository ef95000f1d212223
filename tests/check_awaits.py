"""Checks that each co_await is a statement of its own.

g++ 12 destroys some temporaries of an expression with a co_await twice, without a warning.
These forms have no such temporaries:
    co_await other(…);   x = co_await other(…);   x = (co_await prompt).point();
"""
import pathlib
import re
import sys

ALONE = re.compile(r"(?:[;{})=]|co_return|else)\s*"
                   r"(?:co_await\s+[\w.]+(?:\([^;]*\))?|\(co_await\s+\w+\)(?:\.\w+(?:\([^()]*\))?)+)\s*(?=;)")

wrong = []
for file in sorted(pathlib.Path(sys.argv[1]).rglob("*.cpp")):
    code = re.sub(r"//.*", "", file.read_text())
    fine = [range(*found.span()) for found in ALONE.finditer(code)]
    for found in re.finditer(r"\bco_await\b", code):
        if not any(found.start() in span for span in fine):
            line = code.count("\n", 0, found.start()) + 1
            wrong.append(f"{file}:{line}: give this co_await a statement of its own")
print("\n".join(wrong) or "every co_await stands alone")
sys.exit(bool(wrong))
