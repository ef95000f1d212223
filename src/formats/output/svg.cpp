/*
 * Turns a finished page into the text of one SVG document. `write` puts out the header and the
 * mirroring group, then `write_group` visits the items of each group, and the overload of
 * `operator()` for the item's type appends its element. Strokes, fills and gradients hold only
 * ranges into the points of their group, so `points_` must be set before a group's items are
 * visited. Everything is appended to one string, in painting order.
 */
#include <algorithm>
#include <cmath>

#include "base/text.h"
#include "formats/output/marks.h"
#include "formats/output/output.h"

// Writes SVG files. SVG has a y axis that points downwards. A group around the whole content
// mirrors this axis, so all coordinates inside are those of the page.
namespace quv::output {
namespace {

// Works byte by byte, which is correct for UTF-8 too, as the bytes of longer characters never
// equal an ASCII character. Apostrophes stay as they are, so attribute values must stand in double
// quotes.
std::string xml_escape(std::string_view text) {
    std::string escaped;
    for (const char c : text) {
        switch (c) {
            case '&':
                escaped += "&amp;";
                break;
            case '<':
                escaped += "&lt;";
                break;
            case '>':
                escaped += "&gt;";
                break;
            case '"':
                escaped += "&quot;";
                break;
            default:
                escaped += c;
        }
    }
    return escaped;
}

/// Whether XML allows a character. One forbidden character would make the whole file unreadable.
bool xml_allows(char32_t c) { return (c >= 0x20 || c == '\t') && c != 0xFFFE && c != 0xFFFF; }

// Drops the characters that XML forbids. The result is not escaped yet.
std::string text_of(const std::u32string& characters) {
    std::string text;
    for (const char32_t character : characters) {
        if (xml_allows(character)) append_utf8(text, character);
    }
    return text;
}

/// Returns the value for an attribute that names a font. Names such as "Press Start 2P", where a
/// word doesn't begin with a letter, need quotes.
std::string family_attribute(const std::string& family) {
    const auto words = split(family, ' ');
    // The test for an empty word must come first, because `front` needs a character. The cast is
    // needed because `isalpha` is undefined for negative values.
    const bool plain = std::ranges::none_of(words, [](std::string_view word) {
        return word.empty() || !(std::isalpha(static_cast<unsigned char>(word.front())));
    });
    return xml_escape(plain ? family : "'" + family + "'");
}

// The lowest byte of a colour is red, so 0xFF3366CC becomes "#cc6633". The highest byte, the
// opacity, is left out, and callers write it as an attribute of its own.
std::string hex_color(ColorWord color) {
    std::string text = "#";
    for (const int shift : {4, 0, 12, 8, 20, 16}) text += "0123456789abcdef"[color >> shift & 15];
    return text;
}

/// Returns the attributes that fix the length of a text. Without them it could be longer or shorter
/// than on the screen, because SVG viewers apply kerning or have another font.
std::string length_attributes(const TextRun& piece, double height) {
    if (piece.characters.size() < 2) return {};
    // Advances are relative to the text height: two characters with an advance of 0.6 at height 5
    // give a length of 6.
    double length = 0;
    for (const char32_t character : piece.characters)
        length += fonts::glyph(*piece.face, character).advance * height;
    return message(" textLength=\"{}\" lengthAdjust=\"spacingAndGlyphs\"", fmt_num(length));
}

class SvgWriter {
  public:
    SvgWriter(const PlotPage& page, const PlotOptions& options) : page_(page), options_(options) {}

    std::string write(std::optional<ColorWord> background) {
        const std::string width = fmt_num(page_.width), height = fmt_num(page_.height);
        out_ = message(
            "<svg xmlns=\"http://www.w3.org/2000/svg\" width=\"{}mm\" height=\"{}mm\" "
            "viewBox=\"0 0 {} {}\">\n",
            width, height, width, height);
        if (background) {
            out_ += message("<rect width=\"100%\" height=\"100%\" fill=\"{}\"/>\n",
                            hex_color(*background));
        }
        // The matrix maps y to height - y, so on a page 297 mm high, y = 10 lands 287 mm below the
        // top. Strokes set no fill of their own and rely on the "none" given here, since SVG would
        // otherwise fill their paths with black.
        out_ += message(
            "<g transform=\"matrix(1 0 0 -1 0 {})\" stroke-linecap=\"round\" "
            "stroke-linejoin=\"round\" fill=\"none\">\n",
            height);
        for (std::size_t i = 0; i < page_.groups.size(); ++i) write_group(page_.groups[i], i);
        // This moves the text out of the writer, so `write` can be called only once per writer.
        return std::move(out_ += "</g>\n</svg>\n");
    }

    void operator()(const PlotStroke& stroke) {
        out_ += "<path d=\"";
        chain({points_ + stroke.points.first, stroke.points.count});
        out_ += "\" stroke=\"" + hex_color(stroke.color) + "\" stroke-opacity=\"";
        append_num(out_, (stroke.color >> 24) / 255.0);
        out_ += "\" stroke-width=\"";
        append_num(out_, stroke.width);
        const std::vector<double> dashes = dash_lengths(stroke, options_);
        // Each attribute is closed by whatever follows it. The first dash therefore closes the
        // width and opens the dash list, and without dashes the list is missing altogether.
        for (std::size_t i = 0; i < dashes.size(); ++i) {
            out_ += i == 0 ? "\" stroke-dasharray=\"" : " ";
            append_num(out_, dashes[i]);
        }
        // `PlotSink` also counts the pieces that it leaves out. A dashed line that comes back onto
        // the paper 12 mm after its beginning gets the offset 12, so its dashes stay in place.
        if (stroke.start > 0) out_ += "\" stroke-dashoffset=\"" + fmt_num(stroke.start);
        out_ += "\"/>\n";
    }

    void operator()(const PlotFill& fill) {
        out_ += "<path d=\"";
        // All triangles go into one path, so a translucent fill isn't darker where they touch or
        // overlap. The number of corners must be a multiple of 3.
        for (std::size_t i = 0; i < fill.corners.count; i += 3) {
            chain({points_ + fill.corners.first + i, 3});
            out_ += 'Z';
        }
        out_ += "\" fill=\"" + hex_color(fill.color) + "\" fill-opacity=\"";
        append_num(out_, (fill.color >> 24) / 255.0);
        out_ += "\"/>\n";
    }

    // The stops of the ramp have no opacity, so a single value applies to the whole area.
    void operator()(const PlotGradient& gradient) {
        const std::string name = "g" + std::to_string(gradients_++);
        write_ramp(gradient.colors, name);
        out_ += "<path d=\"";
        for (const PointRange loop : gradient.loops) {
            chain({points_ + loop.first, loop.count});
            out_ += 'Z';
        }
        out_ += "\" fill=\"url(#" + name + ")\" fill-opacity=\"";
        append_num(out_, gradient.alpha() / 255.0);
        out_ += "\"/>\n";
    }

    void operator()(const PlotText& text) {
        const P along = at_angle(text.rotation);
        const unsigned alpha = text.color >> 24;
        const std::string opacity =
            alpha < 255 ? " fill-opacity=\"" + fmt_num(alpha / 255.0) + '"' : std::string();
        for (const TextRun& piece : text_runs(text)) {
            const std::string content = text_of(piece.stored);
            out_ += "<text transform=\"matrix(";
            // The second column is the upward direction of the text, reversed. This cancels the
            // mirroring of the outer group, which would otherwise turn the letters upside down.
            // Unrotated text gets 1 0 0 -1 and its position.
            for (const double value : {along.x, along.y, along.y, -along.x, piece.p.x}) {
                append_num(out_, value);
                out_ += ' ';
            }
            append_num(out_, piece.p.y);
            // By default, SVG viewers remove blanks at both ends of a text and merge successive
            // ones.
            const bool blanks = content.starts_with(' ') || content.ends_with(' ') ||
                                content.find("  ") != content.npos;
            out_ += message(
                ")\" font-family=\"{}\" font-size=\"{}\" fill=\"{}\" "
                "stroke=\"none\"{}{}{}>{}</text>\n",
                family_attribute(fonts::family_name(*piece.face)), fmt_num(piece.size),
                hex_color(text.color), opacity, length_attributes(piece, text.height),
                blanks ? " xml:space=\"preserve\"" : "", xml_escape(content));
        }
    }

  private:
    /// Appends points in the form "M10 10L20 10L20 20".
    void chain(std::span<const P> points) {
        char operation = 'M';
        for (const P p : points) {
            out_ += std::exchange(operation, 'L');
            append_num(out_, p.x);
            out_ += ' ';
            append_num(out_, p.y);
        }
    }

    // The gradient is defined in a unit space, from 0 to 1 on the x axis or as the unit circle.
    // `ramp.frame` maps this space to the page.
    void write_ramp(const hatch::ColorRamp& ramp, const std::string& name) {
        const std::string kind = ramp.round ? "radialGradient" : "linearGradient";
        out_ += message(
            "<{} id=\"{}\" gradientUnits=\"userSpaceOnUse\" {} gradientTransform=\"matrix(", kind,
            name, ramp.round ? "cx=\"0\" cy=\"0\" r=\"1\"" : "x1=\"0\" y1=\"0\" x2=\"1\" y2=\"0\"");
        const Affine& to = ramp.frame;
        for (const double value : {to.m00, to.m10, to.m01, to.m11, to.tx}) {
            append_num(out_, value);
            out_ += ' ';
        }
        append_num(out_, to.ty);
        out_ += ")\">";
        // Spreads the colours evenly from `begin` to 1: five colours from 0.2 get the offsets 0.2,
        // 0.4, 0.6, 0.8 and 1. There must be at least two colours, or the divisor is 0. `PlotSink`
        // ensures this by turning gradients of a single colour into plain fills.
        const double step = (1 - ramp.begin) / static_cast<double>(ramp.colors.size() - 1);
        double place = ramp.begin;
        for (const ColorWord color : ramp.colors) {
            out_ += message("<stop offset=\"{}\" stop-color=\"{}\"/>", fmt_num(place),
                            hex_color(color));
            place += step;
        }
        out_ += "</" + kind + ">\n";
    }

    // The polygon's group lies inside the rectangle's, so items show only where both clips allow
    // it. A group without a rectangle still gets a plain element, which keeps the last closing tag
    // valid in either case.
    void write_group(const PlotGroup& group, std::size_t number) {
        points_ = group.points.data();
        if (const auto& clip = group.clip) {
            out_ += message(
                "<clipPath id=\"c{}\"><rect x=\"{}\" y=\"{}\" width=\"{}\" height=\"{}\"/>"
                "</clipPath><g clip-path=\"url(#c{})\">\n",
                number, fmt_num(clip->min.x), fmt_num(clip->min.y), fmt_num(clip->width()),
                fmt_num(clip->height()), number);
        } else {
            out_ += "<g>\n";
        }
        if (!group.clip_polygon.empty()) {
            out_ += message("<clipPath id=\"p{}\"><path d=\"", number);
            chain(group.clip_polygon);
            out_ += message("Z\"/></clipPath><g clip-path=\"url(#p{})\">\n", number);
        }
        for (const PlotItem& item : group.items) std::visit(*this, item);
        if (!group.clip_polygon.empty()) out_ += "</g>\n";
        out_ += "</g>\n";
    }

    const PlotPage& page_;
    PlotOptions options_;
    const P* points_ = nullptr;
    // Runs on across all groups, because ids must be unique in the whole document.
    std::size_t gradients_ = 0;
    std::string out_;
};

}  // namespace

// `options` affects only the dashes here, as colours and widths are written as the page has them.
// Without a background, the page stays transparent.
std::string write_svg(const PlotPage& page, const PlotOptions& options,
                      std::optional<ColorWord> background) {
    return SvgWriter(page, options).write(background);
}

}  // namespace quv::output
