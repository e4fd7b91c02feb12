"""Speaks with agents over the standard input and output, one JSON message a line. Leave it as it is: the tools are in tools.py."""

import inspect
import json
import sys
import typing

VERSION = "2025-06-18"
KINDS = {str: "string", int: "integer", float: "number", bool: "boolean"}

tools = {}


def tool(description, changes, **about):
    """Offers a function to agents. Its parameters are the tool's input, each with its type (str, int, float, bool or list[str]) and, in
    `about`, with what it is; those that have a value already may be left out. It returns the text that the agent reads. What it raises
    reaches the agent as an error, in its own words."""

    def offer(function):
        properties, required = {}, []
        types = typing.get_type_hints(function)
        for name, parameter in inspect.signature(function).parameters.items():
            kind = types.get(name, str)
            schema = {"type": KINDS[kind]} if kind in KINDS else {"type": "array", "items": {"type": "string"}}
            properties[name] = {**schema, "description": about[name]}
            if parameter.default is parameter.empty:
                required.append(name)
        tools[function.__name__] = function, {
            "name": function.__name__,
            "description": description,
            "inputSchema": {"type": "object", "properties": properties, "required": required},
            "annotations": {"readOnlyHint": not changes},
        }
        return function

    return offer


def call(name, given):
    if name not in tools:
        return {"content": [{"type": "text", "text": f"There's no tool called {name}."}], "isError": True}
    try:
        text, failed = str(tools[name][0](**given)), False
    except Exception as problem:
        text, failed = str(problem) or type(problem).__name__, True
    return {"content": [{"type": "text", "text": text}], "isError": failed}


def answer(method, given):
    """The result of a request, or nothing when the method isn't known."""
    if method == "initialize":
        return {
            "protocolVersion": given.get("protocolVersion", VERSION),
            "capabilities": {"tools": {}},
            "serverInfo": {"name": "server", "version": "1.0"},
        }
    if method == "tools/list":
        return {"tools": [described for _, described in tools.values()]}
    if method == "tools/call":
        return call(given.get("name"), given.get("arguments") or {})
    return {} if method == "ping" else None


def serve():
    output, sys.stdout = sys.stdout, sys.stderr  # what tools print would spoil the messages
    output.reconfigure(encoding="utf-8")
    sys.stdin.reconfigure(encoding="utf-8")
    for line in sys.stdin:
        if not line.strip():
            continue
        message = json.loads(line)
        if "id" not in message or "method" not in message:
            continue  # nobody waits for an answer
        result = answer(message["method"], message.get("params") or {})
        reply = {"result": result} if result is not None else {"error": {"code": -32601, "message": "There's no such method."}}
        print(json.dumps({"jsonrpc": "2.0", "id": message["id"], **reply}), file=output, flush=True)
