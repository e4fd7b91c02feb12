"""Lets the tool run from one file, into which the build packs this folder. Name the package here as it is called."""

import runpy

runpy.run_module("WordCount", run_name="__main__", alter_sys=True)
