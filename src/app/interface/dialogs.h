#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "app/drawings/tab_action.h"
#include "app/files/autosave.h"
#include "app/files/file_chooser.h"

namespace quv {

class App;

/// Something to read, with "OK" and "Cancel".
struct Notice {
    std::string title, text;
    std::function<void(App&)> then;  // after "OK"
};

/// The state of every dialog as plain values: one is open while it holds a value.
/// src/ui/dialogs.cpp lists how each is drawn and closed.
struct Dialogs {
    std::optional<TabAction> save_changes;
    std::optional<Notice> notice;
    std::optional<FileChooser> file_chooser;
    std::optional<std::vector<RecoveryEntry>> recovery;
    std::optional<std::string> text_editor;
};

}  // namespace quv
