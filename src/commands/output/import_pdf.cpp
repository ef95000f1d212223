/*
 * Asks for a PDF file, a page and an origin, and then adds the vector paths of that page to the
 * drawing as lines and polylines. The page count found with the file goes into the page prompt.
 * Files are read in background tasks, and a failed read refuses the answer and asks again, so the
 * drawing stays unchanged until all three answers are there.
 */
#include <limits>

#include "base/text.h"
#include "commands/awaited_task.h"
#include "commands/conversations.h"
#include "formats/pdf_import/pdf_import.h"

namespace quv::commands {
namespace {

using Paths = std::vector<pdf_import::PagePath>;

constexpr const char* left_out =
    "Vector paths only. Curves are approximated and fills become outlines. Text, images, forms, "
    "clipping, page rotation and styles are omitted.";

struct ChosenPdf {
    std::filesystem::path file;
    std::size_t pages = 0;
};

// The prompt enforces just the lower bound. With 3 pages, an answer of 7 goes on to `read_page`,
// and `choose_page` asks again if that fails.
Prompt ask_page(std::size_t pages) {
    return ask::whole_number(message("Select PDF page 1–{} <1>:", pages), 1,
                             std::numeric_limits<double>::infinity())
        .with_default(1)
        .else_say("Enter an integer page number.");
}

/// Asks the user for a PDF file. If the file can't be read, asks again.
Talk<ChosenPdf> choose_pdf() {
    // Waits between a failed read and the next file prompt, which would otherwise follow at once.
    Prompt again = ask::option("Press Enter to choose a PDF file:", {}).or_enter();
    for (;;) {
        Prompt ask_file = ask::file({.title = "Import PDF", .filters = {{"PDF", {"pdf"}}}});
        const Answer a = co_await ask_file;
        const std::filesystem::path file = a.text();
        auto count = [file] { return pdf_import::count_pages(file); };
        const Result<std::size_t> pages = co_await in_background("Reading PDF", count);
        if (pages) {
            a.say(left_out);
            co_return ChosenPdf{file, *pages};
        }
        a.refuse(pages.reason());
        co_await again;
    }
}

// Keeps a reference to `pdf` while it waits, so the caller's object must outlive the talk. The
// background task gets its own copy of the path.
Talk<Paths> choose_page(ChosenPdf& pdf) {
    Prompt next = ask_page(pdf.pages);
    for (;;) {
        const Answer a = co_await next;
        const std::size_t page = a.count();
        auto read = [file = pdf.file, page] { return pdf_import::read_page(file, page); };
        Result<Paths> paths = co_await in_background("Reading PDF", read);
        if (paths) {
            a.say(message("{} vector paths ready.", paths->size()));
            co_return std::move(*paths);
        }
        a.refuse(paths.reason());
    }
}

// Two points make a Line, any other count a Pline that keeps `closed`. With origin (10, 20) and
// scale 0.5, the page point (4, 6) lands at (12, 23).
Geom placed(const pdf_import::PagePath& path, P origin, double scale) {
    const auto point = [&](std::size_t i) { return origin + path.points[i] * scale; };
    if (path.points.size() == 2) return Line{point(0), point(1)};
    return Pline{Points::build(path.points.size(), point), {}, path.closed};
}

}  // namespace

Conversation import_pdf(CommandStart) {
    ChosenPdf pdf = co_await choose_pdf();
    const Paths paths = co_await choose_page(pdf);

    Prompt ask_origin =
        ask::point("Specify insertion point for page origin:").else_say("Pick the page origin.");
    const Answer a = co_await ask_origin;
    // Divides by the unit factor to get drawing units: a factor of 1000 puts a page coordinate of
    // 500 at 0.5 from the origin.
    const double scale = 1 / a.document().unit_factor();
    for (const pdf_import::PagePath& path : paths) {
        a.edit().add_new_entity(placed(path, a.point(), scale));
    }
}

}  // namespace quv::commands
