/*
 * Draws the preview of a plotted page and lays out the choice of paper. `page_picture` fits the
 * sheet into the given space, requests a picture with the matching number of pixels, and paints
 * what the preview has to show at that moment. The converted image is kept in `frame.ui.page`, so
 * the pixels are converted again only when the serial of the picture changes.
 */
#include "ui/dialogs/page.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/text.h"
#include "formats/output/sheet.h"
#include "model/layouts/layout.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/menus.h"
#include "ui/toolkit/picture.h"
#include "ui/toolkit/widgets.h"

namespace quv::ui {
namespace {

constexpr float most_points_per_millimetre = 4;
constexpr float edge = 4;  // room around the sheet for its shadow

Image image_of(const output::Picture& picture) {
    Image image{picture.width, picture.height, {}};
    image.pixels.reserve(picture.pixels.size());
    for (const std::uint32_t pixel : picture.pixels) {
        // Red lies in bits 16 to 23, green in 8 to 15 and blue in 0 to 7, so 0xFF8000 gives 255,
        // 128, 0. The top byte is dropped.
        image.pixels.push_back(theme::rgb(pixel >> 16 & 255, pixel >> 8 & 255, pixel & 255));
    }
    return image;
}

void follow_picture(InterfaceMemory::Page& page, const PagePicture& shown) {
    if (page.picture == shown.serial) return;
    page.picture = shown.serial;
    page.image = std::make_shared<const Image>(image_of(shown.picture));
}

}  // namespace

Size page_picture_size(const Frame& frame, const PageRequest& request, float longest_side) {
    const auto& layouts = frame.app.drawing().model.doc.layouts;
    const Layout* sheet = request.sheet ? layout::find_by_number(layouts, *request.sheet) : nullptr;
    const auto [width, height] = output::page_size(request.settings, sheet);
    // With `longest_side` 300, a page of 297 x 210 mm gets about 1.01 points per millimetre. A
    // page of 50 x 40 mm would get 6, is held to 4, and measures 200 x 160 points plus the edges.
    const double scale =
        std::min(longest_side / std::max(width, height), double{most_points_per_millimetre});
    return {static_cast<float>(width * scale) + 2 * edge,
            static_cast<float>(height * scale) + 2 * edge};
}

void page_picture(Frame& frame, PagePreview& preview, PageRequest request, float longest_side) {
    const Size size = page_picture_size(frame, request, longest_side);
    // Takes the edges off again, because the requested picture covers only the sheet. At 2 pixels
    // per point, 300 points become 600 pixels; the lower bound keeps the request from being zero.
    const float longest = std::max(size.width, size.height) - 2 * edge;
    request.longest_side =
        std::max(1, static_cast<int>(std::lround(longest * frame.window.size().pixels_per_point)));
    preview.request(frame.app, request);

    const Picture picture("", size, {.enabled = false});
    const ScreenRect& place = picture.place();
    const ScreenRect paper{place.left + edge, place.top + edge, place.left + size.width - edge,
                           place.top + size.height - edge};
    constexpr float shadow = 3;
    picture.pen.fill(
        {paper.left + shadow, paper.top + shadow, paper.right + shadow, paper.bottom + shadow},
        theme::rgb(0, 0, 0, 110));
    // Painted over the shadow and under the picture, so a blank sheet stands there while there is
    // no picture, and the reason has a background if the page can't be shown.
    picture.pen.fill(paper, theme::rgb(255, 255, 255));
    if (const PagePicture* shown = preview.shown()) {
        if (shown->why_not.empty()) {
            follow_picture(frame.ui.page, *shown);
            picture.pen.image(paper, frame.ui.page.image);
        } else {
            picture.pen.text({paper.left + 8, paper.top + 8}, shown->why_not,
                             theme::rgb(90, 90, 90), TextSize::Small);
        }
    }
    picture.pen.frame(paper, theme::border);
}

void paper_row(std::string& paper, bool& landscape) {
    // A copy, because the loop may assign `paper` while the title and the check marks still refer
    // to the old choice.
    const std::string now = paper;
    if (const DropDown list("Paper", now); list) {
        for (const Paper& known : papers) {
            const std::string size =
                message("{} ({} x {} mm)", known.name, format_shortest(known.width),
                        format_shortest(known.height));
            if (menu_row(size, {.checked = known.name == now})) paper = known.name;
        }
    }
    const Row row({.label = " "});
    option("Portrait", landscape, false);
    option("Landscape", landscape, true);
}

}  // namespace quv::ui
