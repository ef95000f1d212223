#!/usr/bin/env python3
"""Fills a transcript with what the program answers now, to be read and kept.

    tests/write_transcript.py build/release/bin/quvcad-session tests/sessions/NAME.txt

Only the lines that begin with "> " count; all others are written anew.
"""
import itertools
import os
import pathlib
import shutil
import subprocess
import sys
import tempfile

TITLE = " - quvCAD 2027"  # ends the window's title, which is asked for after each line


def answers(tool, script, files):
    """The lines printed at the start and after each line of the script."""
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
