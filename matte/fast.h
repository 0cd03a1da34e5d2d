#pragma once

// One version of a function for each generation of processors. What such a function calls has to be
// inlined into it, or it would be compiled for the oldest alone, which crashes where vectors are
// handed over; that is also why no lambdas stand in these functions.
#if defined(__x86_64__)
#define MATTE_FAST __attribute__((target_clones("arch=x86-64-v3", "default")))
#else
#define MATTE_FAST
#endif
#define MATTE_INLINE [[gnu::always_inline]] inline
