#pragma once

// Marks a hot loop to be compiled for several kinds of processor; the program picks one as it is loaded.
// The checkers aren't ready at that moment, and other processors than x86 have no such kinds.
#if defined(__x86_64__) && !defined(__SANITIZE_THREAD__) && !defined(__SANITIZE_ADDRESS__)
#define CPU_CLONES(...) [[gnu::target_clones(__VA_ARGS__, "default")]]
#else
#define CPU_CLONES(...)
#endif
