"""The command: reads what it is given, and leaves the work to the library."""

import argparse
import sys

from WordCount import count


def main(arguments=None):
    reader = argparse.ArgumentParser(prog="wordcount", description="Counts the words of a text.")
    reader.add_argument("file", nargs="?", help="the text; without one, it is read from the standard input")
    given = reader.parse_args(arguments)
    try:
        if given.file:
            with open(given.file, encoding="utf-8") as file:
                text = file.read()
        else:
            text = sys.stdin.read()
    except (OSError, UnicodeDecodeError) as problem:
        print(f"wordcount: {given.file or 'the input'} can't be read: {problem}", file=sys.stderr)
        return 1
    print(count(text))
    return 0


if __name__ == "__main__":
    sys.exit(main())
