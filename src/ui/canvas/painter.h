#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "ui/canvas/gl.h"
#include "ui/canvas/renderer.h"
#include "ui/canvas/text_renderer.h"

namespace quv::ui {

/// Puts parts of a drawing where the GPU draws just now. It keeps the buffers of
/// every chunk, and uploads one again only when its version has changed.
class CanvasPainter {
  public:
    CanvasPainter();
    ~CanvasPainter();
    CanvasPainter(const CanvasPainter&) = delete;
    CanvasPainter& operator=(const CanvasPainter&) = delete;

    /// What follows is seen through this view, and nothing is drawn beside it.
    /// Both must stay while they are in use. The outline of a view counts only where
    /// the GPU draws just now.
    void look_through(const CanvasPicture& picture, const CanvasView& view);

    using Layer = SceneChunk::Layer;
    static constexpr std::array layers{Layer::Fills, Layer::Styled, Layer::Lines, Layer::Texts};
    /// Each is uploaded and drawn in a moment, however much the whole layer is.
    static std::size_t pieces(const SceneChunk& chunk, Layer layer);
    static std::size_t pieces(const LooseGeometry& shapes, Layer layer);
    /// How many vertices that took, more or less.
    std::size_t paint(const SceneChunk& chunk, Layer layer, std::size_t piece);
    std::size_t paint(const SceneChunk& chunk);
    /// Its fills, as those of selected objects look.
    std::size_t paint_glow(const SceneChunk& chunk, std::size_t piece);
    void paint(const LooseGeometry& shapes);
    /// What glows in the view. It stays while that moves, so it is uploaded once.
    std::size_t paint_highlight(Layer layer, std::size_t piece);
    void paint(const CanvasOverlay& overlay);

    /// Drops the buffers of all chunks and highlights that neither these pictures have nor
    /// the last overlay.
    void keep_only(std::initializer_list<const CanvasPicture*> pictures);

  private:
    /// What a chunk or loose shapes show.
    struct Lists {
        P origin;
        std::span<const PlainVertex> lines, fills;
        std::span<const StyledLine> styled;
        std::span<const MarkerLine> markers;
    };
    static Lists lists_of(const SceneChunk& chunk);
    static Lists lists_of(const LooseGeometry& shapes);
    static std::size_t pieces(const Lists& lists, Layer layer);
    /// Pieces of them on the GPU, as far as they have been drawn.
    struct Buffers {
        std::vector<gl::Vertices> lines, fills, styled, markers;
    };
    struct ChunkBuffers : Buffers {
        std::uint64_t version = 0, content_version = 0;
        ChunkTexts texts;
    };
    /// Shapes that stay on the GPU until others take their place.
    struct Kept : Buffers {
        std::shared_ptr<const LooseGeometry> source;
        void change_to(const std::shared_ptr<const LooseGeometry>& shapes);
    };
    std::size_t paint(const Lists& lists, Buffers& buffers, Layer layer, std::size_t piece);
    void paint(const LooseGeometry& shapes, Buffers& buffers);
    std::size_t paint_texts(const SceneChunk& chunk, ChunkBuffers& buffers);
    void set_view(const CanvasPicture& picture, const CanvasView& view);
    void draw_only_inside(const std::vector<P>& outline);
    void use(const gl::Program& program, P origin) const;
    /// What follows is drawn as if it had been moved there.
    void place_at(const Affine& place);

    gl::Program plain_, line_, styled_, marker_, text_;
    GLuint uniforms_ = 0;
    GlyphTable glyphs_;
    std::unordered_map<std::uint64_t, ChunkBuffers> chunks_;  // by chunk id
    std::unordered_set<std::uint64_t> in_overlay_;            // of these, since `keep_only`
    Kept moving_;
    std::vector<Kept> highlights_;  // of each view
    const CanvasPicture* picture_ = nullptr;
    const CanvasView* view_ = nullptr;
    Affine place_;
};

}  // namespace quv::ui
