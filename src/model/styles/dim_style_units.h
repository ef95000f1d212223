#pragma once

#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"
#include "model/every_entity.h"

// Adapts dimension styles when a drawing changes its unit. A style has its tolerances and the
// factor for its second value in units of the drawing. Its overall scale depends on the unit, too,
// since texts and arrows have to suit the size of the drawn objects.
namespace quv::dim_styles {

using Names = std::set<std::string, std::less<>>;

/// The names of the styles that dimensions use on paper, and of those that they use elsewhere. If a
/// dimension names a style that isn't stored, it looks like the current one. Then both names are
/// included.
struct Used {
    Names on_paper, elsewhere;
};
Used used_in(const std::vector<EntityRun>& objects, const BlockMap& blocks, const Props& settings);

/// Returns the text behind the number of a dimension without the unit at its beginning: " mm wide"
/// gives " wide". After a change of unit, the old one would be wrong. "in" stays if a word follows,
/// since it can be a word itself: "12.50 in Beton".
std::string_view without_unit(std::string_view behind_number);
/// Adapts the text of a dimension to a measured number that is `growth` times as large after a
/// change of unit. Removes the old unit behind the number, and converts deviations such as
/// "+0.1/-0.2".
void convert_text(Geom& dimension, double growth);

/// Adapts a style to lengths whose numbers are `growth` times as large after a change of unit:
/// converts its tolerances and the factor for its second value.
void grow_lengths(Json& record, double growth);
/// Adapts all styles of a drawing to lengths whose numbers are `growth` times as large after a
/// change of unit. The styles in `with_scale` also get a new overall scale, decimals that suit the
/// new numbers, and a suffix without the old unit.
void convert(Props& settings, double growth, const Names& with_scale);
/// Adapts the styles that are used only on paper, when the drawing gets another unit but its
/// objects keep their numbers. Lengths on paper stay the same, so tolerances and second values
/// must, too. `growth` converts the old unit into the new one.
void keep_on_paper(Props& settings, const Used& used, double growth);

/// A dimension style of an attached drawing after its conversion to the units of this drawing.
struct OwnDimStyle {
    Json record;
    double growth = 1;  // factor by which its sizes were multiplied
};
/// Converts a dimension style that measures in the units of an attached drawing to the units of
/// this drawing.
OwnDimStyle own_dim_style(const Json& attached);

}  // namespace quv::dim_styles
