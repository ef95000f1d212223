#pragma once

#include <string>

#include "formats/output/output.h"

namespace quv::output {

/// A picture as a PNG file, which knows how large it is on paper.
std::string png_file(const Picture& picture, double pixels_per_millimetre);

}  // namespace quv::output
