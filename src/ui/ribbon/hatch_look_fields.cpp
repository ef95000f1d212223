#include <array>

#include "app/app.h"
#include "app/properties/hatch_looks.h"
#include "app/properties/properties.h"
#include "model/chosen_lengths.h"
#include "ui/ribbon/hatch_tab.h"
#include "ui/toolkit/colors.h"
#include "ui/toolkit/fields.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/menus.h"
#include "ui/toolkit/widgets.h"

// The ribbon panel for the looks of a hatch: its type and colors, and the size and angle of its
// pattern.
namespace quv::ui {
namespace {

constexpr float first_width = 128, second_width = 84;

struct TypeName {
    HatchType type;
    std::string_view name;
};
constexpr TypeName type_names[]{{HatchType::Solid, "Solid"},
                                {HatchType::Gradient, "Gradient"},
                                {HatchType::Pattern, "Pattern"},
                                {HatchType::User, "User defined"}};

/// Lays out the fields of the panel. They show the settings of the first selected hatch. A value
/// that the user enters applies to all selected hatches, even if the first one already has this
/// value.
///
/// Each field changes one member of `HatchSettings`. The parameter `place` is a function that
/// returns a reference to this member.
struct Fields {
    const HatchSettings& looks;
    bool is_new;
    const Document& document;
    properties::HatchChange change = {};  // what the user has changed in this frame; may be empty
    std::optional<EditRun> run = {};      // makes a whole drag a single undo step

    template <class Place, class Value>
    void set(Place place, const Value& value) {
        change = [=](HatchSettings& own) { place(own) = value; };
    }
    bool enters(std::string_view label, double& value, NumberLook look) {
        look.width = second_width;
        look.for_several = true;
        if (!ui::number(label, value, look)) return false;
        run = run_of_changes();
        return true;
    }
    template <class Place>
    void number(std::string_view label, Place place, const NumberLook& look) {
        double value = place(looks);
        if (enters(label, value, look)) set(place, value);
    }
    /// Shows a field for the spacing between the lines of a hatch. Annotative hatches store the
    /// spacing in millimetres of paper, other hatches in drawing units. So a typed value is
    /// converted for each selected hatch, and all of them look the same.
    void spacing(NumberLook look) {
        const ChosenLengths lengths = chosen_lengths(document, looks.annotative);
        look.drag = 0.05;
        look.length = &lengths;
        double value = looks.spacing;
        if (!enters("Spacing", value, look)) return;
        const double on_paper = paper_length_factor(document);
        const double plain = looks.annotative ? value / on_paper : value;
        change = [=](HatchSettings& own) {
            own.spacing = own.annotative ? plain * on_paper : plain;
        };
    }
    template <class Place>
    void angle(Place place, int decimals) {
        text("Angle");
        number("Angle", place,
               {.least = -360, .most = 360, .drag = 1, .decimals = decimals, .unit = "°"});
    }
    template <class Place>
    void color(std::string_view icon_key, std::string_view label, Place place,
               std::string_view without, bool enabled = true) {
        icon(icon_key);
        tooltip(label);
        std::optional<Color> color = place(looks);
        if (color_choice(label, color,
                         {.no_color = without, .enabled = enabled, .width = first_width}))
            set(place, color);
    }

    void type_and_transparency() {
        const Row row({.gap = 4});
        icon("hatch");
        std::string_view chosen;
        std::array<std::string_view, std::size(type_names)> names;
        for (std::size_t i = 0; i < names.size(); ++i) {
            names[i] = type_names[i].name;
            if (type_names[i].type == looks.htype) chosen = names[i];
        }
        if (const auto picked = choice("Hatch Type", chosen, names, {.width = first_width}))
            change = [type = type_names[*picked].type](HatchSettings& own) {
                properties::choose_type(own, type);
            };
        spring();
        icon("colorwheel");
        tooltip("Hatch Transparency");
        number("Hatch Transparency", [](auto& own) -> auto& { return own.transp; },
               {.least = 0,
                .most = 90,
                .drag = 0.5,
                .decimals = 0,
                .unit = "%",
                .tooltip = "0 is opaque, 90 is nearly clear"});
    }

    void of_gradient() {
        const bool has_one_color = looks.grad.one;
        {
            const Row row({.gap = 4});
            color(
                "gradient", "Gradient Color 1", [](auto& own) -> auto& { return own.grad.c1; },
                "Hatch Color");
            spring();
            angle(
                [](auto& own) -> auto& { return own.grad.angle; }, 0);
        }
        const Row row({.gap = 4});
        color(
            "gradient", "Gradient Color 2", [](auto& own) -> auto& { return own.grad.c2; },
            "Yellow", !has_one_color);
        spring();
        bool one = has_one_color;
        if (toggle("Tint", one, {.tooltip = "One color, shaded toward white or black"}))
            set(
                [](auto& own) -> auto& { return own.grad.one; }, one);
        number("Shade", [](auto& own) -> auto& { return own.grad.tint; },
               {.least = 0, .most = 1, .decimals = 2, .scale = true, .enabled = has_one_color});
    }

    void of_others() {
        const bool is_solid = looks.htype == HatchType::Solid;
        {
            const Row row({.gap = 4});
            // A new hatch can be set to use the current color. A selected hatch already has a
            // color, so that choice is missing.
            color(
                "colorwheel", "Hatch Color", [](auto& own) -> auto& { return own.color; },
                is_new ? "Use Current" : "");
            spring();
            angle(
                [](auto& own) -> auto& { return own.angle; }, 2);
        }
        const Row row({.gap = 4});
        color(
            "bulb", "Background Color", [](auto& own) -> auto& { return own.bg; }, "None",
            !is_solid);
        spring();
        NumberLook look{
            .least = 1e-6, .most = 1e6, .above_zero = true, .drag = 0.01, .enabled = !is_solid};
        if (looks.htype == HatchType::User) {
            text("Spacing");
            spacing(look);
        } else {
            text("Scale");
            number(
                "Scale", [](auto& own) -> auto& { return own.scale; }, look);
        }
    }
};

void look_fields(Frame& frame) {
    const auto shown = properties::hatch_looks(frame.app);
    Fields fields{shown->settings, shown->is_new, frame.app.space().doc};
    {
        const Column column({.gap = 2, .dense = true});
        fields.type_and_transparency();
        shown->settings.htype == HatchType::Gradient ? fields.of_gradient() : fields.of_others();
    }
    if (fields.change) properties::change_hatches(frame.app, fields.change, fields.run);
}

}  // namespace

const PanelControls hatch_look_fields{316, look_fields};

}  // namespace quv::ui
