#pragma once

#include <cstdint>
#include <vector>

#include "model/document.h"

namespace quv {

/// The selected entities of the model, of a sheet or of a block, in the order in which they were
/// selected. Each change gives the selection a new `version`, which no selection had before. So
/// whatever is derived from a selection, such as grips, is up to date as long as the version is the
/// same.
class Selection {
  public:
    const std::vector<EntityIndex>& indices() const { return selected_; }
    bool empty() const { return selected_.empty(); }
    std::size_t size() const { return selected_.size(); }
    bool contains(std::size_t index) const { return index < flags_.size() && flags_[index] != 0; }
    std::uint64_t version() const { return version_; }

    void set(std::vector<EntityIndex> indices);
    void clear() { set({}); }
    /// Notes that all visible objects have been selected at once. `is_all` then returns true until
    /// the selection changes.
    void note_all() { all_ = version_; }
    bool is_all() const { return all_ == version_; }

    /// How a pick changes the selection. If `add` is on, a plain pick adds objects, and a pick with
    /// Shift removes them. If it is off, a plain pick replaces the selection, and a pick with Shift
    /// toggles objects.
    struct PickMode {
        bool shift = false;
        bool add = true;
    };
    void pick(const std::vector<EntityIndex>& picked, PickMode mode);

  private:
    static std::uint64_t next_version();
    std::uint8_t& flag(EntityIndex index);

    std::vector<EntityIndex> selected_;
    std::vector<std::uint8_t> flags_;
    std::uint64_t version_ = next_version();
    std::uint64_t all_ = 0;  // the selection's `version_` when all objects were last selected
};

/// The kinds of objects that can't be picked, with one bit for each kind
/// (`GeomKindInfo::filter_bit`).
using KindFilter = std::uint32_t;
inline bool filtered_out(const Entity& entity, KindFilter filter) {
    return filter >> kind_info(entity.kind()).filter_bit & 1;
}

/// Returns the picked entities and all other members of their groups, except members that are
/// hidden or that `filter` excludes. If the setting "pickGroups" is off, returns only the picked
/// entities.
std::vector<EntityIndex> with_groups(const Document& document, std::vector<EntityIndex> picked,
                                     KindFilter filter);
/// Returns the hidden members of the groups to which the picked entities belong.
std::vector<EntityIndex> hidden_members(const Document& document,
                                        const std::vector<EntityIndex>& picked);

/// Whether EXPLODE can take this object apart.
bool selection_kind_filter(const BlockMap& blocks, const Entity& entity);

}  // namespace quv
