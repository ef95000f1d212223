/*
 * Wraps the OpenGL objects that the canvas draws with. A Program links two shader stages, and
 * Vertices uploads its data once and then draws it whole or as instanced rectangles. A
 * RenderTarget keeps the picture in a plain and a multisampled framebuffer, of which one is
 * current, and copies that one to a texture on request. Its calls run from `open` over drawing and
 * `show` to `close`. Everything here, destructors included, needs a current OpenGL context, and
 * many calls leave their bindings behind.
 */
#include "ui/canvas/gl.h"

#include <algorithm>
#include <cstdio>
#include <string_view>

namespace quv::ui::gl {
namespace {

// Returns the shader even if it didn't compile. The failure is only printed here; linking a
// program with this shader then fails too and prints its own message.
GLuint compile(GLenum stage, const std::string& source) {
    const GLuint shader = glCreateShader(stage);
    const char* text = source.c_str();
    // With null for the lengths, OpenGL reads the source up to its closing zero, which c_str
    // provides.
    glShaderSource(shader, 1, &text, nullptr);
    glCompileShader(shader);
    GLint good = 0;
    glGetShaderiv(shader, GL_COMPILE_STATUS, &good);
    if (!good) {
        char why[1024] = "";
        glGetShaderInfoLog(shader, sizeof why, nullptr, why);
        std::fprintf(stderr, "The graphics driver refused a shader: %s\n", why);
    }
    return shader;
}

}  // namespace

std::array<float, 4> channels(std::uint32_t color) {
    // The shift binds tighter than `&`, so a channel is moved down first and then cut to 8 bits.
    // 0x80FF4000 gives 0, 64/255, 1 and 128/255, which is about 0, 0.25, 1 and 0.5.
    const auto part = [color](int shift) { return static_cast<float>(color >> shift & 255) / 255; };
    return {part(0), part(8), part(16), part(24)};
}

bool on_graphics_card() {
    const auto* name = reinterpret_cast<const char*>(glGetString(GL_RENDERER));
    // Parts of the names that software renderers report. A match anywhere in the name counts, with
    // case respected, and a name without a match is taken for a graphics card. A null name gives
    // false.
    constexpr std::string_view processors[]{"llvmpipe", "softpipe", "swrast", "Software"};
    return name && std::ranges::none_of(processors, [name](std::string_view processor) {
               return std::string_view(name).find(processor) != std::string_view::npos;
           });
}

Program::Program(const std::string& head, const char* vertex, const char* fragment)
    : name_(glCreateProgram()) {
    for (const GLuint shader :
         {compile(GL_VERTEX_SHADER, head + vertex), compile(GL_FRAGMENT_SHADER, head + fragment)}) {
        glAttachShader(name_, shader);
        // An attached shader is only marked for deletion here. OpenGL frees it together with the
        // program, so the destructor needs to delete just the program.
        glDeleteShader(shader);
    }
    glLinkProgram(name_);
    GLint good = 0;
    glGetProgramiv(name_, GL_LINK_STATUS, &good);
    // A failed link doesn't throw. The object still owns its program and deletes it as usual.
    if (!good) {
        char why[1024] = "";
        glGetProgramInfoLog(name_, sizeof why, nullptr, why);
        std::fprintf(stderr, "The graphics driver refused a shader program: %s\n", why);
    }
    // Ties the uniform block View to binding point 0, so that one buffer bound there serves all
    // programs that use the block. A program without the block has no valid index and is left
    // alone.
    const GLuint block = glGetUniformBlockIndex(name_, "View");
    if (block != GL_INVALID_INDEX) glUniformBlockBinding(name_, block, 0);
}

Vertices::Vertices(const void* data, std::size_t count, std::size_t stride,
                   std::initializer_list<Attribute> layout, GLuint divisor)
    : layout_(layout), stride_(stride), count_(static_cast<GLsizei>(count)) {
    // Without vertices no OpenGL objects are made. Both names stay 0, and the draw methods return
    // early because count_ is 0.
    if (count == 0) return;
    glGenVertexArrays(1, &array_);
    glGenBuffers(1, &buffer_);
    // The vertex array has to be bound first, since it records the attribute settings that follow.
    glBindVertexArray(array_);
    glBindBuffer(GL_ARRAY_BUFFER, buffer_);
    glBufferData(GL_ARRAY_BUFFER, static_cast<GLsizeiptr>(count * stride), data, GL_STATIC_DRAW);
    for (GLuint location = 0; location < layout_.size(); ++location) {
        glEnableVertexAttribArray(location);
        // A divisor of 0 moves on with each vertex, 1 with each instance. draw_instances relies on
        // 1 for all four corners to read the same element.
        glVertexAttribDivisor(location, divisor);
    }
    point_to(0);
}

// Needs array_ and buffer_ bound: each pointer call records the buffer that is bound to
// GL_ARRAY_BUFFER at that time.
void Vertices::point_to(std::size_t first) const {
    const auto step = static_cast<GLsizei>(stride_);
    GLuint location = 0;
    for (const Attribute& attribute : layout_) {
        // OpenGL takes this byte offset in the form of a pointer. With a stride of 24, first = 10
        // and an attribute offset of 8, it is 248.
        const auto* offset = reinterpret_cast<const void*>(first * stride_ + attribute.offset);
        // Integer attributes need a call of their own to reach the shader as integers. The other
        // call converts them to floating point.
        if (attribute.form == Attribute::Integer) {
            glVertexAttribIPointer(location, attribute.size, attribute.type, step, offset);
        } else {
            glVertexAttribPointer(location, attribute.size, attribute.type,
                                  attribute.form == Attribute::Normalized, step, offset);
        }
        ++location;
    }
}

// OpenGL ignores names of 0, so empty objects need no test. After a move assignment the source
// holds the former names of the target and deletes them here.
Vertices::~Vertices() {
    glDeleteVertexArrays(1, &array_);
    glDeleteBuffers(1, &buffer_);
}

void Vertices::draw(GLenum mode) const {
    if (count_ == 0) return;
    bind();
    glDrawArrays(mode, 0, count_);
}

void Vertices::draw_instances(GLsizei first, GLsizei count) const {
    // Only an empty range is caught here. The caller must keep first + count within count_.
    if (count <= 0 || count_ == 0) return;
    bind();
    // OpenGL 3.3 always draws from the first instance on. So the attributes are set to begin at the
    // instance `first`.
    if (first != first_) {
        // The vertex array doesn't include the GL_ARRAY_BUFFER binding, so `bind` alone isn't
        // enough for point_to.
        glBindBuffer(GL_ARRAY_BUFFER, buffer_);
        point_to(static_cast<std::size_t>(first));
        first_ = first;
    }
    glDrawArraysInstanced(GL_TRIANGLE_STRIP, 0, 4, count);
}

bool RenderTarget::open(int width, int height) {
    // Read before make_surfaces changes the binding, so that `close` can return to the framebuffer
    // of the caller.
    glGetIntegerv(GL_DRAW_FRAMEBUFFER_BINDING, &window_);
    const bool is_new = width != width_ || height != height_;
    if (is_new) {
        // The old objects must go before make_surfaces overwrites their names. Sizes start at 0,
        // so the first `open` with a real size comes through here too.
        release();
        width_ = width;
        height_ = height;
        make_surfaces();
    }
    glBindFramebuffer(GL_FRAMEBUFFER, (several_ ? sampled_ : plain_).framebuffer);
    glViewport(0, 0, width, height);
    glDisable(GL_SCISSOR_TEST);
    return is_new;
}

// Nothing is cleared here, so a new picture has undefined content. The result of `open` tells the
// caller to draw it afresh.
void RenderTarget::make_surfaces() {
    GLint most_samples = 0;
    glGetIntegerv(GL_MAX_SAMPLES, &most_samples);
    const auto make = [&](GLsizei samples) {
        Surface surface{.samples = samples};
        glGenFramebuffers(1, &surface.framebuffer);
        glGenRenderbuffers(1, &surface.color);
        glBindRenderbuffer(GL_RENDERBUFFER, surface.color);
        // With 0 samples this call makes ordinary storage, so one function builds both surfaces.
        glRenderbufferStorageMultisample(GL_RENDERBUFFER, samples, GL_RGBA8, width_, height_);
        glBindFramebuffer(GL_FRAMEBUFFER, surface.framebuffer);
        glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_RENDERBUFFER,
                                  surface.color);
        return surface;
    };
    plain_ = make(0);
    sampled_ = make(std::min(most_samples, 4));

    glGenFramebuffers(1, &shown_);
    glGenTextures(1, &texture_);
    glBindTexture(GL_TEXTURE_2D, texture_);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, width_, height_, 0, GL_RGBA, GL_UNSIGNED_BYTE,
                 nullptr);
    // The default filter expects mipmaps. This texture has only level 0 and would count as
    // incomplete with it.
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
    glBindFramebuffer(GL_FRAMEBUFFER, shown_);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, texture_, 0);
}

void RenderTarget::copy(GLuint from, GLuint to) const {
    const GLboolean clipped = glIsEnabled(GL_SCISSOR_TEST);
    // The scissor test would clip the copy as well, so it is off meanwhile and then put back as it
    // was.
    glDisable(GL_SCISSOR_TEST);
    glBindFramebuffer(GL_READ_FRAMEBUFFER, from);
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, to);
    // Copies colour only. From the multisampled surface it merges the samples of each pixel, which
    // requires rectangles of equal size; towards it, each pixel fills all its samples.
    glBlitFramebuffer(0, 0, width_, height_, 0, 0, width_, height_, GL_COLOR_BUFFER_BIT,
                      GL_NEAREST);
    if (clipped) glEnable(GL_SCISSOR_TEST);
}

void RenderTarget::need_stencil() {
    // Both surfaces get their stencil buffers together, so testing one is enough. `release` resets
    // the name, so after a change of size this must be called again.
    if (plain_.stencil != 0) return;
    GLint now = 0;
    glGetIntegerv(GL_DRAW_FRAMEBUFFER_BINDING, &now);
    for (Surface* surface : {&plain_, &sampled_}) {
        glGenRenderbuffers(1, &surface->stencil);
        glBindRenderbuffer(GL_RENDERBUFFER, surface->stencil);
        // The sample count must match that of the colour buffer, or the framebuffer is incomplete.
        glRenderbufferStorageMultisample(GL_RENDERBUFFER, surface->samples, GL_DEPTH24_STENCIL8,
                                         width_, height_);
        glBindFramebuffer(GL_FRAMEBUFFER, surface->framebuffer);
        glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_STENCIL_ATTACHMENT, GL_RENDERBUFFER,
                                  surface->stencil);
    }
    glBindFramebuffer(GL_FRAMEBUFFER, static_cast<GLuint>(now));
}

bool RenderTarget::use_samples(bool several) {
    if (several == several_) return false;
    const Surface &now = several ? sampled_ : plain_, &before = several ? plain_ : sampled_;
    // Carries the picture over and leaves the new framebuffer bound for drawing, so no further
    // bind is needed.
    copy(before.framebuffer, now.framebuffer);
    several_ = several;
    return true;
}

// Leaves the texture's framebuffer bound for drawing. To draw on into the picture, call `open`
// again.
void RenderTarget::show() { copy((several_ ? sampled_ : plain_).framebuffer, shown_); }

void RenderTarget::open_texture() {
    glBindFramebuffer(GL_FRAMEBUFFER, shown_);
    glViewport(0, 0, width_, height_);
}

// Restores the framebuffer only. The viewport and the scissor test stay as `open` or
// `open_texture` left them.
void RenderTarget::close() { glBindFramebuffer(GL_FRAMEBUFFER, static_cast<GLuint>(window_)); }

void RenderTarget::release() {
    const GLuint framebuffers[]{plain_.framebuffer, sampled_.framebuffer, shown_};
    const GLuint colors[]{plain_.color, sampled_.color, plain_.stencil, sampled_.stencil};
    glDeleteFramebuffers(3, framebuffers);
    glDeleteRenderbuffers(4, colors);
    glDeleteTextures(1, &texture_);
    // The names return to 0, so a second release does no harm. several_ keeps its value, and the
    // next `open` goes on in the same mode.
    plain_ = sampled_ = {};
    shown_ = texture_ = 0;
}

}  // namespace quv::ui::gl
