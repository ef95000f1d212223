/*
 * Finds the place for a plotted file, writes it in the background, and tells the user what is left
 * out or simplified. `choose_file` hands a path to its callback, with or without a dialog. `write`
 * makes the pages, turns them into bytes and replaces the target. `tell_hidden` works separately
 * from both and only reports hidden objects that the plot leaves out.
 */
#include "app/plotting/output_file.h"

#include <algorithm>

#include "app/app.h"
#include "app/files/files.h"
#include "base/text.h"
#include "formats/output/marks.h"
#include "model/layouts/layout.h"
#include "platform/files.h"
#include "platform/process.h"

namespace quv::plot {
namespace {

/// Returns a name for a file of this kind. Drawings and layouts may have names such as "Plan 1/2",
/// so it replaces characters that a file name can't have.
std::string file_name(std::string name, const platform::FileFilter& kind) {
    // The cast is needed where `char` is signed: the bytes of a letter such as "é" would be
    // negative there and count as control characters. "Plan 1/2" becomes "Plan 1_2".
    const auto is_refused = [](char c) { return c == '/' || static_cast<unsigned char>(c) < 0x20; };
    std::ranges::replace_if(name, is_refused, '_');
    // `kind` must have at least one extension, and the first is used.
    return name + "." + kind.extensions.front();
}

}  // namespace

void tell_hidden(App& app, std::span<const LayoutNumber> sheets) {
    const Document& drawing = app.drawing().model.doc;
    const auto tell = [&](const EntityStore& objects, const std::string& place) {
        const auto would_print = [&](const Entity& entity) {
            if (entity.hidden != Entity::Hidden) return false;
            // Tests a copy as if it were not hidden. An object that wouldn't be plotted anyway,
            // for instance because of its layer, is therefore not counted.
            Entity shown = entity;
            shown.hidden = Entity::Shown;
            return entity_shows(shown, drawing.layers, {}, true, false);
        };
        const std::size_t count = objects.indices_where(would_print).size();
        if (count == 0) return;
        const bool is_one = count == 1;
        app.say(
            message("{} hidden object{} will not be plotted. Use UNISOLATEOBJECTS {} to show {}.",
                    count, is_one ? "" : "s", place, is_one ? "it" : "them"));
    };
    std::vector<const Layout*> printed;
    for (const LayoutNumber number : sheets) {
        // Each number has to belong to a layout of this drawing, because the sheets are
        // dereferenced below.
        printed.push_back(layout::find_by_number(drawing.layouts, number));
    }
    const auto shows_model = [](const Layout* sheet) { return !sheet->viewports.empty(); };
    // An empty `sheets` stands for a plot of model space itself. Otherwise model space matters
    // only if a sheet has a viewport, and it is reported once, however many sheets show it.
    if (printed.empty() || std::ranges::any_of(printed, shows_model))
        tell(drawing.entities, "in model space");
    for (const Layout* sheet : printed) tell(sheet->entities, "on " + sheet->name);
}

void choose_file(App& app, OutputFile file, FileChooser::Then then) {
    // An unset variable and an empty one both lead to the dialog. With a folder, `then` runs at
    // once and the name comes from `unasked` instead of `proposed`.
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
    struct Compromises {
        bool simple_hatches = false;
        std::size_t boxes = 0;
    };
    // Shared because the work fills it in and the callback reads it later, when `write` has
    // already returned.
    const auto made = std::make_shared<Compromises>();
    const auto work = [target, made, output](platform::Cancellation& cancellation) -> Outcome {
        const auto pages = output.pages();
        if (!pages) return Failure{pages.reason()};
        for (const PlotPage& page : *pages) {
            // Both values add up over all pages, so the user gets one message for the whole file
            // instead of one per page.
            made->simple_hatches |= page.has_simple_hatches();
            made->boxes += output::count_boxes(page);
        }
        const Result<std::string> bytes = output.bytes(*pages);
        if (!bytes) return Failure{bytes.reason()};
        // The target is touched only once all bytes exist, so a failure while making the pages or
        // the bytes leaves an earlier file as it was.
        return platform::replace_file(target, *bytes, {.cancellation = &cancellation});
    };
    files::write(
        app,
        {output.label, target, work, [made, remark = output.remark](App& app) {
             if (!remark.empty()) app.say(remark);
             if (made->simple_hatches)
                 app.say("Hatches with too many lines were plotted as plain fills.");
             if (made->boxes == 1)
                 app.say("1 character is missing from the installed fonts and appears as a box.");
             if (made->boxes > 1)
                 app.say(message(
                     "{} characters are missing from the installed fonts and appear as boxes.",
                     made->boxes));
         }});
}

}  // namespace quv::plot
