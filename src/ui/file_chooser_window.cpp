#include "base/text.h"
#include "ui/dialogs.h"
#include "ui/widgets.h"
#include "ui/windows.h"

// The program's own file dialog.
namespace quv::ui {
namespace {

constexpr float width = 520;

/// The folder's content; whether a file was chosen by a double click.
bool content_of_folder(FileChooser& chooser) {
    const ScrollArea area("files", {width, 300});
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
    text(chooser.folder.string(), {.color = theme::muted, .wrap_width = width});
    if (button("Up")) chooser.open_folder(chooser.folder.parent_path());
    bool answered = content_of_folder(chooser);
    if (field("Name", chooser.name, {.width = width - 60, .label_width = 60}).changed) {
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
