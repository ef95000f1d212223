#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/result.h"
#include "model/edit.h"

// Objects know their layer by its place in the table, but viewports, filters and
// LAYISO by its name.
namespace quv::layer_names {

/// What no name of a layer or a block may hold in a drawing that other programs read.
inline constexpr std::string_view forbidden = "<>/\\\":;?*|,=`";
/// The name for a layer that somebody has typed, or why it can't have it.
Result<std::string> check(const std::vector<Layer>& layers, std::size_t layer,
                          std::string_view typed);
std::string already_there(std::string_view name);

/// Where the layer of each name stands: the one that is called so, else the first whose name
/// differs only in letter case.
std::vector<std::optional<std::uint32_t>> find_each(std::span<const Layer> layers,
                                                    const std::vector<std::string>& names);
/// Puts layers on such a list of names, or takes them off it. Whether that has changed it.
bool list(std::vector<std::string>& names, const std::vector<Layer>& layers,
          const std::vector<std::size_t>& chosen, bool listed);
/// Changes the lists of what the viewports hide; `change` says whether it does.
void change_frozen(EditContext& edit,
                   const std::function<bool(std::vector<std::string>& names)>& change);

/// All that knows the layer by its name follows, but for saved layer states.
void rename(EditContext& edit, std::size_t layer, const std::string& name);
/// The first layers get the names of these. One may be called what another one was.
void rename_like(EditContext& edit, const std::vector<Layer>& renamed);

/// Where a layer stands in the table of another moment. With as many layers it has the same place
/// there, whatever it is called.
std::optional<std::uint32_t> find_again(const std::vector<Layer>& layers, std::uint32_t layer,
                                        const std::vector<Layer>& others);

/// As people order them: "0" first, and Layer2 before Layer10.
void sort(std::vector<std::size_t>& listed, const std::vector<Layer>& layers, bool descending);

}  // namespace quv::layer_names
