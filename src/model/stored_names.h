#pragma once

#include <string_view>

// Names under which saved drawings hold properties of entities, settings and blocks. Stored
// files depend on these texts, so a constant may be renamed, but never its value.
namespace quv::stored {

inline constexpr std::string_view constant_width = "constantWidth";  // of a wide polyline
inline constexpr std::string_view linetype_scale = "linetypeScale";
inline constexpr std::string_view object_transparency = "objectTransparency";  // in percent
inline constexpr std::string_view construction_ray = "constructionRay";  // true for a ray, false for an endless line
inline constexpr std::string_view text_style = "textStyle";  // of an entity, or the current style
inline constexpr std::string_view xref_path = "xrefPath";    // the file of an attached drawing

}  // namespace quv::stored
