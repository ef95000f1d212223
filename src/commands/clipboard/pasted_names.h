#pragma once

#include <map>
#include <set>
#include <string>
#include <string_view>
#include <vector>

// Two drawings may hold different blocks, layers or styles of the same name. Pasted beside such a
// namesake, the block "Socket" becomes "Socket$paste1". The number means something in that drawing
// only: in a third one the same block is "Socket" again, or "Socket$paste2" where two others of
// that name are.
namespace quv::commands {

/// "Socket" for "Socket$paste1"; all other names as they are.
std::string_view original_name(std::string_view name);

/// "Walls", "Walls$paste2", "Walls$paste10". New names are given in this order, so that things
/// which are pasted together keep theirs.
struct ShorterFirst {
    using is_transparent = void;
    bool operator()(std::string_view a, std::string_view b) const {
        return a.size() != b.size() ? a.size() < b.size() : a < b;
    }
};

/// The names of all blocks, layers or styles of a drawing.
class PresentNames {
  public:
    void add(std::string_view name);
    bool contains(std::string_view name) const;
    /// The names under which something from another drawing may have come in before: its own name
    /// first, then all others with the same original name.
    std::vector<std::string> related(std::string_view name) const;
    /// Adds a name for something that comes in: the original name, or the first free one of
    /// "Socket$paste1", "Socket$paste2" …
    std::string add_new(std::string_view name, std::string_view mark = "$paste");

  private:
    std::map<std::string, std::set<std::string, ShorterFirst>, std::less<>> by_original_;
};

}  // namespace quv::commands
