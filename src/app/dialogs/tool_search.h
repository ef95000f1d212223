#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "app/interface/tools.h"

namespace quv {

/// The dialog that finds tools by their names and descriptions.
struct ToolSearch {
    std::string words;
    bool begins = true;  // just opened: the next frame gives its field the focus
};

namespace tools {

/// Returns the tools that have all these words in their label, command, tooltip or short forms. A
/// tool whose command or shortcut is exactly the input comes first, and then tools whose label
/// begins with it.
std::vector<const Tool*> search(std::string_view words);

}  // namespace tools
}  // namespace quv
