#pragma once

#include <cstdint>
#include <string>
#include <unordered_map>
#include <vector>

#include "base/fonts/fonts.h"
#include "display/scene/scene.h"
#include "display/tess/tess.h"
#include "ui/canvas/gl.h"

namespace quv::ui {

/// One glyph of a text, as the GPU reads it. Positions are relative to the
/// origin of the chunk.
struct GlyphInstance {
    float x, y;              // where its line begins
    float right_x, right_y;  // the text's direction, as long as its height
    float way, stretch;      // in that direction: to the glyph, and of it
    std::uint32_t glyph;     // the upper byte: LineStyle::adaptive
    ColorWord color;
};

/// Outlines of glyphs on the GPU, each added when a text first needs it.
class GlyphTable {
  public:
    GlyphTable();
    ~GlyphTable();
    GlyphTable(const GlyphTable&) = delete;
    GlyphTable& operator=(const GlyphTable&) = delete;

    struct Entry {
        std::uint32_t glyph;
        float advance;
    };
    class Font {
      public:
        Entry entry(GlyphTable& table, char32_t character);

      private:
        friend class GlyphTable;
        fonts::FacePtr face_;
        std::unordered_map<char32_t, Entry> entries_;
    };
    Font& font(std::string_view family);
    /// A filled rectangle, as wide as its stretch: stands for texts too small to read.
    static constexpr std::uint32_t bar = 0;

    void bind(const gl::Program& program);

  private:
    using Contours = std::vector<std::vector<fonts::Glyph::Point>>;
    std::uint32_t add(const Contours& contours);
    void add_edges(const Contours& contours, float tolerance);
    void upload();

    std::unordered_map<std::string, Font> fonts_;
    std::vector<float> outlines_;  // four for each edge
    std::vector<float> glyphs_;    // eight for each glyph: its box, its edges, its coarse edges
    bool changed_ = true;
    GLuint buffers_[2]{}, textures_[2]{};
};

/// The texts of one chunk, the highest first, so that those large enough to be
/// read at some scale are one run of the list.
class ChunkTexts {
  public:
    ChunkTexts() = default;
    ChunkTexts(const std::vector<TextLabel>& labels, P origin, GlyphTable& table);
    bool empty() const { return steps_.empty(); }
    /// How many glyphs and bars were large enough.
    std::size_t draw(double scale) const;

  private:
    struct Step {
        float height;    // of a text
        GLsizei glyphs;  // up to its end
    };
    std::vector<Step> steps_;
    gl::Vertices glyphs_, bars_;
};

}  // namespace quv::ui
