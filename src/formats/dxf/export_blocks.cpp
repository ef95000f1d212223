/*
 * Prepares block references for the DXF export. Arrays are split into single references, and
 * mirrored or distorted references can point to extra blocks that hold their exploded content. The
 * constructor looks through the drawing and its blocks and makes these extra blocks within one
 * shared size budget. Later calls with a style context only look them up. Both passes run through
 * the same `written_references` and differ in the callback, so the lookup asks for the same looks
 * that were prepared.
 */
#include "formats/dxf/export_blocks.h"

#include <algorithm>
#include <cmath>

#include "base/letters.h"
#include "base/text.h"
#include "display/tess/block.h"
#include "model/blocks/blocks.h"
#include "model/geometry/geom.h"

namespace quv::io_dxf {
namespace {

bool mirrors(const Insert& reference) { return reference.sx * reference.sy < 0; }

/// Whether an array shows distorted items. Uneven scales distort items that the array turns, and no
/// single block reference can show such an item.
bool are_distorted(const Insert& array, const std::vector<Affine>& placements) {
    // The x axis of an unturned item has the length |sx|. With the scales 2 and 1, an item that
    // the array turns by 90° has an x axis of length 1, so it counts as distorted. The tolerance
    // grows with the scales.
    const double tolerance = 1e-9 * (std::abs(array.sx) + std::abs(array.sy));
    return std::ranges::any_of(placements, [&](const Affine& placement) {
        return std::abs(length(placement.turn({1, 0})) - std::abs(array.sx)) > tolerance;
    });
}

}  // namespace

// Builds the key under which references share an export block: the block's name, the unit factor
// and the placement of each item. The position is cleared first, so equal references at different
// places need just one block.
ExportBlocks::Look ExportBlocks::look_of(Insert reference, const StyleContext& styles) {
    constexpr double per_unit = 1e12;  // numbers that differ by less than 1e-12 count as equal
    reference.p = {};
    std::vector<double> look{styles.unit_factor};
    for (const Affine& to : geom::instance_transforms(reference, {})) {
        for (const double part : {to.m00, to.m01, to.m10, to.m11, to.tx, to.ty})
            look.push_back(std::round(part * per_unit));
    }
    return {reference.name.str(), std::move(look)};
}

ExportBlocks::ExportBlocks(const Document& document, const StyleContext& styles,
                           const WrittenNames& names)
    : document_(document), names_(names), room_(display_budget) {
    // Both the original and the written names are reserved, without regard to case. This must be
    // finished before the first `look_at`, which may already choose names for new blocks.
    for (const BlockMap::Entry& entry : document.blocks) {
        taken_.insert(folded(entry.name));
        taken_.insert(folded(names.of_block(entry.name)));
    }
    for (const std::string& name : names.missing_blocks()) taken_.insert(folded(name));
    document.entities.for_each(
        [&](EntityIndex, const Entity& entity) { look_at(entity, styles, 0); });
    for (const BlockMap::Entry& entry : document.blocks) {
        // Objects in a block are examined with the styles that hold inside it, since the unit
        // factor is part of the key.
        const BlockStyles inside(*entry.block, styles);
        for (const Entity& entity : entry.block->entities) look_at(entity, *inside, 0);
    }
}

std::vector<ExportBlocks::WrittenReference> ExportBlocks::written_references(
    const Insert& reference, const FindExportBlock& find_export_block) const {
    const Block* block = document_.blocks.find(reference.name);
    const P base = block ? block->base : P{};
    const std::vector<Affine> placements = geom::instance_transforms(reference, base);
    if (are_distorted(reference, placements)) {
        // One block shows the whole array here, so a single reference at the array's position is
        // enough. If there is no such block, the items are written one by one below.
        if (const ExportBlock* export_block = find_export_block(reference))
            return {{export_block->name, reference.p}};
    }
    std::vector<WrittenReference> references;
    for (const Affine& placement : placements) {
        // A negative `sx` reverses the x axis, which would add half a turn to the measured angle.
        // For `sx` = -1 and no rotation, the axis points to pi, and subtracting pi gives 0 again.
        const double angle = direction({placement.m00, placement.m10});
        const Insert item{reference.name, placement(base), reference.sx, reference.sy,
                          reference.sx < 0 ? angle - pi : angle};
        const ExportBlock* export_block = mirrors(item) ? find_export_block(item) : nullptr;
        // An export block already contains scale and rotation, so its reference passes on only the
        // name and position.
        references.push_back(export_block ? WrittenReference{export_block->name, item.p}
                                          : WrittenReference{names_.of_block(reference.name),
                                                             item.p, item.sx, item.sy, item.rot});
    }
    return references;
}

std::vector<ExportBlocks::WrittenReference> ExportBlocks::written_references(
    const Insert& reference, const StyleContext& styles) const {
    return written_references(reference, [&](const Insert& shown) -> const ExportBlock* {
        const auto found = export_blocks_.find(look_of(shown, styles));
        return found == export_blocks_.end() || found->second.name.empty() ? nullptr
                                                                           : &found->second;
    });
}

void ExportBlocks::look_at(const Entity& entity, const StyleContext& styles, int depth) {
    const Insert* insert = entity.as<Insert>();
    if (!insert || !(mirrors(*insert) || insert->arr)) return;
    // The returned references are dropped. The call serves to run `make` for exactly those looks
    // that the writing will ask for.
    written_references(*insert, [&](const Insert& shown) { return make(shown, styles, depth); });
}

/// Makes a block for a reference that other programs would show wrongly, or finds the block if it
/// exists. Returns null if the reference needs no such block, or if the block would be too large.
/// The block has the objects into which EXPLODE would split the reference. If their colour,
/// linetype or lineweight is "by block", they still take it from the reference.
const ExportBlocks::ExportBlock* ExportBlocks::make(const Insert& reference,
                                                    const StyleContext& styles, int depth) {
    // The entry is added before any check and keeps an empty name on failure. A look that failed,
    // or that is still being made further up in the recursion, thus gives null at once.
    // `export_block` stays in use while nested calls add entries, so the container must not move
    // its elements.
    const auto [place, is_new] = export_blocks_.try_emplace(look_of(reference, styles));
    ExportBlock& export_block = place->second;
    if (!is_new) return export_block.name.empty() ? nullptr : &export_block;
    const tess::BlockFacts* block = tess::block_table(styles).find(reference.name.view());
    if (!block || depth + block->levels > tess::deepest_reference) return nullptr;
    // A mirrored reference without texts can be written as it is, with its negative scale. Arrays
    // get here only if they are distorted.
    if (!block->has_texts && !reference.arr) return nullptr;

    Entity shown;
    // The position is left at the origin, because the written reference adds it.
    shown.geom =
        Insert{reference.name, {}, reference.sx, reference.sy, reference.rot, reference.arr};
    shown.color = Color::by_block();
    shown.lt = linetype::by_block;
    shown.lw = lineweight::by_block;
    const double weight = tess::weight_of(shown, block, styles);
    // The weight is checked before exploding, so that an oversized reference costs no work. It is
    // deducted only after success, and a smaller reference may still fit later.
    if (weight > room_) return nullptr;
    auto pieces = tess::explode_entity(shown, document_, styles, tess::Annotations::Apart);
    if (!pieces) return nullptr;
    room_ -= weight;
    // The pieces may contain mirrored references or arrays themselves, which need their own
    // blocks. This has to happen before the pieces are moved away.
    for (const Entity& piece : *pieces) look_at(piece, styles, depth + 1);
    export_block.block.entities = std::move(*pieces);
    blocks::store_paper_flag(export_block.block, styles.unit_factor != styles.drawing_unit_factor);
    export_block.name = free_name(reference.name.view());
    return &export_block;
}

std::string ExportBlocks::free_name(std::string_view block) {
    // The count is kept for each block, so a search continues behind the numbers already tried.
    std::size_t& last = last_numbers_[std::string(block)];
    const auto is_taken = [&](const std::string& name) {
        ++last;
        // The test also reserves the name: the first free one is inserted into `taken_` at once
        // and can't be given out twice.
        return !taken_.insert(folded(name)).second;
    };
    return next_free_name(std::string(names_.of_block(block)) + "$", is_taken, last + 1);
}

}  // namespace quv::io_dxf
