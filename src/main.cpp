#include "game/sections.h"

int main() { game::register_sections(); }
