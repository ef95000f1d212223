/*
 * Paints a contact sheet of icons into one cairo image and writes it as a PNG. main() works out
 * the grid from the number of keys, creates a Sheet of that size, and then draws cell by cell:
 * background, label, the row of sizes, and two blocks in other colors. The Sheet owns the surface
 * and its pen. Its methods paint over what is already there, so backgrounds have to come before
 * labels and icons.
 */
#include <cairo.h>

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <iostream>
#include <string>
#include <string_view>
#include <vector>

#include "base/numbers.h"
#include "ui/icons/icons.h"
#include "ui/toolkit/theme.h"

// Draws all icons side by side, or those with the given keys:
//
//     contact_sheet FILE.png [COLUMNS [KEY...]]
//
// Each icon has its key above it. It appears in the sizes of menus, buttons and the ribbon, at the
// interface scales 1 and 2, and on the backgrounds that it has in the window. With "-" before the
// keys, icons have numbers instead of keys.
namespace {

using namespace quv;

constexpr ui::Rgba fills[]{ui::theme::strip, ui::theme::panel, ui::theme::accent_fill};
// The last three sizes are the doubles of 15, 18 and 32, for the interface scale 2.
constexpr int sizes[]{15, 18, 32, 30, 36, 64};
constexpr int gap = 6, key_height = 14;

class Sheet {
  public:
    Sheet(int width, int height)
        : surface_(cairo_image_surface_create(CAIRO_FORMAT_RGB24, width, height)),
          pen_(cairo_create(surface_)) {}
    ~Sheet() {
        cairo_destroy(pen_);
        cairo_surface_destroy(surface_);
    }
    // A copy would destroy the same surface and pen a second time.
    Sheet(const Sheet&) = delete;
    Sheet& operator=(const Sheet&) = delete;

    void fill(int x, int y, int width, int height, ui::Rgba color) {
        cairo_set_source_rgb(pen_, part(color, 0), part(color, 8), part(color, 16));
        cairo_rectangle(pen_, x, y, width, height);
        cairo_fill(pen_);
    }
    void write(int x, int y, std::string_view text) {
        cairo_set_source_rgb(pen_, 1, 1, 1);
        cairo_set_font_size(pen_, 10);
        cairo_move_to(pen_, x, y);
        // cairo needs text that ends with a null character, which a string_view doesn't promise.
        cairo_show_text(pen_, std::string(text).c_str());
    }
    void icon(int x, int y, const icons::Shapes& shapes, int side) {
        const icons::Pixels pixels = icons::paint(shapes, side);
        for (int row = 0; row < pixels.side; ++row) {
            for (int column = 0; column < pixels.side; ++column) {
                const ui::Rgba color = pixels.colors[row * pixels.side + column];
                cairo_set_source_rgba(pen_, part(color, 0), part(color, 8), part(color, 16),
                                      part(color, 24));
                // The margin lies outside the given corner, so icons with different margins still
                // line up at x and y.
                cairo_rectangle(pen_, x - pixels.margin + column, y - pixels.margin + row, 1, 1);
                cairo_fill(pen_);
            }
        }
    }
    bool save(const char* file) {
        return cairo_surface_write_to_png(surface_, file) == CAIRO_STATUS_SUCCESS;
    }

  private:
    // The lowest byte is red and the highest is opacity; a byte of 51 gives 0.2.
    static double part(ui::Rgba color, int shift) { return (color >> shift & 255) / 255.0; }
    cairo_surface_t* surface_;
    cairo_t* pen_;
};

}  // namespace

int main(int count, char** arguments) {
    if (count < 2) return std::cerr << "contact_sheet FILE.png [COLUMNS [KEY...]]\n", 1;
    const int columns = count > 2 ? parse_whole<int>(arguments[2]).value_or(4) : 4;
    // Without std::min, the range would start behind its end if no COLUMNS are given.
    std::vector<std::string_view> keys(arguments + std::min(count, 3), arguments + count);
    const bool covered = !keys.empty() && keys.front() == "-";
    if (covered) keys.erase(keys.begin());
    if (keys.empty()) keys = icons::keys();

    int width = gap;
    for (int size : sizes) width += size + gap;
    const int height = key_height + 64 + gap;
    // Rounds up, so 9 icons in 4 columns take (9 + 3) / 4 = 3 rows.
    const int rows = (static_cast<int>(keys.size()) + columns - 1) / columns;
    Sheet sheet(columns * (width + 2 * (3 * gap + 48)), rows * height);
    for (std::size_t i = 0; i < keys.size(); ++i) {
        const icons::Shapes* shapes = icons::find(keys[i]);
        if (!shapes) return std::cerr << "No drawing: " << keys[i] << "\n", 1;
        // With the sizes above, width is 237, so a cell is 237 + 2 * 66 = 369 pixels wide.
        const int cell = width + 2 * (3 * gap + 48);
        int x = static_cast<int>(i) % columns * cell;
        const int y = static_cast<int>(i) / columns * height;
        sheet.fill(x, y, cell, height, ui::theme::canvas);
        sheet.write(x + 4, y + 11, covered ? std::to_string(i + 1) : std::string(keys[i]));
        const int top = y + key_height;
        sheet.fill(x, top, width, height - key_height, ui::theme::panel);
        int at = x + gap;
        for (int size : sizes) {
            sheet.icon(at, top + gap / 2, *shapes, size);
            at += size + gap;
        }
        // The first loop has left `at` at the right edge of the panel, x + width, where these
        // blocks go on.
        for (ui::Rgba under : {fills[0], fills[2]}) {
            sheet.fill(at, top, 3 * gap + 48, height - key_height, under);
            sheet.icon(at + gap, top + gap, *shapes, 15);
            sheet.icon(at + gap + 21, top + gap, *shapes, 18);
            sheet.icon(at + gap, top + gap + 24, *shapes, 30);
            at += 3 * gap + 48;
        }
    }
    if (sheet.save(arguments[1])) return 0;
    return std::cerr << "It can't be written: " << arguments[1] << "\n", 1;
}
