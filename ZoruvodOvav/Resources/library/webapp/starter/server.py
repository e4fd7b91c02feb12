"""A small web application: a list of notes. It needs Python 3 and nothing else."""

import html
import os
import sqlite3
import sys
from contextlib import closing
from http.server import BaseHTTPRequestHandler, ThreadingHTTPServer
from pathlib import Path
from urllib.parse import parse_qs, urlsplit

NAME = "Notes"
DATA = Path(os.environ.get("DATA") or Path(__file__).parent / "data")
LARGEST_FORM = 1_000_000  # bytes

# What made the tables, in order. Each entry runs once on every copy of the data, so entries are only ever added at the end.
CHANGES = [
    "CREATE TABLE notes (id INTEGER PRIMARY KEY, text TEXT NOT NULL, made TEXT NOT NULL DEFAULT CURRENT_TIMESTAMP)",
]

STYLE = """
:root { color-scheme: light dark; --accent: #2563eb; font: 17px/1.5 system-ui, sans-serif }
body { max-width: 40rem; margin: 0 auto; padding: 1rem }
h1 { font-size: 1.5rem }
ul { list-style: none; padding: 0 }
li { display: flex; gap: 1rem; align-items: center; padding: .6rem 0; border-bottom: 1px solid #8884 }
li span { flex: 1; overflow-wrap: anywhere }
form.add { display: flex; gap: .5rem }
form.add input { flex: 1; min-width: 0 }
input, button { font: inherit; padding: .5rem .8rem; border-radius: .5rem; border: 1px solid #8888 }
button { cursor: pointer }
form.add button { background: var(--accent); border-color: var(--accent); color: white }
.problem { color: #dc2626 }
"""


def database():
    DATA.mkdir(parents=True, exist_ok=True)
    connection = sqlite3.connect(DATA / "app.db", timeout=10)
    connection.row_factory = sqlite3.Row
    connection.execute("PRAGMA foreign_keys = ON")
    return connection


def prepare():
    """Brings the tables up to date with CHANGES."""
    with closing(database()) as data:
        done = data.execute("PRAGMA user_version").fetchone()[0]
        for number, change in enumerate(CHANGES[done:], done + 1):
            with data:
                data.execute("BEGIN")
                data.execute(change)
                data.execute(f"PRAGMA user_version = {number}")


def text(value):
    """Any value as text that can stand in a page."""
    return html.escape(str(value))


def page(title, body):
    return f"""<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>{text(title)}</title>
<style>{STYLE}</style>
<body>
{body}
</body>
</html>"""


class Problem(Exception):
    """Something that the user can put right. Its words are shown."""


class Redirect(Exception):
    """The page to show after something was changed."""


# Pages: what is shown for a GET. Each takes the database and the values behind the "?" of its address.


def home(data, values):
    notes = data.execute("SELECT id, text FROM notes ORDER BY id DESC").fetchall()
    items = "".join(
        f'<li><span>{text(note["text"])}</span>'
        f'<form method="post" action="/notes/delete"><button name="id" value="{note["id"]}">Delete</button></form></li>'
        for note in notes
    )
    listed = f"<ul>{items}</ul>" if notes else "<p>Nothing yet. Write your first note above.</p>"
    return page(NAME, f"""<h1>{NAME}</h1>
<form class="add" method="post" action="/notes"><input name="text" aria-label="New note" required autofocus><button>Add</button></form>
{listed}""")


# Actions: what a POST changes. Each takes the database and the form, and ends with the page to go to.


def add_note(data, form):
    words = form.get("text", "").strip()
    if not words:
        raise Problem("A note needs some text.")
    data.execute("INSERT INTO notes (text) VALUES (?)", [words])
    raise Redirect("/")


def delete_note(data, form):
    data.execute("DELETE FROM notes WHERE id = ?", [form.get("id", "")])
    raise Redirect("/")


PAGES = {"/": home}
ACTIONS = {"/notes": add_note, "/notes/delete": delete_note}


class Handler(BaseHTTPRequestHandler):
    def do_GET(self):
        self.handle_request(PAGES)

    def do_POST(self):
        self.handle_request(ACTIONS)

    def handle_request(self, routes):
        address = urlsplit(self.path)
        try:
            if not self.is_own():
                return self.answer(403, page("Refused", "<h1>Refused</h1><p>This request came from another site.</p>"))
            if address.path not in routes:
                return self.answer(404, page("Not found", '<h1>Not found</h1><p><a href="/">To the first page</a></p>'))
            values = self.form() if self.command == "POST" else address.query
            values = {name: each[-1] for name, each in parse_qs(values, keep_blank_values=True).items()}
            with closing(database()) as data:
                try:
                    shown = routes[address.path](data, values)
                except Redirect as redirect:
                    data.commit()
                    return self.answer(303, "", {"Location": str(redirect)})
            self.answer(200, shown)
        except Problem as problem:
            self.answer(400, page("Not done", f'<h1>Not done</h1><p class="problem">{text(problem)}</p><p><a href="/">Back</a></p>'))
        except Exception:
            self.answer(500, page("Sorry", "<h1>Sorry</h1><p>Something went wrong. What was there before is unchanged.</p>"))
            raise

    def is_own(self):
        """Pages of other sites may send forms here, and read answers under a name of their own: neither is let in."""
        host = self.headers.get("Host", "")
        origin = self.headers.get("Origin")
        return host.rsplit(":", 1)[0] in ("localhost", "127.0.0.1", "[::1]") and origin in (None, f"http://{host}")

    def form(self):
        length = int(self.headers.get("Content-Length") or 0)
        contents = self.rfile.read(min(length, LARGEST_FORM))
        if length > LARGEST_FORM:
            left = length - LARGEST_FORM
            while left > 0 and (piece := self.rfile.read(min(left, 65536))):
                left -= len(piece)  # a browser shows no answer before it has sent everything
            raise Problem("That is too long to keep.")
        return contents.decode("utf-8", "replace")

    def answer(self, status, body, headers={}):
        contents = body.encode()
        self.send_response(status)
        for name, value in {"Content-Type": "text/html; charset=utf-8", "Content-Length": str(len(contents)), **headers}.items():
            self.send_header(name, value)
        self.end_headers()
        self.wfile.write(contents)


if __name__ == "__main__":
    prepare()
    server = ThreadingHTTPServer((os.environ.get("HOST", "127.0.0.1"), int(os.environ.get("PORT", "8000"))), Handler)
    print(f"{NAME} is at http://localhost:{server.server_port}/", file=sys.stderr, flush=True)
    server.serve_forever()
