#include "model/geographic_location.h"

#include "base/numbers.h"
#include "base/text.h"
#include "commands/conversations.h"

namespace quv::commands {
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
    GeographicLocation{latitude, longitude, a.point()}.save_to_drawing(a.edit());
    a.say("Geographic reference saved.");
}

}  // namespace quv::commands
