#pragma once

#include <string_view>
#include <vector>

#include "ui/icons/parts.h"
#include "ui/icons/shapes.h"

// The tables of all icons, one for each family of tools.
namespace quv::icons {

struct Icon {
    std::string_view keys;  // names by which the icon is found, such as "copy copyclip"
    Shapes shapes;
};

const std::vector<Icon>& layer_icons();
const std::vector<Icon>& status_icons();
const std::vector<Icon>& drawing_icons();
const std::vector<Icon>& editing_icons();
const std::vector<Icon>& text_icons();
const std::vector<Icon>& block_icons();
const std::vector<Icon>& file_icons();
const std::vector<Icon>& view_icons();

}  // namespace quv::icons
