#pragma once
#include "base/DString.h"

// Libraries that are loaded while the program runs; in pda/.

void* OpenSharedLibrary(const char* path, DString& reason);  // binds all symbols at once; null: it can't be
void CloseSharedLibrary(void* library);
void* GetProcAddressK(void* library, const char* name);  // one leading "_" is dropped; null: not there
