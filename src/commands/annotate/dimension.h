#pragma once

#include "commands/command.h"

// What every dimension command does with the record that it has made.
namespace quv::commands {

/// The record as geometry, in the drawing's current dimension style unless it
/// names one.
Geom into_geom(Dim dim, const Document& document);

/// Adds a dimension, tells its measured text, and remembers a linear one for
/// DIMCONTINUE and DIMBASELINE.
EntityIndex add_dimension_entity(const Answer& a, Dim dim);

}  // namespace quv::commands
