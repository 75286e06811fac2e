#pragma once
#include "base/DString.h"

namespace downloader {

// The two programs come with the main one, and newer copies of them from the service, into "bin" of the
// common folder. The newest one runs.

// First thing in `main`. Answers "--version", and lets a newer copy run in this program's place with the same
// arguments. True: the program has to end, with `exitCode`.
bool HandOver(int argc, char** argv, int& exitCode);

// The file of the second program. A copy that won't start is removed.
DString SecondProgram();

// Puts the programs of a package in place, each whole. False: it holds none, or they can't be written.
bool InstallPackage(const char* package, DString& error);

}  // namespace downloader
