#include "formats/output/marks.h"

#include <charconv>
#include <cmath>
#include <limits>

#include "base/fonts/text_order.h"
#include "base/text.h"
#include "display/tess/parts.h"
#include "model/appearance.h"

namespace quv::output {
namespace {

/// Limits for the length of a dash pattern, in millimetres. Lines with a shorter or longer pattern
/// become continuous. A viewer would draw millions of very short dashes, too small to be seen. A
/// very long pattern would show no gap on any paper.
constexpr double shortest_pattern = 0.01, longest_pattern = 1e6;

/// Keeps the gaps of a wide line visible. Each dash has round ends, which make it longer by the
/// width of the line, and the gaps shorter. If less than half of the narrowest gap would remain,
/// this function shortens the dashes by the width of the line. With their round ends, they then
/// have their usual length, and so have the gaps.
void make_room_for_ends(std::vector<double>& lengths, double width) {
    constexpr double least_dash = 0.1;  // a shortened dash keeps at least this share of its length
    double narrowest = std::numeric_limits<double>::infinity();
    for (std::size_t gap = 1; gap < lengths.size(); gap += 2)
        narrowest = std::min(narrowest, lengths[gap]);
    if (width <= narrowest / 2) return;
    for (std::size_t i = 0; i < lengths.size(); i += 2) {
        lengths[i] = std::max(lengths[i] - width, least_dash * lengths[i]);
        lengths[i + 1] += width;
    }
}

}  // namespace

void append_num(std::string& out, double value) {
    char text[400];
    char* end = std::to_chars(text, text + sizeof text, value, std::chars_format::fixed, 6).ptr;
    while (end[-1] == '0') --end;
    if (end[-1] == '.') --end;
    const std::string_view number(text, static_cast<std::size_t>(end - text));
    out += number == "-0" ? "0" : number;
}

std::string fmt_num(double value) {
    std::string text;
    append_num(text, value);
    return text;
}

std::vector<double> dash_lengths(const PlotStroke& stroke, const PlotOptions& options) {
    std::vector<double> lengths;
    if (stroke.dash >= LINETYPES.size()) return lengths;
    double pattern = 0;
    for (const float dash : LINETYPES[stroke.dash].dashes) {
        lengths.push_back(static_cast<double>(dash) * dash_unit * options.lt_scale *
                          stroke.lt_scale);
        pattern += lengths.back();
    }
    if (!(pattern >= shortest_pattern && pattern <= longest_pattern)) return {};
    make_room_for_ends(lengths, stroke.width);
    return lengths;
}

std::vector<TextRun> text_runs(const PlotText& text) {
    std::vector<TextRun> pieces;
    const fonts::FacePtr face = fonts::face(text.font);
    const P along = at_angle(text.rotation);
    P line_start = text.p;
    for (std::string_view line : split(text.text, '\n')) {
        if (line.ends_with('\r')) line.remove_suffix(1);
        const double width = fonts::line_width(text.font.view(), line, text.height);
        const double before = text.align == TextAlign::Left     ? 0
                              : text.align == TextAlign::Center ? width / 2
                                                                : width;
        for (fonts::Run& run : fonts::runs(face, line)) {
            pieces.push_back({run.face, line_start + along * (run.start * text.height - before),
                              fonts::font_size_for_height(*run.face, text.height),
                              std::move(run.characters), std::move(run.stored)});
        }
        line_start = line_start + Text::next_line_offset(text.rotation, text.height);
    }
    return pieces;
}

std::size_t count_boxes(const PlotPage& page) {
    std::size_t boxes = 0;
    for (const PlotGroup& group : page.groups) {
        for (const PlotItem& item : group.items) {
            const auto* text = std::get_if<PlotText>(&item);
            if (!text) continue;
            const fonts::FacePtr face = fonts::face(text->font);
            each_shown(text->text, [&](char32_t form) {
                const fonts::Glyph& glyph = fonts::glyph(*face, form);
                if (glyph.number == 0 && !glyph.contours.empty()) ++boxes;
            });
        }
    }
    return boxes;
}

}  // namespace quv::output
