#include <cairo-ft.h>
#include <cairo.h>

#include <algorithm>
#include <atomic>
#include <cmath>
#include <limits>
#include <map>
#include <memory>

#include "base/fonts/font_embedding.h"
#include "base/fonts/syllables.h"
#include "base/numbers.h"
#include "base/tasks.h"
#include "formats/output/marks.h"
#include "formats/output/output.h"
#include "formats/output/png.h"

// Paints pages as pictures, for previews on the screen and for PNG files.
namespace quv::output {
namespace {

using Surface = std::unique_ptr<cairo_surface_t, decltype(&cairo_surface_destroy)>;
using Context = std::unique_ptr<cairo_t, decltype(&cairo_destroy)>;
using Pattern = std::unique_ptr<cairo_pattern_t, decltype(&cairo_pattern_destroy)>;
using FontFace = std::unique_ptr<cairo_font_face_t, decltype(&cairo_font_face_destroy)>;

/// A font face that only one painter uses. FreeType can't share a face between threads that paint
/// at once.
struct OpenFont {
    FT_Library library = nullptr;
    FT_Face face = nullptr;

    explicit OpenFont(const fonts::Face& font) {
        const std::string_view bytes = fonts::file_bytes(font);
        if (FT_Init_FreeType(&library) != 0) return;
        FT_New_Memory_Face(library, reinterpret_cast<const FT_Byte*>(bytes.data()),
                           static_cast<FT_Long>(bytes.size()), fonts::index_in_file(font), &face);
    }
    OpenFont(const OpenFont&) = delete;
    OpenFont& operator=(const OpenFont&) = delete;
    ~OpenFont() {
        if (face) FT_Done_Face(face);
        if (library) FT_Done_FreeType(library);
    }
};

/// Opens a font for cairo. Cairo may use the font longer than the painter does, so cairo closes the
/// face when it no longer needs it.
FontFace open_font(const fonts::Face& font) {
    auto open = std::make_unique<OpenFont>(font);
    if (!open->face) return {nullptr, cairo_font_face_destroy};
    FontFace made(cairo_ft_font_face_create_for_ft_face(open->face, FT_LOAD_NO_HINTING),
                  cairo_font_face_destroy);
    static const cairo_user_data_key_t key{};
    const auto close = [](void* data) { delete static_cast<OpenFont*>(data); };
    if (cairo_font_face_set_user_data(made.get(), &key, open.get(), close) ==
        CAIRO_STATUS_SUCCESS) {
        open.release();
        return made;
    }
    return {nullptr, cairo_font_face_destroy};
}

std::array<double, 4> channels(ColorWord color) {
    const auto part = [color](int shift) { return (color >> shift & 255) / 255.0; };
    return {part(0), part(8), part(16), part(24)};
}

Pattern pattern_of(const hatch::ColorRamp& ramp) {
    Pattern pattern(ramp.round ? cairo_pattern_create_radial(0, 0, ramp.begin, 0, 0, 1)
                               : cairo_pattern_create_linear(0, 0, 1, 0),
                    cairo_pattern_destroy);
    for (std::size_t i = 0; i < ramp.colors.size(); ++i) {
        const auto [red, green, blue, alpha] = channels(ramp.colors[i]);
        cairo_pattern_add_color_stop_rgba(
            pattern.get(), static_cast<double>(i) / static_cast<double>(ramp.colors.size() - 1),
            red, green, blue, alpha);
    }
    const Affine& to = ramp.frame;
    cairo_matrix_t matrix{to.m00, to.m10, to.m01, to.m11, to.tx, to.ty};
    cairo_matrix_invert(&matrix);
    cairo_pattern_set_matrix(pattern.get(), &matrix);
    return pattern;
}

/// Least width of a line, in pixels.
constexpr double thinnest_line = 0.5;

class PagePainter {
  public:
    /// The part of the page that is painted: everything between two heights, in millimetres.
    struct Band {
        double bottom, top;
    };
    PagePainter(cairo_t* cairo, const PlotOptions& options, double thinnest_line, Band band)
        : cairo_(cairo), options_(options), thinnest_line_(thinnest_line), band_(band) {}

    void paint(const PlotPage& page) {
        cairo_set_line_cap(cairo_, CAIRO_LINE_CAP_ROUND);
        cairo_set_line_join(cairo_, CAIRO_LINE_JOIN_ROUND);
        for (const PlotGroup& group : page.groups) {
            cairo_save(cairo_);
            color_.reset();
            clip(group);
            points_ = group.points.data();
            for (const PlotItem& item : group.items) std::visit(*this, item);
            cairo_restore(cairo_);
        }
    }

    void operator()(PlotStroke stroke) {
        stroke.width = std::max(stroke.width, thinnest_line_);
        if (!shows(stroke.points, stroke.width)) return;
        choose(stroke.color);
        cairo_set_line_width(cairo_, stroke.width);
        const std::vector<double> dashes = dash_lengths(stroke, options_);
        cairo_set_dash(cairo_, dashes.data(), static_cast<int>(dashes.size()), stroke.start);
        chain({points_ + stroke.points.first, stroke.points.count});
        cairo_stroke(cairo_);
    }

    void operator()(const PlotFill& fill) {
        if (!shows(fill.corners, 0)) return;
        choose(fill.color);
        for (std::size_t i = 0; i < fill.corners.count; i += 3) {
            chain({points_ + fill.corners.first + i, 3});
            cairo_close_path(cairo_);
        }
        const double missing = thinnest_line_ - thickness_of(fill.corners);
        if (missing > 0) {  // widens a narrow polyline to the least width of a line
            cairo_set_line_width(cairo_, missing);
            cairo_set_dash(cairo_, nullptr, 0, 0);
            cairo_stroke_preserve(cairo_);
        }
        cairo_fill(cairo_);
    }

    void operator()(const PlotGradient& gradient) {
        const auto may_show = [this](PointRange loop) { return shows(loop, 0); };
        if (std::ranges::none_of(gradient.loops, may_show)) return;
        const Pattern pattern = pattern_of(gradient.colors);
        cairo_set_source(cairo_, pattern.get());
        color_.reset();
        for (const PointRange loop : gradient.loops) {
            chain({points_ + loop.first, loop.count});
            cairo_close_path(cairo_);
        }
        cairo_fill(cairo_);
    }

    void operator()(const PlotText& text) {
        if (!may_show(text)) return;
        choose(text.color);
        const P along = at_angle(text.rotation);
        for (const TextRun& piece : text_runs(text)) {
            const double pixels = pixels_of(piece.size);
            if (pixels > largest_path || std::ranges::any_of(piece.characters, is_syllable)) {
                fill_outlines(piece, along, text.height);
                continue;
            }
            cairo_font_face_t* font = font_of(*piece.face);
            if (!font) continue;
            cairo_set_font_face(cairo_, font);
            // Cairo's glyphs have a y axis that points downwards. The page's y axis points upwards,
            // so this matrix turns the glyphs over.
            const double size = piece.size;
            const cairo_matrix_t matrix{
                along.x * size, along.y * size, along.y * size, -along.x * size, 0, 0};
            cairo_set_font_matrix(cairo_, &matrix);
            std::vector<cairo_glyph_t> glyphs;
            P pen = piece.p;
            for (const char32_t character : piece.characters) {
                const unsigned number = fonts::glyph(*piece.face, character).number;
                glyphs.push_back({number, pen.x, pen.y});
                pen = pen + along * (fonts::advance(*piece.face, character) / 1000 * size);
            }
            const int count = static_cast<int>(glyphs.size());
            if (pixels <= largest_kept) {
                cairo_show_glyphs(cairo_, glyphs.data(), count);
            } else {
                cairo_glyph_path(cairo_, glyphs.data(), count);
                cairo_fill(cairo_);
            }
        }
    }

  private:
    bool shows(PointRange range, double width) const {
        double bottom = std::numeric_limits<double>::infinity(), top = -bottom;
        for (std::size_t i = range.first; i < range.first + range.count; ++i) {
            bottom = std::min(bottom, points_[i].y);
            top = std::max(top, points_[i].y);
        }
        return top + width >= band_.bottom && bottom - width <= band_.top;
    }
    /// Whether a text may reach into the band, the strip of the page that this painter paints. This
    /// is a rough estimate, because finding the exact places of the characters would take longer
    /// than painting most bands.
    bool may_show(const PlotText& text) const {
        // Upper limits: a text is at most `widest` text heights wide for each of its bytes, and a
        // line of text is at most `highest` text heights high.
        constexpr double widest = 4, highest = 4;
        const std::string_view letters = text.text.view();
        const double length = widest * static_cast<double>(letters.size());
        const auto line_ends = static_cast<double>(std::ranges::count(letters, '\n'));
        const double way =
            (length * std::abs(std::sin(text.rotation)) + highest + line_ends * Text::line_pitch) *
            text.height;
        return text.p.y + way >= band_.bottom && text.p.y - way <= band_.top;
    }
    /// Returns the thickness of the thickest triangle in millimetres. Stops at the first one that
    /// is as thick as the thinnest line.
    double thickness_of(PointRange corners) const {
        double thickest = 0;
        for (std::size_t i = 0; i < corners.count && thickest < thinnest_line_; i += 3) {
            const P* p = points_ + corners.first + i;
            const double longest =
                std::max({distance(p[0], p[1]), distance(p[1], p[2]), distance(p[2], p[0])});
            thickest = std::max(thickest, std::abs(cross(p[1] - p[0], p[2] - p[0])) / longest);
        }
        return thickest;
    }
    void choose(ColorWord color) {
        if (std::exchange(color_, color) == color) return;
        const auto [red, green, blue, alpha] = channels(color);
        cairo_set_source_rgba(cairo_, red, green, blue, alpha);
    }
    void chain(std::span<const P> points) {
        cairo_move_to(cairo_, points[0].x, points[0].y);
        for (const P p : points.subspan(1)) cairo_line_to(cairo_, p.x, p.y);
    }
    /// Texts up to this size, in pixels, are drawn from cairo's images of whole characters. Such an
    /// image of a larger character would take too much memory, since it includes the parts outside
    /// of the picture. Larger texts are drawn by filling their outlines.
    static constexpr double largest_kept = 500;
    /// The largest text size, in pixels, for which cairo makes the outlines. Cairo's coordinates
    /// end at 32,768.
    static constexpr double largest_path = 30'000;

    double pixels_of(double length) const {
        double across = 1, upward = 0;
        cairo_user_to_device_distance(cairo_, &across, &upward);
        return length * std::abs(across);
    }
    void fill_outlines(const TextRun& piece, P along, double height) {
        P pen = piece.p;
        std::vector<P> outline;
        for (const char32_t character : piece.characters) {
            const fonts::Glyph& glyph = fonts::glyph(*piece.face, character);
            for (const auto& contour : glyph.contours) {
                outline.clear();
                for (const auto [x, y] : contour) {
                    outline.push_back(pen + (along * x + left_of(along) * y) * height);
                }
                chain(outline);
                cairo_close_path(cairo_);
            }
            pen = pen + along * (glyph.advance * height);
        }
        cairo_fill(cairo_);
    }
    void clip(const PlotGroup& group) {
        if (const auto& box = group.clip) {
            cairo_rectangle(cairo_, box->min.x, box->min.y, box->width(), box->height());
            cairo_clip(cairo_);
        }
        if (group.clip_polygon.empty()) return;
        chain(group.clip_polygon);
        cairo_clip(cairo_);
    }
    cairo_font_face_t* font_of(const fonts::Face& face) {
        auto found = fonts_.find(&face);
        if (found == fonts_.end()) found = fonts_.emplace(&face, open_font(face)).first;
        return found->second.get();
    }

    cairo_t* cairo_;
    PlotOptions options_;
    double thinnest_line_;
    Band band_;
    std::optional<ColorWord> color_;  // the colour that is set in cairo, if known
    const P* points_ = nullptr;
    std::map<const fonts::Face*, FontFace> fonts_;
};

/// Rows of a picture that one thread paints.
struct Rows {
    int first, count;
};

/// Paints some rows of a picture. The page fills the whole picture exactly. Returns false if cairo
/// reports an error.
bool paint_rows(Picture& picture, Rows rows, const PlotPage& page, const PlotOptions& options) {
    const int stride = picture.width * 4;
    const auto start = static_cast<std::size_t>(rows.first) * static_cast<std::size_t>(stride);
    const Surface surface(cairo_image_surface_create_for_data(
                              reinterpret_cast<unsigned char*>(picture.pixels.data()) + start,
                              CAIRO_FORMAT_RGB24, picture.width, rows.count, stride),
                          cairo_surface_destroy);
    const Context context(cairo_create(surface.get()), cairo_destroy);
    cairo_t* cairo = context.get();
    cairo_set_source_rgb(cairo, 1, 1, 1);
    cairo_paint(cairo);
    const double across = picture.width / page.width, upward = picture.height / page.height;
    cairo_translate(cairo, 0, picture.height - rows.first);
    cairo_scale(cairo, across, -upward);
    const double top = page.height - rows.first / upward;
    PagePainter(cairo, options, thinnest_line / across, {top - rows.count / upward, top})
        .paint(page);
    cairo_surface_flush(surface.get());
    return cairo_status(cairo) == CAIRO_STATUS_SUCCESS;
}

}  // namespace

Result<Picture> paint(const PlotPage& page, const PlotOptions& options, int width, int height) {
    Picture picture{width, height, {}};
    picture.pixels.resize(static_cast<std::size_t>(width) * static_cast<std::size_t>(height));
    constexpr int most_bands = 32;
    const int rows = (height + most_bands - 1) / most_bands;
    std::atomic<bool> good = true;
    tasks::for_each_index(static_cast<std::size_t>((height + rows - 1) / rows), [&](std::size_t i) {
        const int first = static_cast<int>(i) * rows;
        const Rows band{first, std::min(rows, height - first)};
        if (!paint_rows(picture, band, page, options)) good = false;
    });
    if (!good) return Failure{"The image is too big."};
    return picture;
}

Result<std::string> write_png(const PlotPage& page, const PlotOptions& options, double dpi) {
    constexpr double most_pixels = 16'000;
    const double wanted = dpi / 25.4;
    const double longest = std::max(page.width, page.height) * wanted;
    const double scale = longest > most_pixels ? wanted * most_pixels / longest : wanted;
    const auto pixels = [scale](double millimetres) {
        return std::max(1, saturate<int>(std::round(millimetres * scale)));
    };
    Result<Picture> picture = paint(page, options, pixels(page.width), pixels(page.height));
    if (!picture) return Failure{picture.reason()};
    return png_file(*picture, scale);
}

}  // namespace quv::output
