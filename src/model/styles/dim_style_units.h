#pragma once

#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"
#include "model/every_entity.h"
#include "model/units.h"

// Adapts dimension styles when a drawing changes its unit. The tolerances of a style are stored in
// the unit of the drawing, and its factor for alternate units converts from this unit. The overall
// scale of a style depends on the unit, too, because texts and arrows have to suit the size of the
// drawn objects.
namespace quv::dim_styles {

using Names = std::set<std::string, std::less<>>;

/// The names of all styles that dimensions use. `on_paper` has the styles of dimensions on sheets,
/// and in blocks that were made on a sheet. `elsewhere` has the styles of all other dimensions. If
/// the style of a dimension isn't stored, the dimension looks like the current style. Then both
/// names are included: that of the missing style and that of the current one.
struct Used {
    Names on_paper, elsewhere;
};
Used used_in(const std::vector<EntitySpan>& objects, const BlockMap& blocks, const Props& settings);

/// Removes the unit from the beginning of the text that follows a dimension's number: " mm wide"
/// becomes " wide". To be called after a change of the drawing's unit, because the text would still
/// name the old unit.
///
/// Doesn't remove "in" before another word, because it can be a word itself: "12.50 in Beton".
std::string_view without_unit(std::string_view behind_number);
/// Adapts the text of a dimension after a change of unit has multiplied its measured number by
/// `growth`. Removes the old unit after the number, and converts deviations such as "+0.1/-0.2".
void convert_text(Geom& dimension, double growth);

/// Converts the tolerances of a style, and its factor for alternate units, after a change of unit.
/// `growth` is the factor by which the change has multiplied the numbers of all lengths.
void grow_lengths(Json& record, double growth);
/// Adapts all styles of a drawing after a change of unit. The change has multiplied the stored
/// lengths by `growth`, and the numbers that dimensions show by `number_growth`. The two factors
/// differ if dimensions show feet and inches before and after: `number_growth` is then 1. The
/// styles in `with_scale` also get a new overall scale, and decimals and a suffix that suit the new
/// numbers.
void convert(Props& settings, double growth, double number_growth, const Names& with_scale);
/// Converts the tolerances and the factor for alternate units in all styles that are used only on
/// paper. To be called when the drawing gets another unit, but its objects keep their numbers: a
/// line of 5 mm becomes a line of 5 m. `growth` is the factor that converts lengths from the old
/// unit into the new one.
///
/// Objects on paper keep their size, so their dimensions must show the same tolerances as before.
/// But a style stores its tolerances in the unit of the drawing, so the stored numbers have to
/// change.
void keep_on_paper(Props& settings, const Used& used, double growth);

/// A dimension style of an attached drawing, after its conversion to the units of the drawing that
/// uses it.
struct OwnDimStyle {
    Json record;
    double growth = 1;         // factor by which all sizes of the style were multiplied
    double number_growth = 1;  // factor by which the conversion multiplied the displayed numbers
};
/// Converts a dimension style of an attached drawing from the units of that drawing to `here`, the
/// units of the drawing to which it is attached.
OwnDimStyle own_dim_style(const Json& attached, const UnitFormat& here);

}  // namespace quv::dim_styles
