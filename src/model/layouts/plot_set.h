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
    double width, height;  // millimetres, upright
};
extern const std::array<Paper, 6> papers;
/// Letter for a name that the table does not know.
const Paper& paper_named(std::string_view name);
/// Width and height of a layout's sheet as it lies.
std::pair<double, double> sheet_size(const Layout& layout);

/// The choices of one plot or export.
struct PlotSet {
    std::optional<BBox> window;
    PlotArea area = PlotArea::Extents;
    std::string paper = "Letter";
    bool landscape = true;
    std::optional<double> scale;  // paper length per real length; absent: fit
    bool mono = false;
    double lw_mul = 1;
    PlotFormat fmt = PlotFormat::Pdf;
    double dpi = 150;

    static PlotSet initial(PlotFormat format, const Layout* active_layout);
    friend bool operator==(const PlotSet&, const PlotSet&) = default;
};

}  // namespace quv
