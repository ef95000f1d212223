#include "display/scene/scene_sink.h"

#include <algorithm>
#include <cmath>

#include "base/tasks.h"

namespace quv {
namespace {

/// Returns the colour to be painted. Outside of blocks, the colour "by block" means white.
constexpr ColorWord shown(ColorWord color) { return shown_by(0xFFFFFFFF, color); }

/// The colour of wipeouts, which is that of the canvas. On paper the shader makes it white.
constexpr ColorWord mask_color = 0xFF302821;

}  // namespace

void SceneSink::Lists::clear() {
    lines.clear();
    fills.clear();
    styled.clear();
    markers.clear();
}

std::size_t SceneSink::Lists::bytes() const {
    return (lines.capacity() + fills.capacity()) * sizeof(PlainVertex) +
           styled.capacity() * sizeof(StyledLine) + markers.capacity() * sizeof(MarkerLine);
}

PlainVertex SceneSink::vertex(P p, ColorWord color, std::uint32_t look) const {
    return {static_cast<float>(p.x - origin_.x), static_cast<float>(p.y - origin_.y), color, look};
}

void SceneSink::line(P a, P b, ColorWord color) {
    const P way = b - a;
    const double square = dot(way, way);
    if (square <= longest_ * longest_) {
        piece(a, b, color);
    } else if (std::isfinite(square)) {
        long_line(a, b, std::sqrt(square), color);
    }
}

/// Adds a line of a hatch pattern, and marks its ends as ends of a hatch line. If a long line is
/// cut into pieces, only its first and its last end are marked.
void SceneSink::hatch_line(P a, P b, bool unbroken, ColorWord color) {
    const std::size_t thin = lists_.lines.size(), styled = lists_.styled.size();
    line(a, b, color);
    const LineEnd end = end_of_hatch_line(unbroken);
    if (lists_.lines.size() > thin) {
        const std::uint32_t look = PlainVertex::look_of(style_.adaptive, end);
        lists_.lines[thin].look = look;
        lists_.lines[lists_.lines.size() - 1].look = look;
    }
    if (lists_.styled.size() > styled) {
        lists_.styled[styled].set_end_at_a(end);
        lists_.styled[lists_.styled.size() - 1].set_end_at_b(end);
    }
}

void SceneSink::hatch_lines(std::span<const HatchLines> lists, ColorWord color) {
    const auto is_long = [this](const auto& line) {
        const P way = line.second - line.first;
        return !(dot(way, way) <= longest_ * longest_);
    };
    const auto has_long = [&](const HatchLines& list) {
        return std::ranges::any_of(list.lines, is_long);
    };
    if (!style_.thin() || std::ranges::any_of(lists, has_long)) {
        return DisplaySink::hatch_lines(lists, color);
    }
    std::vector<std::size_t> starts{0};
    for (const HatchLines& list : lists) {
        starts.push_back(starts.back() + 2 * list.lines.size());
    }
    PlainVertex* all = lists_.lines.add(starts.back());
    tasks::for_each_index(lists.size(), [&, color = shown(color)](std::size_t i) {
        PlainVertex* ends = all + starts[i];
        const std::uint32_t look =
            PlainVertex::look_of(style_.adaptive, end_of_hatch_line(lists[i].unbroken));
        for (const auto& [a, b] : lists[i].lines) {
            *ends++ = vertex(a, color, look);
            *ends++ = vertex(b, color, look);
        }
    });
}

/// Adds a long line in pieces. The shortest pieces lie where the line passes the origin, since the
/// view is near it. From there, each piece is about twice as long as the one before.
void SceneSink::long_line(P a, P b, double length, ColorWord color) {
    const P along = (b - a) * (1 / length);
    const double middle = std::clamp(dot(origin_ - a, along), 0.0, length);
    double reach = longest_;
    while (reach < middle) reach *= 2;
    P last = a;
    const auto cut_at = [&](double place) {
        if (!(place > 0 && place < length)) return;
        const P p = a + along * place;
        piece(last, p, color);
        last = p;
    };
    for (; reach >= longest_; reach /= 2) cut_at(middle - reach);
    cut_at(middle);
    for (reach = longest_; middle + reach < length; reach *= 2) cut_at(middle + reach);
    piece(last, b, color);
}

void SceneSink::piece(P a, P b, ColorWord color) {
    if (!style_.thin()) return styled_piece(a, b, color);
    color = shown(color);
    PlainVertex* ends = lists_.lines.add(2);
    ends[0] = vertex(a, color, style_.adaptive);
    ends[1] = vertex(b, color, style_.adaptive);
}

void SceneSink::styled_piece(P a, P b, ColorWord color) {
    if (!has_pen_ || a != pen_) drawn_ = 0;
    const P from = a - origin_, to = b - origin_;
    *lists_.styled.add(1) = {static_cast<float>(from.x),
                             static_cast<float>(from.y),
                             static_cast<float>(to.x),
                             static_cast<float>(to.y),
                             static_cast<float>(drawn_),
                             static_cast<float>(std::max(style_.lt_scale, 1e-9)),
                             style_.word(),
                             shown(color)};
    drawn_ += distance(a, b);
    pen_ = b;
    has_pen_ = true;
}

void SceneSink::marker_line(P at, P from, P to, double, ColorWord color) {
    *lists_.markers.add(1) = marker(at - origin_, from, to, style_.word(), shown(color));
}

void SceneSink::mask_triangle(P a, P b, P c) {
    PlainVertex* corners = lists_.fills.add(3);
    corners[0] = vertex(a, mask_color, adapts::like_ground);
    corners[1] = vertex(b, mask_color, adapts::like_ground);
    corners[2] = vertex(c, mask_color, adapts::like_ground);
}

void SceneSink::triangle(P a, P b, P c, ColorWord color) {
    // The colour white, without its alpha. White areas become black on paper (`like_foreground`).
    // Areas of other colours keep their colour.
    constexpr ColorWord white = 0xFFFFFF;
    color = shown(color);
    const bool stays = style_.adaptive == adapts::like_foreground && (color & white) != white;
    const std::uint32_t adaptive = stays ? adapts::never : style_.adaptive;
    PlainVertex* places = lists_.fills.add(3);
    for (const P corner : {a, b, c}) *places++ = vertex(corner, color, adaptive);
}

void SceneSink::shaded_triangle(const P (&corners)[3], const ColorWord (&colors)[3]) {
    PlainVertex* places = lists_.fills.add(3);
    for (int i = 0; i < 3; ++i) places[i] = vertex(corners[i], shown(colors[i]), 0);
}

}  // namespace quv
