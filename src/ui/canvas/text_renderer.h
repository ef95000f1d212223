#pragma once

#include <cstdint>
#include <string>
#include <unordered_map>
#include <vector>

#include "base/fonts/fonts.h"
#include "display/scene/scene.h"
#include "display/tess/tess.h"
#include "ui/canvas/gl.h"

// Draws texts on the GPU. The `GlyphTable` has the outline of each glyph as a list of edges. The
// `ChunkTexts` of a chunk say which glyph stands where. For each pixel, the text shader in
// `shaders.cpp` computes from the edges which share of the pixel the glyph covers.
namespace quv::ui {

/// One glyph of a text as the GPU reads it. Coordinates are relative to the origin of the chunk.
struct GlyphInstance {
    float x, y;              // where the baseline begins
    float right_x, right_y;  // vector along the baseline, as long as the text height
    /// `way` is the distance from the beginning of the baseline to the glyph, in text heights.
    /// `stretch` is a factor for the width of the glyph.
    float way, stretch;
    /// The lowest three bytes are the number of the glyph in the `GlyphTable`. The highest byte is
    /// `LineStyle::adaptive`, which says how the colour adapts to the background.
    std::uint32_t glyph;
    ColorWord color;
};

/// The outlines of glyphs on the GPU. A glyph is added when a text first needs it.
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
    /// The number of a glyph that is a filled rectangle. It replaces a text that is too small to
    /// read, and is stretched to the width of the text.
    static constexpr std::uint32_t bar = 0;

    void bind(const gl::Program& program);

  private:
    using Contours = std::vector<std::vector<fonts::Glyph::Point>>;
    std::uint32_t add(const Contours& contours);
    void add_edges(const Contours& contours, float tolerance);
    void upload();

    std::unordered_map<std::string, Font> fonts_;
    std::vector<float> outlines_;  // for each edge, x and y of both ends
    /// Eight numbers for each glyph:
    /// - four for its bounding box,
    /// - the index of the first edge and the number of edges of the exact outline,
    /// - the index of the first edge and the number of edges of a coarse outline for small texts.
    std::vector<float> glyphs_;
    bool changed_ = true;
    GLuint buffers_[2]{}, textures_[2]{};
};

/// The texts of one chunk on the GPU, sorted from the highest to the lowest. The texts that are
/// large enough to read are thus at the beginning of the list at every scale.
class ChunkTexts {
  public:
    ChunkTexts() = default;
    ChunkTexts(const std::vector<TextLabel>& labels, P origin, GlyphTable& table);
    bool empty() const { return steps_.empty(); }
    /// Draws large texts as glyphs and small ones as bars. Returns the number of glyphs and bars
    /// drawn.
    std::size_t draw(double scale) const;

  private:
    /// One line of characters. A text may have several lines.
    struct Step {
        float height;    // height of the text to which the line belongs
        GLsizei glyphs;  // number of glyphs in the list up to the end of the line
    };
    std::vector<Step> steps_;
    gl::Vertices glyphs_, bars_;
};

}  // namespace quv::ui
