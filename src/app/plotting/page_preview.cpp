#include "app/plotting/page_preview.h"

#include <algorithm>
#include <cmath>

#include "app/app.h"
#include "app/plotting/plot.h"
#include "formats/output/sheet.h"
#include "model/layouts/layout.h"

namespace quv {
namespace {

Result<output::Picture> picture_of(const Document& document, const PageWish& wish,
                                   const BBox& area) {
    const Layout* sheet = wish.sheet ? layout::numbered(document.layouts, *wish.sheet) : nullptr;
    const auto page = output::plot_page_for_settings(document, wish.settings, area, sheet);
    if (!page) return Failure{page.reason()};
    const double scale = wish.longest_side / std::max(page->width, page->height);
    const auto pixels = [scale](double side) {
        return std::max(1, static_cast<int>(std::lround(side * scale)));
    };
    const PlotOptions options =
        output::plot_options(document, wish.settings.lw_mul, wish.settings.mono);
    return output::paint(*page, options, pixels(page->width), pixels(page->height));
}

}  // namespace

void PagePreview::want(App& app, const PageWish& wish) {
    if (state_->wanted == wish) return;
    state_->wanted = wish;
    if (!state_->making) make(app, state_);
}

void PagePreview::make(App& app, const std::shared_ptr<State>& state) {
    const PageWish wish = *state->wanted;
    state->making = true;
    app.jobs.start<Result<output::Picture>>(
        {.label = "Painting the page"},
        [wish, document = app.drawing().snapshot(), area = plot::area(app, wish.settings)] {
            return picture_of(document, wish, area);
        },
        [wish, state](App& app, std::optional<Result<output::Picture>> made) {
            state->making = false;
            PagePicture& shown = state->shown.emplace();
            shown.serial = next_render_serial();
            if (made && *made) {
                shown.picture = std::move(**made);
            } else {
                shown.why_not = made ? made->reason() : "The preview could not be created.";
            }
            // If only this function still has the state, the dialog was closed and needs no further
            // picture.
            if (state.use_count() > 1 && state->wanted != wish) make(app, state);
        });
}

}  // namespace quv
