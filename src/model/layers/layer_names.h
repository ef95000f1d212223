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

// Objects refer to their layer by its index. Viewports, layer filters and LAYISO store the names of
// layers instead. So these names have to be changed when a layer is renamed or deleted.
namespace quv::layer_names {

/// Characters that names of layers and blocks must not contain, so that other programs can read the
/// drawing.
inline constexpr std::string_view forbidden = "<>/\\\":;?*|,=`";
/// Checks a name that the user has entered for a layer. Returns the name without blanks at its
/// ends, or a message that tells why the layer can't have it. `layer` is the index of the layer.
/// For a new layer, it is any index beyond the end of `layers`.
Result<std::string> check(const std::vector<Layer>& layers, std::size_t layer,
                          std::string_view typed);
std::string already_there(std::string_view name);

/// Returns for each name the index of its layer: the layer with exactly this name, or else the
/// first one whose name differs only in letter case. Returns nothing for a name without a layer.
std::vector<std::optional<std::uint32_t>> find_each(std::span<const Layer> layers,
                                                    const std::vector<std::string>& names);
/// Adds the layers `chosen` to a list of layer names or, if `listed` is false, removes them.
/// Returns whether the list has changed.
bool list(std::vector<std::string>& names, const std::vector<Layer>& layers,
          const std::vector<std::size_t>& chosen, bool listed);
/// Calls `change` for each viewport, with the names of the layers that are frozen in it. `change`
/// returns whether it has changed these names.
void change_frozen(EditContext& edit,
                   const std::function<bool(std::vector<std::string>& names)>& change);

/// Renames a layer. Also changes its name in viewports, in layer filters and in the setting of
/// LAYISO. Saved layer states keep the old name.
void rename(EditContext& edit, std::size_t layer, const std::string& name);
/// Renames the layers of the drawing, so that each one has the same name as the layer at its
/// position in `renamed`. Layers may exchange their names.
void rename_like(EditContext& edit, const std::vector<Layer>& renamed);

/// Returns the index that a layer of the list `layers` has in `others`, an older or newer version
/// of the list. If both lists are equally long, the index is the same, even if the layer was
/// renamed. Otherwise the layer is found by its name.
std::optional<std::uint32_t> find_again(const std::vector<Layer>& layers, std::uint32_t layer,
                                        const std::vector<Layer>& others);

/// Sorts layers by name, as users expect it: "0" comes first, and "Layer2" before "Layer10".
void sort(std::vector<std::size_t>& listed, const std::vector<Layer>& layers, bool descending);

}  // namespace quv::layer_names
