/*
 * Turns text labels into lists of glyphs and bars for the GPU and draws the fitting share of each.
 * `ChunkTexts` sorts the labels by height and lets a `Typesetter` place their characters. The
 * typesetter asks the `GlyphTable` for glyph numbers, which adds outlines that it doesn't have
 * yet. `GlyphTable::bind` uploads the table if it has grown, so it has to run after texts are
 * built and before they are drawn. `ChunkTexts::draw` then chooses by scale which texts appear as
 * glyphs, as bars or not at all.
 */
#include "ui/canvas/text_renderer.h"

#include <algorithm>
#include <cmath>
#include <cstddef>

#include "base/fonts/text_order.h"
#include "display/tess/readable.h"

namespace quv::ui {
namespace {

// Each entry with two floats reads two neighbouring fields, such as `way` and `stretch`, so these
// pairs have to stay next to each other in `GlyphInstance`. The glyph number is read as an integer
// because its highest byte has a meaning of its own.
const std::initializer_list<gl::Attribute> glyph_layout{
    {2, GL_FLOAT, offsetof(GlyphInstance, x)},
    {2, GL_FLOAT, offsetof(GlyphInstance, right_x)},
    {2, GL_FLOAT, offsetof(GlyphInstance, way)},
    {1, GL_UNSIGNED_INT, offsetof(GlyphInstance, glyph), gl::Attribute::Integer},
    {4, GL_UNSIGNED_BYTE, offsetof(GlyphInstance, color), gl::Attribute::Normalized},
};

/// Turns texts into glyphs, each at its place on the baseline.
class Typesetter {
  public:
    Typesetter(P origin, GlyphTable& table) : origin_(origin), table_(table) {}

    std::vector<GlyphInstance> glyphs, bars;

    void set(const TextLabel& label) {
        // The font is looked up only when the family changes. `family_` points into a label, so
        // the labels have to outlive the typesetter. `font_` stays valid when other fonts are
        // added, since an `unordered_map` doesn't move its elements.
        if (!font_ || family_ != label.font.view()) {
            family_ = label.font.view();
            font_ = &table_.font(family_);
        }
        const P right = at_angle(label.rotation) * label.height;
        const P down = Text::next_line_offset(label.rotation, label.height);
        P start = label.p - origin_;
        for (std::string_view line : split(label.text.view(), '\n')) {
            set_line(label, line, start, right);
            start = start + down;
        }
    }

  private:
    void set_line(const TextLabel& label, std::string_view line, P start, P right) {
        const std::size_t first = glyphs.size();
        // The highest byte is taken by this value, so glyph numbers have to stay below 2^24.
        const std::uint32_t adaptive = std::uint32_t{label.adaptive} << 24;
        float way = 0;
        each_shown(line, [&](char32_t character) {
            const GlyphTable::Entry entry = font_->entry(table_, character);
            // A character without an outline, such as a space, has the number of the bar. It adds
            // no glyph but still moves the next one on.
            if (entry.glyph != GlyphTable::bar) {
                // The place of the baseline stays 0 for now, because with centred or right
                // alignment it depends on the width of the whole line.
                glyphs.push_back({0, 0, static_cast<float>(right.x), static_cast<float>(right.y),
                                  way, 1, entry.glyph | adaptive, label.color});
            }
            way += entry.advance;
        });
        // `way` is now the width of the line in text heights. A centred line with a width of 3
        // starts 1.5 text heights before the label's point.
        const double before = label.align == TextAlign::Left     ? 0
                              : label.align == TextAlign::Center ? way / 2.0
                                                                 : double{way};
        start = start - right * before;
        for (std::size_t i = first; i < glyphs.size(); ++i) {
            glyphs[i].x = static_cast<float>(start.x);
            glyphs[i].y = static_cast<float>(start.y);
        }
        // Each line gets exactly one bar, even an empty line, whose bar has no width. `ChunkTexts`
        // counts its steps by these bars. The bar's outline is one text height wide, so `way` as
        // its stretch makes it as wide as the line.
        bars.push_back({static_cast<float>(start.x), static_cast<float>(start.y),
                        static_cast<float>(right.x), static_cast<float>(right.y), 0, way,
                        GlyphTable::bar | adaptive, (label.color & 0xFFFFFF) | tess::bar_alpha});
    }

    P origin_;
    GlyphTable& table_;
    std::string_view family_;
    GlyphTable::Font* font_ = nullptr;
};

}  // namespace

GlyphTable::GlyphTable() {
    // Needs a current OpenGL context, and so does the destructor.
    glGenBuffers(2, buffers_);
    glGenTextures(2, textures_);
    constexpr auto top = static_cast<float>(tess::bar_height);
    // This has to be the first outline added, as it must get the number 0, which is `bar`.
    add({{{0, 0}, {1, 0}, {1, top}, {0, top}}});
}

GlyphTable::~GlyphTable() {
    glDeleteBuffers(2, buffers_);
    glDeleteTextures(2, textures_);
}

GlyphTable::Font& GlyphTable::font(std::string_view family) {
    Font& font = fonts_[std::string(family)];
    if (!font.face_) font.face_ = fonts::face(family);
    return font;
}

GlyphTable::Entry GlyphTable::Font::entry(GlyphTable& table, char32_t character) {
    const auto found = entries_.find(character);
    if (found != entries_.end()) return found->second;
    const fonts::Glyph& glyph = fonts::glyph(*face_, character);
    // `bar` can mark a glyph without an outline, because the constructor has already given this
    // number away and no character's outline can get it.
    const std::uint32_t number = glyph.contours.empty() ? bar : table.add(glyph.contours);
    return entries_[character] = {number, glyph.advance};
}

std::uint32_t GlyphTable::add(const Contours& contours) {
    // The tolerance of the coarse outline, in text heights. Small texts don't need every chord of a
    // curve.
    constexpr float small_text = 0.012f;
    // The box starts inside out, so the first point replaces all four values.
    float box[4]{1e9f, 1e9f, -1e9f, -1e9f};
    for (const auto& contour : contours) {
        for (const auto point : contour) {
            box[0] = std::min(box[0], point.x);
            box[1] = std::min(box[1], point.y);
            box[2] = std::max(box[2], point.x);
            box[3] = std::max(box[3], point.y);
        }
    }
    glyphs_.insert(glyphs_.end(), box, box + 4);
    // The exact outline has to come before the coarse one, since each call appends its two numbers
    // to the record of the glyph. The record then has eight numbers: after the second glyph,
    // `glyphs_` has 16, which gives the number 16 / 8 - 1 = 1.
    add_edges(contours, 0);
    add_edges(contours, small_text);
    changed_ = true;
    return static_cast<std::uint32_t>(glyphs_.size() / 8 - 1);
}

/// Adds the edges of a glyph's outline to the list. Horizontal edges don't matter, since the
/// covered area is computed from the height that each edge spans. Several short edges are replaced
/// by a single long one if all their points lie within `tolerance` of it.
void GlyphTable::add_edges(const Contours& contours, float tolerance) {
    const std::size_t first = outlines_.size() / 4;
    for (const auto& contour : contours) {
        if (contour.empty()) continue;
        auto from = contour.front();
        std::size_t begin = 0;  // index of `from` in the contour
        // The last round leads back to the first point and closes the contour.
        for (std::size_t i = 1; i <= contour.size(); ++i) {
            const auto to = contour[i % contour.size()], next = contour[(i + 1) % contour.size()];
            const auto is_near = [&](std::size_t k) {
                const float x = next.x - from.x, y = next.y - from.y;
                // The cross product is the distance of the point from the line times the length of
                // the line, so the tolerance is multiplied by that length. For a line from (0, 0)
                // to (1, 0) and the point (0.5, 0.01), it is 0.01 in size, which is within a
                // tolerance of 0.012.
                const float across = (contour[k].x - from.x) * y - (contour[k].y - from.y) * x;
                return std::abs(across) <= tolerance * std::hypot(x, y);
            };
            // Tries to leave out the corner `to` and go straight on to `next`. All corners since
            // `from` are checked again, as the line turns with each new end. One long edge
            // replaces at most 12 short ones. Without a tolerance, every corner stays.
            bool passes = tolerance > 0 && i < contour.size() && i - begin < 12;
            for (std::size_t k = begin + 1; passes && k <= i; ++k) passes = is_near(k);
            if (passes) continue;
            if (from.y != to.y) outlines_.insert(outlines_.end(), {from.x, from.y, to.x, to.y});
            from = to;
            begin = i;
        }
    }
    // The index is stored as a float, which is exact up to 2^24 edges.
    glyphs_.push_back(static_cast<float>(first));
    glyphs_.push_back(static_cast<float>(outlines_.size() / 4 - first));
}

void GlyphTable::upload() {
    const std::vector<float>* contents[]{&glyphs_, &outlines_};
    for (int i = 0; i < 2; ++i) {
        glBindBuffer(GL_TEXTURE_BUFFER, buffers_[i]);
        glBufferData(GL_TEXTURE_BUFFER,
                     static_cast<GLsizeiptr>(contents[i]->size() * sizeof(float)),
                     contents[i]->data(), GL_STATIC_DRAW);
        glBindTexture(GL_TEXTURE_BUFFER, textures_[i]);
        // Each texel has four floats, so an edge is one texel and the record of a glyph is two.
        glTexBuffer(GL_TEXTURE_BUFFER, GL_RGBA32F, buffers_[i]);
    }
    changed_ = false;
}

void GlyphTable::bind(const gl::Program& program) {
    if (changed_) upload();
    // `glUniform1i` sets values of the program in use, so this has to come before the uniforms are
    // set.
    program.use();
    for (int i = 0; i < 2; ++i) {
        glActiveTexture(GL_TEXTURE0 + static_cast<GLenum>(i));
        glBindTexture(GL_TEXTURE_BUFFER, textures_[i]);
    }
    glActiveTexture(GL_TEXTURE0);
    glUniform1i(program.uniform("glyphs"), 0);
    glUniform1i(program.uniform("outlines"), 1);
}

ChunkTexts::ChunkTexts(const std::vector<TextLabel>& labels, P origin, GlyphTable& table) {
    std::vector<const TextLabel*> order;
    for (const TextLabel& label : labels) order.push_back(&label);
    // `draw` searches this order by halves, so it must go from high to low. Labels of equal height
    // keep their order.
    std::ranges::stable_sort(order, std::greater<>(), [](const TextLabel* l) { return l->height; });
    Typesetter set(origin, table);
    for (const TextLabel* label : order) {
        const std::size_t lines = set.bars.size();
        set.set(*label);
        // All lines of a label get the number of glyphs at the end of the whole label. Two lines
        // with 5 and 3 glyphs at the start of the list give two steps with 8 each. As these lines
        // have the same height, `draw` treats them alike.
        for (std::size_t i = lines; i < set.bars.size(); ++i) {
            steps_.push_back(
                {static_cast<float>(label->height), static_cast<GLsizei>(set.glyphs.size())});
        }
    }
    glyphs_ = {set.glyphs.data(), set.glyphs.size(), sizeof(GlyphInstance), glyph_layout, 1};
    bars_ = {set.bars.data(), set.bars.size(), sizeof(GlyphInstance), glyph_layout, 1};
}

std::size_t ChunkTexts::draw(double scale) const {
    const auto first_below = [&](double pixels) {
        return std::ranges::partition_point(
            steps_, [&](const Step& step) { return double{step.height} * scale >= pixels; });
    };
    // If 4 of 10 lines are large enough to read and 7 are large enough to see, the glyphs up to
    // `steps_[3].glyphs` are drawn, and then 3 bars from index 4. This relies on the limit for
    // visible texts not being above the one for readable texts.
    const auto unreadable = first_below(tess::least_readable_height),
               invisible = first_below(tess::least_visible_height);
    const GLsizei glyphs = unreadable == steps_.begin() ? 0 : std::prev(unreadable)->glyphs;
    const auto bars = static_cast<GLsizei>(invisible - unreadable);
    glyphs_.draw_instances(0, glyphs);
    bars_.draw_instances(static_cast<GLsizei>(unreadable - steps_.begin()), bars);
    return static_cast<std::size_t>(glyphs + bars);
}

}  // namespace quv::ui
