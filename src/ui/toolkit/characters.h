#pragma once

#include <string>
#include <string_view>

struct ImFontAtlas;

// The characters of the interface. Dear ImGui draws texts from a texture that holds each character
// in each text size. Latin characters are in the texture from the start. Any other character is
// added when a text first needs it, from a font of the system that has it.
namespace quv::ui {

/// Requests the characters of a text. Those that the texture lacks are added before the next frame.
void want_characters(std::string_view text);
/// Requests that the texture of characters and icons is built again before the next frame.
void request_glyph_rebuild();
/// Whether a character or icon is missing in this frame. The next frame will show it.
bool glyphs_are_missing();
/// Returns the number of the frame after which the texture was last emptied, because it held too
/// many characters; -1 if that has not happened. Text measured before that frame has to be measured
/// again.
int characters_emptied();

/// Returns the width of a character in the current font. A line end is as wide as the "↵" that
/// shows it.
float character_width(char32_t character);

/// A text in the form in which Dear ImGui can measure and draw it. The characters of Arabic and
/// similar scripts are joined. Dear ImGui only knows character codes up to 65,535. A character with
/// a higher code is replaced by a number of the private use area, under which the texture holds it.
class Drawable {
  public:
    Drawable(std::string_view text);  // NOLINT: implicit, so that callers can pass any text
    Drawable(const Drawable&) = delete;
    Drawable& operator=(const Drawable&) = delete;
    operator std::string_view() const { return text_; }

  private:
    std::string own_;
    std::string_view text_;
};

/// Returns the lines of a `Drawable` with their characters from left to right, as Dear ImGui draws
/// them. Hebrew and Arabic are stored in the order in which they are read, from right to left.
std::string from_left_to_right(std::string_view drawable);

// --- for the class Toolkit --------------------------------------------------------

/// Adds all fonts to the atlas. `finish_fonts` has to be called after the texture is built: it adds
/// the characters that Dear ImGui can't find in a font by itself.
void add_fonts(ImFontAtlas& atlas, float pixels_per_point);
void finish_fonts(ImFontAtlas& atlas);

}  // namespace quv::ui
