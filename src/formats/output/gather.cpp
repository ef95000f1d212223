#include "formats/output/gather.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "base/tasks.h"
#include "display/hatch/hatch.h"
#include "display/tess/block.h"
#include "display/tess/parts.h"
#include "formats/output/sink.h"
#include "model/blocks/array_values.h"
#include "model/geometry/geom.h"
#include "model/payload.h"
#include "platform/memory.h"

namespace quv::output {
namespace {

/// How far curves may lie off their chords, in millimetres of paper.
constexpr double curve_tolerance = 0.02;
/// Size of a pixel for hatch patterns, in millimetres of paper. Patterns with lines closer than
/// five pixels are filled evenly, because they would print as a black area.
constexpr double pattern_pixel = 0.1;
/// Lines are cut off this far outside of the view, in millimetres of paper.
constexpr double far_outside = 10'000;
/// How far line widths, point markers and characters may reach over the boxes of their objects, in
/// millimetres of paper.
constexpr double overhang = 20;

/// Counts the strokes of the hatch patterns that a view shows. A pattern in a block counts once for
/// each visible copy of the block.
class PatternCounter {
  public:
    PatternCounter(const Document& document, double pixel, std::vector<hatch::PatternCount>& counts)
        : document_(document), pixel_(pixel), counts_(counts) {}

    /// How many copies of a block the view shows, and the largest scale of a copy.
    struct Showing {
        double times = 0, scale = 0;
    };
    /// Counts the hatch patterns of an entity, and of the block that it shows. `window` is the
    /// visible part of the drawing or block to which the entity belongs. Without a window, all of
    /// it is visible.
    ///
    /// If a whole block lies in the window, this function only notes the block in `whole_`.
    /// `count_whole_blocks` counts the patterns of these blocks later, so that each block is
    /// examined only once, however many references show it.
    void count(const Entity& entity, const Showing& around, const StyleContext& styles,
               const std::optional<BBox>& window, const tess::BlockWindow* cut_block = nullptr,
               int depth = 0) {
        if (entity.hatch()) {
            const double strokes =
                tess::stroke_count(entity, styles, pixel_ / around.scale, window);
            if (strokes > 0) counts_.emplace_back(strokes, around.times);
            return;
        }
        const Insert* insert = entity.as<Insert>();
        const Block* block = insert ? document_.blocks.find(insert->name) : nullptr;
        if (!block || !tess::shows_anything(*insert, styles, depth)) return;
        const double scale = std::max({std::abs(insert->sx), std::abs(insert->sy), 1e-12});
        Showing inside{around.times, around.scale * scale};
        std::size_t whole = insert->arr ? insert->arr->item_count() : 1;
        if (window) whole = count_cut(*insert, *block, inside, styles, *window, cut_block, depth);
        if (whole == 0) return;
        Showing& of_block = whole_[block];
        of_block.times += around.times * static_cast<double>(whole);
        of_block.scale = std::max(of_block.scale, inside.scale);
    }
    /// Counts the hatch patterns in the blocks that `count` has found to be wholly visible.
    /// Examines a block only once for each depth of nesting, however many references show it.
    void count_whole_blocks(const StyleContext& styles) {
        for (int depth = 0; depth <= tess::deepest_reference && !whole_.empty(); ++depth) {
            for (const auto& [block, showing] : std::exchange(whole_, {})) {
                const BlockStyles inside(*block, styles);
                for (const Entity& entity : block->entities) count(entity, showing, *inside, {});
            }
        }
    }

  private:
    /// Counts the hatch patterns in those copies of a block that the edge of the window cuts.
    /// Returns the number of wholly visible copies, whose patterns the caller has to count. Only an
    /// array has more than one copy.
    std::size_t count_cut(const Insert& insert, const Block& block, const Showing& showing,
                          const StyleContext& styles, const BBox& window,
                          const tess::BlockWindow* cut_block, int depth) {
        const BBox box = tess::block_table(styles).find(insert.name.view())->box;
        const BlockStyles inside(block, styles);
        std::size_t whole = 0;
        for (const Affine& placement : geom::instance_transforms(insert, block.base)) {
            const tess::BlockWindow part(placement, box, window, cut_block);
            const bool is_cut = part.shows() == tess::BlockWindow::Shows::Part && may_look_at(1);
            whole += part.shows() != tess::BlockWindow::Shows::Nothing && !is_cut;
            if (!is_cut) continue;
            for (const Entity& entity : block.entities) {
                const Insert* inner = entity.as<Insert>();
                if (!inner && !entity.hatch()) continue;
                if (!may_look_at(inner && inner->arr ? array_values::most_items : 1)) {
                    count(entity, showing, *inside, {});
                } else if (part.shows(tess::bounds(entity, *inside))) {
                    count(entity, showing, *inside, part.inside(), &part, depth + 1);
                }
            }
        }
        return whole;
    }
    /// Adds to the number of examined objects. Returns false if this number is above a limit. To
    /// save time, the caller then takes partly visible blocks as wholly visible.
    bool may_look_at(std::size_t objects) {
        looked_at_ += objects;
        return looked_at_ <= display_budget;
    }

    const Document& document_;
    double pixel_;
    std::vector<hatch::PatternCount>& counts_;
    std::map<const Block*, Showing> whole_;
    std::size_t looked_at_ = 0;
};

/// Finds the objects that a view shows and converts them to plot items.
class Gatherer {
  public:
    /// Nothing outside of `clip` will show on the page.
    Gatherer(const PaperView& view, const PlotOptions& options, const std::optional<BBox>& clip)
        : document_(view.document),
          styles_(view.styles),
          placement_(view.placement),
          options_(options),
          paper_{view.window.grown(far_outside), clip.value_or(view.window.grown(overhang))},
          tolerance_(curve_tolerance / std::max(placement_.scale, 1e-12)),
          pattern_pixel_(pattern_pixel / std::max(placement_.scale, 1e-12)) {
        const BBox reach = view.window.grown(overhang);
        reach_ = BBox::around(placement_.to_drawing(reach.min), placement_.to_drawing(reach.max));
    }

    /// Returns the objects that reach into the window, sorted by draw order.
    std::vector<EntityIndex> find() const {
        std::vector<EntityIndex> found =
            document_.indices_matching([this](const Entity& entity) { return reaches(entity); });
        const auto order = [this](EntityIndex index) { return document_.entity(index)->dorder; };
        std::ranges::stable_sort(found, {}, order);
        return found;
    }

    /// Counts the strokes of all hatch patterns in the window, also of those in blocks.
    void count_patterns(std::vector<hatch::PatternCount>& counts) const {
        PatternCounter counter{document_, pattern_pixel_, counts};
        for (const EntityIndex index : document_.indices_matching([this](const Entity& entity) {
                 return (entity.hatch() || entity.as<Insert>()) && reaches(entity);
             })) {
            counter.count(*document_.entity(index), {1, 1}, styles_, reach_);
        }
        counter.count_whole_blocks(styles_);
    }

    struct Part {
        PaintPasses passes;
        bool has_simple_hatches = false;
        bool is_whole = false;  // whether the memory was enough for all block references
    };
    /// Converts some of the objects to plot items. `room` is the number of lines for which there is
    /// memory.
    Part gather(std::span<const EntityIndex> indices, std::size_t room) const {
        Part part;
        PlotSink sink(part.passes, placement_.to_paper(), paper_, options_);
        sink.room = sink.room_in_blocks = room;
        sink.patterns.window = reach_;
        sink.patterns.pixel = pattern_pixel_;
        std::vector<TextLabel> labels;
        for (const EntityIndex index : indices) {
            const Entity& entity = *document_.entity(index);
            if (entity.is_construction_line()) {
                show_construction_line(entity, sink);
            } else {
                tess::show(entity, styles_, tolerance_, sink);
            }
            labels.clear();
            tess::collect_labels(entity, styles_, tess::color_word(entity, styles_), labels);
            for (const TextLabel& label : labels) {
                const bool is_own = !entity.as<Insert>();
                if (is_own || tess::label_box(label).meets(reach_)) sink.text(label);
            }
            sink.finish_object();
        }
        part.has_simple_hatches = sink.patterns.left_out;
        part.is_whole = !sink.left_out;
        return part;
    }

  private:
    bool reaches(const Entity& entity) const {
        if (!entity_shows(entity, styles_.layers, styles_.hidden_layers, true, false)) return false;
        if (entity.is_construction_line()) {
            return geom::clip_construction_line(entity, reach_).has_value();
        }
        return tess::bounds(entity, styles_).meets(reach_);
    }

    void show_construction_line(const Entity& entity, PlotSink& sink) const {
        const auto part = geom::clip_construction_line(entity, reach_);
        if (!part) return;
        sink.set_line_style(tess::resolve_line_style(entity, styles_.layers, false));
        sink.line(part->first, part->second, tess::color_word(entity, styles_));
    }

    const Document& document_;
    const StyleContext& styles_;
    Placement placement_;
    PlotOptions options_;
    PlotSink::Paper paper_;
    BBox reach_;
    double tolerance_, pattern_pixel_;  // in units of the drawing
};

/// Appends the plot items of some objects, `part`, to `passes`, which collects the plot items of
/// all objects. Also appends the points of `part` to `points`, the common list of all points. The
/// items refer to their points by indices, so these indices are adapted.
void append(std::vector<P>& points, PaintPasses& passes, PaintPasses part) {
    const std::size_t before = points.size();
    points.insert(points.end(), part.points.begin(), part.points.end());
    for (std::size_t pass = 0; pass < part.items.size(); ++pass) {
        for (PlotItem& item : part.items[pass]) {
            if (auto* stroke = std::get_if<PlotStroke>(&item)) stroke->points.first += before;
            if (auto* fill = std::get_if<PlotFill>(&item)) fill->corners.first += before;
            if (auto* gradient = std::get_if<PlotGradient>(&item)) {
                for (PointRange& loop : gradient->loops) loop.first += before;
            }
            passes.items[pass].push_back(std::move(item));
        }
    }
}

/// The objects that a view shows, in their draw order.
struct FoundObjects {
    const Document& document;
    std::span<const EntityIndex> found;
    /// Whether the objects at i and before it have different draw orders. True at both ends of the
    /// list.

    bool begin_order_at(std::size_t i) const {
        return i == 0 || i == found.size() || entity(i).dorder != entity(i - 1).dorder;
    }
    /// Cuts the list into pieces that are converted on all cores. Returns the indices where they
    /// begin, and the end of the list. The objects of a piece have the same draw order. The sizes
    /// don't depend on the number of cores, so a plot always gives the same file.
    std::vector<std::size_t> pieces() const {
        constexpr std::size_t most_in_piece = 256;
        std::vector<std::size_t> starts =
            tasks::cut_by_weight(found.size(), most_in_piece, 64 * most_in_piece,
                                 [this](std::size_t i) { return bulk_of(entity(i).geom); });
        for (std::size_t i = 1; i < found.size(); ++i) {
            if (begin_order_at(i)) starts.push_back(i);
        }
        std::ranges::sort(starts);
        starts.erase(std::unique(starts.begin(), starts.end()), starts.end());
        return starts;
    }

  private:
    const Entity& entity(std::size_t i) const { return *document.entity(found[i]); }
};

}  // namespace

void count_patterns(const PaperView& view, std::vector<hatch::PatternCount>& counts) {
    Gatherer(view, {}, {}).count_patterns(counts);
}

Outcome collect_plot_items(PlotGroup& group, const PaperView& view, const PlotOptions& options) {
    const Gatherer gatherer(view, options, group.clip);
    const std::vector<EntityIndex> found = gatherer.find();
    group.has_simple_hatches = std::isfinite(view.styles.largest_pattern);

    // Bytes of memory for one plotted line, in all: it may be in memory three times, as a part of
    // its tessellated block, of the page and of the file.
    constexpr std::size_t line_bytes = 300;
    std::size_t room = platform::free_memory() / line_bytes;  // how many lines fit into memory
    const FoundObjects objects{view.document, found};
    const std::vector<std::size_t> starts = objects.pieces();
    const auto piece = [&](std::size_t i) {
        return std::span(found).subspan(starts[i], starts[i + 1] - starts[i]);
    };
    std::vector<Gatherer::Part> parts(starts.size() - 1);
    constexpr std::size_t workers = 16;
    tasks::for_each_index(
        parts.size(), [&](std::size_t i) { parts[i] = gatherer.gather(piece(i), room / workers); });

    PaintPasses order;
    for (std::size_t i = 0; i < parts.size(); ++i) {
        Gatherer::Part part = std::exchange(parts[i], {});
        // Each thread could use only a part of the memory. If that was too little for a piece, the
        // piece is converted again, with all the memory that is left.
        if (!part.is_whole) part = gatherer.gather(piece(i), room);
        if (!part.is_whole || part.passes.points.size() > room) {
            return Failure{"There is not enough memory for this plot."};
        }
        room -= part.passes.points.size();
        group.has_simple_hatches |= part.has_simple_hatches;
        append(group.points, order, std::move(part.passes));
        if (!objects.begin_order_at(starts[i + 1])) continue;
        for (std::vector<PlotItem>& items : std::exchange(order, {}).items)
            std::ranges::move(items, std::back_inserter(group.items));
    }
    return Done{};
}

}  // namespace quv::output
