"""The server: offers the tools of tools.py to agents."""

import protocol
import tools  # noqa: F401 (each tool names itself to the protocol)

protocol.serve()
