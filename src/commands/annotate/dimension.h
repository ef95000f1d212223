#pragma once

#include <optional>
#include <vector>

#include "commands/command.h"

// What the dimension commands have in common.
namespace quv::commands {

/// The record as geometry, in the drawing's current dimension style unless it
/// names one.
Geom into_geom(Dim dim, const Document& document);

using AnnoScales = std::optional<std::vector<double>>;
/// Adds a dimension, tells its measured text, and remembers a linear one for
/// DIMCONTINUE and DIMBASELINE. With scales it is annotative, and its sizes are those on paper.
EntityIndex add_dimension_entity(const Answer& a, Dim dim, const AnnoScales& scales = {});

/// The radius or diameter; where it is placed is still open.
Dim radial_dimension(const Entity& arc_or_circle, bool diameter);
/// What a radius measures, unless that is a whole circle.
std::vector<Arc> arcs_measured(const Document& document, const Dim& dim);
/// The arrow of a radius belongs onto its arc, which the dimension itself doesn't know. Where only
/// the other side of the centre has one it points there, with its number as near as it can be;
/// where neither has, it points at the nearer end.
P place_at_arc(const Dim& radius, const std::vector<Arc>& arcs, P wanted);

/// For previews.
std::vector<Geom> shown_dimension(const std::optional<Dim>& dim);

/// The last question of most of them: shows the dimension that `build` makes of the
/// point at the cursor, and adds the one of the point that is given.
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
