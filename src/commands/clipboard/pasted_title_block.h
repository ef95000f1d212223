#pragma once

#include "commands/command.h"

namespace quv::commands {

/// The sheet that shows, without its objects: what a title block tells of it.
std::optional<Layout> sheet_alone(const Answer& a);

/// Texts of a title block that are pasted tell where they stand now. They go on doing so when
/// the whole title block has come to a sheet without one, and when they were cut from this
/// very sheet. All others are notes.
class PastedTitleBlock {
  public:
    explicit PastedTitleBlock(const Answer& a);
    /// The copies of all objects on the clipboard, in their order.
    void settle(std::vector<Entity>& copies) const;
    /// Once they are stored: what came back is what it was before.
    void give_ids_back(EditContext& edit, const Picks& pasted) const;

  private:
    struct Part {
        std::size_t place;  // on the clipboard
        std::uint64_t id;
        bool comes_back;  // from being cut, for the first time
    };
    void find_what_comes_back(const Document& sheet);

    const ClipboardContent& content_;
    const Document& drawing_;
    const std::optional<Layout> sheet_;
    std::vector<Part> parts_;
    bool is_whole_ = false;
};

}  // namespace quv::commands
