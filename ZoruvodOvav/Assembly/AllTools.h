#pragma once

#include "Tools/Tools.h"

// Every tool, in the order in which models are told of them. For `Tools::handOver`.
Tools::List allTools();
