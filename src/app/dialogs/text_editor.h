#pragma once

#include <string>

namespace quv {

/// The dialog in which one writes the text that a command asks for.
struct TextEditor {
    std::string text;
    bool appears = true;  // nothing has been shown yet
};

}  // namespace quv
