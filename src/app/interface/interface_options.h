#pragma once

#include <cstdint>
#include <set>
#include <string>
#include <string_view>

// The user's choices for the interface, kept from run to run as plain keys: a
// status-bar item's key hides it, "@…" switches an option on, "qat-…" is an entry
// of the quick-access toolbar.
namespace quv {

using InterfaceOptions = std::set<std::string>;

/// How much of the ribbon shows: its panels, a button for each, their titles, or nothing but
/// its tabs.
enum class RibbonMode : std::uint8_t { Full, Buttons, Titles, Tabs };

/// What of the interface shows.
struct InterfaceState {
    InterfaceOptions options;
    bool clean_screen = false;  // only the drawing
    RibbonMode ribbon = RibbonMode::Full;
    bool axis_icon = true;
    bool navigation_bar = false;
    bool locked = false;  // panels and windows keep their places
    bool quick_properties = true;
    bool log_shown = false;  // the command history
    /// By choice, in place of a graphics card. That holds since the program has begun.
    bool processor_draws = false;

    /// A hidden item of the status bar hides the window too.
    bool shows_quick_properties() const { return quick_properties && !options.contains("qprops"); }
};

namespace app {

inline constexpr const char* processor_draws = "@cpu";

InterfaceOptions default_statusbar_settings();
/// One key a line; "-" alone stands for none.
InterfaceOptions parse_statusbar_settings(std::string_view text);
InterfaceOptions load_statusbar_settings();
/// A failure is ignored: the options hold for this run at least.
void save_statusbar_settings(const InterfaceOptions& options);

/// Adds a key or takes it away, and keeps that for the next run.
void put_option(InterfaceState& state, std::string_view key, bool present);

void toggle_quick_properties(InterfaceState& state);

/// The quick-access toolbar goes back to what it was at first.
void drop_qat_memory_keys(InterfaceOptions& options);

}  // namespace app
}  // namespace quv
