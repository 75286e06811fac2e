#pragma once
#include "base/TStringNomFitx.h"

// What the program was started with. The arguments are kept until the window stands, which then opens them.
// "/proto" switches the prototype mode on.

bool Ejecuta_CmdLineP(int argc, char** argv);  // false: go on with the start
// "--help": writes how the program is started.
bool WritesHelp(int argc, char** argv);
// Appends the files named by absolute names; all else is passed over. False while the list is empty.
bool GetFiles_CmdLine(VectorS<TStringNomFitx>& files);
