#pragma once

#include <string>
#include <string_view>

struct ImFontAtlas;

// The letters of the interface. They are baked into a texture for each size: Latin ones and
// the marks of our own texts from the start, all others as soon as a text has them, from
// whichever font of the system does.
namespace quv::ui {

/// Characters that no font holds yet are baked before the next frame.
void want_characters(std::string_view text);
/// Something has to be in the texture that isn't there yet.
void bake_again();
/// This frame lacks a character or an icon, which the next one has.
bool is_to_bake();
/// The frame after which all letters were forgotten, since there were too many: whoever keeps
/// drawable texts asks for them anew.
int characters_emptied();

/// In the font that is in use; a line end that is shown has a sign.
float character_width(char32_t character);

/// A text as the toolkit can measure and draw it. Letters are joined where their script does
/// so. It counts characters up to 65,535 only; others have the number of a private one there.
class Drawable {
  public:
    Drawable(std::string_view text);  // NOLINT: texts are handed over as they are
    Drawable(const Drawable&) = delete;
    Drawable& operator=(const Drawable&) = delete;
    operator std::string_view() const { return text_; }

  private:
    std::string own_;
    std::string_view text_;
};

/// The lines of a drawable text from left to right, as the toolkit puts letters down.
std::string from_left_to_right(std::string_view drawable);

// --- for the toolkit -------------------------------------------------------------

/// Before the texture is built, and after that.
void add_fonts(ImFontAtlas& atlas, float pixels_per_point);
void finish_fonts(ImFontAtlas& atlas);

}  // namespace quv::ui
