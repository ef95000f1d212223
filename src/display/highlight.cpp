/*
 * Draws entities a second time, in one line color and one fill color, into plain lists of line
 * ends and triangle corners. `tessellate_highlight` cuts the list of indices into slices. Each
 * slice is a task with its own `HighlightSink` and its own `Highlight`, so no two tasks write to
 * the same list. At the end the parts are joined in the order of the indices.
 */
#include <algorithm>

#include "base/tasks.h"
#include "display/scene_sink.h"
#include "display/scene_state.h"

// The glow over selected entities.
namespace quv {
namespace {

constexpr ColorWord line_color = 0xFFFFA046, fill_color = 0x8CFFA046;
constexpr std::size_t slice = 4096, most_entities = 400'000;

class HighlightSink : public DisplaySink {
  public:
    HighlightSink(Highlight& highlight, P origin) : highlight_(highlight), origin_(origin) {}

    void line(P a, P b, ColorWord) override {
        for (const P p : {a, b}) highlight_.lines.push_back(vertex(p, line_color));
    }
    void mask_triangle(P a, P b, P c) override {
        for (const P p : {a, b, c}) highlight_.fills.push_back(vertex(p, fill_color));
    }
    void triangle(P a, P b, P c, ColorWord) override { mask_triangle(a, b, c); }
    void shaded_triangle(const P (&p)[3], const ColorWord (&)[3]) override {
        mask_triangle(p[0], p[1], p[2]);
    }
    void set_line_style(const LineStyle&) override {}

  private:
    PlainVertex vertex(P p, ColorWord color) const {
        // The origin is subtracted in double precision, before the cast. Near 5,000,000 a float
        // has steps of 0.5, so casting first would make the vertices jump.
        return {static_cast<float>(p.x - origin_.x), static_cast<float>(p.y - origin_.y), color, 0};
    }
    Highlight& highlight_;
    P origin_;
};

void draw_box(DisplaySink& sink, const BBox& b) {
    if (!b.valid()) return;
    const P corners[] = {b.min, {b.max.x, b.min.y}, b.max, {b.min.x, b.max.y}};
    for (int i = 0; i < 4; ++i) sink.line(corners[i], corners[(i + 1) % 4], line_color);
}

template <class List>
void append(List& list, const List& more) {
    list.insert(list.end(), more.begin(), more.end());
}

}  // namespace

Highlight Scene::tessellate_highlight(const Document& document,
                                      std::span<const EntityIndex> indices, double tolerance,
                                      P origin) const {
    const StyleContext& styles = state_->styles(document, state_->tables.toggles());
    indices = indices.first(std::min(indices.size(), most_entities));
    // Rounds up: 5000 indices give two parts, with 4096 and 904. Without indices there are no
    // parts, so the division by `parts.size()` below is never reached.
    std::vector<Highlight> parts((indices.size() + slice - 1) / slice);
    tasks::for_each_index(parts.size(), [&](std::size_t part) {
        HighlightSink sink(parts[part], origin);
        // The tasks can't see what the others have drawn, so each gets an equal share of the
        // budget.
        sink.room = display_budget / parts.size();
        sink.coarse = true;
        const std::size_t end = std::min((part + 1) * slice, indices.size());
        for (std::size_t i = part * slice; i < end; ++i) {
            const Entity* entity = document.entity(indices[i]);
            if (!entity) continue;
            tess::tessellate(*entity, styles, tolerance, sink, line_color);
            if (entity->kind() == GeomKind::Text) draw_box(sink, tess::bounds(*entity, styles));
        }
    });
    if (parts.size() == 1) return std::move(parts[0]);
    Highlight all;
    for (const Highlight& part : parts) {
        append(all.lines, part.lines);
        append(all.fills, part.fills);
    }
    return all;
}

}  // namespace quv
