#pragma once
#include <string>

// The program's companions, started by their path and never through a shell.

// What one writes when it is started with that argument. "": it can't be started, fails, or takes longer than
// `ms`; then it is ended.
std::string OutputOf(const char* program, const char* argument, int ms);

// Another program goes on in this one's place, with the same arguments. It returns only when that can't be.
void BecomeProgram(const char* program, char** arguments);
