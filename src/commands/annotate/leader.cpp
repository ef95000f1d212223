#include <cmath>

#include "commands/annotate/writing.h"
#include "commands/conversations.h"
#include "commands/draw/preview.h"
#include "model/styles/dim_style.h"

// The commands that draw leaders and centre marks. Texts and arrows have the sizes of the current
// dimension style.
namespace quv::commands {
namespace {

/// Adds a short horizontal line to the end of a leader. The text of the leader stands beside this
/// line.
std::vector<P> points_with_landing(std::vector<P> points, double landing) {
    if (points.size() < 2) return points;
    const P end = points.back(), before = points[points.size() - 2];
    if (std::abs(end.y - before.y) < 1e-9) return points;
    points.push_back({end.x + (end.x >= before.x ? landing : -landing), end.y});
    return points;
}

/// Returns the prompt for the next point of a leader. If the leader has two points already, the
/// user can press Enter to go on to the text.
Prompt ask_leader_point(const std::vector<P>& points) {
    if (points.empty()) return ask::point("Specify leader arrowhead location:").enter_ends();
    if (points.size() == 1) {
        return ask::point("Specify leader landing location:").from(points.back()).enter_ends();
    }
    return ask::point("Specify next point or press Enter for text:").from(points.back()).or_enter();
}

}  // namespace

Conversation leader(CommandStart start) {
    const DimStyle style = DimStyle::resolve(start.document.settings, nullptr);
    const double landing = style.arrow_size * style.scale;
    const double text_height = style.text_height * style.scale;
    std::vector<P> points;
    while (points.size() < 3) {
        Prompt next = ask_leader_point(points);
        next.preview = [&](P cursor) -> std::vector<Geom> {
            if (points.empty()) return {};
            std::vector<P> there = points;
            there.push_back(cursor);
            return preview_shapes(
                Leader{points_with_landing(std::move(there), landing), {}, text_height});
        };
        next.enter_adds_preview = points.size() > 1;
        Answer a = co_await next;
        if (a.enter()) break;
        points.push_back(a.point());
    }
    Prompt ask_text = ask::drawing_text("Enter text (type \\P for a new line):").with_default("");
    ask_text.edit_text = "";
    // The question in the "Text editor" window doesn't mention \P, because Enter begins a new line
    // in this window.
    ask_text.edit_prompt = "Enter text:";
    ask_text.enter_adds_preview = true;
    Answer a = co_await ask_text;
    a.edit().add_new_entity(Leader{points_with_landing(points, landing), a.text(), text_height});
    if (!a.text().empty()) tell_of_dimension_text(a, text_height);
}

Conversation center_mark(CommandStart) {
    Prompt next = ask::object("Select circle or arc to add a center mark (Enter to finish):")
                      .that_is({pick::a<Circle, Arc, Donut>("Pick a circle or arc.")})
                      .enter_ends();
    for (;;) {
        Answer a = co_await next;
        const Circle* circle = a.entity().as<Circle>();
        const Arc* arc = a.entity().as<Arc>();
        const Donut* donut = a.entity().as<Donut>();
        const P center = circle ? circle->c : arc ? arc->c : donut->c;
        const double radius = circle ? circle->r : arc ? arc->r : donut->ro;
        const DimStyle style = DimStyle::resolve(a.document().settings, nullptr);
        const double half = radius + 1.4 * style.text_height * style.scale;
        for (const P way : {P{half, 0}, P{0, half}}) {
            Entity line = a.edit().new_entity(Line{center - way, center + way});
            line.lt = linetype::index_from_name("Center");
            a.edit().add_entity(std::move(line));
        }
    }
}

}  // namespace quv::commands
