/*
 * Offers a new release, shows its notes and starts the installation. The dialog stays open after
 * "Update now", and the UpdateOffer tells it in each frame whether to show the progress, a message
 * or what is going to happen.
 */
#include <algorithm>

#include "app/interface/web_pages.h"
#include "app/online/updater.h"
#include "base/text.h"
#include "platform/clock.h"
#include "ui/dialogs/dialogs.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/widgets.h"
#include "ui/toolkit/windows.h"

namespace quv::ui {
namespace {

// Shared by the dialog and the release notes, whose wrapping depends on it.
constexpr float width = 420;

// Without a release date, the words "from" and the date are both left out.
std::string release_line(const Update& update) {
    const std::string date = updater::format_release_date(update.released);
    return message("A new update to {}{} is ready to install.", program_title,
                   date.empty() ? date : " from " + date);
}

/// Shows the release notes. Short notes get an area of their own height, and long ones a scroll
/// bar.
void release_notes(std::string_view notes) {
    if (notes.empty()) return;
    constexpr float highest = 140, margin = 8, scroll_bar = 14;
    // 420 - 16 - 14 = 390. Space for the scroll bar is kept even for short notes, so the text
    // wraps the same with and without one.
    constexpr float room = width - 2 * margin - scroll_bar;
    // Measured with the wrap width that is also used for drawing, or the height would not fit.
    // Text 60 high needs 76, while text 200 high would need 216 and gets 140.
    const float needed = 2 * margin + text_extent(notes, TextSize::Body, room).height;
    const ScrollArea area("notes", {.height = std::min(needed, highest), .fill = theme::field});
    const Row row({.margin = margin});
    const Column column;
    gap(margin / 2);
    text(notes, {.color = theme::muted, .wrap_width = room});
}

/// Shows the address of the download page. The user can copy it, for example to open it on another
/// computer.
void download_page(Frame& frame) {
    const std::string address = message("https://{}/quvcad/download", web_host);
    text("You can also get it here:");
    const Row row;
    if (button(address, {.style = ButtonLook::Flat, .color = theme::accent}))
        open_url(frame.app, address);
    if (button("Copy address")) frame.window.set_clipboard(address);
}

// The order of the cases matters: a running download hides any message left in the offer. A
// message also waits while the app is busy, and the line about restarting is shown meanwhile.
void state_of_installation(Frame& frame, const UpdateOffer& offer) {
    const App& app = frame.app;
    if (offer.installing) {
        const Row row;
        spinner(platform::seconds_now());
        text("Downloading the update. This takes a moment.");
    } else if (!offer.message.empty() && !app.is_busy()) {
        long_text(offer.message, {.color = theme::refusal}, 100);
        if (offer.has_failed) download_page(frame);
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
    const Modal modal("Update available", width, {.comes_unasked = true});
    text("Please update quvCAD to the newest version.");
    text(release_line(offer.update));
    // Trimmed first, so that notes made of blanks count as empty and no area is drawn for them.
    release_notes(trim(offer.update.notes));
    gap(4);
    state_of_installation(frame, offer);
    gap();
    const Row row;
    // Enter presses neither button. The dialog opens by itself, perhaps while the user is typing.
    const bool wanted = button(offer.installing ? "Downloading..." : "Update now",
                               {.fill = theme::accent_fill, .enabled = !offer.installing});
    // Disabled like the button before it, so neither can be pressed during a download.
    const bool later = button("Later", {.enabled = !offer.installing});
    if (wanted) updater::install(app);
    if (later) app.dialogs.close<UpdateOffer>();
}

}  // namespace quv::ui
