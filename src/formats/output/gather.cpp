#include "formats/output/gather.h"

#include <algorithm>
#include <atomic>

#include "base/tasks.h"
#include "display/hatch/hatch.h"
#include "display/tess/tess.h"
#include "formats/output/sink.h"
#include "model/geometry/geom.h"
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

/// What may still come: lines as the memory has room for them, and strokes of
/// hatch patterns.
struct Room {
    std::size_t lines, strokes;
};

class Gatherer {
  public:
    Gatherer(const Document& document, const StyleContext& styles, const Placement& placement,
             const BBox& window, const PlotOptions& options)
        : document_(document),
          styles_(styles),
          placement_(placement),
          options_(options),
          frame_(window.grown(far_outside)),
          tolerance_(fineness / std::max(placement.scale, 1e-12)) {
        const BBox reach = window.grown(overhang);
        reach_ = BBox::around(placement.to_drawing(reach.min), placement.to_drawing(reach.max));
    }

    /// The objects that reach into the window, in their draw order.
    std::vector<EntityIndex> find() const {
        std::vector<EntityIndex> found =
            document_.indices_matching([this](const Entity& entity) { return reaches(entity); });
        const auto order = [this](EntityIndex index) { return document_.entity(index)->dorder; };
        std::ranges::stable_sort(found, {}, order);
        return found;
    }

    /// Of too many strokes the largest patterns become fills.
    void measure_patterns(std::span<const EntityIndex> found) {
        std::vector<double> strokes;
        for (const EntityIndex index : found) {
            if (const double count = strokes_of(*document_.entity(index))) strokes.push_back(count);
        }
        largest_pattern_ = hatch::largest_pattern(std::move(strokes));
    }

    struct Part {
        PlotGroup group;
        std::size_t strokes = 0;  // of hatch patterns
        bool is_whole = false;    // all references and patterns did fit
        bool lacks_references = false;
    };
    Part gather(std::span<const EntityIndex> indices, Room room) const {
        Part part;
        PlotSink sink(part.group, placement_.to_paper(), frame_, options_);
        sink.room = sink.room_in_blocks = room.lines;
        sink.patterns.room = room.strokes;
        sink.patterns.window = reach_;
        std::vector<TextLabel> labels;
        for (const EntityIndex index : indices) {
            const Entity& entity = *document_.entity(index);
            sink.patterns.room = strokes_of(entity) > largest_pattern_ ? 0 : display_budget;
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
        part.strokes = room.strokes - sink.patterns.room;
        part.lacks_references = sink.left_out;
        part.group.has_simple_hatches = sink.patterns.left_out;
        part.is_whole = !sink.left_out && !sink.patterns.left_out;
        return part;
    }

  private:
    double strokes_of(const Entity& entity) const {
        const Hatch* hatch = entity.hatch();
        return hatch ? hatch::stroke_count(*hatch, styles_.unit_factor) : 0;
    }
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
    double largest_pattern_ = std::numeric_limits<double>::infinity();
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

Outcome collect_plot_items(PlotGroup& group, const Document& document, const StyleContext& styles,
                           const Placement& placement, const BBox& window,
                           const PlotOptions& options) {
    Gatherer gatherer(document, styles, placement, window, options);
    const std::vector<EntityIndex> found = gatherer.find();
    gatherer.measure_patterns(found);

    // What a line takes in a block, on the page and then in a file.
    constexpr std::size_t line_bytes = 300;
    Room room{platform::free_memory() / line_bytes, display_budget};
    // Of one size whatever the machine, so that a plot always gives the same file.
    constexpr std::size_t objects = 256;
    const auto piece = [&](std::size_t i) {
        const std::size_t first = i * objects;
        return std::span(found).subspan(first, std::min(objects, found.size() - first));
    };
    std::vector<Gatherer::Part> parts((found.size() + objects - 1) / objects);
    constexpr std::size_t workers = 16;
    const Room share{room.lines / workers, room.strokes / workers};
    tasks::for_each_index(parts.size(),
                          [&](std::size_t i) { parts[i] = gatherer.gather(piece(i), share); });

    for (std::size_t i = 0; i < parts.size(); ++i) {
        Gatherer::Part part = std::exchange(parts[i], {});
        // Each worker had a small share; this piece may take all that is left.
        if (!part.is_whole || part.strokes > room.strokes) part = gatherer.gather(piece(i), room);
        if (part.lacks_references || part.group.points.size() > room.lines) {
            return Failure{"The plot needs more memory than there is."};
        }
        room.lines -= part.group.points.size();
        room.strokes -= part.strokes;
        append(group, std::move(part.group));
    }
    return Done{};
}

}  // namespace quv::output
