/*
 * Loads shared libraries and looks up their symbols through the system's dynamic loader.
 */
#include "base/SharedLibrary.h"

#include <dlfcn.h>

void* OpenSharedLibrary(const char* path, DString& reason) {
    void* library = dlopen(path, RTLD_NOW | RTLD_LOCAL);
    if (!library) reason = dlerror();
    return library;
}

void CloseSharedLibrary(void* library) { dlclose(library); }

void* GetProcAddressK(void* library, const char* name) {
    // One leading underscore is skipped: "_Init" looks up "Init".
    return library ? dlsym(library, name + (*name == '_')) : nullptr;
}
