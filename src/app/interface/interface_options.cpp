#include "app/interface/interface_options.h"

#include "base/logging.h"
#include "base/text.h"
#include "platform/files.h"

namespace quv {
namespace {

/// Empty when there is no folder for settings.
platform::fs::path settings_file() {
    const platform::fs::path folder = platform::settings_folder();
    return folder.empty() ? folder : folder / "statusbar.txt";
}

}  // namespace

bool InterfaceOptions::is_on(const InterfaceOption& option) const {
    return named.contains(std::string(option.key)) != option.at_first;
}
void InterfaceOptions::turn(const InterfaceOption& option, bool on) {
    if (on == option.at_first) {
        named.erase(std::string(option.key));
    } else {
        named.emplace(option.key);
    }
}

void InterfaceState::turn(const InterfaceOption& option, bool on) {
    options.turn(option, on);
    // Other running copies of the program have put their changes there.
    InterfaceOptions kept = app::load_statusbar_settings();
    kept.turn(option, on);
    app::save_statusbar_settings(kept);
}

void InterfaceState::take(const InterfaceOptions& chosen) {
    InterfaceOptions kept = app::load_statusbar_settings();
    for (const std::string& key : options.named) {
        if (!chosen.named.contains(key)) kept.named.erase(key);
    }
    for (const std::string& key : chosen.named) {
        if (!options.named.contains(key)) kept.named.insert(key);
    }
    options = chosen;
    app::save_statusbar_settings(kept);
}

InterfaceOptions app::default_statusbar_settings() {
    return {{"coords", "iso", "units", "qprops", "lockui"}};
}

InterfaceOptions app::parse_statusbar_settings(std::string_view text) {
    InterfaceOptions options;
    for (const std::string_view line : split(text, '\n')) {
        const std::string_view key = trim(line);
        if (!key.empty() && key != "-") options.named.emplace(key);
    }
    return options;
}

InterfaceOptions app::load_statusbar_settings() {
    const platform::fs::path file = settings_file();
    if (file.empty()) return default_statusbar_settings();
    const auto text = platform::read_file(file);
    if (!text || !valid_utf8(*text)) return default_statusbar_settings();
    return parse_statusbar_settings(*text);
}

void app::save_statusbar_settings(const InterfaceOptions& options) {
    const platform::fs::path file = settings_file();
    if (file.empty()) return;
    const std::string text = join({options.named.begin(), options.named.end()}, "\n");
    // An empty file would do as well, but this one says that it is meant so.
    logging::unless_done(platform::replace_file(file, text.empty() ? "-" : text));
}

void app::toggle_quick_properties(InterfaceState& state) {
    state.quick_properties = !state.shows_quick_properties();
    state.turn(interface_option::quick_properties, state.quick_properties);
}

void app::drop_qat_memory_keys(InterfaceOptions& options) {
    std::erase_if(options.named, [](const std::string& key) { return key.starts_with("qat-"); });
}

}  // namespace quv
