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

/// The program's own file dialog, for desktops that have none. It never looks at the disk itself,
/// which may not answer: it says how to look (`Look`), and `take` follows what was found.
struct FileChooser {
    using Then = std::function<void(App&, const std::filesystem::path&)>;
    using Otherwise = std::function<void(App&)>;
    FileChooser(platform::FileQuestion asked, Then next, Otherwise when_cancelled = {});

    struct Entry {
        std::string name;
        bool is_folder = false;
    };
    struct Found {
        std::optional<std::filesystem::path> folder;  // it opens
        std::vector<Entry> entries;                   // of the folder, those for folders first
        std::filesystem::path file;                   // that was named
        bool exists = false;
        std::string why_not;
    };
    using Look = std::function<Found()>;

    platform::FileQuestion question;
    Then then;
    Otherwise otherwise;  // may be empty

    std::filesystem::path folder;
    std::vector<Entry> entries;  // that fit the filter
    std::size_t filter = 0;      // of the question's
    std::string name;            // what is typed or chosen
    std::string why_not;         // the last answer did not work
    bool asks_name = true;       // its field gets the keyboard
    /// The chosen file exists already: the next answer is about replacing it.
    std::optional<std::filesystem::path> replaced;

    /// At the wanted folder, or at what is left of it.
    Look begin() const;
    Look open_folder(const std::filesystem::path& other) const;
    /// At what `name` stands for: a folder opens. Nothing without a name.
    std::optional<Look> answer() const;
    /// Gives the field the name of a file, as the arrow keys do.
    void choose(const Entry& entry);
    /// So does a click; a double click takes it. A folder opens, and the field keeps its name. A
    /// click never answers whether a file may be replaced: it would before anyone has read the
    /// question.
    std::optional<Look> click(const Entry& entry);
    /// The file, once it can be taken.
    std::optional<std::filesystem::path> take(Found found);
    /// A name with the ending of the kind before gets that of the new one.
    void choose_filter(std::size_t row);

  private:
    std::vector<Entry> all_;
    std::string clicked_;
    platform::Instant clicked_at_{};
};

namespace file_chooser {

void open(App& app, FileChooser chooser);
/// While the user waits; then the dialog goes on with what was found.
void look(App& app, FileChooser::Look at_disk);

}  // namespace file_chooser
}  // namespace quv
