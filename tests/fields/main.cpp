#include <algorithm>
#include <cmath>
#include <iostream>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <tuple>
#include <vector>

#include "app/files/file_chooser.h"
#include "app/online/survey.h"
#include "base/text.h"
#include "session/sandbox.h"
#include "session/session.h"
#include "ui/toolkit/fields.h"
#include "ui/toolkit/widget_notes.h"

// Types into every field of the window and ends the typing with a click on another widget. Checks
// that no widget has moved before the click is handled. Otherwise, the user would press something
// else than intended.
//
//     typed_fields [PLACE]
//
// If a place is named, such as a dialog, tries only this place and prints everything that happens.
namespace quv {
namespace {

// clang-format off
/// The script that begins each trial. It draws objects of most kinds.
const std::vector<std::string_view> drawing{
    "LINE", "0,0", "40,0", "",
    "CIRCLE", "20,20", "5",
    "ARC", "0,60", "5,65", "10,60",
    "TEXT", "0,30", "5", "0", "Plan", "",
    "PLINE", "0,40", "20,40", "30,50", "",
    "CIRCLE", "90,30", "5", "BLOCK", "Door", "90,30", "!drag 80 20 100 40", "",
    "DIMLINEAR", "0,0", "40,0", "0,75",
    "DIMLINEAR", "0,0", "30,0", "0,80",
    "RECTANG", "50,0", "70,20", "HATCH", "60,10", "",
    "RECTANG", "50,40", "60,42", "ARRAYRECT", "!click 50 41", "", "",
    "TABLE", "", "", "", "", "", "100,60",
};

struct Place {
    std::string_view name;
    std::vector<std::string_view> way;
    void (*open)(App&) = nullptr;
};
const std::vector<Place> places{
    {"palette of everything", {"PROPERTIES", "!key Ctrl+A"}},
    {"palette of a line", {"PROPERTIES", "!click 10 0"}},
    {"palette of a circle", {"PROPERTIES", "!click 25 20"}},
    {"palette of an arc", {"PROPERTIES", "!click 5 65"}},
    {"palette of a text", {"PROPERTIES", "!click 2 32"}},
    {"palette of a polyline", {"PROPERTIES", "!click 10 40"}},
    {"palette of a block", {"PROPERTIES", "!click 95 30"}},
    {"palette of an array", {"PROPERTIES", "!click 50 41"}},
    {"palette of a dimension", {"PROPERTIES", "!click 10 75"}},
    {"palette of a hatch", {"PROPERTIES", "!click 60 10"}},
    {"palette of a table", {"PROPERTIES", "!click 100 55"}},
    {"quick properties", {"!key Ctrl+Shift+P", "!click 25 20"}},
    {"layer list", {"!key Ctrl+1", "!press Switch Palette", "!press Layer List"}},
    {"options of a layer",
     {"!key Ctrl+1", "!press Switch Palette", "!press Layer List", "!press +  New layer",
      "!press +  New layer", "!press Layer options #3"}},
    {"block list", {"!key Ctrl+1", "!press Switch Palette", "!press Blocks"}},
    {"layers", {"LAYER"}},
    {"name of a layer",
     {"LAYER", "!press New Layer", "!type Roof", "!press Refresh", "!press New Layer"}},
    {"name of a filter",
     {"LAYER", "!press New Group Filter", "!press New Group Filter", "!press Group Filter1 right",
      "!press Rename"}},
    {"calculator", {"QUICKCALC"}},
    {"mixed color", {"LAYER", "!press Color", "!press True color (RGB)"}},
    {"tab of a hatch", {"!click 60 10"}},
    {"tab of a gradient", {"!click 60 10", "!set Hatch Type=Gradient"}},
    {"tab of a dimension", {"!click 10 75"}},
    {"tab of dimensions", {"!click 10 75", "!click 10 80"}},
    {"tab of a text", {"!click 2 32"}},
    {"name of a layout", {"!press Layout1 right", "!press Rename..."}},
    {"units", {"UNITS"}},
    {"drafting settings", {"DSETTINGS"}},
    {"plot", {"PLOT", "!press PNG"}},
    {"publish", {"PUBLISH"}},
    {"text styles", {"STYLE"}},
    {"dimension styles", {"DIMSTYLE"}},
    {"layer filter", {"LAYER", "!press New Property Filter"}},
    {"layer states", {"LAYER", "!press Layer States"}},
    {"text editor", {"MTEXT", "0,0", "60,40"}},
    {"quick select", {"QSELECT"}},
    {"tool search", {"!key Ctrl+K"}},
    {"survey", {}, [](App& app) { app.dialogs.open(Survey()); }},
    {"file chooser", {}, [](App& app) {
         file_chooser::open(app, FileChooser({.title = "Open"}, [](App&, const auto&) {}));
     }},
};
// clang-format on

/// Texts to type: a name that sorts to the end of a list, a number, a text that is neither a name
/// nor a number, and an empty text.
constexpr std::string_view texts[]{"zz", "7", "?/:", ""};
constexpr std::string_view keys_without_meaning[]{"Ctrl+B", "Ctrl+Shift+K", "F4"};

bool is_same_place(const ScreenRect& a, const ScreenRect& b) {
    return std::abs(a.left - b.left) + std::abs(a.top - b.top) < 0.5f;
}

/// The places of all widgets in view, by window, kind and label. Widgets that only show text are
/// left out if they are in another window than the field, since they may be messages that scroll.
using Layout = std::map<std::tuple<std::uint32_t, int, std::string>, std::vector<ScreenRect>>;
Layout layout_around(const ui::Widget& field) {
    Layout found;
    for (const ui::Widget& widget : ui::visible_widgets()) {
        const bool counts = widget.kind != ui::Widget::Text || widget.window == field.window;
        if (counts && !widget.hidden)
            found[{widget.window, widget.kind, widget.label}].push_back(widget.place);
    }
    return found;
}

/// Returns the label of the first widget that has moved, if any. Ignores widgets that have appeared
/// or disappeared.
std::optional<std::string> find_moved(const Layout& before, const Layout& now) {
    for (const auto& [widget, old] : before) {
        const auto found = now.find(widget);
        if (found != now.end() && found->second.size() == old.size() &&
            !std::ranges::equal(old, found->second, is_same_place))
            return std::get<std::string>(widget);
    }
    return {};
}

/// Returns the widget nearest to a field. The user might click there next.
ui::Widget neighbour_of(const ui::Widget& field) {
    const auto distance = [&](const ui::Widget& widget) {
        const ScreenPoint at = widget.place.center(), from = field.place.center();
        const bool counts =
            widget.window == field.window && !widget.hidden && !field.place.contains(at);
        return counts ? std::hypot(at.x - from.x, at.y - from.y) : 1e9f;
    };
    return std::ranges::min(ui::visible_widgets(), {}, distance);
}

class Typist {
  public:
    Typist(const Place& place, std::string_view text, bool watched)
        : place_(place),
          text_(text),
          watched_(watched),
          session_({}, [&](std::string_view line) { tell(line); }) {
        for (const std::string_view line : drawing) session_.run(line);
        for (const std::string_view line : place.way) session_.run(line);
        if (place.open) place.open(session_.app());
        session_.run("!wheel 0");  // lays out a frame, which shows what `open` has opened
    }

    /// Types into the open field, if there is one, and then into all other fields.
    void type_everywhere() {
        if (ui::field_is_open()) type();
        for (const ui::Widget& field : ui::visible_widgets()) {
            if (field.kind != ui::Widget::Field || !field.enabled || field.hidden ||
                field.label == "Command line")
                continue;
            session_.click_widget(field);
            if (ui::field_is_open()) {
                type();
            } else {
                session_.run("!key Escape");  // the click has opened a list, not a field
            }
        }
    }
    int fields = 0, faults = 0;

  private:
    void tell(std::string_view line) const {
        if (watched_) std::cout << line << std::endl;
    }

    void enter(std::string_view text) {
        session_.run("!key Ctrl+A");
        session_.run("!key Delete");
        session_.run(message("!type {}", text));
    }

    /// Clicks beside a field with the middle button, which ends the typing without pressing a
    /// widget.
    void click_beside(const ui::Widget& field) {
        session_.click_widget(neighbour_of(field), {.button = platform::Button::Middle});
    }

    void type() {
        constexpr std::string_view mark = "17.25";
        const auto untouched = ui::visible_widgets();
        enter(mark);
        for (const std::string_view key : keys_without_meaning)
            session_.run(message("!key {}", key));
        if (!ui::field_is_open()) {
            ++faults;
            std::cout << message("{}: a key without a meaning ends a field.", place_.name)
                      << std::endl;
            return;
        }
        const auto widgets = ui::visible_widgets();
        const auto field = std::ranges::find(widgets, mark, &ui::Widget::state);
        if (field == widgets.end()) return;
        enter(text_);
        ++fields;
        tell(message("> \"{}\" in \"{}\"", text_, field->label));
        const Layout before = layout_around(*field);
        click_beside(*field);
        if (const auto moved = find_moved(before, layout_around(*field))) {
            ++faults;
            std::cout << message("{}: \"{}\" in \"{}\" moves \"{}\".", place_.name, text_,
                                 field->label, *moved)
                      << std::endl;
        }
        // If the field is a search field, the typed text may have hidden other fields. So the old
        // text of the field is typed again.
        session_.click_widget(*field);
        if (!ui::field_is_open()) return;
        const auto old = std::ranges::find_if(untouched, [&](const ui::Widget& widget) {
            return widget.label == field->label && is_same_place(widget.place, field->place);
        });
        enter(old == untouched.end() ? "" : old->state);
        click_beside(*field);
    }

    const Place& place_;
    std::string_view text_;
    bool watched_;
    session::ScriptSession session_;
};

/// Types all texts into the fields of a place, such as a dialog. Returns whether no fault was
/// found.
bool try_place(const Place& place, bool watched) {
    int fields = 0, faults = 0;
    for (const std::string_view text : texts) {
        const session::Sandbox sandbox;
        try {
            Typist typist(place, text, watched);
            typist.type_everywhere();
            fields += typist.fields;
            faults += typist.faults;
        } catch (const session::ScriptError& error) {
            std::cout << place.name << ": " << error.reason << std::endl;
            return false;
        }
    }
    std::cout << message("{}: {} fields", place.name, fields) << std::endl;
    return fields > 0 && faults == 0;
}

}  // namespace
}  // namespace quv

int main(int count, char** arguments) {
    const std::string_view only = count > 1 ? arguments[1] : "";
    bool all_well = true;
    for (const quv::Place& place : quv::places) {
        if (only.empty() || place.name == only) all_well &= quv::try_place(place, !only.empty());
    }
    return all_well ? 0 : 1;
}
