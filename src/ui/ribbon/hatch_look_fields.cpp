#include <array>

#include "app/app.h"
#include "app/properties/hatch_looks.h"
#include "ui/ribbon/hatch_tab.h"
#include "ui/toolkit/colors.h"
#include "ui/toolkit/fields.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/menus.h"
#include "ui/toolkit/widgets.h"

// How the hatch of the tab looks: its type, its colors, and the size of its pattern.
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

struct Fields {
    HatchSettings& looks;
    bool is_new;
    std::optional<EditRun> run = {};  // of a number that is being changed

    void number(std::string_view label, double& value, NumberLook look) {
        look.width = second_width;
        if (ui::number(label, value, look)) run = run_of_changes();
    }
    void angle(double& degrees, int decimals) {
        text("Angle");
        number("Angle", degrees,
               {.least = -360, .most = 360, .drag = 1, .decimals = decimals, .unit = "°"});
    }
    void color(std::string_view icon_key, std::string_view label, std::optional<Color>& color,
               std::string_view without, bool enabled = true) {
        icon(icon_key);
        tooltip(label);
        color_choice(label, color, {.no_color = without, .enabled = enabled, .width = first_width});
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
            looks.htype = type_names[*picked].type;
        spring();
        icon("colorwheel");
        tooltip("Hatch Transparency");
        number("Hatch Transparency", looks.transp,
               {.least = 0,
                .most = 90,
                .drag = 0.5,
                .decimals = 0,
                .unit = "%",
                .tooltip = "0 is opaque, 90 is nearly clear"});
    }

    void of_gradient() {
        Grad& grad = looks.grad;
        {
            const Row row({.gap = 4});
            color("gradient", "Gradient Color 1", grad.c1, "Hatch Color");
            spring();
            angle(grad.angle, 0);
        }
        const Row row({.gap = 4});
        color("gradient", "Gradient Color 2", grad.c2, "Yellow", !grad.one);
        spring();
        toggle("Tint", grad.one, {.tooltip = "One color, shaded toward white or black"});
        number("Shade", grad.tint,
               {.least = 0, .most = 1, .decimals = 2, .scale = true, .enabled = grad.one});
    }

    void of_others() {
        {
            const Row row({.gap = 4});
            // A selected hatch has a color like any object.
            color("colorwheel", "Hatch Color", looks.color, is_new ? "Use Current" : "");
            spring();
            angle(looks.angle, 2);
        }
        const Row row({.gap = 4});
        color("bulb", "Background Color", looks.bg, "None", looks.htype != HatchType::Solid);
        spring();
        const bool has_spacing = looks.htype == HatchType::User;
        const std::string_view label = has_spacing ? "Spacing" : "Scale";
        text(label);
        number(label, has_spacing ? looks.spacing : looks.scale,
               {.least = 1e-6,
                .most = 1e6,
                .drag = has_spacing ? 0.05 : 0.01,
                .enabled = looks.htype != HatchType::Solid});
    }
};

void look_fields(Frame& frame) {
    const auto shown = properties::hatch_looks(frame.app);
    HatchSettings changed = shown->settings;
    Fields fields{changed, shown->is_new};
    {
        const Column column({.gap = 2, .dense = true});
        const bool is_gradient = changed.htype == HatchType::Gradient;
        fields.type_and_transparency();
        is_gradient ? fields.of_gradient() : fields.of_others();
    }
    properties::change_hatches(frame.app, shown->settings, changed, fields.run);
}

}  // namespace

const PanelControls hatch_look_fields{316, look_fields};

}  // namespace quv::ui
