#include "app/online/updater.h"

#include <algorithm>
#include <filesystem>
#include <optional>

#include "app/app.h"
#include "app/drawings/closing.h"
#include "app/drawings/tabs.h"
#include "app/files/files.h"
#include "app/interface/web_pages.h"
#include "app/online/installation.h"
#include "base/text.h"
#include "platform/process.h"
#include "platform/web.h"

namespace quv::updater {
namespace {

namespace fs = std::filesystem;

/// Asks the server for the newest build. Returns nothing if this program is as new, or if the
/// server can't be reached.
std::optional<Update> find_newer_build(const std::string& address) {
    const Result<platform::WebAnswer> answer =
        platform::ask_web({.address = address, .headers = {"Cache-Control: no-cache"}});
    if (!answer || answer->status >= 400) return {};
    Result<Update> update = parse_manifest(answer->content);
    if (!update || update->build <= build_number) return {};
    return std::move(*update);
}

auto first_to_save(const App& app) {
    return std::ranges::find_if(app.drawings, [](const auto& drawing) {
        return drawing->has_unsaved_changes() || drawing->block;
    });
}

void save_first(App& app, UpdateOffer& offer, std::size_t drawing) {
    tabs::show(app, drawing);
    if (app.drawing().block) {
        offer.message = "Close each open block editor before updating.";
        return;
    }
    // The dialog shows this message until the drawing is saved. Then `InstallUpdate` goes on with
    // the installation.
    offer.message = "Save all open drawings before updating.";
    files::save(app, InstallUpdate());
}

/// Starts the new version of quvCAD with the file of the current drawing, and closes the old
/// version, which is running now.
void restart(App& app, UpdateOffer& offer, const fs::path& program) {
    std::vector<std::string> arguments{program.string()};
    if (const auto& path = app.drawing().path) arguments.push_back(path->string());
    if (const Outcome started = platform::start_program(arguments); !started) {
        offer.message = message("The update is installed but did not start: {}. Open quvCAD again.",
                                started.reason());
        return;
    }
    app.dialogs.close<UpdateOffer>();
    // All drawings are saved. If one has changed since, `CloseWindow` asks the user about it.
    closing::go_on(app, CloseWindow());
}

void finish(App& app, const std::optional<Result<fs::path>>& installed) {
    const auto offer = app.dialogs.find<UpdateOffer>();
    if (!offer) return;
    offer->installing = false;
    if (installed && *installed) return restart(app, *offer, **installed);
    std::string why = installed ? installed->reason() : "the download stopped";
    if (why.ends_with('.')) why.pop_back();
    offer->message = message("The update did not download: {}.", why);
    offer->has_failed = true;
}

}  // namespace

void look_for_update(App& app) {
    std::optional<std::string> address = platform::environment("QUVCAD_UPDATE_URL");
    if (address && !valid_utf8(*address)) address.reset();
    if (!address && build_number == 0) return;
    if (!address) address = message("https://{}/quvcad/native.json", web_host);
    app.jobs.start<std::optional<Update>>(
        {.label = "Looking for an update"},
        [address = *address] { return find_newer_build(address); },
        [](App& app, std::optional<std::optional<Update>> found) {
            if (found && *found) app.dialogs.open(UpdateOffer{std::move(**found)});
        });
}

bool has_to_save(const App& app) { return first_to_save(app) != app.drawings.end(); }

void install(App& app) {
    const auto offer = app.dialogs.find<UpdateOffer>();
    if (!offer || offer->installing || app.is_busy()) return;
    offer->message.clear();
    offer->has_failed = false;
    app.finish();
    if (const auto drawing = first_to_save(app); drawing != app.drawings.end()) {
        return save_first(app, *offer, static_cast<std::size_t>(drawing - app.drawings.begin()));
    }
    offer->installing = true;
    app.jobs.start<Result<fs::path>>(
        {.label = "Installing an update"},
        [update = offer->update] { return download_and_install(update); }, finish);
}

void remove_previous_program() { remove_leftovers(platform::own_program()); }

}  // namespace quv::updater
