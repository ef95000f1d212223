/*
 * Makes and finds layouts, and computes what their viewports show. `new_layout` places a viewport
 * in `viewport_area`, has `fit_viewport` choose its view, and writes the resulting scale into the
 * title block. When the model changes, `fit_again` repeats the fitting, and `is_drawn_on` answers
 * the question behind its parameter `drawn_on`. The flag `fitted_to_nothing` links these steps: it
 * marks a view that was chosen without a real model, and so may be replaced even on a sheet with
 * drawings.
 */
#include "model/layouts/layout.h"

#include <algorithm>
#include <cmath>

#include "base/letters.h"
#include "base/numbers.h"
#include "base/text.h"
#include "model/geometry/geom.h"
#include "model/layouts/plot_set.h"
#include "model/layouts/title_block.h"

namespace quv::layout {

// The values are paper size divided by real size, so 0.02 is 1:50. The header repeats the number
// of entries, so both must change together.
const std::array<StandardScale, 14> standard_scales{{{10, "10:1"},
                                                     {5, "5:1"},
                                                     {2, "2:1"},
                                                     {1, "1:1"},
                                                     {0.5, "1:2"},
                                                     {0.25, "1:4"},
                                                     {0.2, "1:5"},
                                                     {0.1, "1:10"},
                                                     {0.05, "1:20"},
                                                     {0.02, "1:50"},
                                                     {0.01, "1:100"},
                                                     {0.005, "1:200"},
                                                     {0.002, "1:500"},
                                                     {0.001, "1:1000"}}};

// `scale` must be above 0, since it is used as a divisor.
std::string scale_label(double scale) {
    for (const auto& [value, label] : standard_scales) {
        // The tolerance grows with the scale. A fixed one of 1e-3, say, would take 0.002 for
        // 0.001.
        if (std::abs(value - scale) < 1e-6 * scale) return std::string(label);
    }
    // Puts the number that is at least 1 on its side of the colon: 0.4 becomes 1 / 0.4 = 2.5, and
    // so "1:2.5".
    std::string ratio = format_fixed_decimals(scale >= 1 ? scale : 1 / scale, 2);
    // Turns "2.50" into "2.5", and "3.00" into "3." and then "3". Without the test for a point,
    // "100" would shrink to "1".
    if (ratio.find('.') != ratio.npos) {
        ratio.erase(ratio.find_last_not_of('0') + 1);
        if (ratio.ends_with('.')) ratio.pop_back();
    }
    return scale >= 1 ? ratio + ":1" : "1:" + ratio;
}

namespace {

/// Whether the model has no size to which a view could be fitted: it is empty, or a single point.
bool is_nothing(const BBox& extents) {
    return !extents.valid() || !finite(extents.min) || !finite(extents.max) ||
           geom::is_one_place(extents.min, extents.max);
}

}  // namespace

void fit_viewport(Viewport& viewport, const BBox& model_extents) {
    // Set even for an empty model, so that `fit_again` fits the viewport once there is something
    // to show.
    viewport.fit = true;
    viewport.fitted_to_nothing = is_nothing(model_extents);
    if (viewport.fitted_to_nothing) {
        viewport.cx = viewport.cy = 0;
        viewport.scale = 1;
        return;
    }
    // A horizontal line has a height of 0. The lower limit avoids a division by zero and makes
    // `upward` huge, so that the width alone decides.
    const double across = (viewport.x2 - viewport.x1) / std::max(model_extents.width(), 1e-9);
    const double upward = (viewport.y2 - viewport.y1) / std::max(model_extents.height(), 1e-9);
    // The tighter direction decides, and the model fills 92% of it. In a viewport of 400 by 200, a
    // model of 1000 by 200 gives 0.4 and 1, so the scale is 0.92 * 0.4 = 0.368.
    viewport.scale = 0.92 * std::fmin(across, upward);
    viewport.cx = model_extents.center().x;
    viewport.cy = model_extents.center().y;
}

bool is_drawn_on(const Layout& layout, const BoxOfReference& box_of) {
    const BBox area = viewport_area(layout);
    return layout.entities.any([&](const Entity& entity) {
        if (is_title_block_part(entity)) return false;
        // A copy, because `visit_points` hands out points that can be changed.
        Geom geom = entity.geom;
        bool lies_there = false;
        geom::visit_points(geom, [&](P& point) { lies_there |= area.contains(point); });
        // The points settle the matter for all other objects. `box_of` is called only for block
        // references that have no point in the area.
        if (lies_there || !entity.as<Insert>()) return lies_there;
        const BBox box = box_of(entity);
        return box.valid() && area.contains(box);
    });
}

bool fit_again(Layout& layout, const BBox& model_extents, bool drawn_on) {
    // When the model becomes empty, viewports keep their last view.
    if (is_nothing(model_extents)) return false;
    bool fits = false;
    for (Viewport& viewport : layout.viewports) {
        if (!viewport.fit || viewport.locked || (drawn_on && !viewport.fitted_to_nothing)) continue;
        const ViewportView before = view_of(viewport);
        fit_viewport(viewport, model_extents);
        // The comparison includes `fitted_to_nothing`, so the first fit to a real model counts as
        // a change even if centre and scale stay the same.
        fits |= view_of(viewport) != before;
    }
    return fits;
}

std::optional<std::size_t> find(const std::vector<Layout>& layouts, LayoutNumber number) {
    const auto found = std::ranges::find(layouts, number, &Layout::number);
    if (found == layouts.end()) return {};
    return static_cast<std::size_t>(found - layouts.begin());
}

// The pointer leads into `layouts`, so it is valid only until that list changes.
const Layout* find_by_number(const std::vector<Layout>& layouts, LayoutNumber number) {
    const auto place = find(layouts, number);
    return place ? &layouts[*place] : nullptr;
}

const Layout* find_layout(const std::vector<Layout>& layouts, std::string_view name) {
    const auto found = find_name(layouts, name, &Layout::name);
    return found == layouts.end() ? nullptr : &*found;
}

bool is_taken(const std::vector<Layout>& layouts, std::string_view name,
              std::optional<LayoutNumber> own) {
    // Without `own`, the empty optional differs from every number, so all layouts are compared.
    // With it, a layout may keep its own name or change just the letter case.
    return same_name(name, "Model") || std::ranges::any_of(layouts, [&](const Layout& layout) {
               return layout.number != own && same_name(layout.name, name);
           });
}

// Leaves 12 at the sides and the top, and 40 at the bottom. A sheet of 420 by 297 gives the area
// from (12, 40) to (408, 285).
BBox viewport_area(const Layout& layout) {
    const auto [width, height] = sheet_size(layout);
    return BBox::around({12, 40}, {width - 12, height - 12});
}

std::optional<std::size_t> viewport_at(const Layout& layout, P point) {
    // Later viewports lie on top, so the search runs backwards. `i` is tested before it is
    // decremented, so an empty list is never indexed and the unsigned value doesn't wrap inside
    // the loop.
    for (std::size_t i = layout.viewports.size(); i-- > 0;) {
        const Viewport& viewport = layout.viewports[i];
        if (BBox{{viewport.x1, viewport.y1}, {viewport.x2, viewport.y2}}.contains(point)) return i;
    }
    return {};
}

ViewportView view_of(const Viewport& viewport) {
    return {{viewport.cx, viewport.cy}, viewport.scale, viewport.fit, viewport.fitted_to_nothing};
}

// If the model grows by 10, the centre (5, 2) moves to (50, 20) and a scale of 0.5 becomes 0.05,
// so everything keeps its size on paper. `growth` must not be 0.
ViewportView scaled_with_model(const ViewportView& view, double growth) {
    return {view.center * growth, view.scale / growth, view.fit, view.fitted_to_nothing};
}

bool keeps_view(const Viewport& before, const Viewport& after, double growth) {
    const ViewportView expected = scaled_with_model(view_of(before), growth), view = view_of(after);
    // Scaling rounds the numbers, so they are compared with a relative tolerance. An expected 0
    // must be met exactly.
    const auto is_same = [](double a, double b) { return std::abs(a - b) <= 1e-9 * std::abs(b); };
    return view.fit == expected.fit && is_same(view.scale, expected.scale) &&
           is_same(view.center.x, expected.center.x) && is_same(view.center.y, expected.center.y);
}

// Writes the same fields that `view_of` reads, so a new member of `ViewportView` belongs in both.
// The viewport's place on the sheet doesn't change.
void set_view(Viewport& viewport, const ViewportView& view) {
    viewport.cx = view.center.x;
    viewport.cy = view.center.y;
    viewport.scale = view.scale;
    viewport.fit = view.fit;
    viewport.fitted_to_nothing = view.fitted_to_nothing;
}

Layout new_layout(std::string_view name, const Document& drawing, const BBox& model_extents) {
    Layout layout;
    layout.name = name;
    const auto [width, height] = sheet_size(layout);
    const BBox frame = viewport_area(layout);
    Viewport viewport;
    viewport.x1 = frame.min.x;
    viewport.y1 = frame.min.y;
    viewport.x2 = frame.max.x;
    viewport.y2 = frame.max.y;
    fit_viewport(viewport, model_extents);
    // Needs the fitted scale, so it comes after `fit_viewport`. Dividing by the unit factor gives
    // the ratio for the label: 20 mm per unit with a factor of 1000 is 0.02, or "1:50".
    layout.entities = EntityStore::of(default_title_block(
        width, height, drawing.name, name, scale_label(viewport.scale / drawing.unit_factor())));
    layout.viewports.push_back(std::move(viewport));
    return layout;
}

void default_layouts(Document& document) {
    if (!document.layouts.empty()) return;
    // Stands in for the model, so that the blank sheets start with a plausible view instead of the
    // fallback for an empty model.
    constexpr BBox usual_drawing{{0, 0}, {420, 297}};
    for (const std::string_view name : {"Layout1", "Layout2"}) {
        Layout& layout = document.layouts.emplace_back(new_layout(name, document, usual_drawing));
        layout.entities = {};
        // `new_layout` has cleared this flag, as it was given a real box. Setting it again lets
        // `fit_again` replace the provisional view later.
        layout.viewports.front().fitted_to_nothing = true;
    }
}

std::uint64_t give_missing_ids(Layout& layout, std::uint64_t next) {
    // Lifts `next` above all present ids before any is given out. With ids 9, 0 and 0 and a `next`
    // of 5, counting from 5 could reach 9 a second time.
    layout.entities.for_each([&](EntityIndex, const Entity& entity) {
        next = std::max(next, Document::number_after(entity.id));
    });
    // The indexes are collected first, so that `put` doesn't change the store while it is being
    // searched.
    const std::vector<EntityIndex> nameless =
        layout.entities.indices_where([](const Entity& entity) { return entity.id == 0; });
    for (const EntityIndex index : nameless) {
        Entity entity = *layout.entities.at(index);
        // The object gets the old value of `next`, which moves on in the same step.
        entity.id = std::exchange(next, Document::number_after(next));
        layout.entities.put(index, std::move(entity));
    }
    return next;
}

}  // namespace quv::layout
