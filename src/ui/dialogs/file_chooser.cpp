#include "base/text.h"
#include "ui/dialogs/dialogs.h"
#include "ui/toolkit/widgets.h"
#include "ui/toolkit/windows.h"

// The program's own file dialog.
namespace quv::ui {
namespace {

constexpr float width = 520;

struct Tight {
    Tight() { ImGui::PushStyleVar(ImGuiStyleVar_ItemSpacing, {0, 0}); }
    ~Tight() { ImGui::PopStyleVar(); }
};

/// The folder's content; whether a file was chosen by a double click.
bool content_of_folder(FileChooser& chooser) {
    constexpr float height = 300;
    const ImVec2 at = ImGui::GetCursorScreenPos();
    ImGui::GetWindowDrawList()->AddRectFilled(at, {at.x + width, at.y + height}, theme::field,
                                              theme::rounding);
    const ScrollArea area("files", {width, height});
    const Tight tight;
    for (const FileChooser::Entry& entry : chooser.entries) {
        const std::string shown = entry.is_folder ? entry.name + "/" : entry.name;
        if (!menu_row(shown, {.highlighted = entry.name == chooser.name})) continue;
        const bool twice = chooser.name == entry.name;
        chooser.name = entry.name;
        if (entry.is_folder || twice) return true;
        return false;  // a folder that has opened has other entries
    }
    return false;
}

void choose_filter(FileChooser& chooser) {
    std::vector<std::string> names;
    for (const platform::FileFilter& filter : chooser.question.filters)
        names.push_back(filter.name);
    if (names.size() < 2) return;
    if (const auto row = choice("Kind", names[chooser.filter], names, {.width = 150})) {
        chooser.filter = *row;
        chooser.list_folder();
    }
    ImGui::SameLine();
}

}  // namespace

void file_chooser_window(Frame& frame) {
    App& app = frame.app;
    FileChooser& chooser = *app.dialogs.file_chooser;
    const Modal modal(chooser.question.title, width + 32);
    if (button("Up", {.tooltip = "To the folder that holds this one"})) {
        chooser.open_folder(chooser.folder.parent_path());
    }
    ImGui::SameLine();
    text(chooser.folder.string(), {.color = theme::muted, .height = theme::row_height});
    bool answered = content_of_folder(chooser);
    if (field("Name", chooser.name,
              {.width = width - 60,
               .label_width = 60,
               .take_focus = std::exchange(chooser.appears, false)})
            .changed) {
        chooser.replaced.reset();
    }

    const bool asks = chooser.replaced.has_value();
    if (asks) {
        text(message("\"{}\" exists already. Replace it?", chooser.replaced->filename().string()),
             {.wrap_width = width});
    } else if (!chooser.why_not.empty()) {
        text(chooser.why_not, {.wrap_width = width});
    }
    choose_filter(chooser);
    answered |= button(asks                    ? "Replace"
                       : chooser.question.save ? "Save"
                                               : "Open",
                       {.style = ButtonLook::Main});
    ImGui::SameLine();
    if (button("Cancel")) return app.dialogs.file_chooser.reset();
    if (!answered) return;
    if (const auto file = chooser.answer()) {
        const auto then = std::move(chooser.then);
        app.dialogs.file_chooser.reset();
        then(app, *file);
    }
}

}  // namespace quv::ui
