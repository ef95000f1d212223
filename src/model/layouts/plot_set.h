#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>

#include "model/document.h"

namespace quv {

enum class PlotArea : std::uint8_t { Layout, Extents, Display, Window };
enum class PlotFormat : std::uint8_t { Pdf, Svg, Png };

struct Paper {
    std::string_view name;
    double width, height;  // in millimetres; the height is the longer side
};
extern const std::array<Paper, 6> papers;
/// Returns the paper with this name; Letter for an unknown name.
const Paper& paper_named(std::string_view name);
/// Returns the width and height of a layout's sheet in its orientation, in millimetres.
std::pair<double, double> sheet_size(const Layout& layout);

/// The settings that the user has chosen for a plot or an export.
struct PlotSet {
    std::optional<BBox> window;
    PlotArea area = PlotArea::Extents;
    std::string paper = "Letter";
    bool landscape = true;
    std::optional<double> scale;  // 0.02 for 1:50; absent: fit to the paper
    bool mono = false;
    double lw_mul = 1;
    PlotFormat fmt = PlotFormat::Pdf;
    double dpi = 150;

    static PlotSet initial(PlotFormat format, const Layout* active_layout);
    friend bool operator==(const PlotSet&, const PlotSet&) = default;
};

}  // namespace quv
