#include "commands/annotate/writing.h"

#include "base/text.h"

namespace quv::commands {

std::string with_line_breaks(const std::string& typed) {
    return replace_all(replace_all(typed, "\\P", "\n"), "\\p", "\n");
}

double text_height(const Document& document) {
    const double set = document.setting_f64("textH");
    return set > 0 ? set : 2.5;
}

}  // namespace quv::commands
