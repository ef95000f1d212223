#pragma once

namespace quv {

class App;

/// What takes the place of the drawing while a new beginning is sought.
struct StartPage {
    bool open = false;
};

namespace start_page {

void open(App& app);

}  // namespace start_page
}  // namespace quv
