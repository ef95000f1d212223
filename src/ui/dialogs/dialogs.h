#pragma once

#include "ui/frame/frame.h"

// Windows that keep the user from everything else. One list says of each when it
// is open, how it is drawn and what Escape does.
namespace quv::ui {

struct Dialog {
    bool (*is_open)(const App&);
    void (*draw)(Frame&);
    /// Null for what only its buttons (or the end of a job) may close.
    void (*escape)(App&) = nullptr;
    /// Of several open ones Escape closes the one with the lowest rank.
    int escape_rank = 0;
};

bool a_dialog_is_open(const App& app);
void escape_dialog(App& app);

// --- the windows, each in the file of its subject ---------------------------

void job_window(Frame& frame);
void save_changes_window(Frame& frame);
void notice_window(Frame& frame);
void file_chooser_window(Frame& frame);
void recovery_window(Frame& frame);
void text_editor_window(Frame& frame);

}  // namespace quv::ui
