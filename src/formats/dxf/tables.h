#pragma once

#include <array>
#include <map>
#include <string>
#include <string_view>
#include <utility>

#include "formats/dxf/sections.h"
#include "model/document.h"

namespace quv::io_dxf {

/// Finds what a file defines, such as a layer or a block, by its name. An exact match comes first,
/// then a name in another letter case. So "WALL" finds "Wall" unless the file also defines "WALL".
class NameIndex {
  public:
    /// Adds the name of a layer, a block or the like, and its index `place`. If "Wall" and "WALL"
    /// are added in this order, "wall" finds "Wall".
    void add(const std::string& name, std::uint32_t place);
    /// Returns the name in the spelling of the file, and the index with which it was added. Returns
    /// null for an unknown name.
    const std::pair<const std::string, std::uint32_t>* find(std::string_view name) const;

  private:
    std::map<std::string, std::uint32_t, std::less<>> places_;
    std::map<std::string, std::string, std::less<>> first_spellings_;  // keys are case-folded names
};

/// Finds the layers of a drawing by their names. This stays fast with thousands of layers, unlike a
/// search through the drawing's list.
class LayerIndex {
  public:
    explicit LayerIndex(Document& drawing);
    /// Returns the index of the layer that an object names. Adds the layer if the drawing lacks it.
    std::uint32_t index_or_add(const std::string& name);
    /// Returns the index of a layer that the file defines. Adds the layer if the drawing has none
    /// with exactly this name, since a file may define both "Wall" and "WALL". For layers that
    /// every new drawing has, such as "0", letter case makes no difference.
    std::uint32_t define(const std::string& name);

  private:
    std::uint32_t add(const std::string& name);

    Document& drawing_;
    std::size_t own_;  // number of layers that the drawing had before the import
    NameIndex names_;
};

/// The units by the value of the header variable $INSUNITS: 4 stands for "mm".
inline constexpr std::array<std::string_view, 8> insertion_units{"unitless", "in", "ft", "mi",
                                                                 "mm",       "cm", "m",  "km"};

class Linetypes;

/// Returns the group with the value of a header variable, such as "$INSUNITS". Returns null if the
/// header lacks the variable.
const Group* header_variable(const Sections& sections, std::string_view name);
/// Sets the unit of the drawing to that of the file. The drawing is unitless if the header names no
/// unit.
void read_units(const Sections& sections, Document& drawing);
PatternUnits pattern_units(const Sections& sections, const Document& drawing);
void read_layers(const DxfGroups& file, const Sections& sections, const Linetypes& linetypes,
                 Document& drawing, LayerIndex& layers);

}  // namespace quv::io_dxf
