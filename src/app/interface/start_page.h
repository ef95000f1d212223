#pragma once

namespace quv {

class App;

/// The start page, which covers the drawing. It offers to open a new or an existing drawing.
struct StartPage {
    bool open = false;
};

namespace start_page {

void open(App& app);

}  // namespace start_page
}  // namespace quv
