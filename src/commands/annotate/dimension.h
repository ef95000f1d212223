#pragma once

#include <optional>
#include <vector>

#include "commands/command.h"

// Functions that several dimension commands share.
namespace quv::commands {

/// Returns the geometry of a dimension. If the dimension names no style, it gets the current one.
Geom into_geom(Dim dim, const Document& document);

/// The annotation scales at which an annotative dimension shows. Absent for an ordinary dimension.
using AnnoScales = std::optional<std::vector<double>>;
/// Adds a dimension and tells the user its measured text. Remembers a linear dimension for
/// DIMCONTINUE and DIMBASELINE. With `scales`, the sizes of the dimension are in millimetres of
/// paper.
EntityIndex add_dimension_entity(const Answer& a, Dim dim, const AnnoScales& scales = {});

/// Returns a radius or diameter dimension of an arc or circle. Its location is not set yet.
Dim radial_dimension(const Entity& arc_or_circle, bool diameter);
/// Returns the arcs that a radius dimension measures. Returns none if there is also a whole circle
/// with this centre and radius, and none for dimensions of other kinds.
std::vector<Arc> arcs_measured(const Document& document, const Dim& dim);
/// Returns the location for a radius dimension that the user wants to place at `wanted`. The arrow
/// has to point at one of `arcs`, and not beside it. If only the opposite side of the centre has an
/// arc, the dimension moves to that side, close to the centre. If neither side has one, the arrow
/// points at the nearest end of an arc.
P place_at_arc(const Dim& radius, const std::vector<Arc>& arcs, P wanted);

/// Returns the shapes that preview a dimension; none if there is no dimension.
std::vector<Geom> shown_dimension(const std::optional<Dim>& dim);

/// Asks for the location of a dimension and adds the dimension. `build(point)` returns the
/// dimension for a location, or nothing if it can't be placed there. The preview shows it at the
/// cursor.
template <class Build>
Conversation place_dimension(Prompt& question, Build& build) {
    question.preview = [&build](P cursor) { return shown_dimension(build(cursor)); };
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
