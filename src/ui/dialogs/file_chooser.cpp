#include <algorithm>

#include "app/files/file_chooser.h"
#include "base/text.h"
#include "ui/dialogs/dialogs.h"
#include "ui/toolkit/fields.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/menus.h"
#include "ui/toolkit/widgets.h"
#include "ui/toolkit/windows.h"

// The program's own file dialog, for desktops that have none.
namespace quv::ui {
namespace {

constexpr float width = 520;

using Look = std::optional<FileChooser::Look>;

/// Lists the files and subfolders of the open folder. If the user clicks a subfolder, returns a
/// function that reads this subfolder. If the user double-clicks a file, returns a function that
/// looks for this file on the disk. The caller runs the returned function in a background job,
/// because the disk may be slow.
Look content_of_folder(FileChooser& chooser, float height) {
    const ScrollArea area("files", {.height = height, .fill = theme::field, .gap = 0});
    const Scope scope(chooser.folder.string());
    for (const FileChooser::Entry& entry : chooser.entries) {
        const std::string shown = entry.is_folder ? entry.name + "/" : entry.name;
        const bool is_chosen = !entry.is_folder && entry.name == chooser.name;
        const bool pressed = list_row(shown, is_chosen, {.opens = entry.is_folder});
        if (is_reached()) chooser.choose(entry);
        if (!pressed) continue;
        chooser.asks_name = true;  // the next typed text replaces the name
        return chooser.click(entry);
    }
    return {};
}

void choose_filter(FileChooser& chooser) {
    std::vector<std::string> names;
    for (const platform::FileFilter& filter : chooser.question.filters)
        names.push_back(filter.name);
    if (names.size() < 2) return;
    if (const auto row = choice("Kind", names[chooser.filter], names, {.width = 150})) {
        chooser.choose_filter(*row);
    }
}

/// Lays out the row of buttons. Returns whether the user has pressed the main button, such as
/// "Open", or Enter.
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
    Look look;
    {
        const Row row;
        if (button("Up", {.tooltip = "Go to the parent folder"})) {
            look = chooser.open_folder(chooser.folder.parent_path());
        }
        text(chooser.folder.string(), {.color = theme::muted});
    }
    constexpr float others = 200;  // height of the dialog without the list of files
    const float room = frame.window.size().height - others;
    if (Look clicked = content_of_folder(chooser, std::clamp(room, 100.0f, 300.0f)))
        look = std::move(clicked);
    {
        const Form form;
        if (field("Name", chooser.name,
                  {.take_focus = std::exchange(chooser.asks_name, false),
                   .takes_unclaimed_typing = true,
                   .returns_each_change = true})) {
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
        look = chooser.answer();
        chooser.asks_name = !look;
    }
    if (cancelled) {
        app.dialogs.close<FileChooser>();
        if (chooser.otherwise) chooser.otherwise(app);
        return;
    }
    if (look) file_chooser::look(app, std::move(*look));
}

}  // namespace quv::ui
