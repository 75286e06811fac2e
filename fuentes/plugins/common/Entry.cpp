// The entry points that are the same in every plug-in.
#include "plugins/Include_DLL_PlugInMapas.h"

int VarnoPlugIn_Version() { return PLUGIN_Version; }
bool VarnoPlugIn_Init(int*) { return true; }
int VarnoPlugIn_GetCodepage() { return PLUGIN_CodePageUtf8; }
