#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "model/edit.h"

// Groups of objects. All objects of a group have the same group number. Names of groups are stored
// in the setting "groupNames".
namespace quv {

std::optional<std::string> group_name(const Document& document, std::uint32_t group);
void set_group_name(EditContext& edit, std::uint32_t group, const std::optional<std::string>& name);

/// Returns `count` unused numbers for new groups. The model and all sheets share one counter,
/// because they share the names of groups. UNDO doesn't set the counter back.
std::vector<std::uint32_t> new_groups(EditContext& edit, std::size_t count);

using NewGroups = std::map<std::uint32_t, std::uint32_t>;  // new group numbers by the old ones
/// Returns new group numbers for copies of grouped objects, so that the copies form groups of their
/// own.
NewGroups groups_for_copies(EditContext& edit, const std::vector<std::uint32_t>& groups);
/// Gives the names of cut groups to the pasted groups. Objects that are cut and pasted form new
/// groups with new numbers, and `groups` has the new number for each old one. A name stays with the
/// old group if objects of this group are left in the model or on a sheet.
void bring_group_names(EditContext& edit, const Document& model, NewGroups groups);

}  // namespace quv
