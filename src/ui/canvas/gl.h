#pragma once

#include <epoxy/gl.h>

#include <array>
#include <cstdint>
#include <initializer_list>
#include <string>
#include <utility>
#include <vector>

// The few OpenGL objects that the canvas uses. Each C++ object owns its OpenGL objects and deletes
// them.
namespace quv::ui::gl {

/// Returns the red, green, blue and alpha of a colour as numbers from 0 to 1. `color` has red in
/// its lowest byte.
std::array<float, 4> channels(std::uint32_t color);

/// Whether OpenGL draws on a graphics card, not on the processor.
bool on_graphics_card();

/// A shader program. `head` is put before both sources. Errors of the driver's compiler and linker
/// go to the standard error output.
class Program {
  public:
    Program(const std::string& head, const char* vertex, const char* fragment);
    ~Program() { glDeleteProgram(name_); }
    Program(const Program&) = delete;
    Program& operator=(const Program&) = delete;
    void use() const { glUseProgram(name_); }
    GLint uniform(const char* name) const { return glGetUniformLocation(name_, name); }

  private:
    GLuint name_;
};

struct Attribute {
    GLint size;
    GLenum type;
    std::size_t offset;
    enum Form : std::uint8_t { Float, Normalized, Integer } form = Float;
};

/// A buffer of vertices on the GPU, with the layout of their attributes. In a shader, attribute n
/// of the layout has `location = n`.
class Vertices {
  public:
    Vertices() = default;
    Vertices(const void* data, std::size_t count, std::size_t stride,
             std::initializer_list<Attribute> layout, GLuint divisor = 0);
    Vertices(Vertices&& other) noexcept { swap(other); }
    Vertices& operator=(Vertices&& other) noexcept {
        swap(other);
        return *this;
    }
    ~Vertices();

    GLsizei count() const { return count_; }
    void bind() const { glBindVertexArray(array_); }
    void draw(GLenum mode) const;
    /// Draws a rectangle for each vertex in this range. The shader gets the vertex four times, once
    /// for each corner.
    void draw_instances(GLsizei first, GLsizei count) const;

  private:
    void point_to(std::size_t first) const;
    void swap(Vertices& other) {
        std::swap(layout_, other.layout_);
        std::swap(stride_, other.stride_);
        std::swap(array_, other.array_);
        std::swap(buffer_, other.buffer_);
        std::swap(count_, other.count_);
        std::swap(first_, other.first_);
    }
    std::vector<Attribute> layout_;
    std::size_t stride_ = 0;
    GLuint array_ = 0, buffer_ = 0;
    GLsizei count_ = 0;
    mutable GLsizei first_ = 0;  // index of the first vertex that the GPU is set to read
};

/// An image that can be drawn into and then used as a texture.
class RenderTarget {
  public:
    ~RenderTarget() { release(); }
    RenderTarget() = default;
    RenderTarget(const RenderTarget&) = delete;
    RenderTarget& operator=(const RenderTarget&) = delete;

    /// Directs all drawing into this picture until `close`. Its content stays unless its size has
    /// changed. Returns whether the size has changed, so that the picture is new.
    bool open(int width, int height);
    /// Switches multisampling on or off for what is drawn next. Multisampling smooths the edges of
    /// triangles, but takes longer. A switch copies the picture into another framebuffer. Returns
    /// whether multisampling was switched.
    bool use_samples(bool several);
    /// Adds a stencil buffer to the picture. When `use_samples` switches multisampling on or off,
    /// the content of the stencil buffer is lost.
    void need_stencil();
    /// Updates the texture: copies to it everything that has been drawn into the picture so far.
    void show();
    /// Directs all drawing straight into the texture until `close`, rather than into the picture
    /// that `show` copies to the texture.
    void open_texture();
    void close();
    GLuint texture() const { return texture_; }

  private:
    /// A framebuffer with its colour and stencil buffers.
    struct Surface {
        GLuint framebuffer = 0, color = 0, stencil = 0;
        GLsizei samples = 0;
    };
    void make_surfaces();
    void copy(GLuint from, GLuint to) const;
    void release();
    int width_ = 0, height_ = 0;
    Surface plain_, sampled_;
    bool several_ = false;  // multisampling is on
    GLuint shown_ = 0, texture_ = 0;
    GLint window_ = 0;  // the framebuffer that was in use before `open`
};

}  // namespace quv::ui::gl
