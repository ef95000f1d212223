#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "model/document.h"

// The border of a sheet and the cells below it, which name the drawing, the sheet, its scale
// and a day.
namespace quv::layout {

std::vector<Entity> default_title_block(double width, double height, std::string_view project,
                                        std::string_view sheet, std::string_view scale);
/// Draws the title block anew for the layout's present paper, if it has one. It says what it
/// said before. Parts that had been erased come back without ids.
void refresh_title_block(Layout& layout, const Document& drawing);

/// Sets the texts of one cell: "name", "sheet", "scale" or "date". They stay within it.
/// `old` keeps the texts that have become others.
void set_field_text(Layout& layout, std::string_view field, std::string_view text,
                    std::optional<std::string_view> old = {});
/// The scale is that of the first viewport. `unit_factor` is the drawing's
/// (`Document::unit_factor`).
void write_scale(Layout& layout, double unit_factor);
/// Title blocks that show the old name of the drawing show its new one.
void follow_name(std::vector<Layout>& layouts, std::string_view old, std::string_view name);
/// The same for a drawing that gets another name now.
void rename_drawing(Document& drawing, std::string name);
/// Whether the text stands somewhere in the title block.
bool title_block_holds(const Layout& layout, std::string_view text);

// --- parts that come to another sheet ----------------------------------------

bool is_title_block_part(const Entity& entity);
/// What stands there from now on is a line or a text like all others.
void leave_title_block(Entity& part);
/// Whether these objects give a sheet its title block: they bring the border along, and it has
/// none.
bool bring_title_block(std::span<const Entity> objects, const EntityStore& sheet);

/// Where a title block stands, which is what its cells tell.
struct TitlePlace {
    const Layout& sheet;
    std::string_view drawing;
    double unit_factor = 1;
};
/// A cell that still shows what its old place gave it takes the value of the new one.
void follow_place(Entity& part, const TitlePlace& old, const TitlePlace& now);
/// So does the day, unless somebody has written it in his own way.
void take_today(Entity& part);
/// Where nobody knows from which sheet a cell comes: one that names another sheet of the drawing
/// names this one, and a plain scale becomes that of this sheet.
void take_place(Entity& part, const Document& drawing, const Layout& sheet);

}  // namespace quv::layout
