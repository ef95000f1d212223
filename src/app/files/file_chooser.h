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

/// The program's own file dialog, for desktops that have none.
struct FileChooser {
    using Then = std::function<void(App&, const std::filesystem::path&)>;
    using Otherwise = std::function<void(App&)>;
    FileChooser(platform::FileQuestion asked, Then next, Otherwise when_cancelled = {});

    platform::FileQuestion question;
    Then then;
    Otherwise otherwise;  // may be empty

    std::filesystem::path folder;
    struct Entry {
        std::string name;
        bool is_folder = false;
    };
    std::vector<Entry> entries;  // folders first
    std::size_t filter = 0;      // of the question's
    std::string name;            // what is typed or chosen
    std::string why_not;         // the last answer did not work
    bool asks_name = true;       // its field gets the keyboard
    /// The chosen file exists already: the next answer is about replacing it.
    std::optional<std::filesystem::path> replaced;

    void open_folder(const std::filesystem::path& other);
    void list_folder();
    /// The file that `name` stands for, once it can be taken; a folder is opened.
    std::optional<std::filesystem::path> answer();
    /// A click on an entry gives the field its name; a double click chooses it. It
    /// never answers whether a file may be replaced: it would before anyone has read
    /// the question.
    std::optional<std::filesystem::path> click(const Entry& entry);

  private:
    std::string clicked_;
    platform::Instant clicked_at_{};
};

}  // namespace quv
