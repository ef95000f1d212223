#pragma once

#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "platform/clock.h"
#include "platform/file_dialog.h"

namespace quv {

class App;

/// The program's own file dialog, for desktops without one. A disk may not answer, so the dialog
/// never reads folders itself. Instead, its functions return a `Look`: a function that reads the
/// disk. `file_chooser::look` runs this function in a background job, and passes the result to
/// `take`, which continues the dialog.
struct FileChooser {
    using Then = std::function<void(App&, const std::filesystem::path&)>;
    using Otherwise = std::function<void(App&)>;
    FileChooser(platform::FileQuestion asked, Then next, Otherwise when_cancelled = {});

    struct Entry {
        std::string name;
        bool is_folder = false;
    };
    /// What a `Look` has found on the disk: the content of a folder, or the file that the user has
    /// named.
    struct Found {
        /// The folder that was read, if any. The dialog shows its content next.
        std::optional<std::filesystem::path> folder;
        std::vector<Entry> entries;  // content of `folder`, subfolders first
        std::filesystem::path file;  // file or folder that the user has named
        bool exists = false;         // whether `file` is an existing file
        std::string why_not;         // why the disk could not be read; empty if it could
    };
    /// A function that reads a folder or looks for a file on the disk. It runs in a job.
    using Look = std::function<Found()>;

    platform::FileQuestion question;
    Then then;
    Otherwise otherwise;  // called if the user cancels; may be empty

    std::filesystem::path folder;
    std::vector<Entry> entries;  // files and folders that the dialog lists
    std::size_t filter = 0;      // index of the chosen filter in `question.filters`
    std::string name;            // file name that the user has typed or chosen
    std::string why_not;         // why the last answer was refused; empty if it was not
    bool asks_name = true;       // whether the name field gets the focus in the next frame
    /// The existing file that a save would replace. As long as this is set, the dialog asks whether
    /// to replace the file. If the user presses "Replace", the save goes on.
    std::optional<std::filesystem::path> replaced;

    /// Returns a function that reads the folder with which the dialog begins: `question.folder` or,
    /// if that is gone, the next folder above it.
    Look begin() const;
    Look open_folder(const std::filesystem::path& other) const;
    /// Returns a function that looks on the disk for the file or folder in the name field. Returns
    /// nothing if the field is empty.
    std::optional<Look> answer() const;
    /// Puts the name of a file into the name field. To be called when the arrow keys reach the
    /// file.
    void choose(const Entry& entry);
    /// Handles a click on an entry. A click on a folder opens it. A click on a file puts its name
    /// into the name field, and a double click also answers with this file. A click never answers
    /// the question whether to replace a file, since the user may not have read that question yet.
    std::optional<Look> click(const Entry& entry);
    /// Continues the dialog with what was found on the disk. Returns the chosen file when the
    /// dialog is complete. Returns nothing if the dialog stays open, for example to show another
    /// folder.
    std::optional<std::filesystem::path> take(Found found);
    /// Chooses a filter, and lists only its files. In a dialog for a save, a name with an extension
    /// of the previous filter gets an extension of the new filter.
    void choose_filter(std::size_t row);

  private:
    std::vector<Entry> all_;
    std::string clicked_;
    platform::Instant clicked_at_{};
};

namespace file_chooser {

void open(App& app, FileChooser chooser);
/// Reads the disk for the file dialog: runs the function `at_disk` in a background job while the
/// user waits, and passes the result to the dialog.
void look(App& app, FileChooser::Look at_disk);

}  // namespace file_chooser
}  // namespace quv
