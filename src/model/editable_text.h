#pragma once

#include <cstddef>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "model/geom_kinds.h"

// Reads and changes the texts that users write: single and multiline texts, the texts of leaders
// and dimensions, and the cells of tables. For a multiline text, this is the text that the user has
// entered, before it was divided into lines.
namespace quv {

namespace table {
struct Cell {
    std::size_t row, column;
};
/// Returns the height of the texts in a row. The result isn't multiplied by the scale of the table
/// yet.
double text_size(const Table& table, std::size_t row);
/// Makes columns wider and rows higher where their texts need it. Never makes them smaller.
void make_room(Table& table);
/// Makes all rows high enough for the text height of the table, `th`. Then makes columns wider and
/// rows higher where their texts need it.
void make_room_for_letters(Table& table);
}  // namespace table

namespace geom {

/// Returns the text of an object that the user can edit. Of a table, returns the text of `cell`.
/// The result is empty for a dimension that shows only its measured value. Returns nothing for
/// objects without text.
std::optional<std::string> editable_text(const Geom& geom, std::optional<table::Cell> cell = {});
/// Help text for users who edit the text of a dimension.
inline constexpr std::string_view own_dim_text =
    "Leave empty for the measured value. <> puts the measured value in your own text.";
/// Replaces the text of an object; in a table, the text of `cell`. A multiline text is divided into
/// lines again, and a table makes room for its new text. An empty text or "<>" makes a dimension
/// show only its measured value.
void set_text(Geom& geom, std::string_view text, std::optional<table::Cell> cell = {});

/// Returns all texts of an object. The results refer to the memory of `geom`.
std::vector<std::string_view> texts_of(const Geom& geom);
/// Calls `visit` with each text of an object. If `visit` changes the text, the object gets the new
/// text, as by `set_text`.
void visit_texts(Geom& geom, const std::function<void(std::string&)>& visit);

}  // namespace geom

namespace text {

/// Breaks lines that are wider than `width`: between words and, in scripts that are written without
/// spaces, between characters.
std::string wrap_to_width(std::string_view text, double height, double width);

}  // namespace text
}  // namespace quv
