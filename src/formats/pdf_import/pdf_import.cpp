#include "formats/pdf_import/pdf_import.h"

#include <cstdio>
#include <cstdlib>
#include <new>

#include "base/numbers.h"
#include "base/text.h"
#include "formats/pdf_import/pdf_file.h"
#include "platform/process.h"

namespace quv::pdf_import {
namespace {

constexpr std::string_view request = "--read-pdf";
constexpr std::size_t most_memory = std::size_t{2} << 30;
constexpr unsigned most_seconds = 20;

/// The first line of the separate process's answer. After "good" follows the number of pages, or a
/// line for each path: "closed" or "open", and the coordinates of the path's points. After "bad"
/// follows the reason.
constexpr std::string_view good = "good\n", bad = "bad\n";

std::string answer(const Result<std::size_t>& pages) {
    return pages ? message("{}{}\n", good, *pages) : message("{}{}", bad, pages.reason());
}

std::string answer(const Result<std::vector<PagePath>>& paths) {
    if (!paths) return message("{}{}", bad, paths.reason());
    std::string text(good);
    for (const PagePath& path : *paths) {
        text += path.closed ? "closed" : "open";
        for (const P p : path.points) {
            for (const double value : {p.x, p.y}) {
                text += ' ';
                append_shortest(text, value);
            }
        }
        text += '\n';
    }
    return text;
}

/// Starts the separate process for a page of the file, or for the number of pages if `page` is 0.
/// Returns its answer without the first line, which is "good" after a success.
Result<std::string> ask(const std::filesystem::path& file, std::size_t page) {
    Result<platform::Finished> other =
        platform::run_program({std::string(platform::running_program), std::string(request),
                               file.string(), std::to_string(page)});
    if (!other) return Failure{other.reason()};
    std::string& text = other->output;
    if (other->status == 0 && text.starts_with(good)) return text.substr(good.size());
    if (other->status == 0 && text.starts_with(bad)) return Failure{text.substr(bad.size())};
    return too_complex;  // the process has reached its limit of memory or time
}

std::optional<PagePath> read_path(std::string_view line) {
    const std::vector<std::string_view> words = split(line, ' ');
    PagePath path;
    path.closed = words.front() == "closed";
    for (std::size_t i = 1; i + 1 < words.size(); i += 2) {
        const auto x = parse_number(words[i]), y = parse_number(words[i + 1]);
        if (!x || !y) return {};
        path.points.push_back({*x, *y});
    }
    return path;
}

}  // namespace

Result<std::size_t> count_pages(const std::filesystem::path& file) {
    const Result<std::string> text = ask(file, 0);
    if (!text) return Failure{text.reason()};
    return saturate<std::size_t>(parse_number(trim(*text)).value_or(0));
}

Result<std::vector<PagePath>> read_page(const std::filesystem::path& file, std::size_t page) {
    const Result<std::string> text = ask(file, page);
    if (!text) return Failure{text.reason()};
    std::vector<PagePath> paths;
    for (const std::string_view line : split(*text, '\n')) {
        if (line.empty()) continue;
        std::optional<PagePath> path = read_path(line);
        if (!path || path->points.size() < 2) return too_complex;
        paths.push_back(std::move(*path));
    }
    return paths;
}

std::optional<int> serve(std::span<const std::string> arguments) {
    if (arguments.size() != 3 || arguments[0] != request) return {};
    platform::limit_own_process(most_memory, most_seconds);
    // Ends the process when memory runs out. Otherwise the PDF library would go on and call the
    // file damaged.
    std::set_new_handler([] { std::_Exit(1); });
    const std::filesystem::path file = arguments[1];
    const auto page = saturate<std::size_t>(parse_number(arguments[2]).value_or(0));
    const std::string text =
        page == 0 ? answer(inside::count_pages(file)) : answer(inside::read_page(file, page));
    const bool written = std::fwrite(text.data(), 1, text.size(), stdout) == text.size();
    return written && std::fflush(stdout) == 0 ? 0 : 1;
}

}  // namespace quv::pdf_import
