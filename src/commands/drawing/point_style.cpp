#include "base/json.h"
#include "base/numbers.h"
#include "base/text.h"
#include "commands/conversations.h"

// How points look, and where on Earth one of them lies.
namespace quv::commands {

Conversation point_style(CommandStart) {
    Prompt next = ask::option("Point style", {"Dot", "Cross", "X", "Circle", "Square", "Size"})
                      .enter_ends()
                      .else_say("Choose a style or Size.");
    Answer a = co_await next;
    if (!a.chose("Size")) {
        const std::string style = ascii_lower(a.option());
        a.edit().set_setting("ptype", style);
        co_return a.say(message("Points are drawn as {}.", style));
    }
    next = ask::number("Point size in pixels (2 to 60):")
               .enter_ends()
               .else_say("Choose a style or Size.");
    a = co_await next;
    a.edit().set_setting("psize", json_number(std::clamp(std::trunc(a.number()), 2.0, 60.0)));
}

namespace {

Talk<double> ask_degrees(const char* question, double most) {
    Prompt next = ask::text(question).else_say("Enter coordinates and pick a reference point.");
    for (;;) {
        Answer a = co_await next;
        const auto degrees = parse_number(trim(a.text()));
        if (degrees && std::abs(*degrees) <= most) co_return *degrees;
        a.refuse("Out of range. Enter decimal degrees.");
    }
}

}  // namespace

Conversation geographic_location(CommandStart) {
    const double latitude = co_await ask_degrees("Enter latitude in decimal degrees:", 90);
    const double longitude = co_await ask_degrees("Enter longitude in decimal degrees:", 180);
    Prompt next = ask::point("Pick geographic reference point:")
                      .else_say("Enter coordinates and pick a reference point.");
    Answer a = co_await next;
    while (a.here().layout || a.here().edited_block) {
        a.refuse("That point isn't in model space.");
        a = co_await next;
    }
    a.edit().set_setting("geographicLocation", {{"latitude", json_number(latitude)},
                                                {"longitude", json_number(longitude)},
                                                {"x", json_number(a.point().x)},
                                                {"y", json_number(a.point().y)}});
    a.say("Geographic reference saved.");
}

}  // namespace quv::commands
