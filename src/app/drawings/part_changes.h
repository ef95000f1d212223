#pragma once

#include <atomic>
#include <functional>
#include <map>
#include <optional>
#include <string_view>
#include <vector>

#include "display/tess/tess.h"
#include "model/blocks/shown_blocks.h"
#include "model/geometry/box_index.h"
#include "model/geometry/path.h"

// What a step has done to objects and to what references show: one that is moved takes along what
// is in its block, and a block that is changed does so in each of its references. Texts,
// dimensions and hatches are no parts, since nobody measures them.
namespace quv {

bool is_measured(const Entity& entity);

/// An object, by itself or where a reference puts it.
struct Part {
    const Entity* entity = nullptr;  // none when it has gone
    Affine placed;
    std::size_t id = 0;  // tells it from what other references show of the same block

    std::vector<P> grips() const;
    /// Of them, where something ends: not in its middle.
    std::vector<P> corners() const;
    /// An uneven scale leaves nothing round: then arcs have no radius.
    std::vector<PathSeg> segments() const;
    /// Whether it has a grip there, or an outline. One that runs `along` a direction ends nothing
    /// that is measured in it.
    bool is_at(P place, double near, const StyleContext& styles, std::optional<P> along = {}) const;
};

/// The nearer end of an edge that runs through a place in a direction, or would up to a quarter of
/// its length beyond its ends.
struct EdgeEnd {
    bool second;
    double away;
};
std::optional<EdgeEnd> nearer_end(const PathSeg& edge, P place, double near, P direction);

struct PartChange {
    Part before, now;
    /// As many as before, wherever they are now.
    bool keeps_corners() const;
};

/// Blocks that a step has defined anew, by their names.
struct ChangedBlock {
    const Block* before;
    std::vector<const Entity*> now;  // what became of each of its objects
};
/// Of an attached drawing, what is visible of it; nothing where all of that stands as it stood. Its
/// new file may number its objects otherwise.
std::optional<ChangedBlock> reloaded_block(const Block& before, const Block& now,
                                           const StyleContext& styles);
using ChangedBlocks = std::map<std::string_view, ChangedBlock>;
BlockSet names_of(const ChangedBlocks& blocks);

class Parts {
  public:
    Parts(const StyleContext& styles, const ChangedBlocks& changed);

    /// Whether parts of attached drawings are looked at like others: once a step has changed them.
    bool look_into_attached() const { return look_into_attached_; }
    /// Whether a part of an object that may reach to a place passes a test. Of attached drawings
    /// only the references do otherwise. Not for several threads at once.
    using Test = std::function<bool(const Part&)>;
    bool any_near(const Entity& entity, P place, double near, const Test& test) const;
    /// What has changed of an object that was there; `now` is null when it has gone.
    using Visit = std::function<void(const PartChange&)>;
    void compare(const Entity& before, const Entity* now, const BBox& there,
                 const Visit& visit) const;
    /// Whether an object shows a changed block, at any depth.
    bool shows_changed(const Entity& entity) const;
    /// References within references may show more than anybody can go through. Then what was
    /// found is not all.
    bool are_too_many() const { return looked_at_ > most; }

  private:
    bool any_near(const Part& part, P place, double near, const Test& test, int depth) const;
    /// Where the objects of a block are, in its own coordinates.
    const BoxIndex& boxes_of(const Block& block) const;
    void compare(const PartChange& change, const BBox& there, const Visit& visit, int depth) const;
    bool may_reach(const Insert& insert, const Affine& placed, const BBox& there) const;

    static constexpr std::size_t most = 1'000'000;

    const StyleContext& styles_;
    const ChangedBlocks& changed_;
    const BlockSet showing_changed_;
    const bool look_into_attached_;
    mutable std::map<const Block*, BoxIndex> boxes_;  // as they are asked for
    mutable std::atomic<std::size_t> looked_at_ = 0;  // parts of references
};

}  // namespace quv
