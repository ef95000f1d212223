#include "base/text.h"
#include "ui/dialogs/dialogs.h"
#include "ui/toolkit/toolkit.h"
#include "ui/toolkit/widgets.h"
#include "ui/toolkit/windows.h"

namespace quv::ui {

void text_editor_window(Frame& frame) {
    App& app = frame.app;
    std::optional<std::string>& content = app.dialogs.text_editor;
    const Prompt& prompt = app.active->command.prompt();
    const bool appears = !content;
    if (appears) content = *prompt.edit_text;

    constexpr float width = 440;
    const Modal modal("Text editor", width + 32);
    text(prompt.shown_text(), {.color = theme::muted, .wrap_width = width});
    const bool ctrl_enter =
        frame.toolkit.field_has_focus() && frame.has_key(platform::Key::Enter, {.ctrl = true});
    field("Text", *content, {.width = width, .take_focus = appears, .lines = 7});
    text("Enter makes a new line. Ctrl+Enter or OK finishes.",
         {.size = TextSize::Small, .color = theme::muted});
    const bool ok = button("OK", {.style = ButtonLook::Main}) || ctrl_enter;
    ImGui::SameLine();
    const bool cancelled = button("Cancel");
    if (ok) {
        std::string written = *std::exchange(content, std::nullopt);
        written.resize(trim("|" + written).size() - 1);  // only at its end
        app.command_input(std::move(written));
    } else if (cancelled) {
        app.cancel_command();
    }
}

}  // namespace quv::ui
