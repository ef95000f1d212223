#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/json.h"
#include "base/result.h"
#include "platform/web.h"

namespace quv {

class App;

/// The dialog that asks for the user's opinion.
struct Survey {
    unsigned rating = 0;             // 1 to 5 stars; 0: not yet
    std::vector<std::string> tried;  // in the order in which they were chosen
    std::optional<std::string> broken, again;
    std::string comment;
    bool send_device = false;

    std::string error;  // why it was not sent
    bool sending = false;
};

namespace survey {

/// What is told about the computer, if the user wants it.
struct Device {
    std::string program;          // "quvCAD 2027"
    float width = 0, height = 0;  // of the screen, in points; 0: unknown
    float pixels_per_point = 1;
};

/// What the server is sent.
Json payload(const Survey& answers, const Device& device);
/// How it took it.
Outcome outcome(const Result<platform::WebAnswer>& answer);

/// In the background; the dialog stays open until it is done.
void send(App& app, const Device& device);

}  // namespace survey
}  // namespace quv
