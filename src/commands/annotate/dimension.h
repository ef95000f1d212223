#pragma once

#include <optional>
#include <vector>

#include "commands/command.h"

// Functions that several dimension commands share.
namespace quv::commands {

/// Converts a dimension to the geometry of an entity. If the dimension names no style, it gets the
/// current one.
Geom into_geom(Dim dim, const Document& document);

/// The annotation scales at which an annotative dimension is visible. Absent for an ordinary
/// dimension.
using AnnoScales = std::optional<std::vector<double>>;
/// Adds a dimension to the drawing and tells the user its measured text. A linear dimension can be
/// continued with DIMCONTINUE and DIMBASELINE afterwards. If `scales` is given, the dimension is
/// annotative, and its sizes are in millimetres of paper.
EntityIndex add_dimension_entity(const Answer& a, Dim dim, const AnnoScales& scales = {});

/// Returns a radius or diameter dimension of an arc or circle. The caller has to set the location
/// of the dimension (`Dim::loc`).
Dim radial_dimension(const Entity& arc_or_circle, bool diameter);
/// Returns the arcs with the centre and radius that a radius dimension measures. The arrow of the
/// dimension must not point at a gap between these arcs. If a whole circle has the same centre and
/// radius, there is no gap, and the result is empty. It is also empty for dimensions of other
/// kinds.
std::vector<Arc> arcs_measured(const Document& document, const Dim& dim);
/// Returns the location for a radius dimension that the user wants to place at `wanted`. The arrow
/// has to point at one of `arcs`, and not at a gap between them. If `arcs` is empty, returns
/// `wanted`.
///
/// If an arc lies only on the side of the centre that is opposite to `wanted`, the location moves
/// to that side. It lies close to the centre there, to stay near `wanted`. If neither side has an
/// arc, the arrow points at the nearest end of an arc.
P place_at_arc(const Dim& radius, const std::vector<Arc>& arcs, P wanted);

/// Returns the preview of a dimension. Returns no shapes if `dim` is absent.
std::vector<Geom> preview_shapes(const std::optional<Dim>& dim);

/// Asks for the location of a dimension and adds the dimension there. `build(point)` returns the
/// dimension for a location, or nothing if the dimension can't be placed there. The preview shows
/// the dimension at the cursor.
template <class Build>
Conversation place_dimension(Prompt& question, Build& build) {
    question.preview = [&build](P cursor) { return preview_shapes(build(cursor)); };
    for (;;) {
        Answer a = co_await question;
        const std::optional<Dim> dim = build(a.point());
        if (dim) {
            add_dimension_entity(a, *dim);
            co_return;
        }
        a.refuse("Could not place the dimension there.");
    }
}

}  // namespace quv::commands
