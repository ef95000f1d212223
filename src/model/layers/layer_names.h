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

// Objects know their layer by its index, but viewports, layer filters and LAYISO by its name. So
// their lists of names have to follow when a layer is renamed or deleted.
namespace quv::layer_names {

/// Characters that names of layers and blocks must not contain, so that other programs can read the
/// drawing.
inline constexpr std::string_view forbidden = "<>/\\\":;?*|,=`";
/// Returns the name that a layer gets if the user enters `typed`, or a message that tells why it
/// can't have this name. `layer` is the index of the layer, or any larger number for a new one.
Result<std::string> check(const std::vector<Layer>& layers, std::size_t layer,
                          std::string_view typed);
std::string already_there(std::string_view name);

/// Returns for each name the index of its layer: the layer with exactly this name, or else the
/// first one whose name differs only in letter case.
std::vector<std::optional<std::uint32_t>> find_each(std::span<const Layer> layers,
                                                    const std::vector<std::string>& names);
/// Adds the layers `chosen` to a list of layer names or, if `listed` is false, removes them.
/// Returns whether the list has changed.
bool list(std::vector<std::string>& names, const std::vector<Layer>& layers,
          const std::vector<std::size_t>& chosen, bool listed);
/// Calls `change` with the frozen layers of each viewport. `change` returns whether it has changed
/// the list.
void change_frozen(EditContext& edit,
                   const std::function<bool(std::vector<std::string>& names)>& change);

/// Renames a layer, also where viewports, filters and LAYISO name it. Saved layer states keep the
/// old name.
void rename(EditContext& edit, std::size_t layer, const std::string& name);
/// Gives the first layers of the drawing the names of the layers `renamed`, in their order. Layers
/// may exchange their names.
void rename_like(EditContext& edit, const std::vector<Layer>& renamed);

/// Returns the index of a layer in an older or newer list of layers, as undo steps have it. If both
/// lists are equally long, the index is the same, whatever the layer is called there. Else the
/// layer is found by its name.
std::optional<std::uint32_t> find_again(const std::vector<Layer>& layers, std::uint32_t layer,
                                        const std::vector<Layer>& others);

/// Sorts layers by name, as users expect it: "0" comes first, and "Layer2" before "Layer10".
void sort(std::vector<std::size_t>& listed, const std::vector<Layer>& layers, bool descending);

}  // namespace quv::layer_names
