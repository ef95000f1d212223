#include "app/plotting/output_file.h"

#include <algorithm>

#include "app/app.h"
#include "app/files/files.h"
#include "platform/files.h"
#include "platform/process.h"

namespace quv::plot {
namespace {

/// Drawings and layouts may be called "Plan 1/2", files may not.
std::string file_name(std::string name, const platform::FileFilter& kind) {
    const auto is_refused = [](char c) { return c == '/' || static_cast<unsigned char>(c) < 0x20; };
    std::ranges::replace_if(name, is_refused, '_');
    return name + "." + kind.extensions.front();
}

}  // namespace

void choose_file(App& app, OutputFile file, FileChooser::Then then) {
    const std::string folder = platform::environment("QUVCAD_PLOT_DIR").value_or("");
    if (!folder.empty()) {
        return then(app, std::filesystem::path(folder) / file_name(file.unasked, file.kind));
    }
    files::ask(app,
               {.save = true,
                .title = file.title,
                .filters = {file.kind},
                .name = file_name(file.proposed, file.kind)},
               std::move(then));
}

void write(App& app, const std::filesystem::path& target, Output output) {
    const auto simplified = std::make_shared<bool>(false);
    const auto work = [target, simplified,
                       output](platform::Cancellation& cancellation) -> Outcome {
        const auto pages = output.pages();
        if (!pages) return Failure{pages.reason()};
        *simplified = std::ranges::any_of(*pages, &PlotPage::has_simple_hatches);
        const Result<std::string> bytes = output.bytes(*pages);
        if (!bytes) return Failure{bytes.reason()};
        return platform::replace_file(target, *bytes, {.cancellation = &cancellation});
    };
    files::write(app,
                 {output.label, target, work, [simplified, remark = output.remark](App& app) {
                      if (!remark.empty()) app.say(remark);
                      if (!*simplified) return;
                      app.say("Hatches with too many lines for one plot are plain fills there.");
                  }});
}

}  // namespace quv::plot
