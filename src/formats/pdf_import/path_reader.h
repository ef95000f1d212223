#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "base/result.h"
#include "model/point.h"

namespace quv::pdf_import {

/// A painted path of a PDF page, in millimetres from the origin of the page. Its curves are
/// replaced by chords.
struct PagePath {
    std::vector<P> points;
    bool closed = false;
};

/// Follows the operators in the content of a PDF page that build and paint paths. All other
/// operators are ignored.
class PathReader {
  public:
    /// `points_per_unit` is the length of the page's unit in points (1/72 inch). Only very large
    /// pages have another unit than 1 point.
    explicit PathReader(double points_per_unit = 1);

    /// Executes one operator, with the numbers that stand before it. After a failure the page can't
    /// be used.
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
