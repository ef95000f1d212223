/*
 * Edits a drawing's list of layouts and the paper of a single layout, always through an
 * `EditContext`. Callers name a layout by its number, which is looked up as a position in the list
 * at the start of each edit. Deleting and moving go through `change_list`, since they shift
 * positions that named views store. Copying finishes a separate `Layout` before handing it to the
 * edit. A change of paper measures the old sheet first, then adapts viewports and title block to
 * the new one.
 */
#include "model/layouts/layout_edits.h"

#include <algorithm>
#include <functional>

#include "base/numbers.h"
#include "base/text.h"
#include "model/groups.h"
#include "model/layouts/layout.h"
#include "model/layouts/plot_set.h"
#include "model/layouts/title_block.h"
#include "model/named_views.h"

namespace quv::layout {
namespace {

const Failure no_such_layout{"There is no such layout."};

/// Adapts the named views after the list of layouts has changed, because each view stores the
/// position of its layout in this list. Deletes the views of a deleted layout. `before` has the
/// numbers of the layouts in their old order.
void follow_named_views(EditContext& edit, const std::vector<LayoutNumber>& before) {
    // The stored position leads through `before` to a layout number, and this to the new position.
    // If `before` is {7, 9, 4} and 9 is deleted, a view with position 2 belongs to layout 4 and
    // gets position 1. A view with position 1 finds no layout, so the callback returns false and
    // the view goes.
    named_views::change_each(edit, [&](NamedView& view) {
        const auto number = json_as_number(&view.space);
        const auto place = saturate<std::size_t>(number.value_or(-1));
        // A view without a usable position is kept unchanged.
        if (!number || place >= before.size()) return true;
        const auto now = find(edit.document().layouts, before[place]);
        if (now) view.space = *now;
        return now.has_value();
    });
}

/// Changes the list of layouts, such as its order, and adapts the named views.
void change_list(EditContext& edit, const std::function<void(std::vector<Layout>&)>& change) {
    // The numbers must be collected before the change, because the old positions mean nothing
    // afterwards.
    std::vector<LayoutNumber> before;
    for (const Layout& layout : edit.document().layouts) before.push_back(layout.number);
    change(edit.layouts_mut());
    follow_named_views(edit, before);
}

/// Gives the copied objects of a sheet new group numbers. All sheets share these numbers, so the
/// copies would otherwise join the groups of the original objects.
void regroup(EditContext& edit, EntityStore& objects) {
    const std::vector<EntityIndex> grouped =
        objects.indices_where([](const Entity& entity) { return entity.group != 0; });
    // A group appears here once per member. Members of one group look up the same key in `copies`,
    // so their copies are grouped together again.
    std::vector<std::uint32_t> groups;
    for (const EntityIndex index : grouped) groups.push_back(objects.at(index)->group);
    const auto copies = groups_for_copies(edit, groups);
    objects.edit_all(grouped,
                     [&](EntityIndex, Entity& entity) { entity.group = copies.at(entity.group); });
}

}  // namespace

std::string unique_layout_name(const std::vector<Layout>& layouts, std::string_view wanted) {
    const auto taken = [&](const std::string& name) { return is_taken(layouts, name); };
    if (wanted.empty()) return next_free_name("Layout", taken);
    std::string name(wanted);
    return taken(name) ? next_free_name(name + " ", taken, 2) : name;
}

Result<std::string> copy(EditContext& edit, LayoutNumber original) {
    const std::vector<Layout>& layouts = edit.document().layouts;
    const auto place = find(layouts, original);
    if (!place) return no_such_layout;
    Layout copy = layouts[*place];
    copy.number = Layout::next_number();
    // Copying "Plan" twice gives "Plan copy" and then "Plan copy 2".
    copy.name = unique_layout_name(layouts, copy.name + " copy");
    // A sheet name typed into the original's cell would be wrong on the copy. With the program's
    // last text back in place, `update_cells` treats the cell as its own and can write the new
    // name.
    restore_cell_value(copy, "sheet");
    regroup(edit, copy.entities);
    std::string told = message("Layout copied as {}.", copy.name);
    const std::string hidden = why_title_block_is_hidden(copy, edit.document().layers);
    if (!hidden.empty()) told += ' ' + hidden;
    edit.add_layout(std::move(copy));
    return told;
}

Result<std::string> rename(EditContext& edit, LayoutNumber layout, std::string_view name) {
    const std::vector<Layout>& layouts = edit.document().layouts;
    const auto place = find(layouts, layout);
    if (!place) return no_such_layout;
    if (name.empty() || is_taken(layouts, name, layout))
        return Failure{"That name is empty or taken."};
    // Positions stay the same here, so the named views need no change.
    edit.layouts_mut()[*place].name = name;
    return message("Layout renamed to {}.", name);
}

Result<std::string> remove(EditContext& edit, LayoutNumber layout) {
    const auto place = find(edit.document().layouts, layout);
    if (!place) return no_such_layout;
    // The name must be read before the layout is erased.
    std::string told = message("Layout {} deleted.", edit.document().layouts[*place].name);
    change_list(edit, [&](std::vector<Layout>& layouts) {
        layouts.erase(layouts.begin() + static_cast<std::ptrdiff_t>(*place));
    });
    return told;
}

void move(EditContext& edit, LayoutNumber layout, Side side) {
    const std::size_t count = edit.document().layouts.size();
    const auto place = find(edit.document().layouts, layout);
    // An empty list has no `place`, so `count - 1` is not evaluated for it.
    if (!place || *place == (side == Side::Left ? 0 : count - 1)) return;
    const std::size_t other = side == Side::Left ? *place - 1 : *place + 1;
    change_list(edit,
                [&](std::vector<Layout>& layouts) { std::swap(layouts[*place], layouts[other]); });
}

bool is_landscape(const Layout& layout) {
    const auto [width, height] = sheet_size(layout);
    // A custom size comes from `sheet_size` as it is, so its sides decide here and not the flag.
    return width == height ? layout.landscape : width > height;
}

namespace {

bool fills(const Viewport& viewport, const BBox& area) {
    constexpr double rounding = 1e-6;
    const auto same = [](P a, P b) { return length(a - b) <= rounding; };
    return !viewport.clip && same({viewport.x1, viewport.y1}, area.min) &&
           same({viewport.x2, viewport.y2}, area.max);
}

/// Makes a viewport fill an area of the sheet. If `keeps_places` is true, the model doesn't move
/// relative to the sheet, because objects on the sheet mark places of the model.
void fill(Viewport& viewport, const BBox& area, bool keeps_places) {
    // The old middle is needed below, so it is taken before the corners are overwritten.
    const P middle = midpoint({viewport.x1, viewport.y1}, {viewport.x2, viewport.y2});
    viewport.x1 = area.min.x;
    viewport.y1 = area.min.y;
    viewport.x2 = area.max.x;
    viewport.y2 = area.max.y;
    if (!keeps_places) return;
    // Converts the shift on the sheet to model units. If the middle moves 20 mm to the right at
    // scale 0.02, `cx` grows by 1000, and each model point stays at its place on the sheet.
    const P way = (area.center() - middle) * (1 / viewport.scale);
    viewport.cx += way.x;
    viewport.cy += way.y;
}

}  // namespace

void set_paper(EditContext& edit, LayoutNumber layout, std::string_view paper, bool landscape,
               const BBox& model_extents, bool drawn_on) {
    const auto place = find(edit.document().layouts, layout);
    if (!place) return;
    Layout& changed = edit.layouts_mut()[*place];
    // `fills` compares with the old area, so it must be measured before the paper changes.
    const BBox area_before = viewport_area(changed);
    const bool keeps_places = drawn_on || changed.viewports.size() > 1;
    if (changed.paper != paper) {
        changed.paper = paper;
        changed.custom_size.reset();
    }
    changed.landscape = landscape;
    // `sheet_size` ignores the flag for a custom size, so its sides are exchanged instead: 300 ×
    // 200 becomes 200 × 300 for portrait. A square size already matches the flag set above.
    if (auto& size = changed.custom_size; size && is_landscape(changed) != landscape) {
        std::swap(size->first, size->second);
    }
    for (Viewport& viewport : changed.viewports) {
        if (fills(viewport, area_before)) fill(viewport, viewport_area(changed), keeps_places);
    }
    refresh_title_block(changed, edit.document());
    fit_again(changed, model_extents, drawn_on);
    // The title block may have regained erased parts, which come without ids.
    edit.give_missing_ids(changed);
}

}  // namespace quv::layout
