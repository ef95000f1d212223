#pragma once

#include <string>

#include "formats/output/output.h"

namespace quv::output {

/// A picture as a PNG file.
std::string png_file(const Picture& picture);

}  // namespace quv::output
