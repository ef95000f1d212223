#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "base/result.h"
#include "model/document.h"

// Reads and writes native drawing files. Such a file is one JSON object.
namespace quv::io_json {

/// Returns a drawing as JSON, on one line. Deleted objects are left out. So is the entry that names
/// the recovery file on this computer.
std::string write_drawing(const Document& document);
/// Gives the JSON of a drawing to `take` in pieces. A file is written in this way, since the whole
/// text of a large drawing may not fit into memory.
void write_drawing(const Document& document, const std::function<void(std::string_view)>& take);

/// Reads a drawing from JSON. Any JSON object is accepted: what it lacks has the default value. Any
/// other text fails with a message that names the line and column of the error.
///
/// This function trusts what the drawing says. For files, the clipboard and all other sources use
/// `outside::load` (formats/outside.h), which calls it and then repairs the drawing.
Result<Document> read_drawing(std::string_view text);

}  // namespace quv::io_json
