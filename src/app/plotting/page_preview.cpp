/*
 * Paints the page picture of a dialog in background jobs, one at a time. A request is stored as
 * the wanted one and starts a job only if none is running. When a job ends, its picture or the
 * reason for its failure is shown, and another job starts if the wanted request has changed
 * meanwhile.
 */
#include "app/plotting/page_preview.h"

#include <algorithm>
#include <cmath>

#include "app/app.h"
#include "app/plotting/plot.h"
#include "formats/output/sheet.h"
#include "model/layouts/layout.h"

namespace quv {
namespace {

Result<output::Picture> picture_of(const Document& document, const PageRequest& request,
                                   const BBox& area) {
    const Layout* sheet =
        request.sheet ? layout::find_by_number(document.layouts, *request.sheet) : nullptr;
    const auto page = output::plot_page_for_settings(document, request.settings, area, sheet);
    if (!page) return Failure{page.reason()};
    const double scale = request.longest_side / std::max(page->width, page->height);
    const auto pixels = [scale](double side) {
        // The longer side gets `longest_side` pixels: with 300, a page of 420 x 297 becomes 300 x
        // 212. The minimum of 1 keeps a very narrow page from being rounded to no pixels at all.
        return std::max(1, static_cast<int>(std::lround(side * scale)));
    };
    const PlotOptions options =
        output::plot_options(document, request.settings.lw_mul, request.settings.mono);
    return output::paint(*page, options, pixels(page->width), pixels(page->height));
}

}  // namespace

void PagePreview::request(App& app, const PageRequest& request) {
    // The same request comes in each frame, so it must not start a new job. This also means that a
    // failed picture isn't tried again until the request changes.
    if (state_->wanted == request) return;
    state_->wanted = request;
    if (!state_->making) make(app, state_);
}

void PagePreview::make(App& app, const std::shared_ptr<State>& state) {
    // A copy, because `request` may replace the wanted one while the job runs. The comparison at
    // the end needs the one that was painted.
    const PageRequest request = *state->wanted;
    state->making = true;
    app.jobs.start<Result<output::Picture>>(
        {.label = "Painting the page"},
        [request, document = app.drawing().snapshot(), area = plot::area(app, request.settings)] {
            return picture_of(document, request, area);
        },
        [request, state](App& app, std::optional<Result<output::Picture>> made) {
            state->making = false;
            PagePicture& shown = state->shown.emplace();
            shown.serial = next_render_serial();
            if (made && *made) {
                shown.picture = std::move(**made);
            } else {
                // `made` is empty if the job has ended without any result, so there is no reason
                // to pass on.
                shown.why_not = made ? made->reason() : "The preview could not be created.";
            }
            // If only this function still has the state, the dialog was closed and needs no further
            // picture.
            if (state.use_count() > 1 && state->wanted != request) make(app, state);
        });
}

}  // namespace quv
