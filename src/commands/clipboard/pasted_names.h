#pragma once

#include <map>
#include <set>
#include <string>
#include <string_view>
#include <vector>

// Names for blocks, layers and styles that are pasted into another drawing.
//
// Two drawings may have different blocks with the same name. If a block "Socket" is pasted into a
// drawing that has a different "Socket", the pasted one is called "Socket$paste1". The number
// belongs only to this drawing. If the block is copied from there into a third drawing, it is
// called "Socket" again, unless that name is taken there, too.
namespace quv::commands {

/// Returns the name without the numbers that pasting has added: "Socket" for "Socket$paste1" and
/// for "Socket".
std::string_view original_name(std::string_view name);

/// Sorts names by length first: "Walls", "Walls$paste2", "Walls$paste10". If several layers or
/// blocks are pasted together, they get their new names in this order, and so their numbers stay in
/// order.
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
    /// Returns all names that differ from `name` at most by a number that pasting has added. For
    /// "Socket$paste1", these may be "Socket" and "Socket$paste2". If `name` itself exists, it
    /// comes first. If the block `name` of another drawing was pasted before, the pasted block has
    /// one of the returned names.
    std::vector<std::string> related(std::string_view name) const;
    /// Chooses a name for a pasted block, layer or style, adds this name and returns it. The name
    /// is "Socket", without a number, if that is free. Otherwise it is the first free name of
    /// "Socket$paste1", "Socket$paste2" …
    std::string add_new(std::string_view name, std::string_view mark = "$paste");

  private:
    std::map<std::string, std::set<std::string, ShorterFirst>, std::less<>> by_original_;
};

}  // namespace quv::commands
