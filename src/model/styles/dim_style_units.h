#pragma once

#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"
#include "model/every_entity.h"

// A dimension style counts in the unit of the drawing: its tolerances, the factor that gives its
// second unit, and the overall scale, by which its sizes suit what is drawn.
namespace quv::dim_styles {

using Names = std::set<std::string, std::less<>>;

/// Which styles dimensions have, on paper and elsewhere. One that names a style without a record
/// looks like the current one: then both names stand here.
struct Used {
    Names on_paper, elsewhere;
};
Used used_in(const std::vector<EntityRun>& objects, const BlockMap& blocks, const Props& settings);

/// What stands behind the number of a dimension, without a unit with which it begins: that is wrong
/// for another number. "in" may begin other words.
std::string_view without_unit(std::string_view behind_number);
/// Does so with the text of a dimension that tells a number `growth` times as large from now on.
/// Deviations behind that follow.
void convert_text(Geom& dimension, double growth);

/// Dimensions say the same when the numbers of lengths are `growth` times as large from now on.
void grow_lengths(Json& record, double growth);
/// Likewise with all styles of a drawing. Those in `with_scale` also get another overall scale,
/// decimals that suit the new numbers, and a suffix without the old unit.
void convert(Props& settings, double growth, const Names& with_scale);
/// Likewise with those that only paper uses, whose lengths there stay as they are.
void keep_on_paper(Props& settings, const Used& used, double growth);

/// The record of a style that measures in the units of an attached drawing, as one that counts
/// in those of this drawing; `growth` tells how much larger its sizes are then.
struct OwnDimStyle {
    Json record;
    double growth = 1;
};
OwnDimStyle own_dim_style(const Json& attached);

}  // namespace quv::dim_styles
