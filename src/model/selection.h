#pragma once

#include <cstdint>
#include <vector>

#include "model/document.h"

namespace quv {

/// The selected entities of one space, in the order in which they were selected.
/// Everything derived from it (grips, summaries) keeps the `version` that it was
/// made for: no two states of any selections have the same.
class Selection {
  public:
    const std::vector<EntityIndex>& indices() const { return selected_; }
    bool empty() const { return selected_.empty(); }
    std::size_t size() const { return selected_.size(); }
    bool contains(std::size_t index) const { return index < flags_.size() && flags_[index] != 0; }
    std::uint64_t version() const { return version_; }

    void set(std::vector<EntityIndex> indices);
    void clear() { set({}); }
    /// All that shows was selected at once, and nothing since.
    void note_all() { all_ = version_; }
    bool is_all() const { return all_ == version_; }

    /// How a pick changes the selection. With add mode on a plain pick adds and
    /// Shift takes away; with it off a plain pick replaces and Shift toggles.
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
    std::uint64_t all_ = 0;  // the version that `note_all` was about
};

/// Kinds that may not be picked: one bit each (GeomKindInfo::filter_bit).
using KindFilter = std::uint32_t;
inline bool filtered_out(const Entity& entity, KindFilter filter) {
    return filter >> kind_info(entity.kind()).filter_bit & 1;
}

/// The picked entities and the visible, unfiltered members of their groups,
/// unless the setting "pickGroups" is off.
std::vector<EntityIndex> with_groups(const Document& document, std::vector<EntityIndex> picked,
                                     KindFilter filter);
/// The members of these groups that don't show.
std::vector<EntityIndex> hidden_members(const Document& document,
                                        const std::vector<EntityIndex>& picked);

/// Objects that EXPLODE can take apart.
bool selection_kind_filter(const BlockMap& blocks, const Entity& entity);

}  // namespace quv
