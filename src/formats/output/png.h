#pragma once

#include <string>

#include "formats/output/output.h"

namespace quv::output {

/// Returns a picture as a PNG file. The file says how large the picture is on paper.
std::string png_file(const Picture& picture, double pixels_per_millimetre);

}  // namespace quv::output
