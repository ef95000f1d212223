#include "formats/dxf/sections.h"

#include <algorithm>
#include <atomic>

#include "base/tasks.h"

namespace quv::io_dxf {
namespace {

bool ends_section(const DxfGroups& file, std::size_t index) {
    const std::string_view name = file.groups[file.records[index]].value();
    if (name.find("SEC") == name.npos) return false;
    const Record record(file, index);
    return record.name() == "ENDSEC" || record.name() == "SECTION";
}

/// Returns the index of the record that ends a section: ENDSEC or, where that is missing, the next
/// SECTION. `first` is the first record behind the one that begins the section.
std::size_t end_of_section(const DxfGroups& file, std::size_t first) {
    constexpr std::size_t usual = 1 << 14;
    const std::size_t count = file.records.size();
    std::atomic<std::size_t> end = count;
    const auto look = [&](std::size_t begin, std::size_t last) {
        for (std::size_t i = begin; i < last && i < end; ++i) {
            if (ends_section(file, i)) return tasks::keep_smallest(end, i);
        }
    };
    look(first, std::min(first + usual, count));
    // A long section may hold a million objects, so all cores search for its end.
    if (end == count && first + usual < count) {
        tasks::in_pieces(count - first - usual, usual, [&](std::size_t begin, std::size_t last) {
            look(first + usual + begin, first + usual + last);
        });
    }
    return end;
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
        if (name == "OBJECTS" && sections.objects.first == 0) sections.objects = content;
        if (name == "ENTITIES") sections.entities.push_back(content);
        i = content.last - 1;
    }
    return sections;
}

}  // namespace quv::io_dxf
