#include "app/interface/interface_options.h"

#include "app/app.h"
#include "base/logging.h"
#include "base/text.h"
#include "platform/files.h"

namespace quv {
namespace {

constexpr std::string_view label = "Keeping interface options";

/// Returns the path of the settings file; empty if the system has no folder for settings.
platform::fs::path settings_file() {
    const platform::fs::path folder = platform::settings_folder();
    return folder.empty() ? folder : folder / "statusbar.txt";
}

Result<InterfaceOptions> read_options() {
    const platform::fs::path file = settings_file();
    if (file.empty()) return app::default_statusbar_settings();
    const auto text = platform::read_if_present(file);
    if (!text) return Failure{text.reason()};
    return *text ? app::parse_statusbar_settings(**text) : app::default_statusbar_settings();
}

}  // namespace

bool InterfaceOptions::is_on(const InterfaceOption& option) const {
    return changed_keys.contains(std::string(option.key)) != option.on_by_default;
}
void InterfaceOptions::turn(const InterfaceOption& option, bool on) {
    if (on == option.on_by_default) {
        changed_keys.erase(std::string(option.key));
    } else {
        changed_keys.emplace(option.key);
    }
}

InterfaceOptions app::default_statusbar_settings() {
    return {{"coords", "iso", "units", "qprops", "lockui"}};
}

InterfaceOptions app::parse_statusbar_settings(std::string_view text) {
    InterfaceOptions options;
    for (const std::string_view line : split(text, '\n')) {
        const std::string_view key = trim(line);
        if (!key.empty() && key != "-" && valid_utf8(key)) options.changed_keys.emplace(key);
    }
    return options;
}

InterfaceOptions app::load_statusbar_settings() {
    const Result<InterfaceOptions> options = read_options();
    return options ? *options : default_statusbar_settings();
}

Outcome app::save_statusbar_settings(const InterfaceOptions& options) {
    const platform::fs::path file = settings_file();
    if (file.empty()) return Done{};
    const std::string text = join({options.changed_keys.begin(), options.changed_keys.end()}, "\n");
    // If no option differs from its default, the file gets a "-". An empty file would mean the
    // same, but could also be the result of an error.
    return platform::replace_file(file, text.empty() ? "-" : text);
}

Outcome app::change_statusbar_settings(const InterfaceOptions& before,
                                       const InterfaceOptions& now) {
    Result<InterfaceOptions> kept = read_options();
    if (!kept) return Failure{kept.reason()};
    for (const std::string& key : before.changed_keys) {
        if (!now.changed_keys.contains(key)) kept->changed_keys.erase(key);
    }
    for (const std::string& key : now.changed_keys) {
        if (!before.changed_keys.contains(key)) kept->changed_keys.insert(key);
    }
    return save_statusbar_settings(*kept);
}

void app::save_interface_options(App& app) {
    InterfaceState& state = *app.interface;
    if (state.options == state.tried || app.jobs.running(label)) return;
    state.tried = state.options;
    app.jobs.start<Outcome>(
        {.label = std::string(label)},
        [before = state.kept, now = state.options] {
            return change_statusbar_settings(before, now);
        },
        // `InterfaceState::kept` has the options that were written last. If the file can't be
        // written, `kept` stays as it is. So the next attempt still finds the changes that are
        // missing in the file, and writes them, too.
        [now = state.options](App& app, std::optional<Outcome> written) {
            if (!written) return;
            logging::log_if_failed(*written);
            if (*written) app.interface->kept = now;
        });
}

void app::toggle_quick_properties(InterfaceState& state) {
    state.quick_properties = !state.shows_quick_properties();
    state.turn(interface_option::quick_properties, state.quick_properties);
}

void app::drop_qat_memory_keys(InterfaceOptions& options) {
    std::erase_if(options.changed_keys,
                  [](const std::string& key) { return key.starts_with("qat-"); });
}

}  // namespace quv
