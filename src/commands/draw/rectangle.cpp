#include <array>
#include <cmath>

#include "commands/conversations.h"
#include "commands/draw/preview.h"

namespace quv::commands {
namespace {

struct Draft {
    std::optional<P> corner;
    std::optional<double> length, width;  // along the turned x and y axes
    std::optional<double> area;           // until the length is known
    double rotation = 0;
    double corner_size = 0;
    bool rounded = false;

    std::optional<Pline> build(P other) const;
    bool take(std::string_view& option, double value);
};

/// The rectangle in the quadrant of `other`; nothing when the corners don't fit.
std::optional<Pline> Draft::build(P other) const {
    if (!corner) return {};
    const P along = at_angle(rotation);
    const P way = other - *corner;
    double x = dot(way, along), y = dot(way, left_of(along));
    if (length) x = std::copysign(std::abs(*length), x);
    if (width) y = std::copysign(std::abs(*width), y);
    const double w = std::abs(x), h = std::abs(y), m = corner_size;
    if (w < 1e-10 || h < 1e-10 || 2 * m >= std::min(w, h)) return {};

    std::vector<P> local;
    std::vector<double> bulges;
    if (m == 0) {
        local = {{0, 0}, {w, 0}, {w, h}, {0, h}};
    } else {
        local = {{0, m}, {m, 0}, {w - m, 0}, {w, m}, {w, h - m}, {w - m, h}, {m, h}, {0, h - m}};
        const double quarter = std::copysign(std::tan(pi / 8), x * y);
        for (int i = 0; i < 4; ++i) {
            bulges.push_back(rounded ? quarter : 0);
            bulges.push_back(0);
        }
    }
    for (P& p : local) {
        p = *corner + along * std::copysign(p.x, x) + left_of(along) * std::copysign(p.y, y);
    }
    return Pline{local, bulges, true};
}

/// Takes the number that an option asked for and says which one asks next.
bool Draft::take(std::string_view& option, double value) {
    if (option == "Rotation") {
        rotation = value * pi / 180;
    } else if ((option == "Fillet" || option == "Chamfer") && value >= 0) {
        corner_size = value;
        rounded = option == "Fillet";
    } else if (option == "Area" && value > 0) {
        area = value;
        option = "Length";
        return true;
    } else if (option == "Length" && value > 0) {
        length = value;
        if (!area) {
            option = "Width";
            return true;
        }
        // What the corners cut off counts too, so that the finished area is right.
        const double cut = corner_size * corner_size * (rounded ? 4 - pi : 2);
        width = (*area + cut) / value;
        area.reset();
    } else if (option == "Width" && value > 0) {
        width = value;
    } else {
        return false;
    }
    option = {};
    return true;
}

constexpr std::array<std::pair<std::string_view, const char*>, 6> number_questions{{
    {"Area", "Enter area in square drawing units:"},
    {"Width", "Specify width:"},
    {"Length", "Specify length:"},
    {"Fillet", "Specify fillet radius:"},
    {"Chamfer", "Specify equal chamfer distances:"},
    {"Rotation", "Specify angle in degrees:"},
}};

Prompt next_question(const Draft& draft, std::string_view option) {
    for (const auto& [asked, text] : number_questions) {
        if (asked == option) return ask::number(text);
    }
    Prompt next = ask::point("Specify first corner or");
    next.options = {"Chamfer", "Fillet"};
    if (draft.corner) {
        next = ask::opposite_corner("Specify other corner or", *draft.corner);
        next.options = {"Area", "Dimensions", "Rotation"};
        next.preview = [draft](P cursor) { return shown(draft.build(cursor)); };
    }
    return next;
}

}  // namespace

Conversation rectangle(CommandStart) {
    Draft draft;
    std::string_view option;
    for (;;) {
        Prompt next = next_question(draft, option);
        Answer a = co_await next;
        if (const Option* chosen = std::get_if<Option>(&a.input())) {
            option = chosen->keyword;
            if (option == "Dimensions") {
                draft.area.reset();
                option = "Length";
            }
        } else if (a.number()) {
            if (!draft.take(option, *a.number())) a.refuse();
        } else if (const auto point = a.take_point()) {
            if (!draft.corner) {
                draft.corner = point;
            } else if (const auto shape = draft.build(*point)) {
                a.edit().add_new_entity(*shape);
                co_return;
            } else {
                a.refuse("Rectangle is too small for the chosen corners.");
            }
        }
    }
}

}  // namespace quv::commands
