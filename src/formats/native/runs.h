#pragma once

#include <cstddef>
#include <string_view>
#include <vector>

namespace quv::io_json {

/// A run: neighbouring records of a JSON list, which are read together by one thread.
struct RecordRun {
    // Where this run of records begins in the text. The first run begins at the '[' of the list,
    // and each later run behind the '}' of the previous run.
    std::size_t begin = 0;
    // Position behind the '}' of the last record in this run. The last run of a list ends behind
    // the ']' of the list.
    std::size_t end = 0;
    std::size_t first = 0;  // index of the object that the first of these records describes
    std::size_t count = 0;
    bool last = false;  // whether no other run of the list follows
};

/// Splits a JSON list of objects into runs, so that several threads can read them at once.
///
/// `list` is the position of the list's '[' in the text, and `first` is the index that its first
/// object has. A run ends where the index of the next object is a multiple of `run_size`, and also
/// when its text has 2 MiB. With first = 3 and run_size = 4, six objects make runs of 1, 4 and 1
/// objects. An empty list gives one empty run, and a list without an end gives no run at all.
///
/// The function only looks for brackets outside of strings, and handles some gigabytes in a second.
/// All other JSON errors are found when the runs are read.
std::vector<RecordRun> find_runs(std::string_view text, std::size_t list, std::size_t first,
                                 std::size_t run_size);

}  // namespace quv::io_json
