"""Tests of the application as its user meets it: over its pages, with data of their own. Run them with: python3 tests.py"""

import os
import tempfile
import threading
import unittest
import urllib.error
import urllib.parse
import urllib.request
from http.server import ThreadingHTTPServer
from pathlib import Path

folder = tempfile.TemporaryDirectory()
os.environ["DATA"] = folder.name  # before the program is read: the user's own data is never touched

import server


class Quiet(server.Handler):
    def log_message(self, *words):
        pass


class ApplicationTest(unittest.TestCase):
    def setUp(self):
        for file in Path(folder.name).iterdir():
            file.unlink()
        server.prepare()
        self.running = ThreadingHTTPServer(("127.0.0.1", 0), Quiet)
        threading.Thread(target=self.running.serve_forever, daemon=True).start()

    def tearDown(self):
        self.running.shutdown()
        self.running.server_close()

    def ask(self, path, form=None, **headers):
        """The status and the page that a browser would show in the end."""
        request = urllib.request.Request(
            f"http://localhost:{self.running.server_port}{path}",
            urllib.parse.urlencode(form).encode() if form is not None else None,
            headers,
        )
        try:
            with urllib.request.urlopen(request) as answer:
                return answer.status, answer.read().decode()
        except urllib.error.HTTPError as error:
            with error:
                return error.code, error.read().decode()

    def test_a_note_is_kept_until_it_is_deleted(self):
        self.assertIn("Nothing yet", self.ask("/")[1])
        self.assertIn("Buy milk", self.ask("/notes", {"text": " Buy milk "})[1])
        server.prepare()  # as after a restart
        self.assertIn("Buy milk", self.ask("/")[1])
        self.assertNotIn("Buy milk", self.ask("/notes/delete", {"id": 1})[1])

    def test_odd_texts_are_kept_as_they_are(self):
        self.assertEqual(self.ask("/notes", {"text": "  "})[0], 400)
        self.assertIn("&lt;b&gt; &#x27;; DROP TABLE notes", self.ask("/notes", {"text": "<b> '; DROP TABLE notes"})[1])

    def test_other_sites_are_kept_out(self):
        self.assertEqual(self.ask("/notes", {"text": "Spam"}, Origin="http://elsewhere.test")[0], 403)
        self.assertEqual(self.ask("/", Host="elsewhere.test")[0], 403)
        self.assertEqual(self.ask("/nowhere")[0], 404)


if __name__ == "__main__":
    unittest.main()
