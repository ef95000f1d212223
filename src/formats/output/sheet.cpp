#include "formats/output/sheet.h"

#include <algorithm>
#include <cmath>
#include <list>
#include <memory>
#include <tuple>

#include "display/tess/tess.h"
#include "formats/output/gather.h"
#include "formats/output/ink.h"
#include "model/layouts/layout.h"
#include "model/settings.h"

namespace quv::output {
namespace {

constexpr double margin = 10;  // blank border of the paper, in millimetres
/// Least distance of ink from the edge of the paper, in millimetres. Objects keep to `margin`, but
/// their line widths and characters may reach over it.
constexpr double least_margin = 5;
/// Room between a line and the clip rectangle around it, in millimetres. PDF viewers leave out thin
/// lines that lie right beside the edge of the rectangle.
constexpr double beside_the_edge = 0.5;

/// The plan for a part of a page, such as the view of the drawing in a viewport. The objects of
/// this part have not been converted to plot items yet.
struct PlannedGroup {
    std::shared_ptr<const Document> drawing;
    TessCache cache;
    StyleContext styles;
    Placement placement;
    BBox window;
    PlotGroup group;

    PlannedGroup(std::shared_ptr<const Document> from, const Placement& place, const BBox& shown)
        : drawing(std::move(from)),
          styles(StyleContext::from_document(*drawing, &cache)),
          placement(place),
          window(shown) {
        styles.plotting = true;
    }
    PaperView view() const { return {*drawing, styles, placement, window}; }
};
struct PlannedPage {
    double width = 0, height = 0;
    std::list<PlannedGroup> groups;
};

/// Draws the content of all planned pages. First counts the strokes in their hatch patterns,
/// because the number of strokes is limited for all pages together.
Result<std::vector<PlotPage>> draw(std::vector<PlannedPage> plans, const PlotOptions& options) {
    std::vector<hatch::PatternCount> counts;
    for (const PlannedPage& plan : plans) {
        for (const PlannedGroup& planned : plan.groups) count_patterns(planned.view(), counts);
    }
    const double largest_pattern = hatch::largest_pattern(std::move(counts));
    std::vector<PlotPage> pages;
    for (PlannedPage& next : plans) {
        PlannedPage plan = std::exchange(next, {});  // so its caches are freed before the next page
        PlotPage& page = pages.emplace_back();
        page.width = plan.width;
        page.height = plan.height;
        for (PlannedGroup& planned : plan.groups) {
            planned.styles.largest_pattern = largest_pattern;
            PlotGroup& group = page.groups.emplace_back(std::move(planned.group));
            const Outcome added = collect_plot_items(group, planned.view(), options);
            if (!added) return Failure{added.reason()};
        }
    }
    return pages;
}

Result<PlotPage> draw_one(PlannedPage plan, const PlotOptions& options) {
    std::vector<PlannedPage> plans;
    plans.push_back(std::move(plan));
    auto pages = draw(std::move(plans), options);
    if (!pages) return Failure{pages.reason()};
    return std::move(pages->front());
}

/// Returns a pointer that doesn't own the document. The document must exist as long as the
/// `PlannedPage` for which the pointer is made.
std::shared_ptr<const Document> non_owning(const Document& document) {
    return {std::shared_ptr<const Document>(), &document};
}

void plan_viewport(PlannedPage& page, const Document& document, const Viewport& viewport) {
    const BBox frame = BBox::around({viewport.x1, viewport.y1}, {viewport.x2, viewport.y2});
    const Placement placement{{viewport.cx, viewport.cy}, frame.center(), viewport.scale};
    PlannedGroup& planned = page.groups.emplace_back(non_owning(document), placement, frame);
    planned.styles.anno_scale = std::max(viewport.scale / document.unit_factor(), 1e-9);
    planned.styles.hidden_layers = layers_named(document.layers, viewport.frozen_layers);
    planned.group.clip = frame;
    if (viewport.clip) planned.group.clip_polygon = *viewport.clip;
}

PlannedPage plan_layout(const Document& document, const Layout& layout) {
    PlannedPage page;
    std::tie(page.width, page.height) = sheet_size(layout);
    for (const Viewport& viewport : layout.viewports) plan_viewport(page, document, viewport);
    Document sheet = document;
    sheet.entities = layout.entities;
    sheet.paper_space = true;
    sheet.hidden_layers.clear();
    sheet.viewport_anno_scale.reset();
    page.groups.emplace_back(std::make_shared<const Document>(std::move(sheet)), Placement{},
                             BBox{{0, 0}, {page.width, page.height}});
    return page;
}

BBox paper_within(const PlannedPage& page, double margin) {
    return {{margin, margin}, {page.width - margin, page.height - margin}};
}

/// Makes a page that shows a whole drawing as large as possible. If line widths or characters reach
/// over the edge of the paper, the drawing is made smaller until they fit.
Result<PlotPage> draw_whole(const Document& document, const PlannedPage& empty, Placement placement,
                            const PlotOptions& options) {
    constexpr int most_tries = 4;
    const BBox printable = paper_within(empty, margin), paper = paper_within(empty, least_margin);
    for (int tries = 1;; ++tries) {
        PlannedPage plan;
        plan.width = empty.width;
        plan.height = empty.height;
        plan.groups.emplace_back(non_owning(document), placement, printable);
        Result<PlotPage> page = draw_one(std::move(plan), options);
        if (!page) return page;
        PlotGroup& group = page->groups.front();
        const BBox ink = ink_of(group, printable);
        group.clip = ink.grown(beside_the_edge).common(paper);
        if (paper.contains(ink) || tries == most_tries) return page;
        const P middle = paper.center(), room = paper.max - middle;
        const auto fraction = [](double room, double least, double most) {
            return room / std::max({room, -least, most});
        };
        placement.scale *= std::min(fraction(room.x, ink.min.x - middle.x, ink.max.x - middle.x),
                                    fraction(room.y, ink.min.y - middle.y, ink.max.y - middle.y));
    }
}

/// Returns the scale at which a box of the drawing fills an area of paper, in millimetres per
/// drawing unit.
double fitting_scale(const BBox& box, double width, double height) {
    if (!box.valid()) return 1;
    return std::min(width / std::max(box.width(), 1e-9), height / std::max(box.height(), 1e-9));
}

}  // namespace

PlotOptions plot_options(const Document& document, double lw_mul, bool mono) {
    return {lw_mul, std::max(setting::number(document.settings, "ltScale"), 1e-6), mono};
}

std::pair<double, double> page_size(const PlotSet& settings, const Layout* sheet) {
    if (settings.area == PlotArea::Layout && sheet) return sheet_size(*sheet);
    const Paper& paper = paper_named(settings.paper);
    return settings.landscape ? std::pair(paper.height, paper.width)
                              : std::pair(paper.width, paper.height);
}

Result<std::vector<PlotPage>> layouts_plot_content(const Document& document,
                                                   std::span<const LayoutNumber> layouts,
                                                   const PlotOptions& options) {
    std::vector<PlannedPage> plans;
    for (const LayoutNumber layout : layouts) {
        plans.push_back(plan_layout(document, *layout::find_by_number(document.layouts, layout)));
    }
    return draw(std::move(plans), options);
}

Result<PlotPage> layout_plot_content(const Document& document, const Layout& layout,
                                     const PlotOptions& options) {
    return draw_one(plan_layout(document, layout), options);
}

Result<PlotPage> plot_page_for_settings(const Document& document, const PlotSet& settings,
                                        const BBox& box, const Layout* sheet) {
    const PlotOptions options = plot_options(document, settings.lw_mul, settings.mono);
    if (settings.area == PlotArea::Layout && sheet) {
        return layout_plot_content(document, *sheet, options);
    }
    PlannedPage page;
    std::tie(page.width, page.height) = page_size(settings, sheet);

    const BBox printable = paper_within(page, margin);
    Placement placement;
    placement.center = box.valid() ? box.center() : P{};
    placement.at = printable.center();
    placement.scale = settings.scale ? *settings.scale * document.unit_factor()
                                     : fitting_scale(box, printable.width(), printable.height());
    if (!settings.scale && settings.area == PlotArea::Extents)
        return draw_whole(document, page, placement, options);
    // If the user has chosen a window, nothing around it shows.
    const bool is_window = settings.area == PlotArea::Window && box.valid();
    const BBox shown = is_window ? placement.to_paper().box_of(box).common(printable) : printable;
    const BBox paper = paper_within(page, least_margin);
    page.groups.emplace_back(non_owning(document), placement, shown);
    Result<PlotPage> drawn = draw_one(std::move(page), options);
    if (!drawn) return drawn;
    PlotGroup& group = drawn->groups.front();
    group.clip = with_whole_edge(group, shown).common(paper);
    return drawn;
}

}  // namespace quv::output
