#pragma once

#include <cstddef>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "model/geom_kinds.h"

// The texts that users write and correct, wherever an object keeps them: texts (of a
// multiline one its source), leader texts, dimension overrides, cells of tables.
namespace quv {

namespace table {
struct Cell {
    std::size_t row, column;
};
/// Of the letters in a row, before the table's scale.
double text_size(const Table& table, std::size_t row);
/// Columns and rows grow as the texts need it; nothing gets smaller.
void make_room(Table& table);
/// Low rows grow as well, so that their letters get the table's text height.
void make_room_for_letters(Table& table);
}  // namespace table

namespace geom {

/// What a user edits of an object; of a table he names the cell. A dimension without
/// an override has an empty text, other objects have none.
std::optional<std::string> editable_text(const Geom& geom, std::optional<table::Cell> cell = {});
/// What somebody has to know who writes that of a dimension.
inline constexpr std::string_view own_dim_text =
    "Leave empty for the measured value. <> puts the measured value in your own text.";
/// Puts it back: multiline texts are wrapped anew, an empty override is none, and a table makes
/// room for the cell.
void set_text(Geom& geom, std::string_view text, std::optional<table::Cell> cell = {});

/// All of an object that are there. They live as long as `geom`.
std::vector<std::string_view> texts_of(const Geom& geom);
/// Hands out the same ones to be changed.
void visit_texts(Geom& geom, const std::function<void(std::string&)>& visit);

}  // namespace geom

namespace text {

/// Breaks lines between words where they would become too wide, and between letters of scripts
/// that are written without blanks.
std::string wrap_to_width(std::string_view text, double height, double width);

}  // namespace text
}  // namespace quv
