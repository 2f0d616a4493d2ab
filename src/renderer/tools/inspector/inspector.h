// The renderer's windows for developers. F1 opens them over the running game.
#pragma once

#include "renderer/present/developer_tools.h"

namespace Vantor {

std::unique_ptr<DeveloperTools> createInspector();

}
