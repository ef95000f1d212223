#pragma once

#include <string>
#include <vector>

#include "model/document.h"

namespace quv {

class App;

/// The dialog that copies layouts of another drawing into this one.
struct InsertLayouts {
    Document from;
    struct Choice {
        std::string name;
        bool picked = true;
    };
    std::vector<Choice> choices;  // one for each layout of `from`
};

namespace insert_layouts {

/// Asks the user for a drawing, reads it, and opens the dialog with its layouts.
void choose_template(App& app);
void insert(App& app, const InsertLayouts& chosen);

}  // namespace insert_layouts
}  // namespace quv
