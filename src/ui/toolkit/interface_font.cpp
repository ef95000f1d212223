#include "ui/toolkit/interface_font.h"

// The assembler puts the font file into the program unchanged. A generated source file with the
// bytes of the font would take long to compile.
asm(R"(
    .pushsection .rodata
    .balign 16
quv_interface_font_begin:
    .incbin ")" INTER_REGULAR R"("
quv_interface_font_end:
    .popsection
)");
extern "C" const char quv_interface_font_begin[], quv_interface_font_end[];

std::string_view quv::ui::interface_font_file() {
    return {quv_interface_font_begin,
            static_cast<std::size_t>(quv_interface_font_end - quv_interface_font_begin)};
}
