/*
 * Finds out which blocks are used, and where. Most searches gather lists of objects from the
 * model, the sheets or a caller and pass them to `shown_by`, which follows references down through
 * nested blocks, while a test passed along decides which references count. `blocks_showing` goes
 * the opposite way, from blocks up to those that contain them. The lists are spans, so the objects
 * behind them must stay in place during a search.
 */
#include "model/blocks/shown_blocks.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <map>
#include <span>
#include <vector>

#include "model/blocks/blocks.h"
#include "model/every_entity.h"
#include "model/styles/styles.h"

namespace quv {
namespace {

using Lists = std::vector<std::span<const Entity>>;

Lists objects_in(const Document& drawing, EntitySpan::In where) {
    Lists lists;
    for (const EntitySpan& span : entity_spans(drawing)) {
        if (span.in == where) lists.push_back(span.entities);
    }
    return lists;
}

Lists objects_outside_blocks(const Document& drawing) {
    Lists lists = objects_in(drawing, EntitySpan::In::Model);
    std::ranges::move(objects_in(drawing, EntitySpan::In::Sheet), std::back_inserter(lists));
    return lists;
}

/// Returns the names of the blocks to which these objects have references, directly or through
/// other blocks. Follows only references for which `counts(reference, block, in_block)` returns
/// true. `block` is the block that the reference shows. `in_block` is true if the reference itself
/// lies inside another block, and false if it is one of the given objects.
template <class Counts>
BlockSet shown_by(Lists lists, const BlockMap& blocks, const Counts& counts) {
    BlockSet shown;
    // At first, `lists` has the objects from which the search begins. The loop adds the objects of
    // each block that it finds, as one more list. So the lists from the index `outside` on belong
    // to blocks.
    const std::size_t outside = lists.size();
    for (std::size_t i = 0; i < lists.size(); ++i) {
        // The span is copied, and the loop uses an index, because `emplace_back` below may move
        // the lists in memory.
        const std::span<const Entity> entities = lists[i];
        for (const Entity& entity : entities) {
            const Insert* insert = entity.live() ? entity.as<Insert>() : nullptr;
            // A block is searched only once, however many references show it. This also ends the
            // search if blocks contain each other.
            if (!insert || shown.contains(insert->name.view())) continue;
            const Block* block = blocks.find(insert->name);
            // A reference that doesn't count leaves no trace in `shown`, so a later reference to
            // the same block can still add it.
            if (!block || !counts(entity, *block, i >= outside)) continue;
            shown.emplace(insert->name.view());
            lists.emplace_back(block->entities);
        }
    }
    return shown;
}

bool any_block(const Entity&, const Block&, bool) { return true; }

bool is_scaled(const Entity& entity) {
    const Insert* insert = entity.live() ? entity.as<Insert>() : nullptr;
    // The sign is ignored, so a mirrored reference with the scale -1 counts as unscaled. The
    // tolerance absorbs rounding errors.
    const auto is_one = [](double scale) { return std::abs(std::abs(scale) - 1) < 1e-9; };
    return insert && !(is_one(insert->sx) && is_one(insert->sy));
}

}  // namespace

BlockSet blocks_shown_in(const Document& drawing, ShownIn where) {
    const auto in = where == ShownIn::Model ? EntitySpan::In::Model : EntitySpan::In::Sheet;
    return shown_by(objects_in(drawing, in), drawing.blocks, any_block);
}

BlockSet blocks_shown_in(const Document& drawing) {
    return shown_by(objects_outside_blocks(drawing), drawing.blocks, any_block);
}

BlockSet visible_blocks(const Document& drawing) {
    const StyleContext styles = StyleContext::from_document(drawing, nullptr);
    const auto shows = [&](const Entity& entity) { return styles.shows_in_block(entity); };
    return shown_by(objects_outside_blocks(drawing), drawing.blocks,
                    [&](const Entity& reference, const Block& block, bool in_block) {
                        // References inside a block are tested by the rule for objects in blocks,
                        // and those in the model or on a sheet by the ordinary one. A block
                        // without any object that shows is left out, and its references aren't
                        // followed.
                        return (in_block ? shows(reference) : styles.is_visible(reference)) &&
                               std::ranges::any_of(block.entities, shows);
                    });
}

std::vector<std::string> layers_hiding_blocks(const Document& drawing) {
    // Frozen layers don't count as off here, even if they are also switched off.
    const auto is_off = [](const Layer& layer) { return !layer.on && !layer.frozen; };
    if (std::ranges::none_of(drawing.layers, is_off)) return {};
    // Collects the blocks that have, at some depth, a visible object on a layer other than 0. For
    // example, if a block has a line on the visible layer "B", and a reference to it lies on the
    // layer "A", which is off, the result contains "A".
    BlockSet would_show;
    const auto shows_elsewhere = [&](const Entity& entity) {
        const Insert* insert = entity.as<Insert>();
        return insert ? would_show.contains(insert->name.view())
                      : entity.layer != 0 && drawing.is_visible(entity);
    };
    // The order matters: when a block is tested, the answers for the blocks inside it must already
    // be in `would_show`.
    for (const BlockMap::Entry* entry : blocks::innermost_first(drawing.blocks)) {
        if (std::ranges::any_of(entry->block->entities, shows_elsewhere))
            would_show.insert(entry->name);
    }
    const BlockSet shown = blocks_shown_in(drawing);
    std::set<std::string> off;
    for (const EntitySpan& span : entity_spans(drawing)) {
        // References inside blocks that are used nowhere hide nothing, so they are skipped.
        if (span.in == EntitySpan::In::Block && !shown.contains(span.name)) continue;
        for (const Entity& entity : span.entities) {
            const Insert* insert = entity.live() ? entity.as<Insert>() : nullptr;
            if (!insert || !would_show.contains(insert->name.view())) continue;
            const Layer& layer = drawing.layer_of(entity);
            if (is_off(layer)) off.insert(layer.name);
        }
    }
    return {off.begin(), off.end()};
}

BlockMap blocks_shown_by(std::vector<std::span<const Entity>> lists, const BlockMap& blocks) {
    const BlockSet names = shown_by(std::move(lists), blocks, any_block);
    BlockMap shown;
    // `shared` can't return null here, because `shown_by` returns only names that it found in
    // `blocks`. The new map is in order of name, not in the order of `blocks`.
    for (const std::string& name : names) shown.put(name, *blocks.shared(name));
    return shown;
}

BlockMap blocks_shown_by(const Document& drawing, std::span<const EntityIndex> objects) {
    Lists lists;
    for (const EntityIndex index : objects) {
        // Each object becomes a list of its own with one item. Indices without an object are
        // skipped.
        if (const Entity* entity = drawing.entity(index)) lists.emplace_back(entity, 1);
    }
    return blocks_shown_by(std::move(lists), drawing.blocks);
}

BlockSet blocks_showing(const BlockMap& blocks, BlockSet some) {
    // For each block name, the blocks that have a direct reference to it. A holder can occur
    // several times, once for each reference.
    std::map<std::string_view, std::vector<std::string_view>> holders;
    for (const BlockMap::Entry& entry : blocks) {
        for (const Entity& entity : entry.block->entities) {
            const Insert* insert = entity.as<Insert>();
            if (insert) holders[insert->name.view()].push_back(entry.name);
        }
    }
    // These views stay valid while `some` grows, because a set doesn't move its strings.
    std::vector<std::string_view> names(some.begin(), some.end());
    for (std::size_t i = 0; i < names.size(); ++i) {
        for (const std::string_view holder : holders[names[i]]) {
            // Only new names are queued, so the loop ends even if blocks contain each other. If A
            // contains B, and B contains C, then C leads to B, and B to A.
            if (some.emplace(holder).second) names.push_back(holder);
        }
    }
    return some;
}

// Starts with all blocks reached from the sheets, then removes those that are also reached in a
// way that speaks against paper. If a sheet shows "Frame" with the scale 1, and "Frame" contains
// "Logo" with the scale 0.5, then "Frame" stays, while "Logo" and all blocks inside it are
// removed.
BlockSet drawn_for_paper(const Document& older) {
    const Lists sheets = objects_in(older, EntitySpan::In::Sheet);
    BlockSet on_sheets = shown_by(
        sheets, older.blocks,
        [](const Entity&, const Block& block, bool) { return !blocks::is_of_attached(block); });
    Lists others = objects_in(older, EntitySpan::In::Model);
    std::vector<Entity> scaled;
    const auto add_scaled = [&](std::span<const Entity> objects) {
        std::ranges::copy_if(objects, std::back_inserter(scaled), is_scaled);
    };
    std::ranges::for_each(sheets, add_scaled);
    for (const BlockMap::Entry& entry : older.blocks) {
        if (on_sheets.contains(entry.name)) {
            // In a block that is used on sheets, only the scaled references speak against paper.
            // In the other blocks, each reference does.
            add_scaled(entry.block->entities);
        } else {
            others.push_back(entry.block->entities);
        }
    }
    // Added only now that `scaled` is complete, because a span taken earlier would become invalid
    // when the vector grows.
    others.push_back(scaled);
    for (const std::string& name : shown_by(std::move(others), older.blocks, any_block))
        on_sheets.erase(name);
    return on_sheets;
}

}  // namespace quv
