#include "formats/output/gather.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "base/tasks.h"
#include "display/hatch/hatch.h"
#include "display/tess/tess.h"
#include "formats/output/sink.h"
#include "model/geometry/geom.h"
#include "model/payload.h"
#include "platform/memory.h"

namespace quv::output {
namespace {

/// On paper, in millimetres: how far curves may lie off their chords, also the size
/// of a pixel for patterns.
constexpr double fineness = 0.02;
/// Lines are cut off so far outside what is shown.
constexpr double far_outside = 10'000;
/// Widths, markers and letters reach over the boxes of their objects.
constexpr double overhang = 20;

class Gatherer {
  public:
    Gatherer(const PaperView& view, const PlotOptions& options)
        : document_(view.document),
          styles_(view.styles),
          placement_(view.placement),
          options_(options),
          frame_(view.window.grown(far_outside)),
          tolerance_(fineness / std::max(placement_.scale, 1e-12)) {
        const BBox reach = view.window.grown(overhang);
        reach_ = BBox::around(placement_.to_drawing(reach.min), placement_.to_drawing(reach.max));
    }

    /// The objects that reach into the window, in their draw order.
    std::vector<EntityIndex> find() const {
        std::vector<EntityIndex> found =
            document_.indices_matching([this](const Entity& entity) { return reaches(entity); });
        const auto order = [this](EntityIndex index) { return document_.entity(index)->dorder; };
        std::ranges::stable_sort(found, {}, order);
        return found;
    }

    /// The patterns of the hatches that reach into the window, those in blocks too.
    void count_patterns(std::vector<hatch::PatternCount>& counts) const {
        // How often the view shows each block, from the references that nothing is around.
        std::map<const Block*, double> shown;
        const auto count = [&](const Entity& entity, double times, const auto& window) {
            if (const Hatch* hatch = entity.hatch()) {
                const double strokes =
                    hatch::stroke_count(*hatch, styles_.unit_factor, tolerance_, window);
                if (strokes > 0) counts.emplace_back(strokes, times);
            } else if (const Insert* insert = entity.as<Insert>()) {
                const Block* block = document_.blocks.find(insert->name);
                const std::size_t items = insert->arr ? insert->arr->item_count() : 1;
                if (block) shown[block] += times * static_cast<double>(items);
            }
        };
        for (const EntityIndex index : document_.indices_matching([this](const Entity& entity) {
                 return (entity.hatch() || entity.as<Insert>()) && reaches(entity);
             })) {
            count(*document_.entity(index), 1, std::optional(reach_));
        }
        for (int depth = 0; depth <= tess::deepest_reference && !shown.empty(); ++depth) {
            for (const auto& [block, times] : std::exchange(shown, {})) {
                for (const Entity& entity : block->entities) {
                    count(entity, times, std::optional<BBox>());
                }
            }
        }
    }

    struct Part {
        PlotGroup group;
        bool is_whole = false;  // all references did fit
    };
    /// `room` counts lines.
    Part gather(std::span<const EntityIndex> indices, std::size_t room) const {
        Part part;
        PlotSink sink(part.group, placement_.to_paper(), frame_, options_);
        sink.room = sink.room_in_blocks = room;
        sink.patterns.window = reach_;
        std::vector<TextLabel> labels;
        for (const EntityIndex index : indices) {
            const Entity& entity = *document_.entity(index);
            if (entity.is_construction_line()) {
                show_construction_line(entity, sink);
            } else {
                tess::show(entity, styles_, tolerance_, sink);
            }
            sink.end_object();
            labels.clear();
            tess::collect_labels(entity, styles_, tess::color_word(entity, styles_), labels);
            for (const TextLabel& label : labels) add_text(label, sink, part.group);
        }
        part.group.has_simple_hatches = sink.patterns.left_out;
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

    void add_text(const TextLabel& label, const PlotSink& sink, PlotGroup& part) const {
        PlotText text;
        text.p = placement_.to_paper()(label.p);
        text.text = label.text;
        text.font = label.font;
        text.height = label.height * placement_.scale;
        text.rotation = label.rotation;
        text.color = sink.on_paper(label.color, label.adaptive == 1) | 0xFF000000;
        text.align = label.align;
        if (frame_.contains(text.p) && text.height > 0 && text.height < far_outside) {
            part.items.emplace_back(std::move(text));
        }
    }

    const Document& document_;
    const StyleContext& styles_;
    Placement placement_;
    PlotOptions options_;
    BBox frame_, reach_;
    double tolerance_;
};

void append(PlotGroup& group, PlotGroup part) {
    const std::size_t before = group.points.size();
    group.has_simple_hatches |= part.has_simple_hatches;
    group.points.insert(group.points.end(), part.points.begin(), part.points.end());
    for (PlotItem& item : part.items) {
        if (auto* stroke = std::get_if<PlotStroke>(&item)) stroke->points.first += before;
        if (auto* fill = std::get_if<PlotFill>(&item)) fill->corners.first += before;
        group.items.push_back(std::move(item));
    }
}

}  // namespace

void count_patterns(const PaperView& view, std::vector<hatch::PatternCount>& counts) {
    Gatherer(view, {}).count_patterns(counts);
}

Outcome collect_plot_items(PlotGroup& group, const PaperView& view, const PlotOptions& options) {
    const Gatherer gatherer(view, options);
    const std::vector<EntityIndex> found = gatherer.find();
    group.has_simple_hatches = std::isfinite(view.styles.largest_pattern);

    // What a line takes in a block, on the page and then in a file.
    constexpr std::size_t line_bytes = 300;
    std::size_t room = platform::free_memory() / line_bytes;  // in lines
    // Of one size whatever the machine, so that a plot always gives the same file.
    constexpr std::size_t objects = 256;
    const auto starts = tasks::cut_by_weight(
        found.size(), objects, 64 * objects,
        [&](std::size_t i) { return bulk_of(view.document.entity(found[i])->geom); });
    const auto piece = [&](std::size_t i) {
        return std::span(found).subspan(starts[i], starts[i + 1] - starts[i]);
    };
    std::vector<Gatherer::Part> parts(starts.size() - 1);
    constexpr std::size_t workers = 16;
    tasks::for_each_index(
        parts.size(), [&](std::size_t i) { parts[i] = gatherer.gather(piece(i), room / workers); });

    for (std::size_t i = 0; i < parts.size(); ++i) {
        Gatherer::Part part = std::exchange(parts[i], {});
        // Each worker had a small share; this piece may take all that is left.
        if (!part.is_whole) part = gatherer.gather(piece(i), room);
        if (!part.is_whole || part.group.points.size() > room) {
            return Failure{"The plot needs more memory than there is."};
        }
        room -= part.group.points.size();
        append(group, std::move(part.group));
    }
    return Done{};
}

}  // namespace quv::output
