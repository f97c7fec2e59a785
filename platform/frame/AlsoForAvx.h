#pragma once

// Makes a function anew for processors that work on more values at once; the loader chooses.
// The thread sanitizer is not ready when it does, and clang 16 can't choose by a level.
#if defined(__x86_64__) && !defined(__SANITIZE_THREAD__) && !defined(__clang__)
#define ALSO_FOR_AVX __attribute__((target_clones("arch=x86-64-v4", "avx2", "default")))
#else
#define ALSO_FOR_AVX
#endif
