#include "display/tess/block_parts.h"

#include <algorithm>

#include "base/tasks.h"
#include "display/scene/spatial_order.h"
#include "display/tess/block.h"
#include "model/geometry/geom.h"

namespace quv::tess {
namespace {

constexpr std::size_t most_objects = 4096;  // of a portion
constexpr double most_weight = 8 * 4096;

const BlockFacts* shown_block(const Entity& entity, const StyleContext& styles) {
    const Insert* insert = entity.as<Insert>();
    return insert ? block_table(styles).find(insert->name.view()) : nullptr;
}

/// Sorts out the objects of a block.
class Splitter {
  public:
    Splitter(const BlockFacts& facts, const StyleContext& styles)
        : facts_(facts), styles_(styles), boxes_(facts.block->entities.size()) {}

    std::shared_ptr<const BlockParts> split() {
        tasks::for_each_index(
            boxes_.size(), [&](std::size_t i) { boxes_[i] = bounds(object(i), styles_); }, 1024);
        parts_->name = facts_.name;
        parts_->block = facts_.block;
        parts_->heights = facts_.heights;
        find_covers();
        for (std::uint32_t i = 0; i < boxes_.size(); ++i) sort_in(i);
        others_.resize(order_by_place(others_, boxes_));
        cut_into_portions();
        return parts_;
    }

  private:
    const Entity& object(std::size_t i) const { return facts_.block->entities[i]; }

    void find_covers() {
        std::vector<BBox> boxes;
        for (std::uint32_t i = 0; i < facts_.heights.size(); ++i) {
            if (facts_.heights[i].hides == BlockFacts::Height::Hides::Nothing) continue;
            parts_->covers.emplace_back(i, boxes_[i]);
            boxes.push_back(boxes_[i]);
        }
        covers_ = index_over(boxes);
    }
    bool meets_cover(std::uint32_t object, const auto& accept) const {
        return !covers_.query(boxes_[object], [&](std::uint32_t k) {
            return !accept(facts_.heights[parts_->covers[k].first]);
        });
    }
    bool is_covered(std::uint32_t i) const {
        return meets_cover(i, [&](const BlockFacts::Height& cover) {
            return cover.height > facts_.heights[i].height;
        });
    }
    bool lies_at_cover(std::uint32_t i) const {
        return meets_cover(i, [](const BlockFacts::Height&) { return true; });
    }

    void sort_in(std::uint32_t i) {
        const Entity& entity = object(i);
        const BlockFacts* inner = shown_block(entity, styles_);
        // What covers a reference covers all parts of it.
        if (inner && shows_much(entity, *inner) && !inner->covers && !is_covered(i)) {
            parts_->references.push_back(i);
        } else if (fills_area(entity, inner) || (has_arrows(entity, inner) && lies_at_cover(i))) {
            parts_->areas.push_back(i);
        } else {
            others_.push_back(i);
        }
    }
    /// Small areas, whose order matters only where something covers them.
    static bool has_arrows(const Entity& entity, const BlockFacts* inner) {
        return carries_text(entity.kind()) || (inner && inner->annotation);
    }

    void cut_into_portions() {
        double weight = 0;
        for (const std::uint32_t i : others_) {
            std::vector<BlockParts::Portion>& portions = parts_->portions;
            if (portions.empty() || portions.back().objects.size() == most_objects ||
                weight >= most_weight) {
                portions.emplace_back();
                weight = 0;
            }
            portions.back().objects.push_back(i);
            portions.back().box.add(boxes_[i]);
            weight += weight_of(object(i), shown_block(object(i), styles_), styles_);
        }
        for (BlockParts::Portion& portion : parts_->portions) std::ranges::sort(portion.objects);
    }

    const BlockFacts& facts_;
    const StyleContext& styles_;
    std::vector<BBox> boxes_;
    BoxIndex covers_;  // those of the parts, by their places there
    std::vector<std::uint32_t> others_;
    std::shared_ptr<BlockParts> parts_ = std::make_shared<BlockParts>();
};

/// Finds the parts of a reference, also in the references that it shows.
class Lister {
  public:
    Lister(const StyleContext& styles, std::size_t portions)
        : styles_(styles), portions_(portions) {}

    void add(const BlockFacts& facts, const Affine& placement, double scale) {
        if (way_.size() > deepest_reference) return;
        const std::shared_ptr<const BlockParts>& block = parts_of(facts, styles_);
        const auto way = std::make_shared<const std::vector<Entity>>(way_);
        const std::size_t count = block->portions.size();
        for (std::size_t first = 0; first < count; first += portions_) {
            const std::size_t last = std::min(first + portions_, count);
            BBox box;
            for (std::size_t i = first; i < last; ++i) box.add(block->portions[i].box);
            list.push_back({block, first, last, way, placement, scale, placement.box_of(box)});
        }
        for (const std::uint32_t i : block->references) {
            const Entity& entity = facts.block->entities[i];
            const BlockFacts& inner = *shown_block(entity, styles_);
            way_.push_back(entity);
            add(inner, placement * placed(entity, inner), scale * scale_of(entity));
            way_.pop_back();
        }
    }

    static Affine placed(const Entity& reference, const BlockFacts& block) {
        return geom::instance_transforms(*reference.as<Insert>(), block.block->base).front();
    }
    static double scale_of(const Entity& reference) {
        const Insert& insert = *reference.as<Insert>();
        return std::max({std::abs(insert.sx), std::abs(insert.sy), 1e-12});
    }

    std::vector<ReferencePart> list;

  private:
    const StyleContext& styles_;
    std::size_t portions_;
    std::vector<Entity> way_;
};

}  // namespace

void for_each_area(const BlockFacts& facts, const StyleContext& styles,
                   const std::function<void(std::size_t object, bool has_parts)>& visit) {
    const BlockParts& parts = *parts_of(facts, styles);
    auto reference = parts.references.begin();
    const auto visit_references = [&](std::uint32_t end) {
        for (; reference != parts.references.end() && *reference < end; ++reference) {
            visit(*reference, true);
        }
    };
    for (const std::uint32_t i : parts.areas) {
        visit_references(i);
        visit(i, false);
    }
    visit_references(~0u);
}

const std::shared_ptr<const BlockParts>& parts_of(const BlockFacts& facts,
                                                  const StyleContext& styles) {
    if (const auto* kept = facts.parts.find({})) return *kept;
    return facts.parts.add({}, Splitter(facts, *BlockStyles(*facts.block, styles)).split());
}

const BlockFacts* drawn_in_parts(const Entity& entity, const StyleContext& styles) {
    const BlockFacts* block = shown_block(entity, styles);
    return block && shows_much(entity, *block) ? block : nullptr;
}

std::vector<ReferencePart> parts_of_reference(const Entity& reference, const StyleContext& styles,
                                              std::size_t portions) {
    Lister lister(styles, portions);
    if (const BlockFacts* block = drawn_in_parts(reference, styles)) {
        lister.add(*block, Lister::placed(reference, *block), Lister::scale_of(reference));
    }
    return std::move(lister.list);
}

void each_object(const ReferencePart& part, const std::function<void(const Entity&)>& visit) {
    for (const Entity& inner : *part.way) visit(inner);
    for (std::size_t i = part.first; i < part.last; ++i) {
        for (const std::uint32_t object : part.block->portions[i].objects) {
            visit(part.block->block->entities[object]);
        }
    }
}

}  // namespace quv::tess
