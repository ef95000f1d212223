#include "app/app.h"

#include "app/input/app_commands.h"
#include "model/layout.h"

namespace quv {

App::App() : options(app::load_statusbar_settings()) {
    put_app_commands();
    say("Welcome to quvCAD for Windows (native). Type a command like L for LINE or C for CIRCLE.");
    drawings.push_back(std::make_unique<Drawing>());
    layout::default_layouts(space().doc);
    space().scene.rebuild(space().doc, {.fixed_tolerance = 0.1}, toggles);
}

App::~App() = default;

}  // namespace quv
