#include "app/files/file_chooser.h"
#include "base/text.h"
#include "ui/dialogs/dialogs.h"
#include "ui/toolkit/fields.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/menus.h"
#include "ui/toolkit/widgets.h"
#include "ui/toolkit/windows.h"

// The program's own file dialog.
namespace quv::ui {
namespace {

constexpr float width = 520;

/// The folder's content; a file that was chosen there.
std::optional<std::filesystem::path> content_of_folder(FileChooser& chooser) {
    const ScrollArea area("files", {.height = 300, .fill = theme::field, .gap = 0});
    const Scope scope(chooser.folder.string());
    for (const FileChooser::Entry& entry : chooser.entries) {
        const std::string shown = entry.is_folder ? entry.name + "/" : entry.name;
        // At once: a folder that opens has other entries.
        if (list_row(shown, entry.name == chooser.name)) return chooser.click(entry);
    }
    return {};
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
}

/// Whether Enter or the main button has answered.
bool buttons(FileChooser& chooser, bool& cancelled) {
    const Row row;
    choose_filter(chooser);
    const std::string_view main = chooser.replaced        ? "Replace"
                                  : chooser.question.save ? "Save"
                                                          : "Open";
    const bool answered = button(main, {.style = ButtonLook::Main});
    cancelled = button("Cancel", {.cancels = true});
    return answered;
}

}  // namespace

void show_dialog(Frame& frame, FileChooser& chooser) {
    App& app = frame.app;
    const Modal modal(chooser.question.title, width);
    {
        const Row row;
        if (button("Up", {.tooltip = "To the folder that holds this one"})) {
            chooser.open_folder(chooser.folder.parent_path());
        }
        text(chooser.folder.string(), {.color = theme::muted});
    }
    auto file = content_of_folder(chooser);
    {
        const Form form;
        if (field("Name", chooser.name,
                  {.take_focus = std::exchange(chooser.asks_name, false), .every_letter = true})) {
            chooser.replaced.reset();
        }
    }
    if (chooser.replaced) {
        text(message("\"{}\" exists already. Replace it?", chooser.replaced->filename().string()));
    } else if (!chooser.why_not.empty()) {
        text(chooser.why_not);
    }
    bool cancelled = false;
    if (buttons(chooser, cancelled)) {
        file = chooser.answer();
        chooser.asks_name = !file && !chooser.replaced;
        if (chooser.asks_name) expect_field();
    }
    if (cancelled) {
        app.dialogs.close<FileChooser>();
        if (chooser.otherwise) chooser.otherwise(app);
        return;
    }
    if (file) {
        app.dialogs.close<FileChooser>();
        chooser.then(app, *file);
    }
}

}  // namespace quv::ui
