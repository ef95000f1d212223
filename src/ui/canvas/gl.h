#pragma once

#include <epoxy/gl.h>

#include <array>
#include <cstdint>
#include <initializer_list>
#include <string>
#include <utility>
#include <vector>

// The few OpenGL objects that the canvas uses, as values with one owner.
namespace quv::ui::gl {

/// Red, green, blue and alpha of a colour with red in its lowest byte, each up to 1.
std::array<float, 4> channels(std::uint32_t color);

/// Whether a graphics card draws, and not the processor in its place.
bool on_graphics_card();

/// A shader program; its name is 0 when it could not be built, and then nothing
/// is drawn with it.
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

/// Vertices on the GPU with their layout; attribute n of the list is location n.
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
    /// Every vertex as one rectangle of four corners.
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
    mutable GLsizei first_ = 0;  // where the layout points
};

/// A picture to draw into, and then to be used as a texture.
class Picture {
  public:
    ~Picture() { release(); }
    Picture() = default;
    Picture(const Picture&) = delete;
    Picture& operator=(const Picture&) = delete;

    /// Drawing goes here until `close`, on top of what is there; whether the
    /// picture is a new one, because its size has changed.
    bool open(int width, int height);
    /// Whether each pixel has several samples for what follows. That smooths the
    /// edges of triangles, but takes longer; changing costs a copy of the picture.
    /// Returns whether drawing goes elsewhere now.
    bool use_samples(bool several);
    /// From now on there is a stencil, whose contents do not follow such a change.
    void need_stencil();
    /// Makes the texture from what has been drawn.
    void show();
    /// Drawing goes straight into the texture until `close`.
    void open_texture();
    void close();
    GLuint texture() const { return texture_; }

  private:
    /// Where drawing can go.
    struct Surface {
        GLuint framebuffer = 0, color = 0, stencil = 0;
        GLsizei samples = 0;
    };
    void make_surfaces();
    void copy(GLuint from, GLuint to) const;
    void release();
    int width_ = 0, height_ = 0;
    Surface plain_, sampled_;
    bool several_ = false;  // samples for each pixel
    GLuint shown_ = 0, texture_ = 0;
    GLint window_ = 0;  // where the drawing went before
};

}  // namespace quv::ui::gl
