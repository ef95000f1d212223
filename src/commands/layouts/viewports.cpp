/*
 * Runs two conversations that change the viewports of the current sheet. Each asks until it has a
 * usable answer, gives a reason when it refuses one, and edits the drawing only after the checks
 * have passed. One builds a viewport from a frame and fits it to the model's extents. The other
 * remembers the index of the clicked viewport, turns the next answer into a view and then applies
 * it. Stored scales include the drawing's unit factor, so typed ratios are multiplied by it and
 * displayed ones divided by it.
 */
#include <cmath>

#include "base/numbers.h"
#include "base/text.h"
#include "commands/conversations.h"
#include "commands/layouts/missing_scale.h"
#include "model/annotation.h"
#include "model/layouts/layout.h"
#include "model/layouts/title_block.h"

// MVIEW adds a viewport to the current layout. VPSCALE sets the scale at which a viewport shows the
// model.
namespace quv::commands {
namespace {

/// Returns the layout whose sheet is being edited. Returns null in model space.
const Layout* sheet_of(const Answer& a) {
    const auto place = a.here().layout;
    return place ? &a.document().layouts[*place] : nullptr;
}

// Requires a current layout, because the optional is dereferenced unchecked. Callers use
// `sheet_of` first.
Layout& changed_sheet(const Answer& a) { return a.edit().layouts_mut()[*a.here().layout]; }

std::vector<std::string> new_viewport_frozen_layers(const Document& document) {
    std::vector<std::string> names;
    for (const Layer& layer : document.layers) {
        if (layer.kept.is_true("newVpFreeze")) names.push_back(layer.name);
    }
    return names;
}

// Asks for the opposite corner until the frame is at least 1 wide and 1 high. The first corner
// stays the same after a refusal.
Talk<BBox> frame_from(P first) {
    Prompt next = ask::opposite_corner("Specify opposite corner:", first).enter_ends();
    for (;;) {
        const Answer a = co_await next;
        const BBox frame = BBox::around(first, a.point());
        if (frame.width() >= 1 && frame.height() >= 1) co_return frame;
        a.refuse("The viewport is too small.");
    }
}

}  // namespace

Conversation add_viewport(CommandStart) {
    Prompt next = ask::point("Specify corner of viewport", {"Fit"}).enter_ends();
    Answer a = co_await next;
    // Each retry replaces `a`, so the code below the loop can rely on this answer having a sheet.
    while (!sheet_of(a)) {
        a.refuse("MVIEW works on a layout. Pick a layout tab first.");
        a = co_await next;
    }
    // This area is the frame for Fit, which asks for no second corner.
    BBox frame = layout::viewport_area(*sheet_of(a));
    if (!a.chose("Fit")) frame = co_await frame_from(a.point());
    Viewport viewport;
    viewport.frozen_layers = new_viewport_frozen_layers(a.document());
    viewport.x1 = frame.min.x;
    viewport.y1 = frame.min.y;
    viewport.x2 = frame.max.x;
    viewport.y2 = frame.max.y;
    layout::fit_viewport(viewport, a.here().extents);
    Layout& sheet = changed_sheet(a);
    // The size before `push_back` is the index of the new viewport. With two viewports present,
    // the new one gets index 2, and the message then counts 3.
    sheet.active_viewport = sheet.viewports.size();
    sheet.viewports.push_back(std::move(viewport));
    a.say(message("Viewport added ({} on this sheet).", sheet.viewports.size()));
}

namespace {

/// Reads a scale above 0: "1:50", "1=50" and "0.02" all give 0.02.
std::optional<double> read_ratio(std::string_view text) {
    const auto above_zero = [](std::string_view number) -> std::optional<double> {
        const auto value = parse_number(trim(number));
        // The negated comparison also rejects NaN, which `*value <= 0` would let through.
        if (!value || !(*value > 0) || !std::isfinite(*value)) return {};
        return value;
    };
    // A colon takes precedence over an equals sign. Text with neither is read as a plain number,
    // while "2:1" is split and gives 2.
    std::size_t middle = text.find(':');
    if (middle == text.npos) middle = text.find('=');
    if (middle == text.npos) return above_zero(text);
    const auto paper = above_zero(text.substr(0, middle));
    const auto real = above_zero(text.substr(middle + 1));
    if (!paper || !real) return {};
    return *paper / *real;
}

// Returns an index into the sheet's viewports, not a reference, so that the caller can look the
// viewport up again for each answer and edit.
Talk<std::size_t> clicked_viewport() {
    Prompt next = ask::point("Click inside a viewport:").to(Goal::Choice).enter_ends();
    for (;;) {
        const Answer a = co_await next;
        const Layout* sheet = sheet_of(a);
        const auto found = sheet ? layout::viewport_at(*sheet, a.point()) : std::nullopt;
        if (found) {
            const Viewport& viewport = sheet->viewports[*found];
            a.say(message("Viewport scale: {}{}",
                          layout::scale_label(viewport.scale / a.document().unit_factor()),
                          viewport.locked ? " (locked)" : ""));
            co_return *found;
        }
        a.refuse(sheet ? "That is not inside a viewport."
                       : "VPSCALE works on a layout. Pick a layout tab first.");
    }
}

/// Returns the part of the model that a viewport has to show after the user's answer. This is the
/// whole model for the option Fit. Otherwise the centre stays, and the scale is the typed one.
/// Fails if the viewport is locked or the scale can't be read.
Result<layout::ViewportView> wanted_view(const Answer& a, const Viewport& present) {
    // This comes before all other cases, so a lock also blocks Fit.
    if (present.locked) return Failure{"This viewport is locked. Choose Unlock first."};
    if (a.chose("Fit")) {
        // Fits a copy, because the present viewport must not change until the caller applies the
        // view.
        Viewport fitted = present;
        layout::fit_viewport(fitted, a.here().extents);
        return layout::view_of(fitted);
    }
    const auto ratio = read_ratio(a.text());
    if (!ratio) return Failure{"Type a scale like 1:50, 2:1 or 0.02."};
    // With a unit factor of 1000, "1:50" gives 0.02 * 1000 = 20. Dividing by the factor gives 0.02
    // again for the label.
    return layout::ViewportView{{present.cx, present.cy}, *ratio * a.document().unit_factor()};
}

// Reads the scale from the document, so call it after the change.
void tell_scale(const Answer& a, std::size_t viewport) {
    const double scale = sheet_of(a)->viewports[viewport].scale;
    a.say(message("Viewport scale is now {}.",
                  layout::scale_label(scale / a.document().unit_factor())));
}

}  // namespace

Conversation scale_viewport(CommandStart) {
    const std::size_t chosen = co_await clicked_viewport();
    Prompt next = ask::text("Enter a scale like 1:50", {"Fit", "Lock", "Unlock"}).or_enter();
    for (;;) {
        const Answer a = co_await next;
        const Viewport& present = sheet_of(a)->viewports[chosen];
        // Handled before `wanted_view`, which refuses every answer for a locked viewport and would
        // make Unlock impossible.
        if (a.chose("Lock") || a.chose("Unlock")) {
            changed_sheet(a).viewports[chosen].locked = a.chose("Lock");
            a.say(a.chose("Lock") ? "Viewport locked." : "Viewport unlocked.");
            co_return tell_scale(a, chosen);
        }
        // Enter keeps the scale of an unlocked viewport. For a locked one it goes on to
        // `wanted_view`, so the user is told about the lock and asked again.
        if (a.enter() && !present.locked) co_return;
        const Result<layout::ViewportView> view = wanted_view(a, present);
        if (view) {
            Layout& sheet = changed_sheet(a);
            layout::set_view(sheet.viewports[chosen], *view);
            // Only the first viewport of the sheet affects this cell.
            if (chosen == 0) layout::restore_cell_value(sheet, "scale");
            tell_scale(a, chosen);
            // Fit ends here, so the scale it arrives at is not added to annotative objects.
            if (a.chose("Fit")) co_return;
            const double scale = view->scale / a.document().unit_factor();
            // Must run before the search below, which would otherwise report objects that are
            // about to get the scale.
            annotate::add_scale_to_objects(a.edit(), scale);
            if (const auto missing = missing_scale_message(a.document(), sheet.viewports[chosen]))
                a.say(*missing);
            co_return;
        }
        a.refuse(view.reason());
    }
}

}  // namespace quv::commands
