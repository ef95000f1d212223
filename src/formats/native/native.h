#pragma once

#include <string>
#include <string_view>

#include "base/result.h"
#include "model/document.h"

// The native drawing file: one JSON text.
namespace quv::io_json {

/// The whole drawing, on one line, without its path and without empty slots.
std::string write_drawing(const Document& document);

/// Reads any JSON object as a drawing; what it lacks has its usual value. Only a
/// text that is no such object fails, with a sentence that says where.
///
/// This is the bare reader: take drawings through "formats/outside.h", which
/// repairs what must not come from outside.
Result<Document> read_drawing(std::string_view text);

}  // namespace quv::io_json
