#include "app/program.h"

int main(int argc, char** argv) { dravik::run_program({argv + 1, argv + argc}); }
