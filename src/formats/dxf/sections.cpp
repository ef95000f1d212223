#include "formats/dxf/sections.h"

namespace quv::io_dxf {
namespace {

/// The end of the section that begins at `first`; a missing end mark is no
/// reason to swallow the next section.
std::size_t end_of_section(const DxfGroups& file, std::size_t first) {
    for (std::size_t i = first; i < file.records.size(); ++i) {
        const std::string_view name = file.groups[file.records[i]].value();
        if (name.find("SEC") == name.npos) continue;
        const Record record(file, i);
        if (record.name() == "ENDSEC" || record.name() == "SECTION") return i;
    }
    return file.records.size();
}

}  // namespace

Sections find_sections(const DxfGroups& file) {
    Sections sections;
    for (std::size_t i = 0; i < file.records.size(); ++i) {
        const Record record(file, i);
        if (record.name() != "SECTION") continue;
        const RecordRange content{i + 1, end_of_section(file, i + 1)};
        const std::string name = record.name(2);
        if (name == "HEADER" && !sections.header) sections.header = record;
        if (name == "TABLES" && sections.tables.first == 0) sections.tables = content;
        if (name == "BLOCKS" && sections.blocks.first == 0) sections.blocks = content;
        if (name == "ENTITIES") sections.entities.push_back(content);
        i = content.last - 1;
    }
    return sections;
}

}  // namespace quv::io_dxf
