#include "display/tess/block_parts.h"

#include <algorithm>
#include <map>
#include <set>

#include "base/tasks.h"
#include "display/tess/block.h"
#include "model/geometry/geom.h"
#include "model/geometry/spatial_order.h"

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
        parts_->portions = portions_of(std::move(lines_));
        for (BlockParts::Portion& layer : layers_of_areas()) {
            parts_->portions.push_back(std::move(layer));
        }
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
        if (inner && shows_much(entity, *inner) && !inner->covers) {
            areas_.push_back(i);
            with_parts_.insert(i);
        } else if (fills_area(entity, inner) || (has_arrows(entity, inner) && lies_at_cover(i))) {
            areas_.push_back(i);
        } else {
            lines_.push_back(i);
        }
    }
    /// Small areas, whose order matters only where something covers them.
    static bool has_arrows(const Entity& entity, const BlockFacts* inner) {
        return carries_text(entity.kind()) || (inner && inner->annotation);
    }

    /// Neighbours together, without more than a frame has time for.
    std::vector<BlockParts::Portion> portions_of(std::vector<std::uint32_t> objects) const {
        objects.resize(order_by_place(objects, boxes_));
        return cut(objects);
    }
    std::vector<BlockParts::Portion> cut(std::span<const std::uint32_t> objects) const {
        std::vector<BlockParts::Portion> portions;
        double weight = 0;
        for (const std::uint32_t i : objects) {
            const bool has_parts = with_parts_.contains(i);
            if (portions.empty() || portions.back().objects.size() == most_objects ||
                weight >= most_weight || has_parts) {
                portions.emplace_back().has_parts = has_parts;
                portions.back().is_covered = has_parts && is_covered(i);
                weight = 0;
            }
            portions.back().objects.push_back(i);
            portions.back().box.add(boxes_[i]);
            weight += has_parts ? most_weight
                                : weight_of(object(i), shown_block(object(i), styles_), styles_);
        }
        for (BlockParts::Portion& portion : portions) std::ranges::sort(portion.objects);
        return portions;
    }

    /// Areas cover one another in the order of the block, so each comes in a later portion than
    /// those of other places that it covers.
    std::vector<BlockParts::Portion> layers_of_areas() const {
        const std::vector<BlockParts::Portion> places = portions_of(areas_);
        std::vector<std::uint32_t> place_of(boxes_.size()), layer_of(boxes_.size());
        for (std::uint32_t place = 0; place < places.size(); ++place) {
            for (const std::uint32_t i : places[place].objects) place_of[i] = place;
        }
        std::vector<BBox> boxes;
        for (const std::uint32_t i : areas_) boxes.push_back(boxes_[i]);
        const BoxIndex index = index_over(boxes);
        std::map<std::pair<std::uint32_t, std::uint32_t>, BlockParts::Portion> layers;
        std::size_t looks = 100 * areas_.size() + 1'000'000;
        for (std::size_t k = 0; k < areas_.size(); ++k) {
            const std::uint32_t i = areas_[k];
            if (!boxes_[i].valid()) continue;
            const bool is_whole = index.query(boxes_[i], [&](std::uint32_t other) {
                const std::uint32_t below = areas_[other];
                const BBox common = boxes_[i].common(boxes_[below]);
                if (other < k && common.width() > 0 && common.height() > 0) {
                    layer_of[i] =
                        std::max(layer_of[i], layer_of[below] + (place_of[i] != place_of[below]));
                }
                return --looks > 0;
            });
            // In a heap of them, one comes after the other.
            if (!is_whole || layers.size() > 8 * places.size()) return cut(areas_);
            BlockParts::Portion& layer = layers[{layer_of[i], place_of[i]}];
            layer.has_parts = with_parts_.contains(i);
            layer.is_covered = layer.has_parts && is_covered(i);
            layer.objects.push_back(i);
            layer.box.add(boxes_[i]);
        }
        std::vector<BlockParts::Portion> all;
        for (auto& [place, layer] : layers) all.push_back(std::move(layer));
        return all;
    }

    const BlockFacts& facts_;
    const StyleContext& styles_;
    std::vector<BBox> boxes_;
    BoxIndex covers_;  // those of the parts, by their places there
    std::vector<std::uint32_t> lines_, areas_;
    std::set<std::uint32_t> with_parts_;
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
        const std::vector<BlockParts::Portion>& all = block->portions;
        for (std::size_t first = 0; first < all.size();) {
            if (all[first].has_parts) {
                const BlockParts::Portion& portion = all[first];
                const std::uint32_t object = portion.objects.front();
                const Entity& entity = facts.block->entities[object];
                const BlockFacts& inner = *shown_block(entity, styles_);
                way_.push_back(entity);
                if (portion.is_covered) below_.push_back({block, object, placement});
                add(inner, placement * placed(entity, inner), scale * scale_of(entity));
                way_.pop_back();
                if (portion.is_covered) below_.pop_back();
                if (!block->heights.empty()) {  // what is covered in part of its texts
                    list.push_back({block, first, first + 1, way, placement, scale,
                                    placement.box_of(portion.box), below_});
                }
                ++first;
                continue;
            }
            BBox box;
            std::size_t last = first;
            for (; last < std::min(first + portions_, all.size()) && !all[last].has_parts; ++last)
                box.add(all[last].box);
            list.push_back(
                {block, first, last, way, placement, scale, placement.box_of(box), below_});
            first = last;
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
    std::vector<ReferencePart::Below> below_;
};

}  // namespace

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

BBox bounds(const ReferencePart& part, const StyleContext& styles) {
    const Block& block = *part.block->block;
    const BlockStyles inside(block, styles);
    BBox box;
    for (std::size_t i = part.first; i < part.last; ++i)
        box.add(bounds(part.block->portions[i], block, *inside));
    return part.placement.box_of(box);
}

BBox bounds(const BlockParts::Portion& portion, const Block& block, const StyleContext& inside) {
    BBox box;
    for (const std::uint32_t object : portion.objects)
        box.add(bounds(block.entities[object], inside));
    return box;
}

void each_object(const ReferencePart& part, const std::function<void(const Entity&)>& visit) {
    for (const Entity& inner : *part.way) visit(inner);
    for (std::size_t i = part.first; i < part.last; ++i) {
        for (const std::uint32_t object : part.block->portions[i].objects) {
            visit(part.block->block->entities[object]);
        }
    }
    const auto visit_covers = [&](const BlockParts& block, const Affine& placement) {
        for (const auto& [cover, box] : block.covers) {
            if (placement.box_of(box).meets(part.box)) visit(block.block->entities[cover]);
        }
    };
    visit_covers(*part.block, part.placement);
    for (const ReferencePart::Below& below : part.below)
        visit_covers(*below.block, below.placement);
}

}  // namespace quv::tess
