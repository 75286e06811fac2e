// One reader under libFuzzer: fuzz READER [LIBFUZZER OPTION…]. Without a name it lists them all.
#include <cstdio>

#include "fuzz/Readers.h"

extern "C" int LLVMFuzzerRunDriver(int* argc, char*** argv, int (*feed)(const uint8_t* bytes, size_t count));

namespace {
const Reader* reader;
}

int main(int argc, char** argv) {
    if (argc < 2) {
        for (const Reader& each : AllReaders()) std::puts(each.name);
        return 0;
    }
    reader = FindReader(argv[1]);
    if (!reader) return std::fprintf(stderr, "There is no reader %s.\n", argv[1]), 2;
    Feed(*reader, "");  // loads the program's data, and the plug-in
    argv[1] = argv[0], argv++, argc--;
    return LLVMFuzzerRunDriver(&argc, &argv, [](const uint8_t* bytes, size_t count) {
        Feed(*reader, {reinterpret_cast<const char*>(bytes), count});
        return 0;
    });
}
