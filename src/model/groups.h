#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "model/edit.h"

// A group is a number that its objects share; some have a name among the settings.
namespace quv {

std::optional<std::string> group_name(const Document& document, std::uint32_t group);
void set_group_name(EditContext& edit, std::uint32_t group, const std::optional<std::string>& name);

/// Numbers for so many new groups. The whole drawing counts on, also after UNDO, since names
/// belong to the groups of all sheets and of the model.
std::vector<std::uint32_t> new_groups(EditContext& edit, std::size_t count);

using NewGroups = std::map<std::uint32_t, std::uint32_t>;  // by their old numbers
/// For groups of which copies are made, the new ones that the copies form.
NewGroups groups_for_copies(EditContext& edit, const std::vector<std::uint32_t>& groups);
/// Groups that were cut have come back. Their names go to the new numbers, unless objects
/// with the old ones are left on any sheet or in the model.
void bring_group_names(EditContext& edit, const Document& model, NewGroups groups);

}  // namespace quv
