#pragma once

#include <string>
#include <string_view>

#include "base/text.h"
#include "formats/dxf/dxf.h"

namespace quv::io_dxf {

/// Converts a short form such as "0 LINE / 10 2.5" to the text of a DXF file. There, each group
/// code and each value is on a line of its own.
inline std::string groups(std::string_view list) {
    std::string text;
    for (std::string_view group : split(list, '/')) {
        while (group.starts_with(' ')) group.remove_prefix(1);
        while (group.ends_with(' ')) group.remove_suffix(1);
        const std::size_t blank = std::min(group.find(' '), group.size());
        text += group.substr(0, blank);
        text += '\n';
        text += group.substr(std::min(blank + 1, group.size()));
        text += '\n';
    }
    return text;
}

inline std::string section(std::string_view name, std::string_view list) {
    return groups("0 SECTION / 2 " + std::string(name)) + groups(list) + groups("0 ENDSEC");
}

inline std::string entities_file(std::string_view list) {
    return section("ENTITIES", list) + groups("0 EOF");
}

inline Entity entity_of(Geom geom) {
    Entity entity;
    entity.geom = std::move(geom);
    return entity;
}

inline std::string warnings_of(const Document& drawing) {
    return std::string(drawing.kept.text(import_warnings_key).value_or(""));
}

}  // namespace quv::io_dxf
