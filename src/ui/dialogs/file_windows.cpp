/*
 * Draws the windows for a running job, for unsaved changes and for a notice that asks before it
 * goes on. Each function lays out one frame and takes its content from the app: the awaited job,
 * the reason in `save_changes`, or `notice`. These are dereferenced without a check, so call a
 * function only while its state is set.
 */
#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/text.h"
#include "ui/dialogs/dialogs.h"
#include "ui/toolkit/widgets.h"
#include "ui/toolkit/windows.h"

// What stands in front while files are read and written, and the questions
// around them.
namespace quv::ui {
namespace {

constexpr float text_width = 380;

// Draws an arc that turns once per second: `fmod` keeps the fraction, so 2.25 s gives a quarter
// turn. The arc spans 4.2 radians, about 240 degrees, and the gap makes the turning visible.
void spinner(double seconds) {
    constexpr float side = theme::row_height, radius = 8;
    const ImVec2 at = ImGui::GetCursorScreenPos();
    const auto turned = static_cast<float>(std::fmod(seconds, 1.0) * 2 * M_PI);
    ImDrawList& draw = *ImGui::GetWindowDrawList();
    draw.PathArcTo({at.x + radius, at.y + side / 2}, radius, turned, turned + 4.2f, 24);
    draw.PathStroke(ImGui::GetColorU32(theme::accent), 0, 2.5f);
    // Drawing into the draw list takes up no room in the layout. Without this item, the text after
    // `SameLine` would not be placed beside the arc.
    ImGui::Dummy({2 * radius + 2, side});
    repaint_in(1.0 / 30);
}

/// Fades the window of a job in.
class Appearing {
  public:
    explicit Appearing(double seconds) {
        constexpr double fading = 0.15;
        // Halfway through the fading, 0.075 s after `patience`, this gives 0.5. Before `patience`
        // the quotient is negative, and the clamp keeps the opacity just above zero.
        const double shown = std::clamp((seconds - JobInfo::patience) / fading, 0.002, 1.0);
        ImGui::PushStyleVar(ImGuiStyleVar_Alpha, static_cast<float>(shown));
    }
    ~Appearing() { ImGui::PopStyleVar(); }
    Appearing(const Appearing&) = delete;
    Appearing& operator=(const Appearing&) = delete;
};

}  // namespace

void job_window(Frame& frame) {
    const JobInfo& job = *frame.app.jobs.awaited();
    const double seconds = job.seconds();
    // Must come before `modal`: the opacity has to be set when the window begins, and it is popped
    // only after `modal` is destroyed.
    const Appearing appearing(seconds);
    const Modal modal(job.window, 320);
    if (job.asks_user) return text(job.label, {.color = theme::muted, .wrap_width = 290});
    spinner(seconds);
    ImGui::SameLine();
    text(message("{}... {} s", job.label, format_fixed_decimals(seconds, 1)),
         {.height = theme::row_height});
}

void save_changes_window(Frame& frame) {
    App& app = frame.app;
    const Modal modal("Save changes?", text_width + 32);
    text(message("Save changes to {} before {}?", app.drawing().name(),
                 reason_phrase(*app.dialogs.save_changes)),
         {.wrap_width = text_width});
    text("Your changes are lost if you don't save them.", {.color = theme::muted});
    ImGui::Dummy({0, 6});
    std::optional<SaveChangesChoice> choice;
    if (button("Save", {.style = ButtonLook::Main})) choice = SaveChangesChoice::Save;
    ImGui::SameLine();
    if (button("Don't save")) choice = SaveChangesChoice::DontSave;
    ImGui::SameLine();
    if (button("Cancel")) choice = SaveChangesChoice::Cancel;
    if (choice) app.answer_save_changes(*choice);
}

void notice_window(Frame& frame) {
    App& app = frame.app;
    const Modal modal(app.dialogs.notice->title, text_width + 32);
    text(app.dialogs.notice->text, {.wrap_width = text_width});
    ImGui::Dummy({0, 6});
    const bool ok = button("OK", {.style = ButtonLook::Main});
    ImGui::SameLine();
    // `button` stands first so that "Cancel" is laid out even in the frame in which OK is pressed.
    if (!button("Cancel") && !ok) return;
    // Clears the notice before its action runs, so the action can set a new notice without losing
    // it here.
    const auto notice = std::exchange(app.dialogs.notice, std::nullopt);
    if (ok) notice->then(app);
}

}  // namespace quv::ui
