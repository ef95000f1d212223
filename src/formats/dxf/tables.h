#pragma once

#include <array>
#include <map>
#include <string>
#include <string_view>
#include <utility>

#include "formats/dxf/sections.h"
#include "model/document.h"

namespace quv::io_dxf {

/// Names as a file spells them where it defines something. Where it refers to that,
/// letter case doesn't matter unless another name is equal.
class Spellings {
  public:
    /// Of names that differ only in case, the first one is found.
    void add(const std::string& name, std::uint32_t place);
    /// Null for a name that stands in no spelling.
    const std::pair<const std::string, std::uint32_t>* find(std::string_view name) const;

  private:
    std::map<std::string, std::uint32_t, std::less<>> places_;
    std::map<std::string, std::string, std::less<>> first_spellings_;  // by the folded one
};

/// The layers of a drawing by name. Unlike a search through the drawing's list
/// this stays quick with many layers.
class LayerIndex {
  public:
    explicit LayerIndex(Document& drawing);
    /// Where an object's layer stands.
    std::uint32_t index_or_add(const std::string& name);
    /// Where the layer stands that a file defines. It may have several whose names differ
    /// only in case, but those of every drawing are there once.
    std::uint32_t define(const std::string& name);

  private:
    std::uint32_t add(const std::string& name);

    Document& drawing_;
    std::size_t own_;  // how many layers a new drawing has
    Spellings names_;
};

/// What $INSUNITS counts.
inline constexpr std::array<std::string_view, 8> insertion_units{"unitless", "in", "ft", "mi",
                                                                 "mm",       "cm", "m",  "km"};

class Linetypes;

/// The value of a header variable; nothing when it is missing.
const Group* header_variable(const Sections& sections, std::string_view name);
/// The drawing's unit; none when the header doesn't name it.
void read_units(const Sections& sections, Document& drawing);
PatternUnits pattern_units(const Sections& sections, const Document& drawing);
void read_layers(const DxfGroups& file, const Sections& sections, const Linetypes& linetypes,
                 Document& drawing, LayerIndex& layers);

}  // namespace quv::io_dxf
