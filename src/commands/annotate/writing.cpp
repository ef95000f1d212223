#include "commands/annotate/writing.h"

#include <algorithm>

#include "base/numbers.h"
#include "base/text.h"
#include "model/layouts/plot_set.h"
#include "model/styles/dim_style_units.h"
#include "model/styles/style_records.h"

namespace quv::commands {
namespace {

/// Whether any dimension on a sheet uses the current dimension style. DIMSCALE would change such a
/// dimension, too.
bool is_for_sheets(const Document& drawing) {
    const Props& settings = drawing.settings;
    const auto used = dim_styles::used_in(entity_spans(drawing), drawing.blocks, settings);
    return used.on_paper.contains(styles::current_name(settings, dim_style_kind));
}

/// Whether to warn the user about new objects with texts of this height. This is so if the texts
/// are too small to read at the current zoom, and the user has not been warned in this drawing yet.
bool is_new_small_height(const StepContext& here, double height, bool of_texts) {
    constexpr double readable = 3;  // pixels of text height on the screen
    return height * here.scale < readable &&
           here.memory.told_of_small_letters.emplace(here.drawing_serial, of_texts).second;
}

void tell_of_small_dimension_text(const Answer& a, double height) {
    const StepContext& here = a.here();
    if (!is_new_small_height(here, height, false)) return;
    const std::string shown = format_readable(height);
    if (!here.layout && is_for_sheets(*here.whole_drawing)) {
        a.say(
            message("Text height is {}, the size for layouts. Use DIMSTYLE to choose another "
                    "style.",
                    shown));
        return;
    }
    // On a layout, the message names DIMSTYLE, because DIMSCALE would also change dimensions in
    // model space.
    a.say(message("Text height is {}, too small to read at this zoom. {} sets another height.",
                  shown, here.layout ? "DIMSTYLE" : "DIMSCALE"));
}

}  // namespace

void tell_of_small_text(const Answer& a, double height) {
    if (!is_new_small_height(a.here(), height, true)) return;
    a.say(
        message("Text height is {}, too small to read at this zoom. Ctrl+Z undoes it, STYLE sets "
                "another height.",
                format_readable(height)));
}

void tell_of_dimension_text(const Answer& a, double height) {
    constexpr double largest = 0.1;  // text height, as a fraction of the sheet's shorter side
    if (const auto sheet = a.here().layout) {
        const auto [width, length] = sheet_size(a.here().whole_drawing->layouts[*sheet]);
        if (height > largest * std::min(width, length)) {
            a.say(
                message("Dimension text is {} high, too large for this layout. Use DIMSTYLE to "
                        "save a style for layouts.",
                        format_readable(height)));
        }
    }
    tell_of_small_dimension_text(a, height);
}

}  // namespace quv::commands
