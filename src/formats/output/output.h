#pragma once

#include <optional>
#include <span>
#include <string>

#include "base/result.h"
#include "formats/output/page.h"

// From pages to files. Nothing here touches the disk, and any thread may call it.
namespace quv::output {

/// One PDF page for each page, with the fonts of its texts.
std::string write_pdf(std::span<const PlotPage> pages, const PlotOptions& options);

/// Without a background the paper stays transparent.
std::string write_svg(const PlotPage& page, const PlotOptions& options,
                      std::optional<ColorWord> background = {});

/// Blue, green and red from the lowest byte of each pixel up, row by row from the top.
struct Picture {
    int width = 0, height = 0;
    std::vector<std::uint32_t> pixels;
};
/// The page on white. No line is thinner than half a pixel: it would fade, and a plan is
/// made of them.
Result<Picture> paint(const PlotPage& page, const PlotOptions& options, int width, int height);
Result<std::string> write_png(const PlotPage& page, const PlotOptions& options, double dpi);

}  // namespace quv::output
