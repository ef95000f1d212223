#include "ui/frame/status_menus.h"

#include <array>

#include "app/app.h"
#include "app/dialogs/drafting_settings.h"
#include "app/pointer/object_snap.h"
#include "app/sheets/annotation_scale.h"
#include "base/numbers.h"
#include "base/text.h"
#include "model/annotation.h"
#include "model/layouts/layout.h"
#include "ui/toolkit/focus.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/menus.h"

namespace quv::ui {
namespace {

constexpr std::array polar_angles{90.0, 45.0, 30.0, 22.5, 18.0, 15.0, 10.0, 5.0};

/// Returns the name of the object type that a bit of the selection filter excludes, such as "Line".
/// The last bit stands for all types that have no bit of their own.
std::string_view filtered_kind(std::uint8_t bit) {
    GeomKind kind{};
    while (kind_info(kind).filter_bit != bit) kind = GeomKind(int(kind) + 1);
    return bit == kind_info(GeomKind::Other).filter_bit ? "Other" : kind_info(kind).name;
}

/// Lays out a check box for one bit of `bits`. The box is checked if the bit has the value
/// `shown_as`.
template <class Bits>
void bit_toggle(std::string_view label, Bits& bits, Bits bit, bool shown_as = true) {
    bool on = ((bits & bit) != 0) == shown_as;
    if (toggle(label, on)) bits = static_cast<Bits>(bits ^ bit);
}

}  // namespace

void object_snap_menu(App& app) {
    SnapModes& modes = app.aids->snap_modes;
    for (const SnapMode& mode : object_snap_modes) bit_toggle(mode.label, modes, mode.bit());
    separator();
    if (menu_row("Object snap settings...")) drafting::open_settings(app);
}

void polar_angle_menu(App& app) {
    muted_text("Polar tracking angle");
    for (const double angle : polar_angles) {
        const bool is_set = angle == app.aids->polar_increment;
        if (!menu_row(format_shortest(angle) + "°", {.checked = is_set})) continue;
        app.aids->polar_increment = angle;
        drafting::set(app, &DraftingAids::polar, true);
    }
}

void annotation_scale_menu(App& app) {
    mark_as_list();
    const double now = annotate::shown_scale(app);
    for (std::size_t i = layout::standard_scales.size(); i-- > 0;) {
        const auto& [scale, label] = layout::standard_scales[i];
        if (menu_row(label, {.checked = annotate::same_scale(scale, now)}))
            annotate::viewport_anno_scale(app, scale);
    }
}

void selection_filter_menu(App& app) {
    KindFilter& left_out = app.aids->filter;
    muted_text("Pick only these");
    for (std::uint8_t bit = 0; bit <= kind_info(GeomKind::Other).filter_bit; ++bit)
        bit_toggle(filtered_kind(bit), left_out, KindFilter{1} << bit, false);
    separator();
    if (menu_row("Allow everything")) left_out = 0;
}

}  // namespace quv::ui
