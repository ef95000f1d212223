#!/usr/bin/env python3
"""Runs the script of a transcript and writes the program's present answers into it.

    tests/write_transcript.py build/release/bin/quvcad-session tests/sessions/NAME.txt

The lines that begin with ">" are the script, and stay. All other lines are replaced by what
the program prints. Check these changes before you commit them.
"""
import itertools
import os
import pathlib
import shutil
import subprocess
import sys
import tempfile

TITLE = " - quvCAD 2027"  # the end of the window's title, which is printed after each answer


def answers(tool, script, files):
    """Yields what the program prints at its start, and then after each line of the script."""
    with tempfile.TemporaryDirectory() as root:
        work = pathlib.Path(root, "work")
        shutil.copytree(files, work) if files.is_dir() else work.mkdir()
        environment = {**os.environ, "HOME": root, "TMPDIR": "../tmp"}
        pathlib.Path(root, "tmp").mkdir()
        text = "".join(f"{line}\n!title\n" for line in ["!#", *script])
        done = subprocess.run([tool], input=text, capture_output=True, text=True, cwd=work, env=environment)
    sys.stderr.write(done.stderr)
    printed = iter(done.stdout.splitlines(keepends=True))

    def until_title():
        return "".join(itertools.takewhile(lambda line: not line.rstrip().endswith(TITLE), printed))

    for line in ["!#", *script]:
        answer = until_title()
        if line == "!title":
            answer = next(printed, "")
        yield answer


tool, transcript = os.path.abspath(sys.argv[1]), pathlib.Path(sys.argv[2]).absolute()
script = [line[2:] for line in transcript.read_text().splitlines() if line == ">" or line.startswith("> ")]
printed = list(answers(tool, script, transcript.with_suffix("")))
with transcript.open("w") as out:
    out.write(printed[0])
    for line, answer in zip(script, printed[1:]):
        out.write(f"> {line}\n{answer}" if line else f">\n{answer}")
