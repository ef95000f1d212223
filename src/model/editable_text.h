#pragma once

#include <cstddef>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "model/geom_kinds.h"

// Gives access to the texts that users write, in every kind of object that has some: single and
// multiline texts, texts of leaders, texts of dimensions and cells of tables. Of a multiline text
// this is the text as it was entered, before it was wrapped.
namespace quv {

namespace table {
struct Cell {
    std::size_t row, column;
};
/// Returns the text height in a row, before the table's scale is applied.
double text_size(const Table& table, std::size_t row);
/// Makes columns wider and rows higher where their texts need it. Makes nothing smaller.
void make_room(Table& table);
/// Makes room for all texts, and also raises low rows, so that their texts get the table's full
/// text height `th`.
void make_room_for_letters(Table& table);
}  // namespace table

namespace geom {

/// Returns the text of an object that the user can edit; of a table, that of `cell`. It is empty
/// for a dimension that shows only its measured value. Returns nothing for objects without text.
std::optional<std::string> editable_text(const Geom& geom, std::optional<table::Cell> cell = {});
/// Help for the user who edits the text of a dimension.
inline constexpr std::string_view own_dim_text =
    "Leave empty for the measured value. <> puts the measured value in your own text.";
/// Replaces the text of an object. Multiline texts are wrapped anew, and a table makes room for its
/// new text. An empty text or "<>" makes a dimension show only its measured value.
void set_text(Geom& geom, std::string_view text, std::optional<table::Cell> cell = {});

/// Returns all texts that an object has. They are valid as long as `geom`.
std::vector<std::string_view> texts_of(const Geom& geom);
/// Calls `visit` with each text of an object. If it changes the text, the object gets the new one,
/// as by `set_text`.
void visit_texts(Geom& geom, const std::function<void(std::string&)>& visit);

}  // namespace geom

namespace text {

/// Breaks lines that are wider than `width`: between words and, in scripts that are written without
/// spaces, between characters.
std::string wrap_to_width(std::string_view text, double height, double width);

}  // namespace text
}  // namespace quv
