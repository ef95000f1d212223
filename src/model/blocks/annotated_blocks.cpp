#include "model/blocks/annotated_blocks.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <utility>

#include "base/json.h"
#include "model/annotation.h"
#include "model/blocks/blocks.h"
#include "model/blocks/shown_blocks.h"
#include "model/settings.h"

namespace quv::annotate {
namespace {

std::vector<double> noted_scales(const Block& block) {
    // Limits how many annotation scales are read, because a damaged file may list any number.
    constexpr std::size_t most_scales = 100;
    std::vector<double> scales;
    const Json* noted = block.kept.find(added_scales);
    if (!noted || !noted->is_array()) return scales;
    for (const Json& scale : *noted) {
        if (scales.size() == most_scales) break;
        if (const auto number = json_as_number(&scale); number > 0) scales.push_back(*number);
    }
    return scales;
}

void add_scale_to_block(EditContext& edit, std::string_view name, double scale) {
    Block block = *edit.document().blocks.find(name);
    for (Entity& entity : block.entities) add_scale(entity, scale);
    if (blocks::is_of_attached(block)) {
        std::vector<double> noted = noted_scales(block);
        noted.push_back(scale);
        block.kept.set(added_scales, noted);
    }
    edit.put_block(name, std::move(block));
}

/// Finds all blocks to which `objects` have references, directly or through other blocks. Returns
/// for each block the scale at which it appears: 2 if it is twice as large as its definition. If
/// there are several references to a block, the first reference decides.
std::map<std::string, double, std::less<>> sizes_of_blocks(const Document& document,
                                                           std::span<const Entity> objects) {
    std::map<std::string, double, std::less<>> sizes;
    std::vector<std::pair<std::span<const Entity>, double>> lists{{objects, 1.0}};
    for (std::size_t i = 0; i < lists.size(); ++i) {
        const auto [entities, size] = lists[i];
        for (const Entity& entity : entities) {
            const Insert* insert = entity.as<Insert>();
            if (!insert || sizes.contains(insert->name.view())) continue;
            const Block* block = document.blocks.find(insert->name);
            if (!block) continue;
            const double shown = size * std::abs(insert->sx);
            sizes.emplace(insert->name.str(), shown);
            lists.emplace_back(block->entities, shown);
        }
    }
    return sizes;
}

/// Whether an annotative object of a block appears too large or too small at the annotation scale
/// `scale`. `size` is the factor by which the block is enlarged where it is inserted.
///
/// For example, the texts of a block are made for the scale 1:50, and the block is inserted on a
/// sheet, where the annotation scale is 1. The texts have the right size only if the block is
/// inserted with the factor 1/50.
bool misfits(const Entity& entity, double scale, double size) {
    const auto scales = entity.anno_scales();
    return scales && !scales->empty() && lacks_scale(entity, scale) &&
           !same_scale(scales->front(), scale * size);
}

/// Calls `add` with the scale of each viewport. Leaves out viewports that always show the whole
/// model, because the user hasn't chosen their scale.
void add_scales_of_viewports(const Document& document, const auto& add) {
    for (const Layout& layout : document.layouts) {
        for (const Viewport& viewport : layout.viewports) {
            if (!viewport.fit) add(viewport.scale / document.unit_factor());
        }
    }
}

}  // namespace

std::vector<std::string> shown_blocks_without(const Document& document, double scale) {
    std::vector<std::string> lacking;
    for (const BlockMap::Entry& entry : document.blocks) {
        const auto lacks = [scale](const Entity& entity) { return lacks_scale(entity, scale); };
        if (std::ranges::any_of(entry.block->entities, lacks)) lacking.push_back(entry.name);
    }
    if (lacking.empty()) return lacking;
    const BlockSet shown = blocks_shown_in(document, ShownIn::Model);
    std::erase_if(lacking, [&](const std::string& name) { return !shown.contains(name); });
    return lacking;
}

void add_scale_to_shown_blocks(EditContext& edit, double scale) {
    for (const std::string& name : shown_blocks_without(edit.document(), scale))
        add_scale_to_block(edit, name, scale);
}

void add_scale_to_new_blocks(EditContext& edit, const Document& drawing,
                             std::span<const Entity> references) {
    const Document& here = edit.document();
    const double scale = here.annotation_scale();
    std::vector<std::string> misfitting;
    for (const auto& [name, size] : sizes_of_blocks(here, references)) {
        const Block& block = *here.blocks.find(name);
        const double own_size = size * here.unit_factor() / here.unit_factor(block);
        const auto does = [&](const Entity& entity) { return misfits(entity, scale, own_size); };
        if (std::ranges::any_of(block.entities, does)) misfitting.push_back(name);
    }
    if (misfitting.empty()) return;
    BlockSet shown = blocks_shown_in(drawing, here.paper_space ? ShownIn::Sheets : ShownIn::Model);
    if (&here != &drawing) shown.merge(blocks_shown_in(here, ShownIn::Model));
    for (const std::string& name : misfitting) {
        if (!shown.contains(name)) add_scale_to_block(edit, name, scale);
    }
}

std::vector<double> scales_for_attached(const Document& here, std::string_view name) {
    std::vector<double> scales;
    const auto add = [&](double scale) {
        const auto is_it = [scale](double other) { return same_scale(other, scale); };
        if (std::ranges::none_of(scales, is_it)) scales.push_back(scale);
    };
    const bool auto_scale = setting::flag(here.settings, "annoAutoScale");
    if (!here.blocks.find(name)) {
        add(here.annotation_scale());
        if (auto_scale && !here.paper_space) add_scales_of_viewports(here, add);
        return scales;
    }
    for (const BlockMap::Entry& entry : here.blocks) {
        if (entry.name != name && entry.block->kept.text("xrefParent") != name) continue;
        for (const double scale : noted_scales(*entry.block)) add(scale);
    }
    if (auto_scale) add(setting::number(here.settings, "annoScale"));
    return scales;
}

}  // namespace quv::annotate
