/*
 * Finds the file holding this code by asking dladdr about a static variable's address; empty on
 * failure.
 */
#include "base/ThisModule.h"

#include <dlfcn.h>

#include <filesystem>

std::string FileOfThisModule() {
    static const char kWithinModule = 0;
    Dl_info module{};
    if (!dladdr(&kWithinModule, &module) || !module.dli_fname) return {};
    std::error_code error;
    return std::filesystem::absolute(module.dli_fname, error).lexically_normal();
}
