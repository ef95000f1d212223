#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/json.h"
#include "base/result.h"
#include "platform/web.h"

namespace quv {

class App;

/// The dialog in which the user rates the program.
struct Survey {
    unsigned rating = 0;  // 1 to 5 stars; 0: not chosen yet
    /// The features that the user has tried, such as "Layers", in the order in which he has ticked
    /// them.
    std::vector<std::string> tried;
    std::optional<std::string> broken, again;
    std::string comment;
    bool send_device = false;

    std::string error;  // why the survey could not be sent
    bool sending = false;
};

namespace survey {

/// Data about the computer, which are sent only if the user agrees.
struct Device {
    std::string program;          // name and version, such as "quvCAD 2027"
    float width = 0, height = 0;  // size of the screen in points; 0: unknown
    float pixels_per_point = 1;
};

/// Returns the message that is sent to the server.
Json payload(const Survey& answers, const Device& device);
/// Returns whether the server has accepted the survey, or else a message that tells why not.
Outcome outcome(const Result<platform::WebAnswer>& answer);

/// Sends the answers of the open dialog in the background. The dialog closes once the server has
/// accepted them.
void send(App& app, const Device& device);

}  // namespace survey
}  // namespace quv
