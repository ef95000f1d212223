#include "formats/output/sheet.h"

#include <algorithm>
#include <cmath>

#include "display/tess/tess.h"
#include "formats/output/gather.h"

namespace quv::output {
namespace {

constexpr double margin = 10;

/// The styles of a drawing for one group, with a cache of its own.
struct PaperStyles {
    TessCache cache;
    StyleContext styles;
    explicit PaperStyles(const Document& document)
        : styles(StyleContext::from_document(document, &cache)) {
        styles.plotting = true;
    }
};

Outcome add_viewport(PlotPage& page, const Document& document, const Viewport& viewport,
                     const PlotOptions& options) {
    PaperStyles paper(document);
    paper.styles.anno_scale = std::max(viewport.scale / document.unit_factor(), 1e-9);
    paper.styles.hidden_layers = layers_named(document.layers, viewport.frozen_layers);
    const BBox frame = BBox::around({viewport.x1, viewport.y1}, {viewport.x2, viewport.y2});
    PlotGroup& group = page.groups.emplace_back();
    group.clip = frame;
    if (viewport.clip) group.clip_polygon = *viewport.clip;
    return collect_plot_items(group, document, paper.styles,
                              {{viewport.cx, viewport.cy}, frame.center(), viewport.scale}, frame,
                              options);
}

/// Millimetres of paper for each drawing unit at which a box fills an area.
double fitting_scale(const BBox& box, double width, double height) {
    if (!box.valid()) return 1;
    return std::min(width / std::max(box.width(), 1e-9), height / std::max(box.height(), 1e-9));
}

}  // namespace

PlotOptions plot_options(const Document& document, double lw_mul, bool mono) {
    return {lw_mul, std::max(document.setting_f64("ltScale"), 1e-6), mono};
}

std::pair<double, double> page_size(const PlotSet& settings, const Layout* sheet) {
    if (settings.area == PlotArea::Layout && sheet) return sheet_size(*sheet);
    const Paper& paper = paper_named(settings.paper);
    return settings.landscape ? std::pair(paper.height, paper.width)
                              : std::pair(paper.width, paper.height);
}

Result<PlotPage> layout_plot_content(const Document& document, const Layout& layout,
                                     const PlotOptions& options) {
    PlotPage page;
    std::tie(page.width, page.height) = sheet_size(layout);
    for (const Viewport& viewport : layout.viewports) {
        const Outcome added = add_viewport(page, document, viewport, options);
        if (!added) return Failure{added.reason()};
    }
    Document sheet = document;
    sheet.entities = layout.entities;
    sheet.paper_space = true;
    sheet.hidden_layers.clear();
    sheet.viewport_anno_scale.reset();
    PaperStyles paper(sheet);
    const Outcome added = collect_plot_items(page.groups.emplace_back(), sheet, paper.styles, {},
                                             {{0, 0}, {page.width, page.height}}, options);
    if (!added) return Failure{added.reason()};
    return page;
}

Result<PlotPage> plot_page_for_settings(const Document& document, const PlotSet& settings,
                                        const BBox& box, const Layout* sheet) {
    const PlotOptions options = plot_options(document, settings.lw_mul, settings.mono);
    if (settings.area == PlotArea::Layout && sheet) {
        return layout_plot_content(document, *sheet, options);
    }
    PlotPage page;
    std::tie(page.width, page.height) = page_size(settings, sheet);

    const BBox printable{{margin, margin}, {page.width - margin, page.height - margin}};
    Placement placement;
    placement.center = box.valid() ? box.center() : P{};
    placement.at = printable.center();
    placement.scale = settings.scale ? *settings.scale * document.unit_factor()
                                     : fitting_scale(box, printable.width(), printable.height());
    PlotGroup& group = page.groups.emplace_back();
    group.clip = printable;
    const PaperStyles drawing(document);
    const Outcome added =
        collect_plot_items(group, document, drawing.styles, placement, printable, options);
    if (!added) return Failure{added.reason()};
    return page;
}

}  // namespace quv::output
