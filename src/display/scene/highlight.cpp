#include <algorithm>
#include <map>
#include <numeric>

#include "base/tasks.h"
#include "display/scene/chunk.h"
#include "display/scene/specks.h"
#include "display/scene/state.h"
#include "display/tess/block_parts.h"
#include "display/tess/parts.h"

// Makes the highlight that is painted over selected entities.
namespace quv {
namespace {

constexpr ColorWord line_color = Highlight::line_color, fill_color = Highlight::fill_color;
constexpr std::size_t slice = 4096, most_entities = 400'000;

/// The lines and triangles that highlight some of the selected entities. All parts together are the
/// whole highlight.
struct Part {
    VertexBuffer<PlainVertex> lines, fills;
    VertexBuffer<MarkerLine> markers;
};

class HighlightSink : public DisplaySink {
  public:
    HighlightSink(Part& part, P origin) : part_(part), origin_(origin) {}

    void line(P a, P b, ColorWord) override { add_line(a, b, LineEnd::Joint); }
    void hatch_line(P a, P b, bool unbroken, ColorWord) override {
        add_line(a, b, end_of_hatch_line(unbroken));
    }
    void marker_line(P at, P from, P to, double, ColorWord) override {
        *part_.markers.add(1) = marker(at - origin_, from, to, LineStyle().word(), line_color);
    }
    void mask_triangle(P a, P b, P c) override {
        PlainVertex* corners = part_.fills.add(3);
        corners[0] = vertex(a, fill_color);
        corners[1] = vertex(b, fill_color);
        corners[2] = vertex(c, fill_color);
    }
    void triangle(P a, P b, P c, ColorWord) override { mask_triangle(a, b, c); }
    void shaded_triangle(const P (&p)[3], const ColorWord (&)[3]) override {
        mask_triangle(p[0], p[1], p[2]);
    }
    void set_line_style(const LineStyle&) override {}

  private:
    PlainVertex vertex(P p, ColorWord color, LineEnd end = LineEnd::Joint) const {
        return {static_cast<float>(p.x - origin_.x), static_cast<float>(p.y - origin_.y), color,
                PlainVertex::look_of(0, end)};
    }
    void add_line(P a, P b, LineEnd end) {
        PlainVertex* ends = part_.lines.add(2);
        ends[0] = vertex(a, line_color, end);
        ends[1] = vertex(b, line_color, end);
    }
    Part& part_;
    P origin_;
};

template <class Vertex>
RawVector<Vertex> joined(const std::vector<Part>& parts, VertexBuffer<Vertex> Part::*list) {
    std::vector<std::size_t> starts{0};
    for (const Part& part : parts) starts.push_back(starts.back() + (part.*list).size());
    RawVector<Vertex> all(starts.back());
    tasks::for_each_index(parts.size(), [&](std::size_t i) {
        std::copy((parts[i].*list).begin(), (parts[i].*list).end(), all.data() + starts[i]);
    });
    return all;
}

}  // namespace

std::vector<std::shared_ptr<const SceneChunk>> Scene::State::take_whole_fills(
    std::vector<EntityIndex>& selected) const {
    const auto is_large_fill = [this](EntityIndex slot) {
        return slot < marks.size() && (marks[slot] & ServesEveryZoom) && chunk_of[slot] >= 0;
    };
    // For each chunk, how many of its entities are selected.
    std::map<std::int32_t, std::size_t> members;
    for (const EntityIndex slot : selected) {
        if (is_large_fill(slot)) ++members[chunk_of[slot]];
    }
    std::erase_if(members, [this](const auto& some) {
        const SceneChunk& chunk = *chunks[static_cast<std::size_t>(some.first)];
        return chunk.blank || chunk.members->size() != some.second;
    });
    std::erase_if(selected, [&](EntityIndex slot) {
        return is_large_fill(slot) && members.contains(chunk_of[slot]);
    });
    std::vector<std::shared_ptr<const SceneChunk>> whole;
    for (const auto& some : members) {
        whole.push_back(chunks[static_cast<std::size_t>(some.first)]);
    }
    return whole;
}

/// A highlight that may be calculated over several frames, one part after the other. The parts for
/// ordinary entities come first, then the parts for very large block references.
struct Scene::HighlightWork {
    double tolerance = 0;
    P origin;
    std::optional<BBox> window;
    std::vector<EntityIndex> indices;
    // Part `i` of the highlight draws the entities from index `starts[i]` to `starts[i + 1]` - 1 in
    // the list `indices`. The parts for very large block references are not in this list.
    std::vector<std::size_t> starts;
    std::vector<std::shared_ptr<const SceneChunk>> of_references, whole_fills;
    // The limit for the lines in each part of the highlight, as a share of the limit for the whole
    // highlight.
    std::vector<double> shares;
    std::vector<Part> parts;
    std::vector<std::size_t> waiting;  // the parts of the highlight that haven't been made yet

    void draw(std::size_t part, const Document& document, const StyleContext& styles,
              const PartsOfReferences& in_parts);
};

std::shared_ptr<Scene::HighlightWork> Scene::begin_highlight(
    std::span<const EntityIndex> selected, double tolerance, P origin,
    const std::optional<BBox>& window) const {
    const State& s = *state_;
    selected = selected.first(std::min(selected.size(), most_entities));
    auto work = std::make_shared<HighlightWork>();
    work->tolerance = tolerance;
    work->origin = origin;
    work->window = window;
    std::vector<EntityIndex>& indices = work->indices;
    indices.assign(selected.begin(), selected.end());
    work->whole_fills = s.take_whole_fills(indices);
    for (std::size_t i = 0; !s.parts.empty() && i < indices.size(); ++i) {
        const auto own = s.parts.find(indices[i]);
        if (own == s.parts.end()) continue;
        for (const std::size_t place : own->second.chunks) {
            const SharedChunk& chunk = s.chunks[place];
            if (!window || chunk->part->box.meets(*window)) work->of_references.push_back(chunk);
        }
    }
    const auto weight = [&](std::size_t i) {
        const bool known = indices[i] < s.marks.size() && !s.parts.contains(indices[i]);
        return known ? static_cast<std::size_t>(s.weight(indices[i])) : 0;
    };
    work->starts = tasks::cut_by_weight(indices.size(), slice, 4 * slice, weight);
    const std::size_t slices = work->starts.size() - 1;
    work->parts.resize(slices + work->of_references.size());
    work->waiting.resize(work->parts.size());
    std::iota(work->waiting.begin(), work->waiting.end(), 0);
    std::vector<double>& shares = work->shares;
    shares.resize(work->parts.size());
    for (std::size_t part = 0; part < slices; ++part) {
        for (std::size_t i = work->starts[part]; i < work->starts[part + 1]; ++i)
            shares[part] += weight(i);
    }
    // Turns the line counts in `shares` into fractions of their total. A fraction below an equal
    // share (1 divided by the number of parts) is raised to an equal share.
    const double total = std::reduce(shares.begin(), shares.end(), 1.0);
    const double least = 1.0 / static_cast<double>(shares.size());
    for (double& share : shares) share = std::max(share / total, least);
    return work;
}

void Scene::HighlightWork::draw(std::size_t part, const Document& document,
                                const StyleContext& styles, const PartsOfReferences& in_parts) {
    HighlightSink sink(parts[part], origin);
    sink.room = static_cast<std::size_t>(display_budget * shares[part]);
    sink.coarse = true;
    sink.patterns.window = window;
    sink.patterns.room = sink.room;
    // The distance between a text and the frame around it, in drawing units. On the screen, it is
    // four to eight pixels.
    const double air = 8 * tolerance / pixel_share;
    const auto show = [&](const Entity& entity) {
        tess::tessellate(entity, styles, tolerance, sink, line_color);
        if (entity.kind() != GeomKind::Text) return;
        tess::draw_box(sink, tess::text_frame(entity, styles, air), line_color);
    };
    const std::size_t slices = starts.size() - 1;
    if (part >= slices) {
        const SceneChunk& chunk = *of_references[part - slices];
        tess::draw_part(*document.entity(chunk.reference), *chunk.part, styles, tolerance, sink,
                        line_color);
    } else {
        for (std::size_t i = starts[part]; i < starts[part + 1]; ++i) {
            const Entity* entity = document.entity(indices[i]);
            if (entity && !in_parts.contains(indices[i])) show(*entity);
        }
    }
    merge_specks(parts[part].lines, tolerance / pixel_share);
}

std::optional<Highlight> Scene::go_on(const Document& document, HighlightWork& work,
                                      std::optional<platform::Seconds> time) const {
    const StyleContext& styles = state_->styles(document, state_->tables.toggles());
    const platform::Instant start = platform::now();
    std::vector<std::uint8_t> left(work.waiting.size());
    tasks::for_each_index(left.size(), [&](std::size_t i) {
        left[i] = i > 0 && time && platform::now() - start >= *time;
        if (!left[i]) work.draw(work.waiting[i], document, styles, state_->parts);
    });
    std::size_t waiting = 0;
    for (std::size_t i = 0; i < left.size(); ++i) {
        if (left[i]) work.waiting[waiting++] = work.waiting[i];
    }
    work.waiting.resize(waiting);
    if (waiting > 0) return {};
    return Highlight{joined(work.parts, &Part::lines), joined(work.parts, &Part::fills),
                     joined(work.parts, &Part::markers), std::move(work.whole_fills)};
}

Highlight Scene::tessellate_highlight(const Document& document,
                                      std::span<const EntityIndex> selected, double tolerance,
                                      P origin, const std::optional<BBox>& window) const {
    return *go_on(document, *begin_highlight(selected, tolerance, origin, window), {});
}

}  // namespace quv
