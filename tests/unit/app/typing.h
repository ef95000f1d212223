#pragma once

#include "app/app.h"
#include "app/input/command_line.h"

namespace quv {

/// A program (`App`) for tests. `type` enters lines as if they were typed into the command line.
struct Typing {
    App app;
    Document& doc() { return app.space().doc; }

    void type(std::initializer_list<std::string_view> lines) {
        for (std::string_view line : lines) {
            app.command_line->input = line;
            command_line::submit(app);
        }
    }
    /// Clicks on an object. Returns the first message that follows, or an empty text if there is
    /// none.
    std::string pick(EntityIndex index, P at = {}) {
        const std::size_t before = app.log.size();
        app.feed(PickedObject{index, at});
        return before < app.log.size() ? app.log[before].text : std::string();
    }
    template <class Shape>
    const Shape* shape(std::size_t index) {
        const Entity* entity = doc().entity(index);
        return entity ? entity->as<Shape>() : nullptr;
    }
    const std::string& last_line() const { return app.log.back().text; }
};

}  // namespace quv
