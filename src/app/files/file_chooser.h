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
/// never reads folders itself. Its functions return a `Look`, which a job carries out, and `take`
/// gets the result.
struct FileChooser {
    using Then = std::function<void(App&, const std::filesystem::path&)>;
    using Otherwise = std::function<void(App&)>;
    FileChooser(platform::FileQuestion asked, Then next, Otherwise when_cancelled = {});

    struct Entry {
        std::string name;
        bool is_folder = false;
    };
    /// What a `Look` has found.
    struct Found {
        std::optional<std::filesystem::path>
            /// The folder that the dialog opens now, if any.
            folder;
        std::vector<Entry> entries;  // content of `folder`, subfolders first
        std::filesystem::path file;  // file or folder that the user has named
        bool exists = false;         // whether there is such a file
        std::string why_not;         // why the look has failed; empty if it has not
    };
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
    /// The chosen file, if it exists already. The next answer then confirms that it is replaced.
    std::optional<std::filesystem::path> replaced;

    /// Looks into the folder that the question wants or, if that is gone, into the next one above
    /// it.
    Look begin() const;
    Look open_folder(const std::filesystem::path& other) const;
    /// Looks for the file or folder that `name` means. Returns nothing if there is no name.
    std::optional<Look> answer() const;
    /// Puts the name of a file into the name field. To be called when the arrow keys reach the
    /// file.
    void choose(const Entry& entry);
    /// Handles a click on an entry. A folder opens. The name of a file goes into the name field,
    /// and a double click also answers with this file. A click never confirms that a file is
    /// replaced, since the user may not have read that question yet.
    std::optional<Look> click(const Entry& entry);
    /// Goes on with what a `Look` has found. Returns the chosen file when the dialog is complete.
    /// Returns nothing if it goes on, for example because a folder has opened.
    std::optional<std::filesystem::path> take(Found found);
    /// Chooses a filter, and lists only its files. If a name for a save has an extension of the
    /// previous filter, it gets that of the new one.
    void choose_filter(std::size_t row);

  private:
    std::vector<Entry> all_;
    std::string clicked_;
    platform::Instant clicked_at_{};
};

namespace file_chooser {

void open(App& app, FileChooser chooser);
/// Carries out a `Look` while the user waits, and hands the result to the dialog.
void look(App& app, FileChooser::Look at_disk);

}  // namespace file_chooser
}  // namespace quv
