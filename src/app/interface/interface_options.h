#pragma once

#include <cstdint>
#include <set>
#include <string>
#include <string_view>
#include <unordered_map>

#include "base/result.h"

// What the user turns on and off of the interface, kept from run to run.
namespace quv {

class App;
struct Tool;

/// Something that is on or off. The settings file names those that are not as they are at
/// first.
struct InterfaceOption {
    std::string_view key;  // in the file
    bool on_by_default = true;

    constexpr InterfaceOption(const char* key, bool on_by_default = true)
        : key(key), on_by_default(on_by_default) {}
};
/// Besides these each item of the status bar has one, and each button of the title row.
namespace interface_option {
inline constexpr InterfaceOption menu_in_commands("@rclick-enter"),  // a right click is Enter
    quick_properties("qprops"),                                      // their item, too
    layout_tabs_above("@tabs-above", false),                         // the status bar
    layers_in_use("@lay-hide-inuse"),                                // are marked in the manager
    filtered_layer_list("@lay-ribbon-filter", false),                // of the ribbon
    graphics_card("@cpu");
}  // namespace interface_option

struct InterfaceOptions {
    std::set<std::string> named;  // by the file, also what only a newer program knows

    bool is_on(const InterfaceOption& option) const;
    void turn(const InterfaceOption& option, bool on);
    friend bool operator==(const InterfaceOptions&, const InterfaceOptions&) = default;
};

/// How much of the ribbon shows: its panels, a button for each, their titles, or nothing but
/// its tabs.
enum class RibbonMode : std::uint8_t { Full, Buttons, Titles, Tabs };

/// What of the interface shows.
struct InterfaceState {
    InterfaceOptions options;
    InterfaceOptions kept, tried;  // those that were written last, and that were to be
    bool clean_screen = false;     // only the drawing
    RibbonMode ribbon = RibbonMode::Full;
    std::size_t ribbon_tab = 0;
    /// The variant that a tool's button stands for since it was chosen, by command.
    std::unordered_map<std::string_view, const Tool*> tool_variants;
    float palettes_width = 366;
    bool axis_icon = true;
    bool navigation_bar = false;
    bool locked = false;  // panels and windows keep their places
    bool quick_properties = true;
    bool command_line = true;
    int prompt_lines = 3;    // of the latest messages, above it
    bool log_shown = false;  // the command history
    /// By choice, in place of a graphics card. That holds for as long as the window is open.
    bool processor_draws = false;

    bool is_on(const InterfaceOption& option) const { return options.is_on(option); }
    void turn(const InterfaceOption& option, bool on) { options.turn(option, on); }

    /// A hidden item of the status bar hides the window too.
    bool shows_quick_properties() const {
        return quick_properties && is_on(interface_option::quick_properties);
    }
};

namespace app {

InterfaceOptions default_statusbar_settings();
/// One key a line; "-" alone stands for none.
InterfaceOptions parse_statusbar_settings(std::string_view text);
/// The default ones when the file can't be read.
InterfaceOptions load_statusbar_settings();
Outcome save_statusbar_settings(const InterfaceOptions& options);
/// Changes only what differs: other running copies of the program have put their changes there.
/// A file that can't be read just now stays as it is.
Outcome change_statusbar_settings(const InterfaceOptions& before, const InterfaceOptions& now);
/// Does so for the next run once the user has chosen something, in the background. A failure is
/// ignored: the options hold for this run at least.
void save_interface_options(App& app);

void toggle_quick_properties(InterfaceState& state);

/// The quick-access toolbar goes back to what it was at first.
void drop_qat_memory_keys(InterfaceOptions& options);

}  // namespace app
}  // namespace quv
