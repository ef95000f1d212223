#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/text.h"
#include "ui/dialogs/dialogs.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/picture.h"
#include "ui/toolkit/widgets.h"
#include "ui/toolkit/windows.h"

namespace quv::ui {
namespace {

/// Returns the opacity of a job's window, which fades in. `seconds` is the time since the start of
/// the job.
float opacity_after(double seconds) {
    constexpr double fading = 0.15;
    return static_cast<float>(std::clamp((seconds - JobInfo::patience) / fading, 0.002, 1.0));
}

/// Shows that the program waits for the user's answer in the file dialog of the desktop. The
/// desktop may have failed to show its dialog. So after a while, the user can switch to the
/// program's own file dialog.
void show_question(Frame& frame, const JobInfo& job) {
    text(job.label, {.color = theme::muted});
    if (job.takes_long() && button("Choose the file here instead"))
        frame.app.jobs.cancel(frame.app);
}

}  // namespace

void spinner(double seconds) {
    constexpr float radius = 8;
    const Picture picture("", {2 * radius + 2, theme::row_height}, {.enabled = false});
    const ScreenRect& place = picture.place();
    const auto turned = static_cast<float>(std::fmod(seconds, 1.0) * 2 * M_PI);
    picture.pen.arc({place.left + radius, place.center().y}, radius, turned, turned + 4.2f,
                    theme::accent, 2.5f);
    repaint_in(1.0 / 30);
}

void show_job(Frame& frame) {
    const JobInfo& job = *frame.app.jobs.awaited();
    const double seconds = job.seconds();
    const Modal modal(job.window, 290, {.opacity = opacity_after(seconds), .comes_unasked = true});
    if (job.asks_user) return show_question(frame, job);
    const Row row;
    spinner(seconds);
    text(message("{}... {} s", job.label, format_fixed_decimals(seconds, 1)));
    if (!job.offers_cancel && !job.takes_long()) return;
    let_escape_close(true);
    if (button("Cancel", {.cancels = true})) frame.app.jobs.cancel(frame.app);
}

}  // namespace quv::ui
