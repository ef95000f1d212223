#include "display/scene/block_contents.h"

#include <algorithm>
#include <utility>

#include "base/tasks.h"
#include "display/scene/tables.h"
#include "display/tess/block_table.h"
#include "display/tess/unit.h"
#include "model/geometry/geom.h"
#include "model/geometry/inverse.h"
#include "model/geometry/spatial_order.h"

namespace quv {
namespace {

bool same_items(const Insert& a, const Insert& b) {
    return a.arr.same(b.arr) && a.p == b.p && a.sx == b.sx && a.sy == b.sy && a.rot == b.rot &&
           a.name.view() == b.name.view();
}

}  // namespace

struct BlockContents::Search {
    const Document& document;
    const StyleContext& styles;
    BBox rectangle;
    Sought sought;
    const Visit& visit;
    std::size_t most;
    int levels;
};

void BlockContents::follow(const Document& document, const StyleContext& styles) {
    const Props settings = std::exchange(settings_, document.settings);
    const AnnotationSize annotation =
        std::exchange(annotation_, {styles.anno_scale, styles.unit_factor, styles.all_anno_scales});
    if (!blocks_.same(document.blocks) || differ_in_shapes(settings, settings_) ||
        annotation != annotation_) {
        blocks_ = document.blocks;
        contents_.clear();
        arrays_.clear();
    }
}

bool BlockContents::visit_in_rect(const Document& document, const StyleContext& styles,
                                  const Entity& reference, const BBox& rectangle, Sought sought,
                                  const Visit& visit, int levels, const Affine& around) {
    follow(document, styles);
    const Insert* insert = reference.as<Insert>();
    const Search search{document, styles, rectangle, sought, visit, display_budget, levels};
    return !insert || visit_reference(search, *insert, around, 0);
}

std::vector<Entity> BlockContents::explode_inserts_in_rect(const Document& document,
                                                           const StyleContext& styles,
                                                           const Entity& reference,
                                                           const BBox& rectangle, Sought sought,
                                                           std::size_t most, int levels) {
    follow(document, styles);
    std::vector<Entity> pieces;
    const Visit place = [&](const Entity& object, const Affine& placement,
                            const StyleContext& inside) {
        if (pieces.size() >= most) return false;
        const std::size_t first = pieces.size();
        tess::add_placed(object, placement, inside, pieces);
        const double unit_ratio = styles.unit_factor / inside.unit_factor;
        for (std::size_t i = first; unit_ratio != 1 && i < pieces.size(); ++i) {
            tess::fit_to_unit(pieces[i], unit_ratio);
        }
        return true;
    };
    if (const Insert* insert = reference.as<Insert>()) {
        visit_reference({document, styles, rectangle, sought, place, most, levels}, *insert, {}, 0);
    }
    return pieces;
}

const BlockContents::Contents& BlockContents::contents_of(const Block& block,
                                                          const StyleContext& styles) {
    const auto [place, is_new] = contents_.try_emplace(&block);
    if (is_new) {
        const BlockStyles inside(block, styles);
        std::vector<BBox> boxes(block.entities.size());
        tasks::for_each_index(
            boxes.size(),
            [&](std::size_t i) { boxes[i] = tess::bounds(block.entities[i], *inside); }, 1024);
        Contents& contents = place->second;
        contents.index = index_over(boxes);
        contents.all = contents.index.extents();
        std::vector<std::uint32_t> long_ones;
        for (std::uint32_t item = 0; item < boxes.size(); ++item) {
            const Entity& entity = block.entities[item];
            if (LongOutlines::is_long(entity)) long_ones.push_back(item);
            if (!has_center(entity)) boxes[item] = {};
        }
        contents.centers = index_over(boxes);
        contents.long_outlines.load(
            long_ones, [&](std::uint32_t item) -> const Entity& { return block.entities[item]; });
    }
    return place->second;
}

/// The visible objects of a block that are sought in a rectangle of its own.
std::vector<std::uint32_t> BlockContents::find(const Search& search, const Block& block,
                                               const BBox& rectangle) {
    const Contents& contents = contents_of(block, search.styles);
    std::vector<std::uint32_t> found;
    const auto take = [&](std::uint32_t item) {
        if (search.document.is_visible(block.entities[item])) found.push_back(item);
        return found.size() < search.most;
    };
    switch (search.sought) {
        case Sought::Boxes:
            contents.index.query(rectangle, take);
            break;
        case Sought::Centers:
            contents.centers.query(rectangle, take);
            break;
        case Sought::Outlines:
            const auto take_outline = [&](std::uint32_t item) {
                return !runs_through(block.entities[item], rectangle) || take(item);
            };
            contents.long_outlines.query(rectangle, take_outline);
            contents.index.query(rectangle, [&](std::uint32_t item) {
                return LongOutlines::is_long(block.entities[item]) || take_outline(item);
            });
    }
    std::ranges::sort(found);
    return found;
}

const BlockContents::Items& BlockContents::items_of(const Insert& insert, const Block& block,
                                                    const BBox& box) {
    constexpr std::size_t most_arrays = 16;
    for (const Items& items : arrays_) {
        if (same_items(items.insert, insert)) return items;
    }
    if (arrays_.size() == most_arrays) arrays_.erase(arrays_.begin());
    std::vector<Affine> placements = geom::instance_transforms(insert, block.base);
    std::vector<BBox> boxes;
    for (const Affine& placement : placements) boxes.push_back(placement.box_of(box));
    arrays_.push_back({insert, std::move(placements), index_over(boxes)});
    return arrays_.back();
}

/// `around` is the place of the block that shows the reference.
bool BlockContents::visit_reference(const Search& search, const Insert& insert,
                                    const Affine& around, int depth) {
    const Block* block = search.document.blocks.find(insert.name.view());
    const auto back = geom::inverse(around);
    if (!block || !back || depth >= search.levels) return true;
    if (!tess::shows_anything(insert, search.styles, depth)) return true;
    if (!insert.arr) {
        const Affine placement = geom::instance_transforms(insert, block->base).front();
        return visit_item(search, *block, around * placement, depth);
    }
    const Items& items = items_of(insert, *block, contents_of(*block, search.styles).all);
    std::vector<std::uint32_t> met;
    items.index.query(back->box_of(search.rectangle), [&](std::uint32_t item) {
        met.push_back(item);
        return met.size() < search.most;
    });
    std::ranges::sort(met);
    std::vector<Affine> placements;  // the items may be forgotten meanwhile
    for (const std::uint32_t item : met) placements.push_back(around * items.placements[item]);
    return std::ranges::all_of(placements, [&](const Affine& placement) {
        return visit_item(search, *block, placement, depth);
    });
}

bool BlockContents::visit_item(const Search& search, const Block& block, const Affine& placement,
                               int depth) {
    const auto back = geom::inverse(placement);
    if (!back) return true;
    const BlockStyles styles(block, search.styles);
    for (const std::uint32_t item : find(search, block, back->box_of(search.rectangle))) {
        const Entity& entity = block.entities[item];
        const Insert* insert = entity.as<Insert>();
        if (insert && !visit_reference(search, *insert, placement, depth + 1)) return false;
        if (!search.visit(entity, placement, *styles)) return false;
    }
    return true;
}

}  // namespace quv
