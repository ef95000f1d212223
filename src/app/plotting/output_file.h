#pragma once

#include <functional>
#include <span>
#include <string>
#include <vector>

#include "app/files/file_chooser.h"
#include "base/result.h"
#include "formats/output/page.h"
#include "model/document.h"

// What plotting and publishing have in common.
namespace quv::plot {

/// Says how much of the model and of these sheets isn't printed because somebody has hidden it.
void tell_hidden(App& app, std::span<const LayoutNumber> sheets);

/// Where an output goes: into the folder that QUVCAD_PLOT_DIR names, without asking,
/// else where the user says.
struct OutputFile {
    std::string title;  // of the dialog
    platform::FileFilter kind;
    std::string proposed, unasked;  // names without the extension
};
void choose_file(App& app, OutputFile file, FileChooser::Then then);

/// Makes pages and a file of them while the user waits.
struct Output {
    std::string label;
    std::function<Result<std::vector<PlotPage>>()> pages;
    std::function<Result<std::string>(const std::vector<PlotPage>&)> bytes;
    std::string remark = {};  // once it is written
};
void write(App& app, const std::filesystem::path& target, Output output);

}  // namespace quv::plot
