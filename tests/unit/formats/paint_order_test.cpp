#include <gtest/gtest.h>

#include <map>
#include <random>

#include "display/scene/scene.h"
#include "formats/output/gather.h"
#include "model/blocks/blocks.h"
#include "model/geometry/geom.h"

// What lies on top in the window does so on paper.
namespace quv {
namespace {

/// What is seen at a place while one thing after the other is painted there.
class Spot {
  public:
    explicit Spot(P at) : at_(at) {}

    void area(P a, P b, P c, ColorWord color) {
        const P corners[]{a, b, c};
        if (geom::point_in_polygon(corners, at_)) paint(color);
    }
    void line(P a, P b, ColorWord color) {
        constexpr double width = 1e-3;
        if (geom::distance_to_segment(at_, a, b) < width) paint(color);
    }
    void text(const TextLabel& label) {
        const auto frame = text::rotated_box(label.font.view(), label.p, label.height,
                                             label.rotation, label.text.view(), label.align);
        if (geom::point_in_polygon(frame, at_)) paint(label.color);
    }
    ColorWord color() const { return color_; }

  private:
    void paint(ColorWord color) { color_ = color & 0xFFFFFF; }
    P at_;
    ColorWord color_ = 0;
};

constexpr ColorWord ground = 0xFFFFFF;  // of wipeouts, whose colour in the window is another one

ColorWord seen_in_window(const Scene& scene, const Document& document, P at) {
    using Layer = SceneChunk::Layer;
    std::vector<std::pair<const SceneChunk*, Layer>> steps;
    for (const SceneChunk& chunk : scene.chunks()) {
        if (!chunk.bounds.contains(at)) continue;
        for (const Layer layer : {Layer::Fills, Layer::Styled, Layer::Lines, Layer::Texts})
            steps.emplace_back(&chunk, layer);
    }
    std::ranges::stable_sort(steps, {},
                             [](const auto& step) { return step.first->painted_at(step.second); });
    Spot spot(at);
    for (const auto& [chunk, layer] : steps) {
        const auto place = [&](const PlainVertex& v) { return chunk->origin + P{v.x, v.y}; };
        const auto &fills = *chunk->fills, &lines = *chunk->plain_lines;
        if (layer == Layer::Fills) {
            for (std::size_t i = 0; i < fills.size(); i += 3) {
                const bool is_mask = fills[i].adaptive() == 3;
                spot.area(place(fills[i]), place(fills[i + 1]), place(fills[i + 2]),
                          is_mask ? ground : fills[i].color);
            }
        }
        if (layer == Layer::Lines) {
            for (std::size_t i = 0; i < lines.size(); i += 2)
                spot.line(place(lines[i]), place(lines[i + 1]), lines[i].color);
        }
        if (layer != Layer::Texts) continue;
        const StyleContext& styles = scene.styles(document);
        std::vector<TextLabel> labels;
        for (const EntityIndex index : *chunk->members) {
            const Entity* entity = document.entity(index);
            if (entity)
                tess::collect_labels(*entity, styles, tess::color_word(*entity, styles), labels);
        }
        std::ranges::for_each(labels, [&](const TextLabel& label) { spot.text(label); });
    }
    return spot.color();
}

ColorWord seen_on_paper(const PlotGroup& page, P at) {
    Spot spot(at);
    for (const PlotItem& item : page.items) {
        if (const auto* fill = std::get_if<PlotFill>(&item)) {
            for (std::size_t i = 0; i < fill->corners.count; i += 3) {
                const P* p = &page.points[fill->corners.first + i];
                spot.area(p[0], p[1], p[2], fill->color);
            }
        } else if (const auto* stroke = std::get_if<PlotStroke>(&item)) {
            for (std::size_t i = 1; i < stroke->points.count; ++i) {
                const P* p = &page.points[stroke->points.first + i];
                spot.line(p[-1], p[0], stroke->color);
            }
        } else if (const auto* text = std::get_if<PlotText>(&item)) {
            spot.text({.p = text->p,
                       .font = text->font,
                       .text = text->text,
                       .height = text->height,
                       .rotation = text->rotation,
                       .color = text->color,
                       .align = text->align});
        }
    }
    return spot.color();
}

PlotGroup plotted(const Document& document) {
    TessCache cache;
    StyleContext styles = StyleContext::from_document(document, &cache);
    styles.plotting = true;
    PlotGroup page;
    const BBox everything{{-1e3, -1e3}, {1e3, 1e3}};
    EXPECT_TRUE(output::collect_plot_items(page, {document, styles, {}, everything}, {}));
    return page;
}

/// Objects that lie on one another, each in a colour of its own.
class Pile {
  public:
    Pile(unsigned seed, int draw_orders) : random_(seed), draw_orders_(draw_orders) {}

    Entity any_object() {
        const P at{number(0, 90), number(0, 90)}, size{number(2, 25), number(2, 25)};
        const std::vector<P> corners{at, at + P{size.x, 0}, at + size, at + P{0, size.y}};
        Entity entity;
        switch (random_() % 8) {
            case 0:
            case 1: {
                Hatch hatch{.loops = {corners}};
                hatch.htype = HatchType::Solid;
                entity.geom = Shared<Hatch>(std::move(hatch));
                break;
            }
            case 2: {  // with so many corners that it has triangles for every zoom
                Hatch hatch{.loops = {{}}};
                hatch.htype = HatchType::Solid;
                for (int i = 0; i < 300; ++i)
                    hatch.loops[0].push_back(at + at_angle(i * pi / 150) * (size.x / 2));
                entity.geom = Shared<Hatch>(std::move(hatch));
                break;
            }
            case 3:
                entity.geom = Wipeout{Points(corners)};
                break;
            case 4:
                entity.geom = Text{at, size.x / 6, 0, "MMMM"};
                break;
            default:
                entity.geom = Line{at, at + P{size.x, size.y - 12}};
        }
        entity.color = Color::rgb(1 + ++colors_ % 250, 1 + colors_ / 250 % 250, 9);
        entity.dorder = static_cast<int>(random_() % draw_orders_) - draw_orders_ / 3;
        return entity;
    }
    /// On a line, where there are some.
    P any_place(const Document& document) {
        const Entity* entity = document.entity(random_() % document.entities.size());
        const Line* line = entity ? entity->as<Line>() : nullptr;
        if (line) return line->a + (line->b - line->a) * number(0.05, 0.95);
        return {number(0, 100), number(0, 100)};
    }
    std::size_t below(std::size_t count) { return random_() % count; }

  private:
    double number(double low, double high) {
        return std::uniform_real_distribution<double>(low, high)(random_);
    }
    std::mt19937 random_;
    int draw_orders_;
    int colors_ = 0;
};

TEST(PaintOrder, IsTheSameInTheWindowAndOnPaper) {
    for (const int draw_orders : {1, 3, 12, 400}) {
        Pile pile(7, draw_orders);
        Document document;
        for (int i = 0; i < 300; ++i) document.push_entity(pile.any_object());
        Scene scene;
        scene.rebuild(document, {0.01});
        std::size_t wrong = 0, places = 0;
        for (int edit = 0; edit < 60; ++edit) {
            Changes changes;
            for (std::size_t i = pile.below(edit % 20 == 19 ? 400 : 3) + 1; i > 0; --i) {
                const auto slot = static_cast<EntityIndex>(pile.below(document.entities.size()));
                if (pile.below(4) == 0) {
                    changes.slots.push_back(document.push_entity(pile.any_object()));
                } else {
                    std::optional<Entity> other;
                    if (pile.below(4) > 0) other = pile.any_object();
                    document.put_slot(slot, std::move(other));
                    changes.slots.push_back(slot);
                }
            }
            scene.apply(document, changes);
            const PlotGroup page = plotted(document);
            for (int i = 0; i < 60; ++i, ++places) {
                const P at = pile.any_place(document);
                wrong += seen_in_window(scene, document, at) != seen_on_paper(page, at);
            }
        }
        EXPECT_EQ(wrong, 0u) << "of " << places << " with " << draw_orders << " draw orders";
    }
}

}  // namespace
}  // namespace quv
