"""The tools. This one is an example: write the connector's own in its place."""

import json
import os
import urllib.error
import urllib.parse
import urllib.request

from protocol import tool


def fetch(address, method="GET", body=None, **query):
    """What a service answers, read as JSON. Its errors are raised in a sentence."""
    if query:
        address += "?" + urllib.parse.urlencode(query)
    headers = {"Accept": "application/json", "User-Agent": "connector/1.0"}
    if key := os.environ.get("SERVICE_KEY"):
        headers["Authorization"] = "Bearer " + key
    if body is not None:
        headers["Content-Type"] = "application/json"
    request = urllib.request.Request(address, json.dumps(body).encode() if body is not None else None, headers, method=method)
    try:
        with urllib.request.urlopen(request, timeout=30) as reply:
            return json.load(reply)
    except urllib.error.HTTPError as problem:
        with problem:
            raise RuntimeError(f"The service answered {problem.code}: {problem.read(500).decode(errors='replace')}") from None
    except urllib.error.URLError as problem:
        raise RuntimeError(f"The service can't be reached: {problem.reason}") from None


@tool("Counts the words of a text. Use it to see that the connector works.", changes=False, text="The text")
def count_words(text: str):
    return f"{len(text.split())} words"
