#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"
#include "model/edit.h"

namespace quv {

/// What the canvas showed of a space when somebody gave it a name.
struct NamedView {
    P corner, opposite;  // not a number where a file has none
    Json space;          // of a sheet its place, of a block its name; null: the model
};

// The drawing keeps its named views among its settings. What can't be read stays as it is.
namespace named_views {

std::vector<std::string> names(const Props& settings);
/// As the drawing writes it, when letter case is all that differs.
std::string written_name(const Props& settings, const std::string& typed);
std::optional<NamedView> find(const Props& settings, std::string_view name);
void put(EditContext& edit, const std::string& name, const NamedView& view);
/// Whether it was there.
bool erase(EditContext& edit, const std::string& name);
/// Those for which `change` says false go.
void change_each(EditContext& edit, const std::function<bool(NamedView&)>& change);

}  // namespace named_views
}  // namespace quv
