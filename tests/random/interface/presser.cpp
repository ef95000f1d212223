/*
 * Plays one session of random but repeatable input. run() draws a few objects, then in up to 40
 * rounds brings the program into a random situation, presses up to twelve widgets, returns to rest
 * and checks that a command still starts. The random choices come from one generator seeded in the
 * constructor, so a seed repeats its session as long as the program reacts in the same way. Faults
 * come from output lines that hear() catches and from the checks after each round. Both end in
 * fail(), which keeps the first one for run() to return.
 */
#include "presser.h"

#include <algorithm>
#include <array>
#include <iostream>

#include "app/drawings/closing.h"
#include "app/files/autosave.h"
#include "app/interface/start_page.h"
#include "base/numbers.h"
#include "base/text.h"

namespace quv::random_interface {
namespace {

using session::ScriptError;

/// What the program is doing when widgets are pressed, such as running a command. The script brings
/// the program into this state.
struct Situation {
    // Appears in the complaint after "With". Presser keeps just a view of it, which stays valid
    // because the table lives as long as the program.
    std::string_view name;
    std::vector<std::string_view> script;
};
// The size must match the number of entries: a larger one would add empty situations at the end
// without an error. The scripts rely on the objects in `drawing`; "BEDIT", "Door" for example
// needs the block that is made there.
const std::array<Situation, 23> situations{{
    {"nothing", {}},
    {"a selection", {"!key Ctrl+A"}},
    {"a selection in the palette", {"PROPERTIES", "!key Ctrl+A"}},
    {"a text in the ribbon", {"!click 2 32"}},
    {"another layer that is off", {"LAYER", "!press On #2", "!press Close"}},
    {"a question for a point", {"LINE", "0,0"}},
    {"a question for objects", {"MOVE"}},
    {"a question for a number", {"OFFSET"}},
    {"a question for a text", {"TEXT", "0,0", "5", "0"}},
    {"a sheet", {"!press Layout1"}},
    {"a selection on a sheet", {"!press Layout1", "!key Ctrl+A"}},
    {"a viewport", {"!press Layout1", "MSPACE"}},
    {"the block editor", {"BEDIT", "Door"}},
    {"a selection in the block editor", {"BEDIT", "Door", "!key Ctrl+A"}},
    {"a plot", {"PLOT"}},
    {"drafting settings", {"DSETTINGS"}},
    {"the layers", {"LAYER"}},
    {"the keys in the layers", {"LAYER", "!key Tab"}},
    {"the keys in the palette", {"PROPERTIES", "!key Ctrl+A", "!key Tab"}},
    {"a text on another sheet", {"!press Layout2", "TEXT", "9,9", "5", "0", "חדר 12", ""}},
    {"an unfinished hatch", {"HATCH", "60,10"}},
    {"an unfinished spline", {"SPLINE", "0,0", "9,9", "20,0"}},
    {"a question about changes", {"NEW", "RECTANG", "0,0", "9,9", "!close"}},
}};

/// The script that begins each session. It draws objects of several kinds.
const std::vector<std::string_view> drawing{
    "LINE",   "0,0",   "40,0", "",      "CIRCLE", "20,20", "5",     "RECTANG", "50,0",  "70,20",
    "TEXT",   "0,30",  "5",    "0",     "Plan",   "PLINE", "0,40",  "20,40",   "30,50", "",
    "CIRCLE", "90,10", "5",    "BLOCK", "Door",   "90,10", "90,10", "",
};

// Typed while a command is active, whatever it asks for, so many of them don't fit the question.
const std::array<std::string_view, 7> answers{"", "1", "12,7", "@5,5", "Door", "A", "all"};
const std::array<std::string_view, 9> keys{"Ctrl+Tab", "Ctrl+Z",     "Ctrl+Y",
                                           "Ctrl+A",   "Ctrl+N",     "Ctrl+S",
                                           "Delete",   "Enter held", "Space held"};
/// Keys that move through lists, menus and fields.
const std::array<std::string_view, 12> navigation_keys{
    "Tab", "Down", "Down", "Up", "Home", "End", "Space", "PageUp", "PageDown", "Tab", "B", "Enter"};
// One of these is passed to "!choose" before a quarter of the clicks.
const std::array<std::string_view, 5> files{"plan.quv", "plan.dxf", "plan.pdf", "plan.csv", "none"};

// The label is compared by its beginning, so longer labels that start with "Exit" are left out
// too.
bool is_pressed(const ui::Widget& widget) {
    return widget.kind != ui::Widget::Text && widget.enabled && !widget.hidden &&
           !widget.label.starts_with("Exit");
}

/// Returns the widgets that a click can reach: no menu or palette covers them.
std::vector<ui::Widget> widgets_in_reach() {
    // The list begins with the widgets of the front window.
    const std::vector<ui::Widget> all = ui::visible_widgets();
    std::vector<ui::Widget> found;
    // Only widgets earlier in the list can cover a widget, and only those of another window. The
    // centre decides: a button whose centre lies under a menu item is dropped even if its edge
    // still shows.
    for (auto widget = all.begin(); widget != all.end(); ++widget) {
        const bool covered = std::any_of(all.begin(), widget, [&](const ui::Widget& other) {
            return other.window != widget->window && !other.hidden &&
                   other.place.contains(widget->place.center());
        });
        if (!covered) found.push_back(*widget);
    }
    return found;
}

// The labels are sorted because choose() looks them up with a binary search.
std::vector<std::string> labels_of(const std::vector<ui::Widget>& widgets) {
    std::vector<std::string> labels;
    for (const ui::Widget& widget : widgets) labels.push_back(widget.label);
    std::ranges::sort(labels);
    return labels;
}

}  // namespace

// The callback holds `this`, so a Presser must stay where it was built. `session_` is declared
// last, so that everything hear() uses exists before the session can send a line, and still exists
// while the session is destroyed.
Presser::Presser(std::uint64_t seed, bool watched)
    : random_(seed),
      watched_(watched),
      session_({}, [this](std::string_view line) { hear(line); }) {}

// Flushes after each line, so that the output is complete up to the last step if the program
// crashes.
void Presser::tell(std::string_view line) const {
    if (watched_) std::cout << line << std::endl;
}

// Each fault is printed in a watched session, but a later one doesn't replace the first. A
// complaint looks like: With a plot, "OK": a dialog stays open.
void Presser::fail(std::string what) {
    tell("WRONG: " + what);
    if (complaint_.empty()) {
        complaint_ = message("With {}, \"{}\": {}", situation_, pressed_, what);
    }
}

// These phrases count only while a click is being carried out. Scripts, keys and random answers
// may cause the same messages without a fault in a button.
void Presser::hear(std::string_view line) {
    tell(line);
    for (const std::string_view bad : {"Unknown command", "is not available"}) {
        if (pressing_ && line.find(bad) != std::string_view::npos) fail(std::string(line));
    }
}

std::string Presser::run() {
    for (const std::string_view line : drawing) session_.run(line);
    for (int round = 0; round < 40 && !session_.ended(); ++round) {
        const Situation& situation = situations[below(situations.size())];
        situation_ = situation.name;
        // A fault that occurs before the first press of this round must not be blamed on a widget
        // of the round before.
        pressed_.clear();
        tell(message("\n=== with {}", situation_));
        // After an error, the rest of the script is skipped and the presses begin in whatever
        // state was reached. An error in the first drawing isn't caught here and leaves run().
        try {
            for (const std::string_view line : situation.script) session_.run(line);
        } catch (const ScriptError& error) {
            tell(error.reason);  // an earlier press may have removed what the script needs
        }
        for (int i = 0; i < 12 && !session_.ended(); ++i) press_something();
        // A session that has ended can't be brought to rest or checked. Ending it doesn't count as
        // a fault.
        if (session_.ended()) break;
        come_to_rest();
        check_it_goes_on();
    }
    return complaint_;
}

const ui::Widget* Presser::choose(const std::vector<ui::Widget>& widgets) {
    // In three of four cases, chooses a widget that has appeared after the last press, such as an
    // item of a menu.
    const bool only_new = below(4) != 0;
    // Finds the smallest count and chooses evenly among equals in one pass. With the counts 2, 1,
    // 1, the second widget replaces the first, and the third replaces the second in half of the
    // cases.
    const ui::Widget* best = nullptr;
    int least = 0;
    std::size_t equals = 0;
    // The first pass accepts only new labels. If it finds nothing, the second one accepts old
    // labels too.
    for (const bool must_be_new : {true, false}) {
        if (must_be_new && !only_new) continue;
        for (const ui::Widget& widget : widgets) {
            if (!is_pressed(widget)) continue;
            if (must_be_new && std::ranges::binary_search(seen_, widget.label)) continue;
            // A label that was never pressed starts at 0 here. Widgets with the same label share
            // one count.
            const int count = presses_[widget.label];
            if (best && count > least) continue;
            equals = best && count == least ? equals + 1 : 1;
            if (below(equals) == 0) best = &widget;
            least = count;
        }
        if (best) break;
    }
    // Points into `widgets`, so the caller must keep that list while it uses the result.
    return best;
}

std::string Presser::picture() const {
    std::string all;
    for (const ui::Widget& widget : ui::visible_widgets()) {
        all += ui::describe(widget) + message(" at {}\n", format_shortest(widget.place.left));
    }
    return all;
}

void Presser::press_something() {
    const auto widgets = widgets_in_reach();
    const ui::Widget* widget = choose(widgets);
    // Must come after choose(), which compares the widgets with the labels from before the last
    // press.
    seen_ = labels_of(widgets);
    if (!widget) return session_.run("!key Escape");
    ++presses_[widget->label];
    pressed_ = widget->label;
    tell("> press " + ui::describe(*widget));
    if (below(4) == 0) session_.run(message("!choose {}", files[below(files.size())]));
    const std::string before = picture();
    const std::size_t said = session_.app().log.size();
    press(*widget);
    if (session_.ended()) return;
    // This draws no random number, so that a watched session makes the same choices as an
    // unwatched one.
    if (watched_ && picture() == before && session_.app().log.size() == said)
        tell("(nothing to be seen)");
    if (session_.app().active && below(3) == 0) answer();
}

void Presser::press(const ui::Widget& widget) {
    const bool twice = below(4) == 0;
    if (twice) tell("(twice)");
    pressing_ = true;
    session_.click_widget(widget, {.twice = twice});
    // Reset before the keys below, whose messages are not to be blamed on the button.
    pressing_ = false;
    if (below(4) == 0) press_key(keys[below(keys.size())]);
    // Independently of the key above, a quarter of the presses go on with zero to five navigation
    // keys.
    if (below(4) != 0) return;
    for (std::size_t i = below(6); i > 0; --i)
        press_key(navigation_keys[below(navigation_keys.size())]);
}

void Presser::press_key(std::string_view key) {
    // The click or an earlier key may have ended the session.
    if (session_.ended()) return;
    tell(message("> key {}", key));
    session_.run(message("!key {}", key));
}

void Presser::answer() {
    const std::string_view text = answers[below(answers.size())];
    tell(message("> {}", text));
    session_.run(text);
}

void Presser::come_to_rest() {
    App& app = session_.app();
    for (int i = 0; i < 12; ++i) {
        session_.run("!key Escape");
        // Escape in the text editor may open a dialog that asks whether to discard the text.
        if (app.dialogs.find<Notice>()) session_.run("!press OK");
    }
    // Escape doesn't close these dialogs, so that the user loses no drawing by accident.
    if (app.dialogs.find<SaveChanges>()) session_.run("!press Cancel");
    // Dialogs that Escape leaves open must be closed before the checks below, or they would count
    // as faults.
    if (app.dialogs.find<RecoveryList>()) session_.run("!press Close");
    session_.run("!key Escape");
    if (app.dialogs.any_open()) fail("a dialog stays open");
    if (app.active) fail(message("{} still runs", app.active->name));
}

// Needs come_to_rest() first, as a command that still waits for input could take "LINE" as its
// answer. It is a fault if nothing runs afterwards, and also if another command does.
void Presser::check_it_goes_on() {
    App& app = session_.app();
    app.start_page->open = false;  // the start page has no command line
    session_.run("LINE");
    if (!app.active || app.active->name != "LINE") {
        fail("no line can be drawn afterwards");
    }
    session_.run("!key Escape");
    session_.run("U");
}

}  // namespace quv::random_interface
