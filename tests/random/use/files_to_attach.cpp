/*
 * Puts two small drawings and two tables into a temporary folder and answers the program's dialogs
 * for opening with their paths. The extensions in the dialog's first filter decide between table
 * and drawing, and the number last passed to choose() decides which of the two. Repeated calls of
 * save_others() swap the contents of the drawings, while the tables stay as first written. The
 * destructor removes the folder.
 */
#include "files_to_attach.h"

#include <cstdlib>
#include <fstream>
#include <iterator>
#include <string>
#include <string_view>

#include "platform/file_dialog.h"

namespace quv::random_use {
namespace {

struct File {
    std::string_view name, text;
};

/// The drawings to attach. The first one is in metres. The session gives its own layers, blocks and
/// styles the same names, so that names clash.
constexpr File drawings[] = {
    {"A.quvcad", R"({"set":{"units":{"insertion":"m"}},
"layers":[{"name":"0"},{"name":"A","color":{"aci":1}},{"name":"B","locked":true}],
"blocks":{"A":{"base":{"x":0,"y":0},"ents":[{"type":"circle","cx":0,"cy":0,"r":0.005,"layer":"B"}]}},
"ents":[
{"id":1,"type":"line","x1":0,"y1":0,"x2":0.05,"y2":0,"layer":"A"},
{"id":2,"type":"insert","name":"A","x":0.02,"y":0.01,"layer":"B"},
{"id":3,"type":"text","x":0,"y":0.02,"h":0.004,"str":"Plot","layer":"0"},
{"id":4,"type":"hatch","htype":"pattern","pattern":"ANSI31","scale":1,"angle":0,"layer":"A",
"loops":[[{"x":0,"y":0},{"x":0.03,"y":0},{"x":0.03,"y":0.01},{"x":0,"y":0.01}]]},
{"id":5,"type":"dim","kind":"linear","x1":0,"y1":0,"x2":0.05,"y2":0,"dx":0,"dy":0.03,"horiz":true}]})"},
    {"B.quvcad",
     R"({"set":{"textStyles":{"A":{"font":"Inter"}}},"layers":[{"name":"0"},{"name":"C"}],
"blocks":{"B":{"base":{"x":0,"y":0},"ents":[{"type":"line","x1":0,"y1":0,"x2":5,"y2":5,"layer":"C"}]}},
"ents":[
{"id":1,"type":"insert","name":"B","x":20,"y":10,"layer":"C"},
{"id":2,"type":"line","x1":0,"y1":0,"x2":40,"y2":0,"layer":"C"},
{"id":3,"type":"hatch","htype":"solid","layer":"C","dorder":2,
"loops":[[{"x":5,"y":-5},{"x":30,"y":-5},{"x":30,"y":20},{"x":5,"y":20}]]},
{"id":4,"type":"text","x":8,"y":2,"h":2.5,"str":"%%c 12 חדר","layer":"C","dorder":3,
"textStyle":"A","annotative":true,"annoScales":[1]}]})"},
};
constexpr File tables[] = {{"A.csv", "Part,Count\n\"Bolt, M8\",12\n"},
                           {"B.csv", "1,2,3\n\"two\nlines\",5,6\n7,8,9\n"}};

}  // namespace

FilesToAttach::FilesToAttach()
    : answers_([this](const platform::FileQuestion& question) {
          // A question for saving gets an empty answer, not one of the files.
          if (question.save) return platform::FileAnswer();
          const bool table = platform::has_extension("A.csv", question.filters.front().extensions);
          const File& file = (table ? tables : drawings)[chosen_ % std::size(drawings)];
          return platform::FileAnswer(folder_ / file.name);
      }) {
    // mkdtemp() replaces the X's in place, so the name must be a string that can be changed.
    std::string name = (std::filesystem::temp_directory_path() / "quvcad-use-XXXXXX").string();
    folder_ = ::mkdtemp(name.data());
    save_others();
    for (const File& file : tables) std::ofstream(folder_ / file.name) << file.text;
}

void FilesToAttach::save_others() {
    for (const File& file : drawings) {
        // The first call leaves saved_ at 3: two for the files and one extra below. So the second
        // call starts at 3 % 2 = 1, which gives the first file the second text. The third starts
        // at 6 % 2 = 0.
        std::ofstream(folder_ / file.name) << drawings[saved_++ % std::size(drawings)].text;
    }
    ++saved_;
}

FilesToAttach::~FilesToAttach() {
    // With an error code, a failed removal doesn't throw out of the destructor.
    std::error_code ignored;
    std::filesystem::remove_all(folder_, ignored);
}

}  // namespace quv::random_use
