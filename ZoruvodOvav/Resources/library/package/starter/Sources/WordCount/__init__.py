"""Counts the words of texts."""


def count(text):
    """How many words a text has: whatever stands between spaces and line ends."""
    return len(text.split())
