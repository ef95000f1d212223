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

/// Draws parts of a drawing into the framebuffer that is in use. It keeps the buffers of each chunk
/// on the GPU, and uploads them again only after the version of the chunk has changed.
class CanvasPainter {
  public:
    CanvasPainter();
    ~CanvasPainter();
    CanvasPainter(const CanvasPainter&) = delete;
    CanvasPainter& operator=(const CanvasPainter&) = delete;

    /// Sets the view for everything that is drawn next, and clips it to that view. Both arguments
    /// must exist for as long as the view is in use. The outline of a view is drawn into the
    /// stencil buffer. So after a change to another framebuffer, a view with an outline has to be
    /// set again.
    void look_through(const CanvasPicture& picture, const CanvasView& view);

    using Layer = SceneChunk::Layer;
    static constexpr std::array layers{Layer::Fills, Layer::Styled, Layer::Lines, Layer::Texts};
    /// Returns in how many pieces a layer of the chunk is drawn. Each piece is small enough to be
    /// uploaded and drawn within a fraction of a frame.
    static std::size_t pieces(const SceneChunk& chunk, Layer layer);
    static std::size_t pieces(const LooseGeometry& shapes, Layer layer);
    /// Draws one piece of a chunk. Returns roughly how many vertices that took.
    std::size_t paint(const SceneChunk& chunk, Layer layer, std::size_t piece);
    std::size_t paint(const SceneChunk& chunk);
    /// Draws a piece of the chunk's fills in the colour of selected objects.
    std::size_t paint_highlighted(const SceneChunk& chunk, std::size_t piece);
    void paint(const LooseGeometry& shapes);
    /// Draws a piece of the highlight of the current view. The highlight stays on the GPU while the
    /// view moves.
    std::size_t paint_highlight(Layer layer, std::size_t piece);
    void paint(const CanvasOverlay& overlay);

    /// Drops the buffers of all chunks and highlights that are neither in these pictures nor in the
    /// last overlay.
    void keep_only(std::initializer_list<const CanvasPicture*> pictures);

  private:
    /// The vertex lists of a chunk, or of shapes that belong to no chunk, such as a highlight.
    struct Lists {
        P origin;
        std::span<const PlainVertex> lines, fills;
        std::span<const StyledLine> styled;
        std::span<const MarkerLine> markers;
    };
    static Lists lists_of(const SceneChunk& chunk);
    static Lists lists_of(const LooseGeometry& shapes);
    static std::size_t pieces(const Lists& lists, Layer layer);
    /// The vertex lists on the GPU. A long list is drawn in pieces, and each piece gets its own
    /// buffer when it is first drawn.
    struct Buffers {
        std::vector<gl::Vertices> lines, fills, styled, markers;
    };
    struct ChunkBuffers : Buffers {
        std::uint64_t version = 0, content_version = 0;
        ChunkTexts texts;
    };
    /// Shapes that belong to no chunk, such as a highlight. They stay on the GPU until `change_to`
    /// replaces them.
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
    /// Sets a transformation for everything that is drawn next. Objects that are being moved are
    /// drawn with it.
    void place_at(const Affine& place);

    gl::Program plain_, line_, styled_, marker_, text_;
    GLuint uniforms_ = 0;
    GlyphTable glyphs_;
    std::unordered_map<std::uint64_t, ChunkBuffers> chunks_;  // by `SceneChunk::id`
    /// The ids of the chunks (groups of entities that are drawn together) in the latest overlays.
    /// Their buffers must not be freed yet.
    std::unordered_set<std::uint64_t> in_overlay_;
    Kept moving_;
    /// The highlight of selected objects in each view, such as a tile of model space.
    std::vector<Kept> highlights_;
    const CanvasPicture* picture_ = nullptr;
    const CanvasView* view_ = nullptr;
    Affine place_;
};

}  // namespace quv::ui
