#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "model/edit.h"

// Text and dimension styles are stored as records among the settings of a drawing. Each text or
// dimension stores the name of its style. Two styles can exist without a record: the current style,
// and the text style "Standard", which has the default font until it is stored.
namespace quv {

/// One of the two kinds of styles: text styles or dimension styles. The functions below work for
/// both.
struct StyleKind {
    std::string_view records;                     // key of the setting with the styles of this kind
    std::string_view current;                     // key of the setting that names the current style
    bool (*concerns)(const Entity&);              // whether an object has a style of this kind
    std::string_view (*name_in)(const Entity&);   // name of an object's style; empty for none
    void (*set_name)(Entity&, std::string_view);  // gives an object another style
    /// Returns a complete record, which tells how objects with this style look. Also works for a
    /// style without a stored record.
    Json (*shown)(const Props& settings, std::string_view name);
    /// Whether a style of one drawing looks the same as a style of another one, whatever their
    /// names are.
    bool (*alike)(const Props& here, std::string_view name, const Props& there,
                  std::string_view other);
};
extern const StyleKind text_style_kind, dim_style_kind;

namespace styles {

/// Returns the names of the styles from which users choose; "Standard" if the drawing has no
/// records.
std::vector<std::string> names(const Props& settings, const StyleKind& kind);
std::string current_name(const Props& settings, const StyleKind& kind);
/// Returns the record in which the drawing stores the values of a style; null if there is none.
const Json* record(const Props& settings, const StyleKind& kind, std::string_view name);
/// Whether a style of this name exists. The current style and the text style "Standard" exist even
/// if the drawing stores no record for them.
bool is_there(const Props& settings, const StyleKind& kind, std::string_view name);

/// Returns the height of new texts and tables. The model has a height of its own, and all sheets
/// share another one.
double text_height(const Document& document);
void set_text_height(EditContext& edit, double height);

/// Stores a text style and makes it the current one. If the previous style has no record yet,
/// stores one for it, too. On a sheet, `height` becomes the height of new texts on all sheets, and
/// the style keeps its own height.
void save_text_style(EditContext& edit, std::string_view name, std::string_view font,
                     double height);
void save_dim_style(EditContext& edit, std::string_view name, Json record);

/// Makes a dimension style the current one, which is used for new dimensions. The drawing must have
/// a stored record of this style (`save_dim_style`).
void set_current_dim_style(EditContext& edit, std::string_view name);

}  // namespace styles
}  // namespace quv
