#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"
#include "model/edit.h"

namespace quv {

/// The part of the model, of a sheet or of a block that the canvas showed when the user saved this
/// view.
struct NamedView {
    P corner, opposite;  // corners of the visible area; NaN if the file lacks them
    Json space;          // index of the sheet, name of the block, or null for the model
};

// The named views of a drawing, which are stored among its settings. Views that can't be read are
// kept unchanged.
namespace named_views {

std::vector<std::string> names(const Props& settings);
/// Finds a view by a typed name, regardless of letter case, and returns its stored name. Returns
/// the typed name if there is no such view.
std::string written_name(const Props& settings, const std::string& typed);
std::optional<NamedView> find(const Props& settings, std::string_view name);
void put(EditContext& edit, const std::string& name, const NamedView& view);
/// Deletes a view. Returns false if there is none of this name.
bool erase(EditContext& edit, const std::string& name);
/// Calls `change` for every view. `change` can modify the view. If `change` returns false, the view
/// is deleted.
void change_each(EditContext& edit, const std::function<bool(NamedView&)>& change);

}  // namespace named_views
}  // namespace quv
