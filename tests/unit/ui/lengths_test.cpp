/*
 * Types one table of lengths into command prompts, dialog fields and object filters, and compares
 * what arrives with the inches in the table, converted for the place of work. A Draftsman owns a
 * program without a real window and brings it into the model, onto a layout or into a viewport.
 * Input goes through does, which draws frames until none is due, so widgets and values are up to
 * date before a test reads them. The expected values come from meaning_of, so a new notation needs
 * only a new row in forms.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <string>

#include "app/dialogs/drafting_settings.h"
#include "app/dialogs/style_editors.h"
#include "app/drawings/quick_select.h"
#include "app/sheets/sheets.h"
#include "app/sheets/viewport_editing.h"
#include "base/json.h"
#include "commands/conversations.h"
#include "platform/memory_window.h"
#include "ui/program.h"
#include "ui/toolkit/widget_notes.h"

// Checks that a length has the same meaning in every notation, wherever the program asks for a
// length.
namespace quv::ui {
namespace {

using namespace platform;

/// A notation of a length, such as 1'6". A plain number means millimetres on a layout, and inches
/// everywhere else.
struct Form {
    std::string_view typed;
    double inches;
    bool is_plain = false;
};
// The inches are worked out by hand: 5'-6 1/2" is 5 * 12 + 6.5 = 66.5, and 1689.1mm is 1689.1 /
// 25.4 = 66.5. Rows marked as plain carry neither a unit nor a foot or inch mark.
constexpr Form forms[]{
    {"5'6", 66},          {"5'-6\"", 66},         {"5' 6\"", 66},        {"5' 6", 66},
    {"5.5'", 66},         {"5'-6 1/2\"", 66.5},   {"5' 6 1/2", 66.5},    {"66 1/2\"", 66.5},
    {"5' 6-1/2\"", 66.5}, {"5' - 6 1/2\"", 66.5}, {"1689.1mm", 66.5},    {"5.5ft", 66},
    {"66", 66, true},     {"66 1/2", 66.5, true}, {"133/2", 66.5, true}, {"6.65e1", 66.5, true},
    {"0' 3/4\"", 0.75},   {"3/4", 0.75, true},
};

enum class Place { Model, Sheet, Viewport };
constexpr Place places[]{Place::Model, Place::Sheet, Place::Viewport};

struct Question {
    std::string_view name;
    Prompt prompt;
    std::string_view before = "", after = "";  // typed around the length to make it a point
    bool second = false;                       // Tab has already fixed the first coordinate
};

// A point is reduced to its distance from the origin, so a length typed as one coordinate beside a
// zero, or as a step from the origin, comes back as itself: both 66,0 and @66<30 give 66. The
// conversation keeps references to both arguments, so they must outlive it.
Conversation hear(Prompt& question, double& heard) {
    const Answer a = co_await question;
    heard = a.is_point() ? distance({}, a.point()) : a.number();
}

struct Field {
    std::string_view command, label;
    // Reads the value back from the dialog or the document, not from the text in the field. The
    // functions below don't check for null, so the dialog must still be open and entity 0 must be
    // a text.
    double (*value)(App& app);
};
// An empty command marks a field that shows a property of the selected text and needs no dialog.
const Field fields[]{
    {"DIMSTYLE", "Arrow size",
     [](App& app) { return *app.dialogs.find<DimStyleEditor>()->members.number("dimArr"); }},
    {"STYLE", "Height", [](App& app) { return app.dialogs.find<TextStyleEditor>()->height; }},
    {"DSETTINGS", "Snap spacing",
     [](App& app) { return app.dialogs.find<DraftingSettings>()->snap_spacing; }},
    {"", "Height", [](App& app) { return app.space().doc.entity(0)->as<Text>()->h; }},
    {"", "Position X", [](App& app) { return app.space().doc.entity(0)->as<Text>()->p.x; }},
};

/// A user who works in the model, on a layout or in a viewport.
struct Draftsman {
    explicit Draftsman(Place at) : place(at) {
        app.edit("", [](EditContext& edit) {
            edit.set_setting("units", Json{{"insertion", "in"}, {"format", "architectural"}});
        });
        // A viewport can only be entered on an active layout, so both places off the model come
        // through here first.
        if (place != Place::Model)
            sheets::activate_layout(app, app.drawing().model.doc.layouts[0].number);
        if (place == Place::Viewport) sheets::enter_active_viewport(app);
        does({});
    }
    void does(std::vector<Event> events) {
        program.take(std::move(events));
        // Draws at least one frame even without events, so does({}) is enough to make a newly
        // opened dialog visible.
        do program.frame();
        while (program.frame_is_due());
    }
    void point_at(ScreenPoint at) { does({PointerMove{at.x, at.y}}); }

    // On a sheet, 5'6 means 66 * 25.4 = 1676.4, but a plain 66 stays 66. In the model and in a
    // viewport, the inches are taken as they are.
    double meaning_of(const Form& form) const {
        return form.inches * (place == Place::Sheet && !form.is_plain ? 25.4 : 1);
    }
    double answered(Question& asked, const Form& form, bool with_blank) {
        // Stays 0 if the prompt rejects the line. No row of forms means 0, so the test then fails.
        double heard = 0;
        app.start("HEAR", hear(asked.prompt, heard));
        // Fixes the first coordinate at 0, so the distance from the origin depends only on the
        // length typed next.
        if (asked.second) does({Typed{"0"}, KeyPress{Key::Tab}});
        std::string line(asked.before);
        line.append(form.typed).append(asked.after);
        const Event enter = with_blank ? Event(Typed{" "}) : Event(KeyPress{Key::Enter});
        if (line.find(' ') == std::string::npos) {
            does({Typed{line}, enter});
        } else {  // if it were typed, each blank would count as Enter
            window.set_clipboard(line);
            does({KeyPress{Key::V, {.ctrl = true}}, enter});
        }
        // Ends a conversation that is still waiting, before the variable it refers to goes out of
        // scope.
        app.cancel();
        return heard;
    }
    // Replaces the text of a visible field as a user would, with a click, Ctrl+A and typing. If
    // several fields have the label, the first one is taken. The ASSERT leaves only this function,
    // so the caller goes on after a failure.
    void enter(std::string_view label, std::string_view typed) {
        const auto all = visible_widgets();
        const auto found = std::ranges::find_if(all, [&](const Widget& widget) {
            return widget.kind == Widget::Field && widget.label == label;
        });
        ASSERT_NE(found, all.end()) << label;
        point_at(found->place.center());
        // Keeps this click from being counted together with the one for the previous form.
        program.toolkit().forget_clicks();
        does({PointerButton{Button::Left, true}, PointerButton{Button::Left, false}});
        does({KeyPress{Key::A, {.ctrl = true}}, Typed{std::string(typed)}});
        program.toolkit().leave_field();
        does({KeyRelease{}});
    }

    Place place;
    // The program is built on the window, and app refers into the program, so these three members
    // must stay in this order.
    MemoryWindow window;
    Program program{window};
    App& app = program.app();
};

TEST(Lengths, AnswerEveryKindOfPrompt) {
    Question questions[]{
        {"a number", ask::number("Height:")},
        {"a distance", ask::distance("Radius:").from({})},
        {"towards the pointer", ask::point("Next point:").from({})},
        {"a coordinate", ask::point("Point:"), "", ",0"},
        {"the other coordinate", ask::point("Point:"), "0,"},
        {"a step", ask::point("Next point:").from({}), "@", "<30"},
        {"behind Tab", ask::point("Point:"), "", "", true},
    };
    for (const Place place : places) {
        Draftsman anna(place);
        // The prompt "towards the pointer" takes its direction from here. The direction doesn't
        // matter, since only the distance is compared.
        anna.point_at(anna.program.canvas_place().center());
        for (Question& asked : questions) {
            for (const Form& form : forms) {
                for (const bool with_blank : {false, true}) {
                    EXPECT_NEAR(anna.answered(asked, form, with_blank), anna.meaning_of(form), 1e-9)
                        << int(place) << " " << asked.name << ": " << form.typed << with_blank;
                }
            }
        }
    }
}

TEST(Lengths, StandInEveryField) {
    for (const Place place : places) {
        Draftsman anna(place);
        App& app = anna.app;
        app.edit("", [](EditContext& edit) { edit.add_new_entity(Text{.h = 2.5, .s = "Note"}); });
        app.start("PROPERTIES");
        for (const Field& field : fields) {
            for (const Form& form : forms) {
                // Selected anew for each form, because the fields without a command show the
                // selected text.
                app.space().selection.set({0});
                if (!field.command.empty()) app.start(field.command);
                anna.does({});
                anna.enter(field.label, form.typed);
                EXPECT_NEAR(field.value(app), anna.meaning_of(form), 1e-9)
                    << int(place) << " " << field.command << " " << field.label << form.typed;
                if (!field.command.empty()) anna.does({KeyPress{Key::Escape}});
            }
        }
    }
}

TEST(Lengths, FindObjects) {
    for (const Place place : places) {
        Draftsman anna(place);
        App& app = anna.app;
        for (const Form& form : forms) {
            // The radius is the expected meaning, so the filter finds the circle only if it reads
            // the typed form the same way. Circles of earlier forms stay in the drawing, so the
            // checks don't count the matches.
            const Circle circle{.r = anna.meaning_of(form)};
            app.edit("", [&](EditContext& edit) { edit.add_new_entity(circle); });
            QuickSelect filter{.value = std::string(form.typed)};
            filter.property = &*std::ranges::find(quick_select::properties(), "Radius",
                                                  &quick_select::Property::name);
            EXPECT_TRUE(quick_select::apply(app, filter));
            EXPECT_FALSE(app.space().selection.empty()) << int(place) << " " << form.typed;
            // Without this, the check after the command could pass on what the filter above has
            // selected.
            app.space().selection.clear();
            app.start("-QSELECT", commands::select_by_property());
            anna.does({Typed{"Radius"}, KeyPress{Key::Enter}, Typed{std::string(form.typed)},
                       KeyPress{Key::Enter}});
            EXPECT_FALSE(app.space().selection.empty()) << int(place) << " " << form.typed;
        }
    }
}

}  // namespace
}  // namespace quv::ui
