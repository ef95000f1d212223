#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/props.h"

namespace quv {

class App;

/// The dialog that edits a text style.
struct TextStyleEditor {
    std::string name, font;
    double height = 2.5;
    bool for_selection = true;
    std::string chosen = {};              // name of the existing style from which the values come
    std::vector<std::string> fonts = {};  // names of the fonts that the user can choose
    /// The text height when the dialog was opened. If the user changes the height, all selected
    /// texts get the new height.
    std::optional<double> chosen_height = {};
};
/// The dialog that edits a dimension style. `members` has all values of the style. While the user
/// sees a sheet, the tolerances are converted to millimetres, the unit of dimensions on sheets. The
/// other sizes of the style are not converted.
struct DimStyleEditor {
    std::string name;
    Props members;
    bool for_selection = true;
    std::string chosen = {};
};

namespace style_editors {

/// Opens the dialog for text styles with the current style of the drawing.
void open_text_styles(App& app);
void open_dim_styles(App& app);

/// Fills the dialog with another style of the drawing. Changes that were not saved are lost.
void choose(const App& app, TextStyleEditor& editor, std::string_view name);
void choose(const App& app, DimStyleEditor& editor, std::string_view name);

/// Prepares a dimension style whose alternate units were just turned on: sets the multiplier that
/// converts measured lengths to alternate units, so that these are inches. Keeps a multiplier that
/// the user has chosen, and changes nothing if the drawing is in inches.
void begin_alternate_units(const App& app, DimStyleEditor& editor);

/// Stores the style and makes it the current one. If `for_selection` is true, also gives it to the
/// selected texts or dimensions.
void save(App& app, const TextStyleEditor& editor);
void save(App& app, const DimStyleEditor& editor);

}  // namespace style_editors
}  // namespace quv
