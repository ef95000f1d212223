#include "app/plotting/publish.h"

#include <algorithm>
#include <numeric>

#include "app/app.h"
#include "app/plotting/output_file.h"
#include "base/text.h"
#include "formats/output/sheet.h"
#include "platform/process.h"

namespace quv::publish {
namespace {

Result<std::vector<PlotPage>> make_pages(const Document& document,
                                         const std::vector<std::size_t>& sheets,
                                         const PlotOptions& options) {
    std::vector<PlotPage> pages;
    for (const std::size_t sheet : sheets) {
        auto page = output::layout_plot_content(document, document.layouts[sheet], options);
        if (!page) return Failure{page.reason()};
        pages.push_back(std::move(*page));
    }
    return pages;
}

std::vector<std::size_t> sheets_to_publish(const Drawing& drawing,
                                           std::vector<std::size_t> picked) {
    const std::size_t count = drawing.model.doc.layouts.size();
    std::erase_if(picked, [count](std::size_t sheet) { return sheet >= count; });
    if (picked.empty()) {
        if (const auto shown = drawing.shown_layout()) return {*shown};
        picked.resize(count);
        std::iota(picked.begin(), picked.end(), 0);
    }
    std::ranges::sort(picked);
    picked.erase(std::unique(picked.begin(), picked.end()), picked.end());
    return picked;
}

}  // namespace

void open_dialog(App& app, std::vector<std::size_t> picked) {
    PublishDialog dialog{sheets_to_publish(app.drawing(), std::move(picked))};
    if (dialog.sheets.empty()) {
        return app.say("There are no layouts to publish. LAYOUT New makes one.");
    }
    if (platform::environment("QUVCAD_PLOT_DIR").value_or("").empty()) {
        app.dialogs.open(std::move(dialog));
    } else {
        write(app, dialog);
    }
}

void write(App& app, const PublishDialog& publishing) {
    const Document document = app.drawing().snapshot();
    const PlotOptions options = output::plot_options(document, publishing.lw_mul, publishing.mono);
    plot::choose_file(
        app, {"Save sheets", {"PDF", {"pdf"}}, document.name, document.name + "-publish"},
        [=, sheets = publishing.sheets](App& app, const std::filesystem::path& target) {
            plot::write(app, target,
                        {message("Publishing {} layouts", sheets.size()),
                         [=] { return make_pages(document, sheets, options); },
                         [=](const auto& pages) { return output::write_pdf(pages, options); }});
        });
}

}  // namespace quv::publish
