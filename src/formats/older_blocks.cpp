#include "formats/older_blocks.h"

#include <algorithm>

#include "base/numbers.h"
#include "display/hatch/hatch.h"
#include "display/tess/block.h"
#include "model/blocks/blocks.h"
#include "model/geometry/overlapping_boxes.h"
#include "model/geometry/spatial_order.h"

// Finds draw orders with which a block of an older file looks as before.
//
// In older files the objects of a block are painted without regard to draw orders: first all fills,
// then all lines and texts. Only a wipeout also hides the lines before it in the list. Today an
// object with a higher draw order covers everything of objects with a lower one, and among equal
// orders lines lie on fills.
//
// So nearly all objects can have the order 0. The list is gone through once:
//
// 1. An object gets at least the order of the fills and wipeouts before it that it overlaps.
// 2. A wipeout gets a higher order than the lines before it that it overlaps.
// 3. If rule 1 gives a fill an order above 0, the fill would now hide lines that were visible on it
//    before. So the lines before the fill in the list get the order of the fill, too. A line that
//    is hidden by a wipeout before the fill keeps its lower order, so that it stays hidden.
//
// An example: the list has the lines A and B, then a wipeout over A, then a fill over all three.
// - The wipeout gets the order 1, so that it hides A, which has the order 0 (rule 2).
// - The fill overlaps the wipeout, so it also gets the order 1 (rule 1). With equal orders, the
//   later of two areas lies on top, and this is the fill.
// - The fill would now hide B. So B gets the order 1, too, and lies on the fill (rule 3). A keeps
//   the order 0, since the wipeout hides it.
namespace quv {
namespace {

/// Finds the draw orders for the objects of one block.
class OlderBlock {
  public:
    OlderBlock(const Block& block, const StyleContext& styles, const WipeoutSet& covers)
        : boxes_(block.entities.size()), kinds_(boxes_.size()), orders_(boxes_.size()) {
        const BlockStyles inside(block, styles);
        const auto look_at = [&](std::size_t i) {
            const Entity& entity = block.entities[i];
            const Hatch* hatch = entity.hatch();
            const bool is_area = tess::fills_area(entity, *inside);
            boxes_[i] = tess::bounds(entity, *inside);
            kinds_[i] = {.covers = covers.include(entity),
                         .is_area = is_area,
                         .has_lines = hatch ? hatch::has_lines(*hatch)
                                            : !is_area || entity.as<Insert>() != nullptr};
        };
        tasks::for_each_index(boxes_.size(), look_at, 256);
    }

    std::vector<std::int32_t> find() {
        std::vector<std::uint32_t> all, areas, lines;
        for (std::uint32_t i = 0; i < boxes_.size(); ++i) {
            all.push_back(i);
            if (kinds_[i].is_area) areas.push_back(i);
            if (kinds_[i].has_lines) lines.push_back(i);
        }
        load(areas_, std::move(areas));
        load(lines_, std::move(lines));
        const auto comes_later = [](std::uint32_t item, std::uint32_t other) {
            return other < item;
        };
        const OverlappingBoxes areas_below(all, areas_, boxes_, comes_later);
        for (const std::uint32_t i : all) {
            std::int32_t& order = orders_[i];
            areas_below.visit(i, [&](std::uint32_t area) {
                order = std::max(order, orders_[area]);
                return true;
            });
            if (kinds_[i].covers) {
                each_line_below(
                    i, [&](std::uint32_t line) { order = std::max(order, orders_[line] + 1); });
            } else if (kinds_[i].is_area && order > 0) {
                keep_lines_above(i);
            }
        }
        return std::move(orders_);
    }

  private:
    struct Kind {
        bool covers, is_area, has_lines;
    };
    void load(BoxIndex& index, std::vector<std::uint32_t> items) const {
        items.resize(order_by_place(items, boxes_));
        index.load(boxes_, items);
    }
    void each_line_below(std::uint32_t item, const auto& use) const {
        lines_.query(boxes_[item], [&](std::uint32_t line) {
            if (line < item) use(line);
            return true;
        });
    }
    /// Raises the draw orders of lines that a fill would hide: the lines before the fill in the
    /// list of objects. They get at least the order of the fill, and then lie on it. A line that is
    /// hidden by a wipeout before the fill keeps its order, so that it stays hidden.
    void keep_lines_above(std::uint32_t fill) {
        each_line_below(fill, [&](std::uint32_t line) {
            if (orders_[line] >= orders_[fill]) return;
            const bool is_free = areas_.query(boxes_[line], [&](std::uint32_t area) {
                return !(kinds_[area].covers && area > line && area < fill);
            });
            if (is_free) orders_[line] = orders_[fill];
        });
    }

    std::vector<BBox> boxes_;
    std::vector<Kind> kinds_;
    std::vector<std::int32_t> orders_;
    BoxIndex areas_, lines_;
};

}  // namespace

WipeoutSet::WipeoutSet(const BlockMap& blocks) {
    const auto hides = [this](const Entity& entity) { return include(entity); };
    for (const BlockMap::Entry* entry : blocks::innermost_first(blocks)) {
        if (std::ranges::any_of(entry->block->entities, hides)) names_.insert(entry->name);
    }
}

bool WipeoutSet::include(const Entity& entity) const {
    const Insert* insert = names_.empty() ? nullptr : entity.as<Insert>();
    return entity.as<Wipeout>() || (insert && names_.contains(insert->name.view()));
}

bool WipeoutSet::draw_orders_matter_in(const Block& block) const {
    return std::ranges::any_of(block.entities, [this](const Entity& entity) {
        return entity.dorder != 0 || include(entity);
    });
}

void modernize_blocks(Document& document) {
    const Document before = document;
    const WipeoutSet covers(before.blocks);
    TessCache cache;
    const StyleContext styles = StyleContext::from_document(before, &cache);
    for (const BlockMap::Entry& entry : before.blocks) {
        if (entry.block->kept.is_true(goes_by_draw_orders) ||
            !covers.draw_orders_matter_in(*entry.block))
            continue;
        const std::vector<std::int32_t> orders = OlderBlock(*entry.block, styles, covers).find();
        Block block = *entry.block;
        for (std::size_t i = 0; i < orders.size(); ++i) block.entities[i].dorder = orders[i];
        std::ranges::stable_sort(block.entities, {}, &Entity::dorder);
        document.blocks.put(entry.name, Shared<Block>(std::move(block)));
    }
}

}  // namespace quv
