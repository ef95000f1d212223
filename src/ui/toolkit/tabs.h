#pragma once

#include <cstddef>
#include <cstdint>
#include <iterator>
#include <string_view>

namespace quv::ui {

/// Tabs side by side. Where they need more than their place, the wheel moves them
/// and the current one comes into sight.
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
    bool marked = false;           // chosen, which the current one need not be
    bool slanted = false;          // leans to the right, as those of sheets do
    bool joins = false;            // the panel below it, whose color it has
    bool passing = false;          // will go by itself, and has a color that tells so
    std::string_view closes = {};  // has a cross, which says this
    std::string_view tooltip = {};
};
struct TabPress {
    bool chosen = false, closed = false;
};
TabPress tab(std::string_view label, const TabLook& look = {});

/// The pages of a dialog: which one is shown; whether that has changed.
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
