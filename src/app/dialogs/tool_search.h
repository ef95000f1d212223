#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "app/interface/tools.h"

namespace quv {

/// The dialog in which one finds a tool by what it is called or does.
struct ToolSearch {
    std::string words;
    bool begins = true;  // the keyboard goes to its field
};

namespace tools {

/// Tools whose name, command, description or short forms hold all these words. What is
/// called exactly so comes first, then what begins so.
std::vector<const Tool*> search(std::string_view words);

}  // namespace tools
}  // namespace quv
