#include <algorithm>

#include "ui/dialogs/dialogs.h"
#include "ui/toolkit/widgets.h"
#include "ui/toolkit/windows.h"

namespace quv::ui {

void recovery_window(Frame& frame) {
    App& app = frame.app;
    const std::vector<RecoveryEntry>& list = *app.dialogs.recovery;
    constexpr float width = 530, age_at = 280, buttons_at = 372, row = theme::row_height + 4;
    const Modal modal("Recover drawings", width + 32);
    std::optional<std::size_t> opened, deleted;
    if (list.empty()) {
        text("There are no autosaved drawings to recover.");
    } else {
        text("quvCAD closed without saving these drawings. Open one to get your work back:",
             {.wrap_width = width});
        ImGui::Dummy({0, 4});
        constexpr std::size_t most_rows = 10;
        const auto shown = static_cast<float>(std::min(list.size(), most_rows));
        const ScrollArea area("drawings", {width, shown * row});
        const ImVec2 corner = ImGui::GetCursorScreenPos();
        for (std::size_t i = 0; i < list.size(); ++i) {
            const float top = corner.y + static_cast<float>(i) * row;
            const auto column = [&](float x) { ImGui::SetCursorScreenPos({corner.x + x, top}); };
            column(0);
            ImGui::PushClipRect({corner.x, top}, {corner.x + age_at - 10, top + row}, true);
            text(autosave::shown_name(list[i].file), {.height = theme::row_height});
            ImGui::PopClipRect();
            column(age_at);
            text(autosave::age(platform::today() - list[i].time),
                 {.color = theme::muted, .height = theme::row_height});
            column(buttons_at);
            if (button("Open")) opened = i;
            ImGui::SameLine(0, 6);
            if (button("Delete")) deleted = i;
        }
    }
    ImGui::Dummy({0, 4});
    const bool closed = button("Close");
    if (deleted) app.delete_recovered(*deleted);
    if (opened) app.open_recovered(*opened);
    if (closed) app.dialogs.recovery.reset();
}

}  // namespace quv::ui
