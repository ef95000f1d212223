#pragma once

#include <cstddef>
#include <cstdint>
#include <iterator>
#include <string_view>

namespace quv::ui {

/// Lays out tabs side by side. If they are wider than the strip, the mouse wheel scrolls them, and
/// the current tab scrolls into view.
class TabStrip {
  public:
    enum Width : std::uint8_t { Fills, AsTabsNeed };
    explicit TabStrip(std::string_view id, float height = 24, Width width = Fills);
    ~TabStrip();
    TabStrip(const TabStrip&) = delete;
    TabStrip& operator=(const TabStrip&) = delete;

  private:
    std::uint32_t id_;
};

struct TabLook {
    bool current = false;
    bool marked = false;   // has an outline, like a layout tab that is picked with Ctrl+click
    bool slanted = false;  // leans to the right, like the tabs of layouts
    bool joins = false;    // has the colour of the panel below, so that both look like one area
    bool passing = false;  // has a colour that says that the tab will disappear by itself
    std::string_view closes = {};  // tooltip of the cross that closes the tab; empty: no cross
    std::string_view tooltip = {};
};
struct TabPress {
    bool chosen = false, closed = false;
};
TabPress tab(std::string_view label, const TabLook& look = {});

/// Lays out the tabs of a dialog with several pages. `shown` is the index of the open page. Returns
/// whether the user has opened another page.
template <class Titles>
bool tabs(std::string_view id, std::size_t& shown, const Titles& titles) {
    const TabStrip strip(id);
    const std::size_t before = shown;
    for (std::size_t i = 0; i < std::size(titles); ++i) {
        if (tab(titles[i], {.current = i == before}).chosen) shown = i;
    }
    return shown != before;
}

}  // namespace quv::ui
