/*
 * Splits objects into their pieces in two phases. `pieces_of` only reads the document and collects
 * pieces with provisional group numbers; `put_in_place` then makes real groups, converts
 * dimensions and replaces the objects. The entity indices kept in between must still fit the
 * document when the second phase runs.
 */
#include "commands/take_apart.h"

#include <algorithm>
#include <map>

#include "commands/annotate/named_styles.h"
#include "display/tess/tess.h"
#include "model/blocks/shown_blocks.h"
#include "model/groups.h"
#include "model/layouts/title_block.h"
#include "model/payload.h"
#include "model/styles/dim_style_units.h"
#include "model/styles/style_records.h"

namespace quv::commands {

namespace {

/// Converts dimensions among the pieces to the units of this drawing. If an attached drawing was
/// taken apart, its dimensions still show lengths in the units of the attached file.
void use_drawing_units(EditContext& edit, std::vector<Entity>& pieces) {
    // Looks up each style once, under the name that the pieces had before conversion.
    std::map<std::string, StyleForHere, std::less<>> known;
    for (Entity& piece : pieces) {
        const std::string_view name = dim_style_kind.name_in(piece);
        if (name.empty()) continue;
        auto style = known.find(name);
        if (style == known.end()) style = known.emplace(name, dim_style_for_here(edit, name)).first;
        if (style->second.name == name) continue;
        dim_style_kind.set_name(piece, style->second.name);
        dim_styles::convert_text(piece.geom, style->second.number_growth);
        Dim& dim = std::get<Shared<Dim>>(piece.geom).edit();
        dim.k /= style->second.growth;
        // Only a dimension with a text height of its own needs this: with a growth of 2, a height
        // of 3 becomes 6.
        if (dim.text_h) *dim.text_h *= style->second.growth;
    }
}

}  // namespace

std::size_t count_pieces(const Document& document, const Picks& picks) {
    std::size_t count = 0;
    for (const EntityIndex index : picks) {
        const Entity* entity = document.entity(index);
        const Insert* insert = entity ? entity->as<Insert>() : nullptr;
        const Block* block = insert ? document.blocks.find(insert->name) : nullptr;
        const std::size_t copies = insert && insert->arr ? insert->arr->item_count() : 1;
        // An array of 12 copies of a block with 5 entities adds 60. Nested blocks aren't opened,
        // and a reference to an unknown block adds nothing.
        if (block) count += copies * block->entities.size();
        if (entity && !insert) count += bulk_of(entity->geom) - 1;  // adds 0 for a line
    }
    return count;
}

Pieces pieces_of(const Document& document, Picks picks) {
    std::ranges::sort(picks);  // so that later objects cover earlier ones, as in the drawing
    const BlockMap shown = blocks_shown_by(document, picks);
    TessCache cache;
    StyleContext styles = StyleContext::from_document(document, &cache);
    styles.blocks = &shown;
    std::vector<Entity> pieces;
    std::vector<Whole> wholes;
    std::vector<std::size_t> grouped;
    std::uint32_t groups = 0;
    layout::ComingParts title_block(document.entities);
    for (const EntityIndex index : picks) {
        const Entity* entity = document.entity(index);
        if (!entity) continue;
        auto parts = tess::explode_entity(*entity, document, styles);
        if (!parts || parts->empty()) continue;  // such as a solid hatch, which has no lines
        if (entity->as<Insert>()) title_block.settle(*parts);
        // Stays fixed while `groups` grows. If the first reference uses groups 1 and 2, those of
        // the second become 3 and 4.
        const std::uint32_t before = groups;
        for (Entity& part : *parts) {
            if (entity->as<Insert>() && part.group != 0) {
                part.group += before;
                groups = std::max(groups, part.group);
                grouped.push_back(pieces.size());
            }
            pieces.push_back(std::move(part));
        }
        // Stores where the pieces of this object end; they begin where those of the previous whole
        // ended. Objects with 4 and 3 pieces store 4 and 7.
        wholes.push_back({index, pieces.size()});
    }
    return {std::move(pieces), std::move(wholes), std::move(grouped), groups};
}

TakenApart put_in_place(const StepContext& here, Pieces found) {
    std::vector<Entity>& pieces = found.pieces;
    const std::vector<std::uint32_t> groups = new_groups(here.edit, found.groups);
    // Provisional numbers start at 1, so number 1 takes the first new group.
    for (const std::size_t i : found.grouped) pieces[i].group = groups[pieces[i].group - 1];
    use_drawing_units(here.edit, pieces);
    // Counts the pieces before the next call moves them away.
    const TakenApart taken{found.wholes.size(), pieces.size()};
    replace_by_pieces(here, std::move(pieces), found.wholes);
    return taken;
}

}  // namespace quv::commands
