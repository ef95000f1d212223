#pragma once

#include <string>
#include <vector>

namespace quv {

class App;

/// What takes the place of the drawing while a new beginning is sought.
struct StartPage {
    bool open = false;
    std::vector<std::string> recent;  // drawings, as they were listed when it opened
};

namespace start_page {

void open(App& app);

}  // namespace start_page
}  // namespace quv
