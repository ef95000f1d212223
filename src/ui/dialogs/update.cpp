#include <algorithm>
#include <cmath>

#include "app/online/updater.h"
#include "base/text.h"
#include "platform/clock.h"
#include "ui/dialogs/dialogs.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/widgets.h"
#include "ui/toolkit/windows.h"

namespace quv::ui {
namespace {

constexpr float width = 420;

std::string release_line(const Update& update) {
    const std::string date = updater::format_release_date(update.released);
    return message("A new update to {}{} is ready to install.", program_title,
                   date.empty() ? date : " from " + date);
}

/// As high as they need, up to a measure.
void release_notes(std::string_view notes) {
    if (notes.empty()) return;
    constexpr float highest = 140, margin = 8, scroll_bar = 14;
    constexpr float room = width - 2 * margin - scroll_bar;
    float needed = 2 * margin;
    for (const std::string_view line : split(notes, '\n')) {
        const Size extent = text_extent(line);
        // Words that move to the next line leave room behind them.
        needed += extent.height * std::max(std::ceil(extent.width * 1.1f / room), 1.0f);
    }
    const ScrollArea area("notes", {.height = std::min(needed, highest), .fill = theme::field});
    const Row row({.margin = margin});
    const Column column;
    gap(margin / 2);
    text(notes, {.color = theme::muted, .wrap_width = room});
}

void state_of_installation(const App& app, const UpdateOffer& offer) {
    if (offer.installing) {
        const Row row;
        spinner(platform::Seconds(platform::now().time_since_epoch()).count());
        text("Downloading the update. This takes a moment.");
    } else if (!offer.message.empty() && !app.is_busy()) {
        text(offer.message, {.color = theme::refusal});
    } else {
        text(updater::has_to_save(app)
                 ? "All open drawings are saved first, then quvCAD restarts with the update."
                 : "quvCAD restarts with the update.",
             {.color = theme::muted});
    }
}

}  // namespace

void show_dialog(Frame& frame, UpdateOffer& offer) {
    App& app = frame.app;
    const Modal modal("Update available", width);
    text("Please update quvCAD to the newest version.");
    text(release_line(offer.update));
    release_notes(trim(offer.update.notes));
    gap(4);
    state_of_installation(app, offer);
    gap();
    const Row row;
    // The dialog appears while somebody types: Enter must not begin the update.
    const bool wanted = button(offer.installing ? "Downloading..." : "Update now",
                               {.fill = theme::accent_fill, .enabled = !offer.installing});
    const bool later = button("Later", {.enabled = !offer.installing});
    if (wanted) updater::install(app);
    if (later) app.dialogs.close<UpdateOffer>();
}

}  // namespace quv::ui
