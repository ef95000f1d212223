#pragma once

#include <map>
#include <set>
#include <string>
#include <string_view>
#include <vector>

// Two drawings may have different blocks, layers or styles with the same name. If a block "Socket"
// is pasted into a drawing that has another "Socket", it is called "Socket$paste1" there. The
// number has a meaning only in this drawing. In a third drawing, the block is called "Socket"
// again, or "Socket$paste2" if two other blocks have the names before that.
namespace quv::commands {

/// Returns the name without numbers from pasting: "Socket" for "Socket$paste1" and for "Socket".
std::string_view original_name(std::string_view name);

/// Sorts names by length first: "Walls", "Walls$paste2", "Walls$paste10". New names are given in
/// this order, so that layers or blocks which are pasted together keep their numbers.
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
    /// Returns all names with the same original name as `name`, and `name` itself first. If a block
    /// was pasted before, it has one of these names here.
    std::vector<std::string> related(std::string_view name) const;
    /// Adds and returns a name for something that is pasted: the original name, or else the first
    /// free one of "Socket$paste1", "Socket$paste2" …
    std::string add_new(std::string_view name, std::string_view mark = "$paste");

  private:
    std::map<std::string, std::set<std::string, ShorterFirst>, std::less<>> by_original_;
};

}  // namespace quv::commands
