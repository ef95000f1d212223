#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "base/result.h"
#include "model/document.h"

// The native drawing file: one JSON text.
namespace quv::io_json {

/// The whole drawing, on one line, without its path and without empty slots.
std::string write_drawing(const Document& document);
/// The same in pieces, for a file: the text of a large drawing may not fit into memory.
void write_drawing(const Document& document, const std::function<void(std::string_view)>& take);

/// Reads any JSON object as a drawing; what it lacks has its usual value. Only a
/// text that is no such object fails, with a sentence that says where.
///
/// This is the bare reader: take drawings through "formats/outside.h", which
/// repairs what must not come from outside.
Result<Document> read_drawing(std::string_view text);

}  // namespace quv::io_json
