#include "display/tess/block_parts.h"

#include <algorithm>
#include <map>

#include "display/tess/block.h"
#include "model/geometry/geom.h"
#include "model/geometry/spatial_order.h"

// Divides references to very large blocks into parts.
//
// The problem: an attached drawing may show millions of lines, but it is a single object, a block
// reference. To draw all its lines again after each zoom would take too long. Often only a corner
// of it is in view.
//
// The steps:
// 1. `Splitter` divides the objects of a block into portions. A portion has up to 4096 neighbouring
//    objects with the same depth (depths.h). If an object is a reference to another very large
//    block, it has a portion of its own.
// 2. `Lister` turns the portions into parts. Where it finds a reference to another very large
//    block, it adds the parts of that block instead.
// 3. Each part gets a chunk in the scene, which draws the part as soon as it comes into view
//    (draw_part.cpp).
//
// An example: an attached plan has 20,000 lines, and a reference to the block "Town", which has
// 30,000 lines. The lines of the plan make 5 portions, and those of "Town" 8. So the reference to
// the plan has 13 parts.
namespace quv::tess {
namespace {

constexpr std::size_t most_objects = 4096;  // largest number of objects in a portion of a block
constexpr double most_weight = 8 * 4096;

/// Divides the objects of a very large block into portions, which are groups of neighbouring
/// objects.
class Splitter {
  public:
    Splitter(const BlockFacts& facts, const StyleContext& styles)
        : facts_(facts),
          styles_(styles),
          depth_input_(*facts.block, styles,
                       [this](const Entity& entity) { return inner(entity); }) {}

    std::shared_ptr<const BlockParts> split() {
        parts_->block = facts_.block;
        for (std::uint32_t i = 0; i < depth_input_.objects.size(); ++i) {
            if (const BlockFacts* with_parts = shows_parts(i))
                depth_input_.objects[i].max_inner_depth = parts_of(*with_parts, styles_)->max_depth;
        }
        const std::vector<Depth> depths = depths_of(depth_input_.objects, depth_input_.boxes, true);
        parts_->max_depth = depth_input_.max_depth(depths);
        std::map<std::pair<Depth, std::uint32_t>, std::vector<std::uint32_t>> alike;
        for (std::uint32_t i = 0; i < depth_input_.objects.size(); ++i) {
            const Depth depth = depths.empty() ? Depth() : depths[i];
            if (shows_parts(i)) {
                add({{i},
                     depth_input_.boxes[i],
                     depth,
                     depth_input_.objects[i].max_inner_depth,
                     true});
            } else {
                alike[{depth, depth_input_.objects[i].max_inner_depth}].push_back(i);
            }
        }
        for (auto& [kind, objects] : alike) cut(kind.first, kind.second, std::move(objects));
        return parts_;
    }

  private:
    /// Returns the block that an entity shows. Returns null if the entity isn't a block reference,
    /// or if its block contains the block that this `Splitter` divides.
    const BlockFacts* inner(const Entity& entity) const {
        const BlockFacts* shown = shown_block(entity, styles_);
        return shown && shown->rank < facts_.rank ? shown : nullptr;
    }
    /// Returns the block that the object `i` shows, if that block is so large that it is also
    /// divided into portions. Otherwise returns null. Also returns null if blocks are nested too
    /// deeply (`deepest_reference`).
    const BlockFacts* shows_parts(std::uint32_t i) const {
        if (facts_.levels > deepest_reference) return nullptr;
        const Entity& entity = facts_.block->entities[i];
        const BlockFacts* shown = inner(entity);
        return shown && shows_much(entity, *shown) ? shown : nullptr;
    }
    void add(BlockParts::Portion portion) {
        if (portion.box.valid()) parts_->portions.push_back(std::move(portion));
    }

    /// Divides objects that are painted equally early (with the same depth, depths.h) into
    /// portions. The objects of a portion are neighbours in the drawing, and few enough to be drawn
    /// in one frame.
    void cut(Depth depth, std::uint32_t max_inner_depth, std::vector<std::uint32_t> objects) {
        if (!depth.goes_by_order()) objects.resize(order_by_place(objects, depth_input_.boxes));
        BlockParts::Portion portion{.depth = depth, .max_inner_depth = max_inner_depth};
        double weight = 0;
        const auto finish = [&] {
            std::ranges::sort(portion.objects);
            add(std::exchange(portion, {.depth = depth, .max_inner_depth = max_inner_depth}));
            weight = 0;
        };
        for (const std::uint32_t i : objects) {
            const bool is_full = portion.objects.size() == most_objects || weight >= most_weight;
            if (is_full && !depth.goes_by_order()) finish();
            portion.objects.push_back(i);
            portion.box.add(depth_input_.boxes[i]);
            const Entity& entity = facts_.block->entities[i];
            weight += weight_of(entity, inner(entity), styles_);
        }
        finish();
    }

    const BlockFacts& facts_;
    const StyleContext& styles_;
    DepthInput depth_input_;
    std::shared_ptr<BlockParts> parts_ = std::make_shared<BlockParts>();
};

/// Lists the parts into which a reference to a very large block is divided. If the block contains
/// references to other very large blocks, also lists the parts of these references.
class Lister {
  public:
    Lister(const StyleContext& styles, std::size_t portions)
        : styles_(styles), portions_(portions) {}

    /// Adds the parts of a block. If the block lies inside another one, a reference in the outer
    /// block shows it. `top` is the depth of this reference, which says how early the reference is
    /// painted (depths.h). The depths of the objects inside the block are added to `top`.
    void add(const BlockFacts& facts, const Affine& placement, double scale, Depth top = {}) {
        if (way_.size() > deepest_reference) return;
        const std::shared_ptr<const BlockParts>& block = parts_of(facts, styles_);
        const auto way = std::make_shared<const std::vector<Entity>>(way_);
        const std::vector<BlockParts::Portion>& all = block->portions;
        for (std::size_t first = 0, last = 0; first < all.size(); first = last) {
            const BlockParts::Portion& portion = all[first];
            const Depth depth{top.areas + portion.depth.areas, portion.depth.lines > 0
                                                                   ? top.areas + portion.depth.lines
                                                                   : top.lines};
            last = first + 1;
            if (portion.has_parts) {
                const Entity& entity = facts.block->entities[portion.objects.front()];
                const BlockFacts& inner = *shown_block(entity, styles_);
                way_.push_back(entity);
                add(inner, placement * placed(entity, inner), scale * scale_of(entity), depth);
                way_.pop_back();
                continue;
            }
            BBox box = portion.box;
            for (; last < std::min(first + portions_, all.size()) && are_alike(portion, all[last]);
                 ++last)
                box.add(all[last].box);
            box = placement.box_of(box).grown(beyond_box(placement, facts));
            ReferencePart part{block, first, last, way, placement, scale, box};
            for (; part.inner_depth <= portion.max_inner_depth; ++part.inner_depth) {
                const std::uint32_t deeper = depth.areas + part.inner_depth;
                part.depth = part.inner_depth == 0 ? depth : Depth{deeper, deeper};
                list.push_back(part);
            }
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
    static bool are_alike(const BlockParts::Portion& a, const BlockParts::Portion& b) {
        return a.depth == b.depth && a.max_inner_depth == b.max_inner_depth && !b.has_parts;
    }

    const StyleContext& styles_;
    std::size_t portions_;
    std::vector<Entity> way_;
};

}  // namespace

const std::shared_ptr<const BlockParts>& parts_of(const BlockFacts& facts,
                                                  const StyleContext& styles) {
    if (const auto* kept = facts.objects->parts.find({})) return *kept;
    return facts.objects->parts.add({},
                                    Splitter(facts, *BlockStyles(*facts.block, styles)).split());
}

const BlockFacts* drawn_in_parts(const Entity& entity, const StyleContext& styles) {
    const BlockFacts* block = shown_block(entity, styles);
    return block && shows_much(entity, *block) ? block : nullptr;
}

void look_through_blocks(const StyleContext& styles) {
    for (const BlockMap::Entry& entry : *styles.blocks) {
        Entity reference;
        reference.geom = Insert{.name = entry.name};
        if (const BlockFacts* facts = drawn_in_parts(reference, styles)) parts_of(*facts, styles);
    }
}

std::vector<ReferencePart> parts_of_reference(const Entity& reference, const StyleContext& styles,
                                              std::size_t portions) {
    Lister lister(styles, portions);
    if (const BlockFacts* block = drawn_in_parts(reference, styles)) {
        lister.add(*block, Lister::placed(reference, *block), Lister::scale_of(reference));
    }
    return std::move(lister.list);
}

const BlockFacts* block_of(const Entity& reference, const ReferencePart& part,
                           const StyleContext& styles) {
    return shown_block(part.way->empty() ? reference : part.way->back(), styles);
}

BBox bounds(const Entity& reference, const ReferencePart& part, const StyleContext& styles) {
    const Block& block = *part.block->block;
    const BlockStyles inside(block, styles);
    BBox box;
    for (std::size_t i = part.first; i < part.last; ++i) {
        for (const std::uint32_t object : part.block->portions[i].objects)
            box.add(bounds(block.entities[object], *inside));
    }
    const BlockFacts* facts = block_of(reference, part, styles);
    return part.placement.box_of(box).grown(facts ? beyond_box(part.placement, *facts) : 0);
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
