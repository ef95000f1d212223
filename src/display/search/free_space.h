#pragma once

#include <cstdint>
#include <vector>

#include "display/search/line_net.h"

namespace quv::hatch {

/// What lies free around a point among lines in a window, in small cells. Lines close gaps up to a
/// tolerance, and the narrowest passages.
class FreeSpace {
  public:
    using Cells = std::vector<std::uint8_t>;
    /// `room` is for its cells: fresh memory would take longer than filling them.
    FreeSpace(const BBox& window, double tolerance, Cells& room);

    /// Several threads may do so at once.
    void add(const Segment& line);
    /// Once all lines are in: whether they part the point from the window's edge.
    bool enclose(P point);
    /// Takes in what lies up to so much farther from it, the free space there, and the lines along
    /// that. Whether there is more in the window.
    bool widen(double by);
    /// Whether a line passes through it, as wide as it is now.
    bool meets(const Segment& line) const;

  private:
    enum Mark : std::uint8_t { Line = 1, Edge = 2, Taken = 4 };

    std::size_t cell_at(P p) const;
    /// Calls `visit` for the cells on a line until it returns false; whether it never did.
    template <class Visit>
    bool each_cell(const Segment& line, const Visit& visit) const;
    template <class Visit>
    void each_neighbour(std::size_t cell, const Visit& visit) const;
    bool lies_beside_line(std::size_t cell) const;
    bool is_free(std::size_t cell) const;
    /// Takes in all free cells to which a way leads; whether that comes to the edge.
    bool flood(std::vector<std::size_t> way, bool stop_at_edge);
    /// Takes in whatever lies so near; the cells of it that are free.
    std::vector<std::size_t> spread(double by);

    BBox window_;
    double tolerance_;
    bool is_fine_;
    double cell_;
    std::size_t columns_, rows_;  // with an edge around all
    Cells& cells_;
    std::vector<std::size_t> shore_;  // the last that were taken in
};

}  // namespace quv::hatch
