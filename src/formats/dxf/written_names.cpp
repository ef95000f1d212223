#include <algorithm>
#include <map>
#include <set>

#include "base/letters.h"
#include "base/text.h"
#include "formats/dxf/write.h"
#include "model/layers/layer_names.h"

// Finds the names that layers and blocks have in an exported DXF file.
namespace quv::io_dxf {
namespace {

std::vector<std::string> missing_blocks_of(const Document& document) {
    std::map<std::string, std::string> missing;  // names of missing blocks, by case-folded name
    const auto look_at = [&](const Entity& entity) {
        const Insert* insert = entity.as<Insert>();
        if (!insert || insert->name.view().empty() || document.blocks.find(insert->name)) return;
        missing.try_emplace(folded(insert->name), insert->name);
    };
    document.entities.for_each([&](EntityIndex, const Entity& entity) { look_at(entity); });
    for (const BlockMap::Entry& entry : document.blocks) {
        std::ranges::for_each(entry.block->entities, look_at);
    }
    if (missing.empty()) return {};
    for (const BlockMap::Entry& entry : document.blocks) missing.erase(folded(entry.name));
    std::vector<std::string> names;
    for (auto& [key, name] : missing) names.push_back(std::move(name));
    return names;
}

/// Returns a name that other programs accept. A forbidden character becomes "_". The layer
/// "plan|Walls" of an attached drawing becomes "plan$0$Walls", as other programs write it.
/// `allowed_start` is kept at the start of the name: "*" marks blocks that were named by a program.
std::string acceptable_name(std::string_view name, std::string_view allowed_start = {}) {
    std::string result(name.starts_with(allowed_start) ? allowed_start : std::string_view());
    name.remove_prefix(result.size());
    for (const char c : name) {
        if (c == '|') {
            result += "$0$";
        } else {
            result += layer_names::forbidden.find(c) == std::string_view::npos ? c : '_';
        }
    }
    return result;
}

/// Changes names that differ only in letter case: "Door" and "DOOR" become "Door" and "DOOR_2".
std::vector<std::string> made_distinct(std::vector<std::string> names) {
    std::set<std::string> taken, written;
    for (const std::string& name : names) taken.insert(folded(name));
    if (taken.size() == names.size()) return names;
    // For each case-folded name, the next number that may give a free name: 3 if "DOOR_2" is taken.
    // Without these numbers, each search for a free name would begin at 2, and take long if
    // thousands of names are the same.
    std::map<std::string, std::size_t> next_numbers;
    for (std::string& name : names) {
        const std::string key = folded(name);
        if (written.insert(key).second) continue;
        std::size_t& number = next_numbers.try_emplace(key, 2).first->second;
        const auto is_taken = [&](const std::string& wanted) {
            ++number;
            return !taken.insert(folded(wanted)).second;
        };
        name = next_free_name(name + "_", is_taken, number);
    }
    return names;
}

}  // namespace

WrittenNames::WrittenNames(const Document& document)
    : missing_blocks_(missing_blocks_of(document)) {
    for (const Layer& layer : document.layers) layers_.push_back(acceptable_name(layer.name));
    layers_ = made_distinct(std::move(layers_));

    std::vector<std::string> blocks = missing_blocks_;
    for (const BlockMap::Entry& entry : document.blocks) blocks.push_back(entry.name);
    std::vector<std::string> written;
    for (const std::string& name : blocks) written.push_back(acceptable_name(name, "*"));
    written = made_distinct(std::move(written));
    for (std::size_t i = 0; i < blocks.size(); ++i) {
        if (written[i] != blocks[i]) blocks_[blocks[i]] = written[i];
    }
}

std::string_view WrittenNames::of_block(std::string_view name) const {
    const auto renamed = blocks_.find(name);
    return renamed == blocks_.end() ? name : renamed->second;
}

}  // namespace quv::io_dxf
