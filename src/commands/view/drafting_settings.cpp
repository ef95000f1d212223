#include "commands/old_prompts.h"

#include "base/json.h"
#include "base/numbers.h"
#include "base/text.h"
#include "commands/conversations.h"

namespace quv::commands {

using What = SetDraftingToggle::What;
using To = SetDraftingToggle::To;

Conversation grid_or_snap(CommandStart start) {
    const std::string key = ascii_lower(start.name);
    const What what = key == "grid" ? What::Grid : What::Snap;
    Prompt next =
        old_ask::number(message("Specify {} spacing <{}>", key,
                                format_fixed_decimals(start.document.setting_f64(key, 10), 4)));
    next.options = {"ON", "OFF"};
    for (;;) {
        OldAnswer a = co_await next;
        if (a.enter()) co_return;
        const bool spacing = a.number() && *a.number() > 0;
        if (spacing) a.edit().set_setting(key, json_number(*a.number()));
        if (spacing || a.chose("ON") || a.chose("OFF")) {
            a.ask_app(SetDraftingToggle{what, a.chose("OFF") ? To::Off : To::On});
            co_return;
        }
        a.refuse("Type a spacing, ON or OFF.");
    }
}

Conversation isometric_drafting(CommandStart) {
    Prompt next =
        old_ask::keyword("Enter isometric drafting option <Top>", {"Left", "Top", "Right", "Off"});
    for (;;) {
        OldAnswer a = co_await next;
        if (a.chose("Off")) {
            a.ask_app(SetDraftingToggle{What::Isometric, To::Off});
            a.say("Isometric drafting is off.");
            co_return;
        }
        const Option* option = std::get_if<Option>(&a.input());
        if (option || a.enter()) {
            const std::string_view plane = option ? option->keyword : "Top";
            a.edit().set_setting("isoplane", ascii_lower(plane));
            a.ask_app(SetDraftingToggle{What::Isometric, To::On});
            a.say(message("<Isoplane {}>", plane));
            co_return;
        }
        a.refuse("Choose Left, Top, Right or Off.");
    }
}

Conversation group_box(CommandStart) {
    Prompt next = old_ask::nothing();
    OldAnswer a = co_await next;
    const bool on = !a.document().settings.is_true("groupBox");
    a.edit().set_setting("groupBox", on);
    a.say(message("Group bounding box is {}.", on ? "on" : "off"));
}

Conversation tile_model_space(CommandStart) {
    Prompt next =
        old_ask::keyword("Configure model viewports", {"Single", "Vertical", "Horizontal", "Four"});
    for (;;) {
        OldAnswer a = co_await next;
        const Option* chosen = std::get_if<Option>(&a.input());
        if (a.here().layout) {
            a.refuse("Use MVIEW for layout viewports.");
        } else if (chosen) {
            a.edit().set_setting("modelTiles", std::string(chosen->keyword));
            co_return;
        } else {
            a.refuse("Choose a viewport configuration.");
        }
    }
}

}  // namespace quv::commands
