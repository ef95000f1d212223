#include "commands/annotate/writing.h"

#include <algorithm>

#include "base/numbers.h"
#include "base/text.h"
#include "model/layouts/plot_set.h"
#include "model/styles/dim_style_units.h"
#include "model/styles/style_records.h"

namespace quv::commands {
namespace {

/// Whether dimensions on sheets use the current style. DIMSCALE would change these dimensions, too.
bool is_for_sheets(const Document& drawing) {
    const Props& settings = drawing.settings;
    const auto used = dim_styles::used_in(entity_runs(drawing), drawing.blocks, settings);
    return used.on_paper.contains(styles::current_name(settings, dim_style_kind));
}

}  // namespace

void tell_of_small_letters(const Answer& a, double height, std::string_view command) {
    constexpr double readable = 3;  // pixels of text height on the screen
    const StepContext& here = a.here();
    if (height * here.scale >= readable) return;
    const bool is_text = command == "STYLE";
    if (!here.memory.told_of_small_letters.emplace(here.drawing, is_text).second) return;
    if (command == "DIMSCALE" && is_for_sheets(*here.model)) {
        a.say(
            message("Text height is {}, the size for layouts. Use DIMSTYLE to choose another "
                    "style.",
                    format_readable(height)));
        return;
    }
    a.say(message("Text height is {}. {}{} sets another one.", format_readable(height),
                  is_text ? "Ctrl+Z takes it back, " : "", command));
}

void tell_of_dimension_letters(const Answer& a, double height) {
    constexpr double largest = 0.1;  // share of the sheet's shorter side
    if (const auto sheet = a.here().layout) {
        const auto [width, length] = sheet_size(a.here().model->layouts[*sheet]);
        if (height > largest * std::min(width, length)) {
            a.say(message("Text height is {} on this sheet. DIMSTYLE saves a style for sheets.",
                          format_readable(height)));
        }
    }
    // On a sheet, DIMSCALE would also change the dimensions of the model.
    tell_of_small_letters(a, height, a.here().layout ? "DIMSTYLE" : "DIMSCALE");
}

}  // namespace quv::commands
