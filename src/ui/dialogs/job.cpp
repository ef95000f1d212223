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

/// The window of a job fades in.
float opacity_after(double seconds) {
    constexpr double fading = 0.15;
    return static_cast<float>(std::clamp((seconds - JobInfo::patience) / fading, 0.002, 1.0));
}

}  // namespace

void spinner(double seconds) {
    constexpr float radius = 8;
    const Picture picture("", {2 * radius + 2, theme::row_height});
    const ScreenRect& place = picture.place();
    const auto turned = static_cast<float>(std::fmod(seconds, 1.0) * 2 * M_PI);
    picture.pen.arc({place.left + radius, place.center().y}, radius, turned, turned + 4.2f,
                    theme::accent, 2.5f);
    repaint_in(1.0 / 30);
}

void show_job(Frame& frame) {
    const JobInfo& job = *frame.app.jobs.awaited();
    const double seconds = job.seconds();
    const Modal modal(job.window, 290, {.opacity = opacity_after(seconds)});
    if (job.asks_user) return text(job.label, {.color = theme::muted});
    const Row row;
    spinner(seconds);
    text(message("{}... {} s", job.label, format_fixed_decimals(seconds, 1)));
    if (!job.of_command) return;
    let_escape_close(true);
    if (!button("Cancel", {.cancels = true})) return;
    frame.app.jobs.stop_waiting();
    frame.app.cancel();
}

}  // namespace quv::ui
