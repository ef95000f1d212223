#pragma once

#include <map>

#include "commands/command.h"

namespace quv::commands {

/// For groups of which copies are made, the new ones that the copies form.
std::map<std::uint32_t, std::uint32_t> groups_for_copies(const Document& document,
                                                         const std::vector<std::uint32_t>& groups);

void transform_objects(EditContext& edit, const Picks& picks, const Affine& by);
/// Objects that belong to no drawing yet.
void move_all(std::vector<Entity>& objects, P way);

/// Every visible object that `accept` takes becomes the selection.
void select_matching(const Answer& a, const std::function<bool(const Entity&)>& accept);

/// "3 objects erased."
std::string count_message(std::size_t count, std::string_view done);

}  // namespace quv::commands
