#include "renderer/present/frame_layout.h"

#include <atomic>

namespace Vantor {

static std::atomic<bool> fillsWindow = false;

void set_frame_fills_window(bool fills) { fillsWindow = fills; }
bool frame_fills_window() { return fillsWindow; }

}
