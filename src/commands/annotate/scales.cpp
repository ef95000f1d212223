/*
 * Asks for a number above 0 and stores it as the linetype scale or the overall dimension scale.
 * The linetype scale is a single setting. The dimension scale goes through scale_dimensions, which
 * first reports the dimensions that change, and then writes the setting and the record of the
 * current style.
 */
#include "base/json.h"
#include "base/numbers.h"
#include "base/text.h"
#include "commands/annotate/named_styles.h"
#include "commands/conversations.h"
#include "model/settings.h"
#include "model/styles/dim_style.h"
#include "model/styles/style_records.h"

// LTSCALE sets the scale of all linetypes. DIMSCALE sets the overall scale of the current dimension
// style.
namespace quv::commands {
namespace {

struct Scale {
    std::string_view setting, question;
};
constexpr Scale of_linetypes{"ltScale", "Enter new linetype scale factor <{}>:"};
constexpr Scale of_dimensions{"dimScale", "Enter overall dimension scale <{}>:"};

void scale_dimensions(const Answer& a, double scale) {
    EditContext& edit = a.edit();
    const Props& settings = edit.document().settings;
    const std::string name = styles::current_name(settings, dim_style_kind);
    const StepContext& here = a.here();
    // Compares with the scale that the current style has now, so that entering the same scale
    // again reports no changed dimensions. The values below are stored in either case.
    if (DimStyle::from_settings(settings, name)["dimScale"] != scale) {
        std::string changed =
            changed_dimensions(*here.whole_drawing, edit.document(), here.edited_block, name);
        if (!changed.empty()) a.say(std::move(changed));
    }
    edit.set_setting("dimScale", scale);  // for dimension styles that store no scale of their own
    const Json* record = styles::record(settings, dim_style_kind, name);
    // A style without a record has no place for a scale of its own, so the setting stored above is
    // all that is written.
    if (!record || !record->is_object()) return;
    // The records of all dimension styles are stored as one setting. So the whole value is copied,
    // one field is changed and the copy is put back, which keeps the other styles as they were.
    Json records = *settings.find(dim_style_kind.records);
    records[name]["dimScale"] = scale;
    edit.set_setting(dim_style_kind.records, std::move(records));
}

}  // namespace

Conversation set_scale(CommandStart start) {
    const Scale& scale = start.name == "DIMSCALE" ? of_dimensions : of_linetypes;
    const double present = start.document.settings.number(scale.setting).value_or(1);
    constexpr std::string_view refusal = "Enter a number more than 0.";
    Prompt next = ask::number(message(scale.question, format_readable(present)))
                      .enter_ends()
                      .above(0, refusal)
                      .else_say(refusal);
    Answer a = co_await next;
    // `scale` refers to one of the two constants above, so its address tells which command is
    // running.
    if (&scale == &of_linetypes) co_return setting::set(a.edit(), "ltScale", a.number());
    scale_dimensions(a, a.number());
}

}  // namespace quv::commands
