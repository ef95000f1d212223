#pragma once

#include <functional>
#include <string>

namespace quv {

class App;

/// A dialog that shows a text and the buttons "OK" and "Cancel".
struct Notice {
    std::string title, text;
    std::function<void(App&)> then;  // called after "OK"
    /// Whether "OK" discards work of the user. Then Enter presses "Cancel", because a user who goes
    /// on typing hasn't read the question.
    bool loses_work = false;
};

}  // namespace quv
