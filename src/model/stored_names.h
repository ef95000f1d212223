#pragma once

#include <string_view>

// Names under which saved drawings hold properties of entities, settings and blocks. Stored
// files depend on these texts, so a constant may be renamed, but never its value.
namespace quv::stored {

inline constexpr std::string_view constant_width = "constantWidth";  // width of a polyline
inline constexpr std::string_view linetype_scale = "linetypeScale";
inline constexpr std::string_view object_transparency = "objectTransparency";  // in percent
/// True for a ray, false for an endless line.
inline constexpr std::string_view construction_ray = "constructionRay";
inline constexpr std::string_view text_style = "textStyle";  // name of a text style
inline constexpr std::string_view xref_path = "xrefPath";    // path of an attached drawing's file

}  // namespace quv::stored
