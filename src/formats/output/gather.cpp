#include "formats/output/gather.h"

#include <algorithm>
#include <atomic>

#include "base/tasks.h"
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

    /// False when some references did not fit into `room`.
    bool gather(std::span<const EntityIndex> indices, std::size_t room, PlotGroup& part) const {
        PlotSink sink(part, placement_.to_paper(), frame_, options_);
        sink.room = room;
        std::vector<TextLabel> labels;
        for (const EntityIndex index : indices) {
            const Entity& entity = *document_.entity(index);
            if (entity.is_construction_line()) {
                show_construction_line(entity, sink);
            } else {
                tess::show(entity, styles_, tolerance_, sink);
            }
            sink.end_object();
            if (sink.left_out) return false;
            labels.clear();
            tess::collect_labels(entity, styles_, tess::color_word(entity, styles_), labels);
            for (const TextLabel& label : labels) add_text(label, sink, part);
        }
        return true;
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
    const Gatherer gatherer(document, styles, placement, window, options);
    const std::vector<EntityIndex> found = gatherer.find();

    // What a line takes on the page and then in a file.
    constexpr std::size_t line_bytes = 250;
    std::size_t room = platform::free_memory() / line_bytes;
    // Of one size whatever the machine, so that a plot always gives the same file.
    constexpr std::size_t piece = 256;
    std::vector<PlotGroup> parts((found.size() + piece - 1) / piece);
    std::vector<char> whole(parts.size());
    const auto gather = [&](std::size_t i, std::size_t space) {
        const std::size_t first = i * piece, count = std::min(piece, found.size() - first);
        parts[i] = {};
        whole[i] = gatherer.gather(std::span(found).subspan(first, count), space, parts[i]);
    };
    tasks::for_each_index(parts.size(), [&](std::size_t i) { gather(i, room / 16); });

    for (std::size_t i = 0; i < parts.size(); ++i) {
        // Each worker had a small share of the memory; this piece may take the rest.
        if (!whole[i]) gather(i, room);
        if (!whole[i] || parts[i].points.size() > room) {
            return Failure{"The plot needs more memory than there is."};
        }
        room -= parts[i].points.size();
        append(group, std::exchange(parts[i], {}));
    }
    return Done{};
}

}  // namespace quv::output
