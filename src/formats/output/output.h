#pragma once

#include <optional>
#include <span>
#include <string>

#include "base/result.h"
#include "formats/output/page.h"

// Turns pages into files and pictures. These functions never access the disk, and any thread may
// call them.
namespace quv::output {

/// Returns a PDF file with all pages. It contains the fonts of their texts.
std::string write_pdf(std::span<const PlotPage> pages, const PlotOptions& options);

/// Returns a page as an SVG file. Without a background colour the paper is transparent.
std::string write_svg(const PlotPage& page, const PlotOptions& options,
                      std::optional<ColorWord> background = {});

/// An image with one number for each pixel, row by row from the top. The lowest byte is blue, the
/// next ones are green and red.
struct Picture {
    int width = 0, height = 0;
    std::vector<std::uint32_t> pixels;
};
/// Paints a page on white paper, as large as the picture. Lines are at least half a pixel wide,
/// because thinner ones would be too faint to see.
Result<Picture> paint(const PlotPage& page, const PlotOptions& options, int width, int height);
Result<std::string> write_png(const PlotPage& page, const PlotOptions& options, double dpi);

}  // namespace quv::output
