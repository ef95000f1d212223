#pragma once

#include <functional>
#include <string>

namespace quv {

class App;

/// A dialog with something to read, "OK" and "Cancel".
struct Notice {
    std::string title, text;
    std::function<void(App&)> then;  // after "OK"
    /// Then Enter means "Cancel": whoever goes on typing hasn't read the question.
    bool loses_work = false;
};

}  // namespace quv
