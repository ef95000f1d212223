#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "model/edit.h"

// Text and dimension styles are records among the settings of a drawing. Every object names the
// one that it has. Only the current style may have no record yet, and the text style "Standard",
// which has the default font until it is stored.
namespace quv {

struct StyleKind {
    std::string_view records;                     // the setting that holds them, by name
    std::string_view current;                     // … and the one that names the current one
    bool (*concerns)(const Entity&);              // whether an object has such a style
    std::string_view (*name_in)(const Entity&);   // empty for none
    void (*set_name)(Entity&, std::string_view);  // of what it concerns
    /// How objects look that name a style, as a record, whether it has one or not.
    Json (*shown)(const Props& settings, std::string_view name);
    /// Whether a style of one drawing is the same as one of another, whatever their names.
    bool (*alike)(const Props& here, std::string_view name, const Props& there,
                  std::string_view other);
};
extern const StyleKind text_style_kind, dim_style_kind;

namespace styles {

/// What users choose from: "Standard" where a drawing has no records.
std::vector<std::string> names(const Props& settings, const StyleKind& kind);
std::string current_name(const Props& settings, const StyleKind& kind);
/// The record of a name; null for none.
const Json* record(const Props& settings, const StyleKind& kind, std::string_view name);
/// Whether a name means a style, with a record or without.
bool is_there(const Props& settings, const StyleKind& kind, std::string_view name);

/// Of new texts and tables; all sheets together have one of their own.
double text_height(const Document& document);
void set_text_height(EditContext& edit, double height);

/// Stores a style and makes it the current one. The one before gets a record, if it has none yet.
/// On a sheet the height is that of all sheets, and the style keeps the one that it has.
void save_text_style(EditContext& edit, std::string_view name, std::string_view font,
                     double height);
void save_dim_style(EditContext& edit, std::string_view name, Json record);

/// New dimensions will have this style, which has a record.
void set_current_dim_style(EditContext& edit, std::string_view name);

}  // namespace styles
}  // namespace quv
