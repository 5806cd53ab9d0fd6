#include "render/device/shaders/shader-text.h"

// Each file after those that it calls. `#line` makes the compiler's messages name the file.
#define SHADER_FILE(name) \
  ".ascii \"\\n#line 1 \\\"" name ".hlsl\\\"\\n\"\n.incbin \"" ZQ_SHADER_FOLDER "/" name ".hlsl\"\n"
// clang-format off
asm(".section .rodata\n"
    "shader_text_first:\n"
    ".ascii \"// " ZQ_SHADER_SUM "\"\n"
    SHADER_FILE("records")
    SHADER_FILE("common")
    SHADER_FILE("sky")
    SHADER_FILE("shadows")
    SHADER_FILE("contact")
    SHADER_FILE("lighting")
    SHADER_FILE("terrain")
    SHADER_FILE("volumes")
    SHADER_FILE("surface")
    SHADER_FILE("tone")
    SHADER_FILE("depth")
    SHADER_FILE("environment")
    "shader_text_end:\n"
    ".previous\n");
// clang-format on
extern "C" const char shader_text_first[] __attribute__((visibility("hidden")));
extern "C" const char shader_text_end[] __attribute__((visibility("hidden")));

namespace kry::render::d3d11 {

std::string_view shader_text() { return {shader_text_first, shader_text_end}; }

}  // namespace kry::render::d3d11
