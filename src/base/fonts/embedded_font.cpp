/*
 * Places a font file in the program's read-only data and returns a view of it without copying.
 */
#include "base/fonts/embedded_font.h"

asm(".section .rodata\n"
    ".global quv_embedded_font, quv_embedded_font_end\n"
    ".balign 16\n"
    "quv_embedded_font: .incbin \"" DEJAVU_SANS
    "\"\n"
    "quv_embedded_font_end:\n"
    ".previous\n");

// Labels from the assembly above; their distance is the font's size.
extern "C" const char quv_embedded_font[], quv_embedded_font_end[];

namespace quv::fonts {

std::string_view embedded_font() { return {quv_embedded_font, quv_embedded_font_end}; }

}  // namespace quv::fonts
