#pragma once

#include <functional>
#include <span>
#include <string>
#include <vector>

#include "app/files/file_chooser.h"
#include "base/result.h"
#include "formats/output/page.h"
#include "model/document.h"

// Functions with which both PLOT and PUBLISH write their files.
namespace quv::plot {

/// Logs how many objects are not printed because the user has hidden them. Counts the objects on
/// `sheets`, and the objects of the model if it is printed. If `sheets` is empty, only the model is
/// printed.
void tell_hidden(App& app, std::span<const LayoutNumber> sheets);

/// How the user is asked for the file of a plot. If the environment variable QUVCAD_PLOT_DIR names
/// a folder, the file goes there without a question.
struct OutputFile {
    std::string title;  // title of the file dialog
    platform::FileFilter kind;
    /// `proposed` is the file name that the dialog proposes. `unasked` is the file name if no
    /// dialog opens, because the environment variable QUVCAD_PLOT_DIR names the folder for plots.
    /// Both have no extension.
    std::string proposed, unasked;
};
void choose_file(App& app, OutputFile file, FileChooser::Then then);

/// How the file of a plot is made: `pages` makes the pages, and `bytes` turns them into the content
/// of the file. Both functions run on a worker thread while the user waits.
struct Output {
    std::string label;
    std::function<Result<std::vector<PlotPage>>()> pages;
    std::function<Result<std::string>(const std::vector<PlotPage>&)> bytes;
    std::string remark = {};  // message for the user after the file was written
};
void write(App& app, const std::filesystem::path& target, Output output);

}  // namespace quv::plot
