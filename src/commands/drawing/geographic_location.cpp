/*
 * Asks for a latitude, a longitude and a point, and saves the three together as the geographic
 * reference of the drawing. Nothing is written before the point is accepted, so a command that
 * stops early leaves the old reference in place.
 */
#include "model/geographic_location.h"

#include "commands/conversations.h"

namespace quv::commands {
namespace {

Talk<double> ask_degrees(const char* question, double most) {
    Prompt next = ask::number(question)
                      .within(-most, most, "Out of range. Enter decimal degrees.")
                      .else_say("Enter coordinates and pick a reference point.");
    co_return (co_await next).number();
}

}  // namespace

Conversation geographic_location(CommandStart) {
    const double latitude = co_await ask_degrees("Enter latitude in decimal degrees:", 90);
    const double longitude = co_await ask_degrees("Enter longitude in decimal degrees:", 180);
    Prompt next = ask::point("Pick geographic reference point:")
                      .else_say("Enter coordinates and pick a reference point.");
    Answer a = co_await next;
    // The reference belongs to the model, so a point picked on a sheet or in an edited block is
    // refused, and the same prompt asks again.
    while (a.here().layout || a.here().edited_block) {
        a.refuse("That point is not in model space.");
        a = co_await next;
    }
    GeographicLocation{latitude, longitude, a.point()}.save_to_drawing(a.edit());
    a.say("Geographic reference saved.");
}

}  // namespace quv::commands
