// main.cpp: the program.
#include "app/startup.h"

int main(int argc, char** argv) { return kdx::RunProgram(argc, argv); }
