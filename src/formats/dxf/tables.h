#pragma once

#include <array>
#include <string>
#include <string_view>
#include <unordered_map>

#include "formats/dxf/sections.h"
#include "model/document.h"

namespace quv::io_dxf {

/// The layers of a drawing by name. Unlike a search through the drawing's list
/// this stays quick with many layers.
class LayerIndex {
  public:
    explicit LayerIndex(Document& drawing);
    std::uint32_t index_or_add(const std::string& name);

  private:
    Document& drawing_;
    std::unordered_map<std::string, std::uint32_t> places_;
};

/// What $INSUNITS counts.
inline constexpr std::array<std::string_view, 8> insertion_units{"unitless", "in", "ft", "mi",
                                                                 "mm",       "cm", "m",  "km"};

/// The drawing's unit, when the header names one.
void read_units(const Sections& sections, Document& drawing);
PatternUnits pattern_units(const Sections& sections, const Document& drawing);
void read_layers(const DxfGroups& file, const Sections& sections, Document& drawing,
                 LayerIndex& layers);

}  // namespace quv::io_dxf
