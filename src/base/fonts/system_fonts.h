#pragma once

#include <optional>
#include <string>
#include <vector>

namespace quv::fonts {

struct FontFile {
    std::string path;
    int index = 0;  // of the face inside the file
};

/// Finds out which fonts there are. The home folder is asked, too, so the program does this at its
/// start: whoever needs a font later would wait for a disk that has fallen silent meanwhile.
/// Whether that has worked.
bool look_for_system_fonts();

/// The upright, regular face of a family that the system has under this very
/// name; no substitute.
std::optional<FontFile> find_system_font(const std::string& family);
std::vector<std::string> system_families();
/// Those that have a character, the best first for a text of the interface.
std::vector<std::string> families_with(char32_t character);

}  // namespace quv::fonts
