#pragma once

// Keeps a file inside the program: `name_begin` and `name_end` are its bytes. The assembler reads
// it, so CMakeLists.txt names it as a dependency of the source that embeds it.
#define OVR_EMBED(name, file)                                            \
  asm(".section .rodata\n" #name "_begin:\n.incbin \"" file "\"\n" #name \
      "_end:\n.byte 0\n.previous\n");                                    \
  extern "C" const char name##_begin[], name##_end[]
