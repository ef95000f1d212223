/*
 * Holds the table of papers and derives a sheet's size from it, unless the layout has a custom
 * size.
 */
#include "model/layouts/plot_set.h"

namespace quv {

// The first entry is also the fallback for unknown names.
const std::array<Paper, 6> papers{{{"Letter", 215.9, 279.4},
                                   {"Legal", 215.9, 355.6},
                                   {"Tabloid", 279.4, 431.8},
                                   {"A4", 210, 297},
                                   {"A3", 297, 420},
                                   {"A2", 420, 594}}};

const Paper& paper_named(std::string_view name) {
    for (const Paper& paper : papers) {
        if (paper.name == name) return paper;
    }
    return papers.front();
}

std::pair<double, double> sheet_size(const Layout& layout) {
    // A custom size is already oriented, so `landscape` doesn't turn it.
    if (layout.custom_size) return *layout.custom_size;
    const Paper& paper = paper_named(layout.paper);
    // A4 gives 297 × 210 in landscape.
    return layout.landscape ? std::pair(paper.height, paper.width)
                            : std::pair(paper.width, paper.height);
}

// Without an active layout, the defaults of `PlotSet` stay: the extents on Letter in landscape.
PlotSet PlotSet::initial(PlotFormat format, const Layout* active_layout) {
    PlotSet set;
    set.fmt = format;
    if (active_layout) {
        set.area = PlotArea::Layout;
        set.paper = active_layout->paper;
        set.landscape = active_layout->landscape;
    }
    return set;
}

}  // namespace quv
