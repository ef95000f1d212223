#pragma once

#include <string>
#include <vector>

#include "base/fonts/fonts.h"
#include "formats/output/page.h"

// What texts, dashes and point markers look like on a page. All writers and painters of pages use
// this, so a page looks the same in every file format.
namespace quv::output {

/// Appends a number with up to six decimals, such as "215.9", "0.333333" or "10".
void append_num(std::string& out, double value);
std::string fmt_num(double value);

/// The length of one pixel on paper, in millimetres, for dashes. The linetype table has the lengths
/// of dashes in pixels.
inline constexpr double dash_unit = 0.35;
/// The length of one pixel on paper, in millimetres, for point markers. With this value, markers
/// are as large on paper as in a layout that the screen shows in its true size.
inline constexpr double marker_pixel = 0.25;
/// Returns the lengths of a stroke's dashes and gaps in turn, in millimetres. The list is empty for
/// a continuous line.
std::vector<double> dash_lengths(const PlotStroke& stroke, const PlotOptions& options);

/// A piece of a text that is written in one font and on one straight baseline.
struct TextRun {
    fonts::FacePtr face;
    P p;              // start of the baseline
    double size = 0;  // em size, in millimetres
    /// The characters of this piece of text in two orders: `characters` in the order from left to
    /// right, in which they are drawn, and `stored` in the order of the text.
    std::u32string characters, stored;
};
/// Splits each line of a text into pieces that have one font each.
std::vector<TextRun> text_runs(const PlotText& text);
/// Returns how many characters on a page are missing in all fonts. They show as boxes.
std::size_t count_boxes(const PlotPage& page);

}  // namespace quv::output
