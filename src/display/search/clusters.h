#pragma once

#include <cstdint>
#include <vector>

#include "model/point.h"

namespace quv::hatch {

/// What hangs together in a window, with gaps up to a tolerance; sometimes also what lies a
/// little farther apart. Only a cluster that reaches around a point can bound an area there.
class Clusters {
  public:
    /// How large the cells are by which they are found.
    static double cell_for(const BBox& window, double tolerance);
    Clusters(const BBox& window, double tolerance, std::size_t items);

    /// As far as they lie in the window.
    void add_line(std::uint32_t item, P from, P to);
    void add_box(std::uint32_t item, const BBox& box);
    /// Once all are in.
    bool reach_around(P point, std::uint32_t item);

  private:
    struct Item {
        std::uint32_t joined;  // with this one, which may be itself
        BBox box;              // of all that have joined it
    };
    std::size_t cells_in(double length) const;
    std::size_t cell_at(P p) const;
    void pass(std::uint32_t item, std::size_t cell);
    std::uint32_t first_of(std::uint32_t item);
    void join(std::uint32_t item, std::uint32_t other);

    BBox window_;
    double tolerance_, cell_;
    std::size_t columns_;
    std::vector<std::uint32_t> last_;  // to pass through each cell, with a margin around all
    std::vector<Item> items_;
};

}  // namespace quv::hatch
