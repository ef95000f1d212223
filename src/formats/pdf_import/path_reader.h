#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "base/result.h"
#include "model/point.h"

namespace quv::pdf_import {

/// A painted path as chords, in millimetres from the page's origin.
struct PagePath {
    std::vector<P> points;
    bool closed = false;
};

/// Follows the path operators of a page's content; the others mean nothing to it.
class PathReader {
  public:
    /// Some pages count in units of several points.
    explicit PathReader(double points_per_unit = 1);

    /// One operator with the numbers before it. After a failure the page is lost.
    Outcome operate(std::string_view name, std::span<const double> operands);

    std::vector<PagePath> take() { return std::move(finished_); }

  private:
    using Operands = std::span<const double>;
    struct Operator {
        std::string_view name;
        std::size_t operands;
        Outcome (PathReader::*run)(Operands);
    };
    static const Operator operators[];

    Outcome save(Operands);
    Outcome restore(Operands);
    Outcome concatenate(Operands m);
    Outcome move(Operands p);
    Outcome line(Operands p);
    Outcome curve(Operands p);
    Outcome curve_from_start(Operands p);
    Outcome curve_to_end(Operands p);
    Outcome rectangle(Operands r);
    Outcome close(Operands);
    Outcome stroke(Operands);
    Outcome fill(Operands);
    Outcome close_and_stroke(Operands);
    Outcome drop(Operands);

    P place(double x, double y) const { return matrix_({x, y}); }
    PagePath* open_path();
    void add_curve(P first, P second, P end);
    Outcome finish(bool all_closed);

    Affine matrix_;
    std::vector<Affine> saved_;
    std::vector<PagePath> current_, finished_;
    std::size_t points_ = 0;
};

}  // namespace quv::pdf_import
