#pragma once

#include <algorithm>
#include <atomic>
#include <vector>

#include "base/numbers.h"
#include "base/tasks.h"
#include "display/sink.h"

namespace quv::hatch {

/// Collects the strokes of some rows of a hatch pattern: lines, dashes and dots.
class Strokes {
  public:
    /// A pattern with more strokes than this is shown as a fill instead.
    static constexpr std::size_t most_strokes = 400'000;

    using Lines = std::vector<std::pair<P, P>>;
    Strokes(Lines& lines, double dot_size) : lines_(lines), half_{dot_size / 2, 0} {}
    void add(P from, P to) { lines_.emplace_back(from, to); }
    void add_dot(P at) { add(at - half_, at + half_); }
    std::size_t size() const { return lines_.size(); }

  private:
    Lines& lines_;
    P half_;
};

/// Collects all strokes of a hatch pattern. The rows of a dense pattern are drawn on several cores.
class PatternStrokes {
  public:
    /// Dots are drawn as short lines. `dot_size` is their length.
    explicit PatternStrokes(double dot_size) : dot_size_(dot_size) {}
    const std::vector<DisplaySink::HatchLines>& lists() const { return lists_; }
    std::size_t size() const { return size_; }

    /// Adds the strokes of `count` rows. Calls `draw(from, to, strokes)` for ranges of rows, on
    /// several cores. `weight(row)` estimates the number of strokes in a row. `unbroken` says
    /// whether the strokes are lines from edge to edge of the hatch, not dashes and dots. Returns
    /// false if `draw` has returned false, or if there are too many strokes.
    template <class Weight, class Draw>
    bool add_rows(std::size_t count, bool unbroken, const Weight& weight, const Draw& draw) {
        constexpr std::size_t worth_a_task = 8192, most_tasks = 48;
        double all = 0;
        for (std::size_t row = 0; row < count; ++row) all += static_cast<double>(weight(row));
        const auto enough = std::max(worth_a_task, saturate<std::size_t>(all / most_tasks));
        const auto starts = tasks::cut_by_weight(count, count + 1, enough, weight);
        const std::size_t first = lists_.size(), runs = starts.size() - 1;
        lists_.resize(first + runs);
        // Reserves the same amount of memory for each list. So new lists can reuse the memory of
        // earlier ones. If lists grew step by step, the system would have to provide new memory.
        const std::size_t room = runs > 1 ? 2 * worth_a_task : 0;
        std::atomic<std::size_t> size = size_;
        std::atomic<bool> fits = true;
        tasks::for_each_index(runs, [&](std::size_t i) {
            if (!fits) return;
            DisplaySink::HatchLines& list = lists_[first + i];
            list.unbroken = unbroken;
            list.lines.reserve(room);
            Strokes strokes(list.lines, dot_size_);
            const bool drawn = draw(starts[i], starts[i + 1], strokes);
            if (!drawn || (size += strokes.size()) > Strokes::most_strokes) fits = false;
        });
        size_ = size;
        return fits;
    }

  private:
    double dot_size_;
    std::vector<DisplaySink::HatchLines> lists_;
    std::size_t size_ = 0;
};

}  // namespace quv::hatch
