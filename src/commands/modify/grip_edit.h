#pragma once

#include "commands/command.h"

namespace quv::commands {

/// A grip of an object. `number` is the index of its point in the list that
/// `geom::entity_key_points` returns.
struct GripPoint {
    EntityIndex entity;
    std::size_t number;
    P at;
    friend bool operator==(const GripPoint&, const GripPoint&) = default;
};

/// Lets the user move a grip of an object. The canvas starts this command when the user clicks a
/// grip:
///
///     app.start("GRIP", commands::grip_edit(app.space().doc, grip));
///
/// If the object was erased before the user gives the new point, the command refuses the point with
/// a message.
Conversation grip_edit(const Document& document, GripPoint grip);

/// Returns the geometry of an entity after a grip was moved to the point `to`. Returns nothing if
/// the grip can't go there.
std::optional<Geom> stretch_grip(const Entity& entity, const GripPoint& grip, P to);

}  // namespace quv::commands
