#pragma once

#include <cstdint>
#include <optional>

#include "app/properties/properties.h"

// The vertices of one selected object, which are shown one at a time.
namespace quv::vertices {

/// Null for a kind without vertices.
const Points* of(const Geom& geom);

struct Vertex {
    std::size_t number = 0, count = 0;  // the first is 0
    P at;
    std::optional<double> bulge;  // of the segment that begins there
};
/// The one that is shown; nothing unless one object with vertices is selected.
std::optional<Vertex> shown(App& app);
/// The next or, with -1, the one before; the last one leads to the first.
void go(App& app, int steps);

enum class Part : std::uint8_t { X, Y, Bulge };
void set(App& app, Part part, double value, EditRun run);

}  // namespace quv::vertices
