#pragma once

#include <cstdint>
#include <set>
#include <string>
#include <string_view>
#include <unordered_map>

#include "base/result.h"

// The parts of the interface that the user turns on and off. The program keeps these options in a
// file until the next start.
namespace quv {

class App;
struct Tool;

/// A part of the interface that is on or off. The settings file has the keys of all options that
/// differ from their default.
struct InterfaceOption {
    std::string_view key;  // name of the option in the settings file
    bool on_by_default = true;

    constexpr InterfaceOption(const char* key, bool on_by_default = true)
        : key(key), on_by_default(on_by_default) {}
};
/// The options that the user turns on and off in settings and menus. More options tell which items
/// of the status bar and which buttons of the title row are visible. Those are defined beside these
/// items and buttons, in `ui/frame`.
namespace interface_option {
/// Whether a right click during a command opens a menu. Otherwise it acts as Enter.
inline constexpr InterfaceOption menu_in_commands("@rclick-enter"),
    /// Whether the status bar has the item "Quick Properties".
    quick_properties("qprops"),
    /// Whether the tabs of the layouts are above the status bar.
    layout_tabs_above("@tabs-above", false),
    /// Whether the layer manager marks layers that are in use.
    layers_in_use("@lay-hide-inuse"),
    /// Whether the layer list of the ribbon shows only what the layer manager's filter accepts.
    filtered_layer_list("@lay-ribbon-filter", false),
    /// Whether the graphics card draws the window. Otherwise the processor does.
    graphics_card("@cpu");
}  // namespace interface_option

/// The options that differ from their default.
struct InterfaceOptions {
    /// The keys of the options that differ from their default. Some keys may be known only to a
    /// newer version of the program.
    std::set<std::string> changed_keys;

    bool is_on(const InterfaceOption& option) const;
    void turn(const InterfaceOption& option, bool on);
    friend bool operator==(const InterfaceOptions&, const InterfaceOptions&) = default;
};

/// How much of the ribbon shows below its tabs: whole panels, one button for each panel, only the
/// titles of the panels, or nothing.
enum class RibbonMode : std::uint8_t { Full, Buttons, Titles, Tabs };

/// The state of everything in the window around the drawing: the options of the interface, the
/// ribbon, and which panels and bars are visible.
struct InterfaceState {
    InterfaceOptions options;
    /// `kept` are the options that the program has written to the settings file last. `tried` are
    /// the options of the last attempt to write the file, which may have failed.
    InterfaceOptions kept, tried;
    bool clean_screen = false;  // whether ribbon, drawing tabs and panels are hidden
    RibbonMode ribbon = RibbonMode::Full;
    std::size_t ribbon_tab = 0;
    /// For each button that has variants, the variant that the user has chosen last. The key is the
    /// command of the button: "CIRCLE" may lead to the tool "CIRCLE|2P".
    std::unordered_map<std::string_view, const Tool*> tool_variants;
    float palettes_width = 366;
    bool axis_icon = true;
    bool navigation_bar = false;
    bool locked = false;  // whether panels and windows keep their places
    bool quick_properties = true;
    bool command_line = true;
    int prompt_lines = 3;    // how many of the latest messages are visible above the command line
    bool log_shown = false;  // whether the command history is open
    /// Whether the processor draws in place of the graphics card, because the user has chosen that.
    /// It is fixed for as long as the window is open.
    bool processor_draws = false;

    bool is_on(const InterfaceOption& option) const { return options.is_on(option); }
    void turn(const InterfaceOption& option, bool on) { options.turn(option, on); }

    /// Whether the Quick Properties panel is on. The panel is off if the user has hidden its item
    /// in the status bar.
    bool shows_quick_properties() const {
        return quick_properties && is_on(interface_option::quick_properties);
    }
};

namespace app {

// These functions are named after their file, statusbar.txt, which has all interface options.
InterfaceOptions default_statusbar_settings();
/// Reads the text of a settings file. Each line is the key of an option that differs from its
/// default. If the text is only "-", there is no such option.
InterfaceOptions parse_statusbar_settings(std::string_view text);
/// Reads the settings file. Returns the default options if that fails.
InterfaceOptions load_statusbar_settings();
Outcome save_statusbar_settings(const InterfaceOptions& options);
/// Writes the differences between `before` and `now` to the settings file. Everything else in the
/// file stays, because other running copies of the program may have changed it. If the file can't
/// be read, it stays as it is.
Outcome change_statusbar_settings(const InterfaceOptions& before, const InterfaceOptions& now);
/// Writes the options to the settings file in the background if the user has changed them. An error
/// is only logged, since the options have taken effect already.
void save_interface_options(App& app);

void toggle_quick_properties(InterfaceState& state);

/// Shows all buttons of the quick access toolbar again, as by default.
void drop_qat_memory_keys(InterfaceOptions& options);

}  // namespace app
}  // namespace quv
