#pragma once

#include <optional>
#include <string>
#include <vector>

namespace quv::fonts {

struct FontFile {
    std::string path;
    int index = 0;  // selects one of several fonts in the file
};

/// Loads the list of installed fonts. Returns whether that has worked. To be called when the
/// program starts: loading the list reads the home folder, which may be on a network disk. If the
/// list were loaded only when a text needs a font, and the disk had stopped answering by then, the
/// program would hang.
bool look_for_system_fonts();

/// Returns the upright face of regular weight of a font family. Returns nothing if the system has
/// no family of exactly this name, and never a substitute.
std::optional<FontFile> find_system_font(const std::string& family);
std::vector<std::string> system_families();
/// Returns the font families that have a character. The best one for the interface comes first.
std::vector<std::string> families_with(char32_t character);

}  // namespace quv::fonts
