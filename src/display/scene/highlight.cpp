#include <algorithm>

#include "base/tasks.h"
#include "display/scene/chunk.h"
#include "display/scene/specks.h"
#include "display/scene/state.h"
#include "display/tess/parts.h"

// The glow over selected entities.
namespace quv {
namespace {

constexpr ColorWord line_color = 0xFFFFA046, fill_color = 0x8CFFA046;
constexpr std::size_t slice = 4096, most_entities = 400'000;

/// What a slice of the entities shows.
struct Part {
    VertexBuffer<PlainVertex> lines, fills;
};

class HighlightSink : public DisplaySink {
  public:
    HighlightSink(Part& part, P origin) : part_(part), origin_(origin) {}

    void line(P a, P b, ColorWord) override {
        PlainVertex* ends = part_.lines.add(2);
        ends[0] = vertex(a, line_color);
        ends[1] = vertex(b, line_color);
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
    PlainVertex vertex(P p, ColorWord color) const {
        return {static_cast<float>(p.x - origin_.x), static_cast<float>(p.y - origin_.y), color, 0};
    }
    Part& part_;
    P origin_;
};

std::vector<PlainVertex> joined(std::span<const Part> parts,
                                VertexBuffer<PlainVertex> Part::*list) {
    std::size_t size = 0;
    for (const Part& part : parts) size += (part.*list).size();
    std::vector<PlainVertex> all;
    all.reserve(size);
    for (const Part& part : parts) {
        all.insert(all.end(), (part.*list).begin(), (part.*list).end());
    }
    return all;
}

}  // namespace

Highlight Scene::tessellate_highlight(const Document& document,
                                      std::span<const EntityIndex> indices, double tolerance,
                                      P origin, const std::optional<BBox>& window) const {
    const StyleContext& styles = state_->styles(document, state_->tables.toggles());
    indices = indices.first(std::min(indices.size(), most_entities));
    std::vector<Part> parts((indices.size() + slice - 1) / slice);
    tasks::for_each_index(parts.size(), [&](std::size_t part) {
        HighlightSink sink(parts[part], origin);
        sink.room = display_budget / parts.size();
        sink.coarse = true;
        sink.patterns.window = window;
        sink.patterns.room = sink.room;
        const std::size_t end = std::min((part + 1) * slice, indices.size());
        for (std::size_t i = part * slice; i < end; ++i) {
            const Entity* entity = document.entity(indices[i]);
            if (!entity) continue;
            tess::tessellate(*entity, styles, tolerance, sink, line_color);
            if (entity->kind() != GeomKind::Text) continue;
            tess::draw_box(sink, tess::bounds(*entity, styles), line_color);
        }
        merge_specks(parts[part].lines, tolerance / pixel_share);
    });
    return {joined(parts, &Part::lines), joined(parts, &Part::fills)};
}

}  // namespace quv
