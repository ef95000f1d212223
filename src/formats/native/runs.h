#pragma once

#include <cstddef>
#include <string_view>
#include <vector>

namespace quv::io_json {

/// Records of a list that stand one behind the other, to be read at one go.
struct RecordRun {
    std::size_t begin = 0;  // the list's '[', or behind the '}' of the run before
    std::size_t end = 0;    // behind the last '}', or behind the list's ']'
    std::size_t first = 0;  // index of the first record
    std::size_t count = 0;
    bool last = false;  // of its list
};

/// Finds the objects of the list that begins at a position, in runs that end
/// where an index is a multiple of `run_size`, or earlier when the text is very long;
/// `first` is the index of the first one. Always gives a run, maybe an empty one.
///
/// It looks at brackets and quotes only, a few gigabytes a second, so that the
/// records can then be read on all cores. Whether they are sound shows there. A
/// list without an end gives nothing.
std::vector<RecordRun> find_runs(std::string_view text, std::size_t list, std::size_t first,
                                 std::size_t run_size);

}  // namespace quv::io_json
