/*
 * Parses a whole text as one JSON value; invalid UTF-8 is cleaned first, so error positions refer
 * to the cleaned text.
 */
#include "base/json.h"
#include "base/json_cursor.h"
#include "base/text.h"

namespace quv {

Json json_parse(std::string_view text, JsonError* error) {
    std::string cleaned;
    if (!valid_utf8(text)) text = cleaned = clean_utf8(text);
    JsonCursor json(text);
    Json value = json.value();
    json.end();
    if (json.ok()) return value;
    if (error) *error = json.fault();
    return nullptr;
}

}  // namespace quv
