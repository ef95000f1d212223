/*
 * Turns plotted pages into the bytes of one PDF file. A first pass over all pages collects the
 * fonts, with the characters they have to show, and the transparencies; these become shared
 * objects. A second pass writes the content stream of each page, which picks them by names such as
 * /F1 and /A255. Both passes split texts with `text_runs`, so the second finds the fonts that the
 * first registered. Gradients differ: they become objects while their page is written, and only
 * that page lists them.
 */
#include <cmath>
#include <map>
#include <set>

#include "base/fonts/font_embedding.h"
#include "base/text.h"
#include "formats/output/marks.h"
#include "formats/output/output.h"
#include "formats/output/pdf_file.h"
#include "formats/output/pdf_fonts.h"

// Writes PDF files. Each page has one content stream, whose coordinates are in millimetres.
namespace quv::output {
namespace {

constexpr double points_per_millimetre = 72 / 25.4;

/// The fonts and transparencies that the pages use. They are objects of the file that all pages
/// share.
struct Resources {
    // `characters` holds what `written_characters` returns, not the forms in the texts, so that
    // the placeholders beside ligatures are embedded, too.
    struct Font {
        fonts::FacePtr face;
        std::set<char32_t> characters;
        std::size_t number = 0;  // number of the font in the file: 1 for the name "/F1"
    };
    std::map<std::string, Font> fonts;  // by family name
    // An alpha is the top byte of a colour word: 0x80FF0000 gives 128. The opaque state is there
    // from the start, so the list of states is not empty even if nothing is drawn.
    std::set<unsigned> alphas{255};

    explicit Resources(std::span<const PlotPage> pages) {
        for (const PlotPage& page : pages) {
            for (const PlotGroup& group : page.groups) {
                for (const PlotItem& item : group.items) std::visit(*this, item);
            }
        }
        // Without any text, the default font still gives the pages a font entry. It is then
        // embedded with no characters.
        if (fonts.empty()) font_of(quv::fonts::face(quv::fonts::default_family));
        std::size_t number = 0;
        for (auto& [family, font] : fonts) font.number = ++number;
    }
    void operator()(const PlotStroke& stroke) { alphas.insert(stroke.color >> 24); }
    void operator()(const PlotFill& fill) { alphas.insert(fill.color >> 24); }
    void operator()(const PlotGradient& gradient) { alphas.insert(gradient.alpha()); }
    void operator()(const PlotText& text) {
        alphas.insert(text.color >> 24);
        for (const TextRun& piece : text_runs(text)) {
            std::set<char32_t>& characters = font_of(piece.face).characters;
            for (const char32_t form : piece.characters) {
                for (const char32_t sign : written_characters(*piece.face, form))
                    characters.insert(sign);
            }
        }
    }
    Font& font_of(const quv::fonts::FacePtr& face) {
        Font& font = fonts[quv::fonts::family_name(*face)];
        // The first face of a family stands for the whole family. Later faces with the same family
        // name only add their characters to it.
        if (!font.face) font.face = face;
        return font;
    }
};

// Red is in the lowest byte of a colour word and is written first: 0xFF0000FF gives 1, 0 and 0,
// which is red. The alpha is left out, because a PDF colour has none.
void append_channels(std::string& out, ColorWord color) {
    for (const int shift : {0, 8, 16}) {
        append_num(out, (color >> shift & 255) / 255.0);
        out += ' ';
    }
}

/// Returns the PDF function for the colours of a gradient. The colours are evenly spaced along the
/// gradient: three colours are at 0, 0.5 and 1.
std::string function_of(std::span<const ColorWord> colors) {
    std::string parts, bounds, ways;
    // `count` is the number of segments between neighbouring colours, so there must be at least
    // two colours. Three colours give two segments, the bound 0.5 and the encoding "0 1 0 1",
    // which lets each segment run through its own function from 0 to 1.
    const std::size_t count = colors.size() - 1;
    for (std::size_t i = 0; i < count; ++i) {
        parts += "<< /FunctionType 2 /Domain [0 1] /N 1 /C0 [";
        append_channels(parts, colors[i]);
        parts += "] /C1 [";
        append_channels(parts, colors[i + 1]);
        parts += "] >> ";
        if (i > 0) bounds += fmt_num(static_cast<double>(i) / static_cast<double>(count)) + ' ';
        ways += "0 1 ";
    }
    if (count == 1) return parts;
    return message("<< /FunctionType 3 /Domain [0 1] /Functions [{}] /Bounds [{}] /Encode [{}] >>",
                   parts, bounds, ways);
}

std::size_t add_pattern(PdfFile& file, const hatch::ColorRamp& ramp) {
    // The shading lies in the ramp's own unit space: along the x axis from 0 to 1, or between
    // circles around the origin with the radii `begin` and 1. The matrix then moves it to its
    // place on the page.
    const std::string shape =
        ramp.round ? message("/ShadingType 3 /Coords [0 0 {} 0 0 1]", fmt_num(ramp.begin))
                   : "/ShadingType 2 /Coords [0 0 1 0]";
    std::string matrix;
    // The matrix of a pattern counts in points of the page, although the content counts in
    // millimetres.
    const Affine& to = ramp.frame;
    // PDF expects the matrix column by column. The shift is scaled like the rest, because the
    // change to points comes after `frame`.
    for (const double value : {to.m00, to.m10, to.m01, to.m11, to.tx, to.ty})
        matrix += fmt_num(value * points_per_millimetre) + ' ';
    return file.add(
        message("<< /PatternType 2 /Matrix [{}] /Shading << {} /ColorSpace /DeviceRGB "
                "/Extend [true true] /Function {} >> >>",
                matrix, shape, function_of(ramp.colors)));
}

// A writer serves a single page: `write` moves its text out, and `patterns` is complete only after
// that call.
class ContentWriter {
  public:
    /// Gradients become objects of `file`, outside of the page's content.
    ContentWriter(PdfFile& file, const Resources& resources, const PlotOptions& options)
        : file_(file), resources_(resources), options_(options) {}

    /// Returns the entries for the gradients in the page's resources, such as "/P12 12 0 R ".
    const std::string& patterns() const { return patterns_; }

    std::string write(const PlotPage& page) {
        const double scale = points_per_millimetre;
        put(scale, 0, 0, scale, 0, 0);
        // Round line ends and joins are set before the first q, so they hold in all groups.
        out_ += "cm 1 J 1 j\n";
        for (const PlotGroup& group : page.groups) {
            // A clip can only shrink the area that is already visible. Q brings back the whole
            // page for the next group.
            out_ += "q\n";
            clip(group);
            // Items refer to points by their index in the group, so this must be set before the
            // items are visited.
            points_ = group.points.data();
            for (const PlotItem& item : group.items) std::visit(*this, item);
            out_ += "Q\n";
        }
        return std::move(out_);
    }

    void operator()(const PlotStroke& stroke) {
        if (!same_pen(stroke)) choose_pen(stroke);
        // The pen is repeated even if it is unchanged: a fill or text in between may have chosen
        // another /A state, which also sets the alpha of strokes, and Q discards the pen of the
        // previous group.
        out_ += pen_;
        const P* p = points_ + stroke.points.first;
        put(p->x, p->y);
        out_ += "m ";
        for (std::size_t i = 1; i < stroke.points.count; ++i) {
            put(p[i].x, p[i].y);
            out_ += "l ";
        }
        out_ += "S\n";
    }

    void operator()(const PlotFill& fill) {
        put_color(fill.color, "rg ");
        const P* p = points_ + fill.corners.first;
        // Three corners in a row make a triangle. All triangles share one path and one f, so a
        // transparent colour isn't painted twice along their common edges.
        for (std::size_t i = 0; i < fill.corners.count; i += 3) {
            put(p[i].x, p[i].y);
            out_ += "m ";
            put(p[i + 1].x, p[i + 1].y);
            out_ += "l ";
            put(p[i + 2].x, p[i + 2].y);
            out_ += "l h ";
        }
        out_ += "f\n";
    }

    void operator()(const PlotGradient& gradient) {
        // The object number also serves in the name, which keeps the names of patterns distinct
        // without a counter.
        const std::size_t number = add_pattern(file_, gradient.colors);
        patterns_ += message("/P{} {} ", number, reference(number));
        out_ += message("/A{} gs /Pattern cs /P{} scn ", gradient.alpha(), number);
        // All loops belong to one path, which f fills by the nonzero winding rule: a loop inside
        // another one leaves a hole if it runs the opposite way.
        for (const PointRange loop : gradient.loops) {
            std::string_view operation = "m ";
            for (std::size_t i = 0; i < loop.count; ++i) {
                const P p = points_[loop.first + i];
                put(p.x, p.y);
                out_ += std::exchange(operation, "l ");
            }
            out_ += "h ";
        }
        out_ += "f\n";
    }

    void operator()(const PlotText& text) {
        put_color(text.color, "rg\n");
        const P along = at_angle(text.rotation);
        for (const TextRun& piece : text_runs(text)) {
            const Resources::Font& font = resources_.fonts.at(fonts::family_name(*piece.face));
            out_ += "BT /F" + std::to_string(font.number) + ' ';
            put(piece.size);
            out_ += "Tf ";
            // The second axis is `along` turned by 90 degrees. If `along` is (0, 1), the matrix
            // starts with 0 1 -1 0, and the text runs upwards.
            put(along.x, along.y, -along.y, along.x, piece.p.x, piece.p.y);
            out_ += "Tm <";
            for (const char32_t form : piece.characters) {
                // The codes come from the face in `resources_`, because that is the one
                // `embed_font` puts into the file.
                for (const char32_t sign : written_characters(*font.face, form))
                    append_hex4(out_, fonts::glyph_code(*font.face, sign));
            }
            out_ += "> Tj ET\n";
        }
    }

  private:
    template <class... Numbers>
    void put(Numbers... numbers) {
        ((append_num(out_, numbers), out_ += ' '), ...);
    }
    void put_color(ColorWord color, std::string_view operation) {
        out_ += "/A" + std::to_string(color >> 24) + " gs ";
        append_channels(out_, color);
        out_ += operation;
    }

    void clip(const PlotGroup& group) {
        if (group.clip) {
            put(group.clip->min.x, group.clip->min.y, group.clip->width(), group.clip->height());
            out_ += "re W n\n";
        }
        // A second clip intersects the first, so with both set, only what lies in the rectangle
        // and in the polygon shows.
        if (group.clip_polygon.empty()) return;
        std::string_view operation = "m\n";
        for (const P p : group.clip_polygon) {
            put(p.x, p.y);
            out_ += std::exchange(operation, "l\n");
        }
        out_ += "h W n\n";
    }

    /// Whether a stroke has the same colour, width and dashes as the previous one, as most strokes
    /// do. If so, the operators in `pen_` are right for this stroke, too.
    bool same_pen(const PlotStroke& stroke) const {
        // Before the first stroke, `pen_` is empty and `last_` describes no pen that was written.
        return !pen_.empty() && last_.color == stroke.color && last_.width == stroke.width &&
               last_.dash == stroke.dash && last_.lt_scale == stroke.lt_scale &&
               last_.start == stroke.start;
    }
    void choose_pen(const PlotStroke& stroke) {
        const std::size_t start = out_.size();
        put_color(stroke.color, "RG ");
        put(stroke.width);
        out_ += "w [";
        std::string_view between;
        for (const double length : dash_lengths(stroke, options_)) {
            out_ += std::exchange(between, " ");
            append_num(out_, length);
        }
        out_ += "] ";
        put(stroke.start);
        out_ += "d\n";
        // The helpers can only append to `out_`, so the pen is built there, copied and cut off
        // again. The caller then appends it like a pen that is reused.
        pen_ = out_.substr(start);
        out_.resize(start);
        last_ = stroke;
    }

    PdfFile& file_;
    const Resources& resources_;
    PlotOptions options_;
    std::string out_, patterns_;
    const P* points_ = nullptr;
    PlotStroke last_;
    std::string pen_;
};

}  // namespace

std::string write_pdf(std::span<const PlotPage> pages, const PlotOptions& options) {
    const Resources resources(pages);
    PdfFile file;
    // The catalogue must be reserved first to become object 1, which the trailer names as the
    // root. The tree needs a number now because pages refer to it as their parent, although its
    // list of pages is known only at the end.
    const std::size_t catalog = file.reserve(), tree = file.reserve();

    std::string fonts, states;
    for (const auto& [family, font] : resources.fonts) {
        const std::size_t number = embed_font(file, *font.face, font.characters);
        fonts += message("{}/F{} {}", fonts.empty() ? "" : " ", font.number, reference(number));
    }
    for (const unsigned alpha : resources.alphas) {
        const std::string value = fmt_num(alpha / 255.0);
        // One state sets the alpha for strokes (CA) and for fills (ca), so strokes, fills and
        // texts can share it. An alpha of 128 becomes about 0.502.
        const std::size_t number =
            file.add(message("<< /Type /ExtGState /CA {} /ca {} >>", value, value));
        states += message("{}/A{} {}", states.empty() ? "" : " ", alpha, reference(number));
    }
    std::string kids;
    for (const PlotPage& page : pages) {
        ContentWriter writer(file, resources, options);
        // This must come before `patterns` is read, since writing the content is what adds the
        // gradients.
        const std::size_t content = file.add_stream(writer.write(page));
        const std::string patterns =
            writer.patterns().empty() ? "" : message("/Pattern << {}>> ", writer.patterns());
        const std::size_t number = file.add(
            message("<< /Type /Page /Parent {} /MediaBox [0 0 {} {}] /Resources << /Font << {} >> "
                    "/ExtGState << {} >> {}>> /Contents {} >>",
                    reference(tree), fmt_num(page.width * points_per_millimetre),
                    fmt_num(page.height * points_per_millimetre), fonts, states, patterns,
                    reference(content)));
        kids += (kids.empty() ? "" : " ") + reference(number);
    }
    file.put(catalog, message("<< /Type /Catalog /Pages {} >>", reference(tree)));
    file.put(tree, message("<< /Type /Pages /Kids [{}] /Count {} >>", kids, pages.size()));
    return file.finish();
}

}  // namespace quv::output
