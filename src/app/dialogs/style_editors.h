#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/props.h"

namespace quv {

class App;

/// A text style while its window is open.
struct TextStyleEditor {
    std::string name, font;
    double height = 2.5;
    bool for_selection = true;
    std::string chosen = {};              // whose values it has begun with
    std::vector<std::string> fonts = {};  // what is offered
    /// With which it has begun: another one is meant for all selected texts.
    std::optional<double> chosen_height = {};
};
/// A dimension style; `members` is its whole record. On a sheet it says what dimensions there say,
/// so its tolerances are in millimetres.
struct DimStyleEditor {
    std::string name;
    Props members;
    bool for_selection = true;
    std::string chosen = {};
};

namespace style_editors {

/// Open the windows with the drawing's current style.
void open_text_styles(App& app);
void open_dim_styles(App& app);

/// Go on with another style of the drawing; what was not saved is lost.
void choose(const App& app, TextStyleEditor& editor, std::string_view name);
void choose(const App& app, DimStyleEditor& editor, std::string_view name);

/// Alternate units are going to show. Unless somebody has chosen their multiplier, or the
/// drawing measures in inches itself, they are inches.
void begin_alternate_units(const App& app, DimStyleEditor& editor);

/// Store the style, make it the current one, and give it to the selected texts or
/// dimensions when that is wanted.
void save(App& app, const TextStyleEditor& editor);
void save(App& app, const DimStyleEditor& editor);

}  // namespace style_editors
}  // namespace quv
