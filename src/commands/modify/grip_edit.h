#pragma once

#include "commands/command.h"

namespace quv::commands {

/// A grip of an object: the place of a point in `geom::entity_key_points`.
struct GripPoint {
    EntityIndex entity;
    std::size_t number;
    P at;
    friend bool operator==(const GripPoint&, const GripPoint&) = default;
};

/// The command GRIP, which the canvas begins when a grip is clicked:
///     app.start("GRIP", commands::grip_edit(app.space().doc, grip));
/// Where the object was erased meanwhile, it says so at the next point.
Conversation grip_edit(const Document& document, GripPoint grip);

/// The shape that follows when a grip is moved.
std::optional<Geom> stretch_grip(const Entity& entity, const GripPoint& grip, P to);

}  // namespace quv::commands
