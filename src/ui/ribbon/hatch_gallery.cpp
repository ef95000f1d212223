/*
 * Turns the known patterns and gradients into one list of fills, draws each as a tile, and applies
 * the one that the user presses. Tiles report a press as an index into that list, which `gallery`
 * collects from both the row and the menu and applies once at the end. Line samples are cached for
 * each pattern, while gradients are drawn anew from the current settings. The first visible tile
 * is remembered in the interface memory between frames.
 */
#include <algorithm>
#include <cmath>
#include <map>

#include "app/app.h"
#include "app/properties/hatch_looks.h"
#include "display/hatch/hatch.h"
#include "ui/ribbon/hatch_tab.h"
#include "ui/toolkit/colors.h"
#include "ui/toolkit/focus.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/menus.h"
#include "ui/toolkit/picture.h"
#include "ui/toolkit/widgets.h"

// The gallery of hatch patterns and gradients. Each is shown as a small picture, and gradients have
// the colors that the user has chosen. The ribbon shows one row of pictures, and a menu shows all.
namespace quv::ui {
namespace {

// --- the fills -------------------------------------------------------------------------

struct Fill {
    std::string label;
    // Exactly one of the two pointers is set by `fills`. The other methods test `gradient` first
    // and then use `pattern` without a test.
    const hatch::Pattern* pattern = nullptr;
    const hatch::Gradient* gradient = nullptr;

    // SOLID is listed among the patterns but has a hatch type of its own, so it needs separate
    // handling below.
    bool is_solid() const { return pattern && pattern->name == "SOLID"; }
    bool is_chosen(const HatchSettings& looks) const {
        if (gradient)
            return looks.htype == HatchType::Gradient && looks.grad.name == gradient->name;
        if (is_solid()) return looks.htype == HatchType::Solid;
        return looks.htype == HatchType::Pattern && looks.pattern == pattern->name;
    }
    // Changes only the type and the matching name. Choosing SOLID, for example, leaves the earlier
    // pattern name in `looks`.
    void choose(HatchSettings& looks) const {
        if (gradient) {
            looks.htype = HatchType::Gradient;
            looks.grad.name = gradient->name;
        } else {
            looks.htype = is_solid() ? HatchType::Solid : HatchType::Pattern;
            if (!is_solid()) looks.pattern = pattern->name;
        }
    }
};

const std::vector<Fill>& fills() {
    // Patterns come first, then gradients. The order must stay fixed while the program runs,
    // because tiles, the remembered row and the picked fill all use indices into this list.
    static const std::vector<Fill> all = [] {
        std::vector<Fill> made;
        for (const hatch::Pattern& pattern : hatch::patterns())
            made.push_back({.label = pattern.name, .pattern = &pattern});
        for (const hatch::Gradient& gradient : hatch::gradients())
            made.push_back({.label = "GR_" + std::string(gradient.name), .gradient = &gradient});
        return made;
    }();
    return all;
}

// --- the pictures of the fills -----------------------------------------------------------

constexpr double sample_side = 30;  // side of the filled square in each picture, in drawing units

Hatch sample_hatch(HatchSettings looks, const Fill& fill) {
    // `looks` is a copy, so trying out a fill here does not touch the caller's settings.
    fill.choose(looks);
    constexpr double a = sample_side;
    return looks.to_hatch({{{0, 0}, {a, 0}, {a, a}, {0, a}}});
}

/// Collects the lines that a pattern draws in the square of its picture.
struct Sample final : DisplaySink {
    struct Stroke {
        P a, b;
    };
    std::vector<Stroke> strokes;

    // Keeps only the ends of each line. The colour is dropped because `draw_pattern` uses its own.
    void line(P a, P b, ColorWord) override { strokes.push_back({a, b}); }
    void mask_triangle(P, P, P) override {}
    void triangle(P, P, P, ColorWord) override {}
    void shaded_triangle(const P (&)[3], const ColorWord (&)[3]) override {}
    void set_line_style(const LineStyle&) override {}
};

/// Returns the lines of a pattern for its picture. The lines are calculated only once, since the
/// picture of a pattern never changes. If fewer than eight lines fit into the picture, the pattern
/// is drawn smaller until it can be recognised. For example, a brick wall has bricks larger than
/// the picture.
const Sample& sample_of(const Fill& fill) {
    // References to entries of a `std::map` survive later insertions, so a returned sample stays
    // valid when other patterns are added.
    static std::map<const hatch::Pattern*, Sample> drawn;
    const auto [sample, is_new] = drawn.try_emplace(fill.pattern);
    if (!is_new) return sample->second;
    constexpr double tolerance = 0.05, smallest = 0.01;
    constexpr std::size_t telling = 8;
    std::vector<Sample::Stroke>& strokes = sample->second.strokes;
    // Halves the scale after each try. From a scale of 1, the last try is at 0.015625, since
    // 0.0078125 is below the limit; a pattern that still has too few lines keeps those of that
    // try.
    for (HatchSettings looks; strokes.size() < telling && looks.scale > smallest;
         looks.scale /= 2) {
        // Without this, lines from the larger scale would stay in the picture and count towards
        // the eight.
        strokes.clear();
        hatch::tessellate_hatch(sample_hatch(looks, fill), 1, tolerance, theme::text,
                                sample->second, false);
    }
    return sample->second;
}

void draw_pattern(const Pen& pen, const ScreenRect& place, const Fill& fill) {
    // Drawing units grow upwards and screen units downwards, so y is subtracted from the bottom
    // edge. In a square 34 wide, the point (30, 30) lands in the top right corner.
    const auto on_screen = [&](P p) -> ScreenPoint {
        const double scale = place.width() / sample_side;
        return {place.left + static_cast<float>(p.x * scale),
                place.bottom - static_cast<float>(p.y * scale)};
    };
    if (fill.is_solid()) return pen.fill(place, theme::rgb(184, 189, 196, 217));
    for (const Sample::Stroke& stroke : sample_of(fill).strokes)
        pen.line(on_screen(stroke.a), on_screen(stroke.b), theme::rgb(216, 222, 230));
}

void draw_gradient(const Pen& pen, const ScreenRect& place, const Fill& fill,
                   const HatchLooks& looks) {
    constexpr int cells = 12;
    const hatch::GradientField field(sample_hatch(looks.settings, fill), screen_color(looks.shown));
    const float side = place.width() / cells;
    for (int i = 0; i < cells * cells; ++i) {
        const int column = i % cells, row = i / cells;
        // Samples the colour at the middle of the cell, with rows counted from the top. Cell 0 is
        // sampled at (1.25, 28.75), near the top left corner of the 30 by 30 square.
        const P at{(column + 0.5) * sample_side / cells, (cells - row - 0.5) * sample_side / cells};
        const float left = place.left + column * side, top = place.top + row * side;
        // Each cell overlaps its neighbours a little, so that no gaps are visible between them.
        pen.fill({left, top, std::min(left + side + 0.5f, place.right),
                  std::min(top + side + 0.5f, place.bottom)},
                 field.color_at(at) | theme::rgb(0, 0, 0));
    }
}

std::string shortened(std::string_view label, float room) {
    if (text_extent(label, TextSize::Small).width <= room) return std::string(label);
    // Drops one more character from the end each time. It stops at two characters plus the
    // ellipsis even if that is still too wide, so the loop always ends.
    for (std::size_t length = label.size() - 1;; --length) {
        std::string shown = std::string(label.substr(0, length)) + "…";
        if (length < 3 || text_extent(shown, TextSize::Small).width <= room) return shown;
    }
}

constexpr float tile_height = 62;

/// Shows a fill as a picture with its name. Returns whether the user has pressed it.
bool tile(const Fill& fill, const HatchLooks& looks, float width) {
    const Picture picture(fill.label, {width, tile_height},
                          {.is_row = true, .tooltip = fill.label});
    const bool is_chosen = fill.is_chosen(looks.settings);
    // Comes before the visibility test, so that it also runs for a chosen tile that is out of
    // view.
    if (is_chosen) begin_menu_here();
    if (!picture.visible()) return picture.pressed();
    const Pen& pen = picture.pen;
    const ScreenRect& all = picture.place();
    if (is_chosen) {
        pen.fill(all, theme::accent_fill, 3);
    } else if (picture.hovered()) {
        pen.fill(all, theme::hovered, 3);
    }
    // Rounded to a whole number, so that the edges of the box do not fall at a fraction because of
    // the tile's width.
    const float middle = std::round((all.left + all.right) / 2);
    const ScreenRect box{middle - 19, all.top + 4, middle + 19, all.top + 42};
    pen.fill(box, theme::field, 2);
    pen.frame(box, theme::border, 2);
    const ScreenRect inside{box.left + 2, box.top + 2, box.right - 2, box.bottom - 2};
    {
        // Pattern lines must not run over the frame. The clip ends with this block, before the
        // name is drawn below the picture.
        const Clip clip(inside);
        fill.gradient ? draw_gradient(pen, inside, fill, looks) : draw_pattern(pen, inside, fill);
    }
    const std::string label = shortened(fill.label, width - 2);
    const Size size = text_extent(label, TextSize::Small);
    pen.text({std::round(middle - size.width / 2), std::round(all.bottom - 9 - size.height / 2)},
             label, theme::text, TextSize::Small);
    return picture.pressed();
}

// --- the panel -----------------------------------------------------------------------------

constexpr std::size_t in_row = 7, in_compact_row = 4, in_list_row = 8;
constexpr float tile_width = 50, list_tile_width = 58, button_width = 18;

std::size_t row_start(std::size_t fill, std::size_t columns) {
    // Rounds down to the start of a row: fill 9 in rows of 7 gives 7. An index equal to the size
    // of the list means that no fill is chosen, and gives 0.
    return fill < fills().size() ? fill - fill % columns : 0;
}

/// The index of the pattern or gradient that the user has clicked in this frame, if any.
using PickedFill = std::optional<std::size_t>;

void row_of_tiles(std::size_t columns, std::size_t first, const HatchLooks& looks,
                  PickedFill& picked) {
    for (std::size_t i = first; i < first + columns; ++i) {
        if (i >= fills().size()) {
            // Fills the empty places of a short last row, so that the buttons beside it do not
            // move.
            gap(tile_width);
        } else if (tile(fills()[i], looks, tile_width)) {
            picked = i;
        }
    }
}

void list_of_all(bool opens, const HatchLooks& looks, PickedFill& picked) {
    constexpr float width = in_list_row * list_tile_width, height = 420;
    const Menu list("every-pattern", opens, Menu::At::Widget, width, height);
    if (!list) return;
    mark_as_list();
    for (std::size_t first = 0; first < fills().size(); first += in_list_row) {
        const Row row({.gap = 0});
        for (std::size_t i = first; i < std::min(first + in_list_row, fills().size()); ++i) {
            if (tile(fills()[i], looks, list_tile_width)) picked = i;
        }
    }
    // Waits until all rows are laid out, then closes the menu after a pick.
    if (picked) close_menu();
}

void row_buttons(std::size_t columns, std::size_t& first, const HatchLooks& looks,
                 PickedFill& picked) {
    const Column column({.width = button_width, .gap = 1});
    const auto pressed = [](std::string_view label, std::string_view sign, bool enabled) {
        return icon_button(
            "", label, {.width = button_width, .height = 21, .enabled = enabled, .shown = sign});
    };
    // `first` is unsigned, so the step back is limited: from 3 with 7 columns it goes to 0 instead
    // of wrapping round.
    if (pressed("Previous row", "▴", first > 0)) first -= std::min(first, columns);
    if (pressed("Next row", "▾", first + columns < fills().size())) first += columns;
    // The row of tiles was drawn before these buttons, so a new `first` shows in the next frame.
    list_of_all(pressed("Show every pattern", "≡", true), looks, picked);
}

template <std::size_t columns>
void gallery(Frame& frame) {
    const auto shown = properties::hatch_looks(frame.app);
    const HatchSettings& looks = shown->settings;
    // Equals the size of the list if no fill matches, as with a user-defined hatch.
    const auto chosen = static_cast<std::size_t>(
        std::ranges::find_if(fills(), [&](const Fill& fill) { return fill.is_chosen(looks); }) -
        fills().begin());
    InterfaceMemory::HatchGallery& row = frame.ui.hatch_gallery;
    // Jumps to the row of the chosen fill only when the choice changes. Resetting it in every
    // frame would undo the row buttons.
    if (row.chosen != chosen) row = {chosen, row_start(chosen, columns)};
    PickedFill picked;
    {
        const Row region({.gap = 2});
        row_of_tiles(columns, row.first, *shown, picked);
        row_buttons(columns, row.first, *shown, picked);
    }
    if (!picked) return;
    properties::change_hatches(frame.app,
                               [&](HatchSettings& own) { fills()[*picked].choose(own); });
}

constexpr float width_of(std::size_t columns) {
    // Each tile takes its width plus a gap of 2, and the button column follows: 7 columns give 7 *
    // 52 + 18 = 382, and 4 give 226.
    return static_cast<float>(columns) * (tile_width + 2) + button_width;
}
constexpr PanelControls compact{width_of(in_compact_row), gallery<in_compact_row>};

}  // namespace

// Both widths share the same remembered row, so `first` may not be a multiple of the column count
// after a switch.
const PanelControls hatch_gallery{width_of(in_row), gallery<in_row>, &compact};

}  // namespace quv::ui
