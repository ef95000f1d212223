#pragma once

#include <string>
#include <vector>

#include "base/fonts/fonts.h"
#include "formats/output/page.h"

// What all writers and painters of pages say in the same way.
namespace quv::output {

/// A number with up to six decimals: "215.9", "0.333333", "10".
void append_num(std::string& out, double value);
std::string fmt_num(double value);

/// Millimetres of paper for a pixel of the linetype table.
inline constexpr double dash_unit = 0.35;
/// The same for a pixel of a point's sign: as large as a sheet in true size shows it.
inline constexpr double marker_pixel = 0.25;
/// Lengths of dashes and gaps in millimetres; empty for a solid line.
std::vector<double> dash_lengths(const PlotStroke& stroke, const PlotOptions& options);

/// A piece of a text that one font draws; all of its baseline has one direction.
struct Lettering {
    fonts::FacePtr face;
    P p;
    double size = 0;                    // of an em, in millimetres
    std::u32string characters, stored;  // see `fonts::Run`
};
std::vector<Lettering> lettering(const PlotText& text);
/// How many letters no font has: they show as boxes.
std::size_t count_boxes(const PlotPage& page);

}  // namespace quv::output
