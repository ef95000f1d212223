#include "app/app.h"

#include "model/layout.h"

namespace quv {

App::App() : options(app::load_statusbar_settings()) {
    say("Welcome to quvCAD for Windows (native). Type a command like L for LINE or C for CIRCLE.");
    drawings.push_back(std::make_unique<Drawing>());
    layout::default_layouts(drawing().doc);
    drawing().scene.rebuild(drawing().doc, {.fixed_tolerance = 0.1}, toggles);
}

App::~App() = default;

}  // namespace quv
