#include <algorithm>
#include <cmath>
#include <span>

#include "app/app.h"
#include "app/dialogs/style_editors.h"
#include "model/chosen_lengths.h"
#include "model/percent_codes.h"
#include "model/styles/style_records.h"
#include "ui/dialogs/dialogs.h"
#include "ui/toolkit/fields.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/menus.h"
#include "ui/toolkit/widgets.h"
#include "ui/toolkit/windows.h"

// The dialogs for text styles and dimension styles.
namespace quv::ui {
namespace {

/// Shows a list of existing styles to edit, and a field for the name under which the style is
/// saved.
template <class Editor>
void name_rows(const App& app, Editor& editor, const StyleKind& kind) {
    const std::vector<std::string> names = styles::names(app.space().doc.settings, kind);
    if (const auto chosen = choice("Existing style", editor.name, names)) {
        style_editors::choose(app, editor, names[*chosen]);
    }
    const bool has_usual = editor.chosen == "Standard";
    field("Save as name", editor.name,
          {.unless_empty = has_usual ? "" : "Enter a name for the style."});
}

template <class Editor>
void end_with_ok(App& app, Editor& editor) {
    const Answer answer = ok_cancel();
    if (answer == Answer::None) return;
    app.dialogs.close<Editor>();
    if (answer == Answer::Ok) style_editors::save(app, editor);
}

bool is_length(std::string_view member) {
    constexpr std::string_view lengths[]{"dimTxt", "dimArr",   "dimGap",
                                         "dimExt", "tolUpper", "tolLower"};
    return std::ranges::count(lengths, member) > 0;
}

/// Shows one value of a dimension style, such as the size of its arrows: in a field for a number or
/// a text, or as a toggle.
struct MemberRow {
    const DimStyleMember& member;
    Props& members;
    const ChosenLengths& lengths;  // unit and number format for fields with a length

    void operator()(double) const {
        double value = members.number(member.key).value_or(0);
        NumberLook look{.least = member.least,
                        .most = member.most,
                        .above_zero = member.above_zero,
                        .drag = member.drag,
                        .decimals = member.decimals,
                        .length = is_length(member.key) ? &lengths : nullptr};
        if (!number(member.label, value, look)) return;
        members.set_number(member.key, member.decimals == 0 ? std::round(value) : value);
    }
    void operator()(std::string_view) const {
        std::string text(members.text(member.key).value_or(""));
        if (field(member.label, text))
            members.set_text(member.key, text::interpret_typed(text, text::Lines::One));
    }
    void operator()(bool) const {
        bool on = members.is_true(member.key);
        if (toggle(member.label, on)) members.set_flag(member.key, on);
    }
};

}  // namespace

void show_dialog(Frame& frame, TextStyleEditor& editor) {
    const Modal modal("Text styles");
    {
        const Form form;
        name_rows(frame.app, editor, text_style_kind);
        if (const auto font = choice("Font", editor.font, editor.fonts))
            editor.font = editor.fonts[*font];
        const ChosenLengths lengths = chosen_lengths(frame.app.space().doc);
        number("Height", editor.height,
               {.least = 0.001, .most = 1e6, .above_zero = true, .drag = 0.05, .length = &lengths});
    }
    toggle("Apply to selected text", editor.for_selection);
    muted_text(
        "Unavailable fonts use the bundled drafting font. SHX fonts need a TrueType substitute.");
    end_with_ok(frame.app, editor);
}

void show_dialog(Frame& frame, DimStyleEditor& editor) {
    const Modal modal("Dimension styles", 620);
    {
        const Form form;
        name_rows(frame.app, editor, dim_style_kind);
    }
    {
        const bool had_alternate = editor.members.is_true("altEnabled");
        // Two columns, so that the fields for all values of the style fit into a low window.
        const Grid columns(2, 20);
        const ChosenLengths lengths = chosen_lengths(frame.app.space().doc);
        const std::span members(dim_style_members);
        const std::size_t half = members.size() / 2;
        for (const auto part : {members.first(half), members.subspan(half)}) {
            const Form form;
            for (const DimStyleMember& member : part)
                std::visit(MemberRow{member, editor.members, lengths}, member.usual);
        }
        if (!had_alternate && editor.members.is_true("altEnabled"))
            style_editors::begin_alternate_units(frame.app, editor);
    }
    toggle("Apply to selected dimensions", editor.for_selection);
    end_with_ok(frame.app, editor);
}

}  // namespace quv::ui
