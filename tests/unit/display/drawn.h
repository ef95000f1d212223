/*
 * Gives the tests a sink that records strokes, fills and masks, and a small drawing whose entities
 * can be drawn, bounded and measured. A test fills the document first and then calls draw, which
 * runs tess::show into a fresh Drawn. Each recorded piece carries the line style that was set last
 * before it came.
 */
#pragma once

#include <vector>

#include "display/tess/tess.h"

namespace quv {

/// A sink that stores everything that is drawn into it.
struct Drawn : DisplaySink {
    // The picture function of the explode tests unpacks these members by position, so their order
    // matters.
    struct Piece {
        P a, b;
        ColorWord color;
        LineStyle style;
    };
    struct Triangle {
        P corners[3];
        ColorWord color;
        LineStyle style;
    };
    std::vector<Piece> lines;
    std::vector<Triangle> triangles;
    std::vector<Triangle> masks;
    LineStyle style;

    void line(P a, P b, ColorWord color) override { lines.push_back({a, b, color, style}); }
    void mask_triangle(P a, P b, P c) override { masks.push_back({{a, b, c}, 0, style}); }
    void triangle(P a, P b, P c, ColorWord color) override {
        triangles.push_back({{a, b, c}, color, style});
    }
    // Keeps the color of the first corner alone, so a shaded triangle is stored like a plain one.
    void shaded_triangle(const P (&p)[3], const ColorWord (&colors)[3]) override {
        triangle(p[0], p[1], p[2], colors[0]);
    }
    void set_line_style(const LineStyle& next) override { style = next; }
};

inline Entity entity_of(Geom geom) {
    Entity entity;
    entity.geom = std::move(geom);
    return entity;
}

/// A drawing for one test, with functions that draw and measure its entities.
struct Drawing {
    Document document;
    TessCache cache;

    // Builds a new context at each call, but hands over the address of the same cache, so a
    // context must not outlive its Drawing.
    StyleContext styles() { return StyleContext::from_document(document, &cache); }
    void put_block(std::string_view name, std::vector<Entity> entities, P base = {}) {
        Block block;
        block.entities = std::move(entities);
        block.base = base;
        document.blocks.put(name, Shared<Block>(std::move(block)));
    }
    Drawn draw(const Entity& entity, double tolerance = 0.01) {
        Drawn drawn;
        tess::show(entity, styles(), tolerance, drawn);
        return drawn;
    }
    BBox bounds(const Entity& entity) { return tess::bounds(entity, styles()); }
    double distance(const Entity& entity, P point) {
        return tess::distance_to(entity, styles(), point, 0.01);
    }
};

inline Insert reference(std::string_view name, P at = {}, double scale = 1) {
    Insert insert;
    insert.name = name;
    insert.p = at;
    // Tests that need an uneven scale or a mirrored block change sx or sy afterwards.
    insert.sx = insert.sy = scale;
    return insert;
}

inline bool near(P a, P b, double by = 1e-9) { return distance(a, b) <= by; }

}  // namespace quv
