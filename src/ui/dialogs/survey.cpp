/*
 * Collects a star rating, the activities tried, two answers and a comment, and passes them on with
 * survey::send. The controls write straight into the Survey object, which lasts from frame to
 * frame, and its sending and error members decide what the dialog shows. Sending doesn't close the
 * dialog here, so it can still show progress or an error.
 */
#include "app/online/survey.h"

#include <algorithm>
#include <span>

#include "base/text.h"
#include "platform/process.h"
#include "ui/dialogs/dialogs.h"
#include "ui/toolkit/fields.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/widgets.h"
#include "ui/toolkit/windows.h"

namespace quv::ui {
namespace {

constexpr std::string_view activities[]{"Drawing",
                                        "Editing",
                                        "Dimensions and text",
                                        "Layers",
                                        "Layouts and plotting",
                                        "Just looking around"};

// A rating of 0 means that none is chosen yet, and no star can set it back to 0. Pressing star 3
// stores 3, and stars 1 to 3 then take the bright colour. Stars drawn before the pressed one
// change colour in the next frame.
void stars(unsigned& rating) {
    constexpr unsigned most_stars = 5;
    const Row row({.gap = 2});
    for (unsigned star = 1; star <= most_stars; ++star) {
        // The buttons all show the same sign, so the label with the number is what tells them
        // apart.
        const std::string label = message("{} star{}", star, plural(star));
        if (button(label, {.style = ButtonLook::Flat,
                           .size = TextSize::Heading,
                           .color = star <= rating ? theme::caution : theme::muted,
                           .shown = "★",
                           .tooltip = label})) {
            rating = star;
        }
    }
}

// The list holds the names in the order in which they were switched on, not in the order of the
// toggles. Whether a toggle is on is worked out anew from the list in each frame.
void choose_activities(std::vector<std::string>& tried) {
    const Row row({.gap = 14, .wraps = true});
    for (const std::string_view activity : activities) {
        bool on = std::ranges::count(tried, activity) > 0;
        if (!toggle(activity, on)) continue;
        if (on) {
            tried.emplace_back(activity);
        } else {
            std::erase(tried, activity);
        }
    }
}

void choose_answer(std::string_view question, std::span<const std::string_view> answers,
                   std::optional<std::string>& chosen) {
    // Both questions have the answers "Yes" and "No". The scope keeps their buttons apart.
    const Scope scope(question);
    const Row row;
    text(question);
    for (const std::string_view answer : answers) {
        // Without an answer, the empty optional equals none of the texts, so no button looks
        // pressed. Pressing the chosen answer again keeps it.
        if (toggle_button(answer, chosen == answer)) chosen = answer;
    }
}

survey::Device this_device(const platform::Window& window) {
    const platform::Window::Size screen = window.screen();
    return {std::string(program_title), screen.width, screen.height, screen.pixels_per_point};
}

}  // namespace

void show_dialog(Frame& frame, Survey& survey) {
    constexpr std::string_view broken[]{"Yes", "No"}, again[]{"Yes", "Maybe", "No"};
    const Modal modal("Rate quvCAD", 420);
    text(message("How do you like quvCAD{}?", platform::system_suffix));
    stars(survey.rating);
    gap(4);
    text("What did you try?");
    choose_activities(survey.tried);
    choose_answer("Did anything not work?", broken, survey.broken);
    choose_answer("Would you use it again?", again, survey.again);
    text("Anything else? (optional)");
    field("Comment", survey.comment, {.returns_each_change = true, .lines = 3});
    toggle("Send device information", survey.send_device);
    muted_text("System, screen size and quvCAD version; no name, email or location.");
    if (!survey.error.empty()) long_text(survey.error, {.color = theme::refusal}, 80);
    gap();
    const Row row;
    // Needs a rating, and is disabled during sending so that the button can't send the survey
    // twice.
    const bool sent = button(survey.sending ? "Sending..." : "Send survey",
                             {.style = ButtonLook::Main,
                              .enabled = !survey.sending && survey.rating > 0,
                              .tooltip = survey.rating > 0 ? "" : "Choose a rating first"});
    const bool closed = button("Not now", {.enabled = !survey.sending, .cancels = true});
    if (sent) survey::send(frame.app, this_device(frame.window));
    if (closed) frame.app.dialogs.close<Survey>();
}

}  // namespace quv::ui
