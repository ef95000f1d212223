#pragma once

#include <cstdint>
#include <optional>

#include "app/properties/properties.h"

// Finds and changes the vertices of a selected object. The palette shows one vertex at a time.
namespace quv::vertices {

/// Returns the vertices of a geometry; null if its kind has none.
const Points* of(const Geom& geom);

struct Vertex {
    std::size_t number = 0, count = 0;  // index of the vertex, and number of all vertices
    P at;
    std::optional<double> bulge;  // bulge of the segment that begins at the vertex
};
/// Returns the vertex that is shown; nothing unless a single object with vertices is selected.
std::optional<Vertex> shown(App& app);
/// Shows the next vertex or, with -1, the previous one. After the last vertex, the first one
/// follows.
void go(App& app, int steps);

enum class Part : std::uint8_t { X, Y, Bulge };
void set(App& app, Part part, double value, EditRun run);

}  // namespace quv::vertices
