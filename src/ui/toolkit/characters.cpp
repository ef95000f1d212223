#include "ui/toolkit/characters.h"

#include <algorithm>
#include <array>
#include <bitset>
#include <cmath>
#include <cstring>
#include <unordered_map>
#include <vector>

#include "base/fonts/fonts.h"
#include "base/fonts/text_order.h"
#include "ui/toolkit/inside.h"
#include "ui/toolkit/interface_font.h"

namespace quv::ui {
namespace {

/// The heights of a text line for each `TextSize`, in screen points. Capitals are a little over
/// half as high.
constexpr std::array<float, text_size_count> line_heights{14, 15, 16, 19, 24};

constexpr char32_t first_beyond = 0x10000;  // the first character that Dear ImGui can't handle
constexpr ImWchar first_private = 0xF000, last_private = 0xF7FF;
constexpr std::size_t most_characters = 5000;  // the most that the texture holds

/// A rare character that was drawn in one text size, and has to be copied into the texture.
struct Painted {
    ImWchar number;
    int size, place;  // `size` is the index of the font, `place` that of the rectangle in the atlas
    fonts::Pixels pixels;
};

/// The characters that the texture holds, or will hold once it is built again.
struct Characters {
    std::bitset<first_beyond> wanted;
    /// Characters that both fonts of the program lack, and the font of the system that has them.
    struct Borrowed {
        fonts::FacePtr face;
        std::vector<ImWchar> characters;
    };
    std::vector<Borrowed> borrowed;
    /// A character that Dear ImGui can't find in a font by itself: its code is above 65,535, or the
    /// font file doesn't list it. The texture has the character under a number of the private use
    /// area.
    struct Rare {
        ImWchar number;
        fonts::FacePtr face;
    };
    std::unordered_map<char32_t, Rare> rare;
    /// The characters that Dear ImGui can't find in a font by itself, in the order of their numbers
    /// in the texture.
    std::u32string numbered;

    bool something_is_missing = false;
    /// The texture is full. All characters are dropped before the texture is built again.
    bool is_full = false;
    /// Whether the interface shows more characters at once than the texture can hold.
    bool shows_too_much = false;
    int emptied = -1;  // number of the frame after which the texture was last emptied
    /// The characters that each font provides. Dear ImGui reads these lists later, when it builds
    /// the texture.
    std::vector<ImVector<ImWchar>> ranges;
    std::vector<Painted> painted;

    Characters() {
        for (int c = 0x20; c < 0x180; ++c) wanted.set(c);
        for (int c :
             {0x2013, 0x2014, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2026, 0x2190, 0x2191,
              0x2192, 0x2193, 0x21B5, 0x2300, 0x2713, 0x25BE, 0x25B8, 0x25CF, 0xFFFD}) {
            wanted.set(c);
        }
    }

    /// Adds a character. Returns whether it is new, so that the texture has to be built again.
    bool want(char32_t character) {
        return character < first_beyond ? want_usual(character) : want_rare(character);
    }

  private:
    bool want_usual(char32_t character) {
        if (character >= first_private && character < first_private + rare.size()) return false;
        if (wanted[character]) return false;
        if (wanted.count() >= most_characters) return make_room();
        wanted.set(character);
        const fonts::FacePtr face = fonts::face_with(character);
        if (face && !fonts::is_listed(*face, character)) return want_rare(character);
        if (!face || face == fonts::face(fonts::default_family)) return true;
        auto found = std::ranges::find(borrowed, face, &Borrowed::face);
        if (found == borrowed.end()) found = borrowed.insert(found, {face, {}});
        found->characters.push_back(static_cast<ImWchar>(character));
        return true;
    }
    bool want_rare(char32_t character) {
        if (rare.contains(character)) return false;
        const std::size_t number = first_private + rare.size();
        if (number > last_private) return make_room();
        rare[character] = {static_cast<ImWchar>(number), fonts::face_with(character)};
        numbered += character;
        return true;
    }
    /// Called when the texture has no room for another character. Decides whether to drop all
    /// characters before the texture is built again, and returns the decision.
    ///
    /// Dropping them usually makes room, since the interface then adds only the characters that it
    /// still shows. But if the texture is full again in the next frame, the interface shows too
    /// many characters at once. Then this function returns false for 500 frames, and new characters
    /// are not added.
    bool make_room() {
        constexpr int a_while = 500;
        const int frames = ImGui::GetFrameCount() - emptied;
        shows_too_much |= frames == 1;
        is_full = !shows_too_much || frames > a_while;
        return is_full;
    }
};
PerToolkit<Characters> characters;

ImWchar number_of(char32_t character) {
    if (character < first_beyond && !is_joined_form(character))
        return static_cast<ImWchar>(character);
    const auto found = characters->rare.find(character);
    if (character < first_beyond && found == characters->rare.end())
        return static_cast<ImWchar>(character);
    return found != characters->rare.end() && found->second.face ? found->second.number
                                                                 : ImWchar(0xFFFD);
}

/// Returns the character that is meant by a character code in a `Drawable` text. Codes of the
/// private use area stand for rare characters. Any other code is the usual code of its character.
/// The caller uses the character to find out whether it is written from left to right or from right
/// to left.
char32_t letter_of(char32_t number) {
    const std::size_t place = number - first_private;
    return place < characters->numbered.size() ? letters_of(characters->numbered[place])[0]
                                               : number;
}

template <class Add>
ImVector<ImWchar> ranges(const Add& add) {
    ImFontGlyphRangesBuilder builder;
    add(builder);
    ImVector<ImWchar> ranges;
    builder.BuildRanges(&ranges);
    return ranges;
}

/// Returns the line height at which a font's capitals are as high as those of the default font.
/// Thai and Chinese fonts have tall lines, so their characters would be too small at the usual line
/// height.
float line_height_of(const fonts::Face& face, float height) {
    static const double ours = fonts::capitals_in_line(*fonts::face(fonts::default_family));
    const double growth = std::clamp(ours / fonts::capitals_in_line(face), 0.5, 2.0);
    return height * static_cast<float>(growth);
}

void paint_rare(ImFontAtlas& atlas, float pixels_per_point) {
    characters->painted.clear();
    for (const auto& [character, rare] : characters->rare) {
        if (!rare.face) continue;
        for (std::size_t size = 0; size < text_size_count; ++size) {
            const auto height =
                std::lround(line_height_of(*rare.face, line_heights[size]) * pixels_per_point);
            fonts::Pixels pixels = fonts::pixels(*rare.face, character, static_cast<int>(height));
            // Adds an empty row and column of pixels, so that the next character in the texture
            // doesn't show at the edge.
            const int place = atlas.AddCustomRectRegular(pixels.width + 1, pixels.height + 1);
            characters->painted.push_back(
                {rare.number, static_cast<int>(size), place, std::move(pixels)});
        }
    }
}

}  // namespace

void want_characters(std::string_view text) {
    for (std::size_t at = 0; at < text.size();) {
        if (static_cast<unsigned char>(text[at]) < 0x80) {
            ++at;
        } else {
            characters->something_is_missing |= characters->want(next_character(text, at));
        }
    }
}

void request_glyph_rebuild() { characters->something_is_missing = true; }
bool glyphs_are_missing() { return characters->something_is_missing; }

float character_width(char32_t character) {
    if (character == '\r') return 0;
    if (character == '\n') character = U'↵';
    std::string letter;
    append_utf8(letter, number_of(character));
    const char* begin = letter.data();
    return ImGui::GetFont()
        ->CalcTextSizeA(ImGui::GetFontSize(), FLT_MAX, 0, begin, begin + letter.size())
        .x;
}

Drawable::Drawable(std::string_view text) : text_(text.data() ? text : "") {
    const auto is_rare = [](char byte) { return static_cast<unsigned char>(byte) >= 0xF0; };
    if (std::ranges::none_of(text, is_rare) && stands_as_stored(text)) return;
    for (const char32_t form : joined_forms(text)) {
        if (form == 0) continue;
        characters->something_is_missing |= form >= 0x80 && characters->want(form);
        append_utf8(own_, number_of(form));
    }
    text_ = own_;
}

std::string from_left_to_right(std::string_view drawable) {
    const auto is_plain = [](char byte) { return static_cast<unsigned char>(byte) < 0xD6; };
    if (std::ranges::all_of(drawable, is_plain)) return std::string(drawable);
    std::string shown;
    for (const std::string_view line : split(drawable, '\n')) {
        if (line.data() != drawable.data()) shown += '\n';
        std::u32string numbers, letters;
        for (std::size_t at = 0; at < line.size();) {
            numbers += next_character(line, at);
            letters += letter_of(numbers.back());
        }
        for (const PlacedForm& placed : put_in_order(numbers, letters)) {
            if (placed.form != 0) append_utf8(shown, placed.form);
        }
    }
    return shown;
}

int characters_emptied() { return characters->emptied; }

void add_fonts(ImFontAtlas& atlas, float pixels_per_point) {
    if (characters->is_full) {
        *characters = Characters();
        characters->emptied = ImGui::GetFrameCount();
    }
    std::vector<ImVector<ImWchar>>& all_ranges = characters->ranges;
    all_ranges.clear();
    all_ranges.push_back(ranges([](ImFontGlyphRangesBuilder& builder) {
        for (int c = 0x20; c < 0x10000; ++c) {
            if (characters->wanted[c]) builder.AddChar(static_cast<ImWchar>(c));
        }
    }));
    for (const Characters::Borrowed& borrowed : characters->borrowed) {
        all_ranges.push_back(ranges([&](ImFontGlyphRangesBuilder& builder) {
            for (const ImWchar character : borrowed.characters) builder.AddChar(character);
        }));
    }
    const auto add = [&](std::string_view file, int index, float height,
                         const ImVector<ImWchar>& ranges, bool merge) {
        ImFontConfig config;
        config.FontNo = index;
        config.MergeMode = merge;
        config.PixelSnapH = true;
        config.SizePixels = std::round(height * pixels_per_point);
        config.GlyphRanges = ranges.Data;
        atlas.AddFontFromMemoryTTF(const_cast<char*>(file.data()), static_cast<int>(file.size()),
                                   config.SizePixels, &config);
        // Keeps the atlas from freeing the font file. If this were set in `config` before the call
        // above, the atlas would copy the file, which takes 20 MB for each text size of a Chinese
        // font.
        atlas.ConfigData.back().FontDataOwnedByAtlas = false;
    };
    const std::string_view all_round = fonts::file_bytes(*fonts::face(fonts::default_family));
    for (float height : line_heights) {
        add(interface_font_file(), 0, height, all_ranges[0], false);
        add(all_round, 0, height, all_ranges[0], true);  // adds what the interface font lacks
        for (std::size_t i = 0; i < characters->borrowed.size(); ++i) {
            const fonts::Face& face = *characters->borrowed[i].face;
            add(fonts::file_bytes(face), fonts::index_in_file(face), line_height_of(face, height),
                all_ranges[i + 1], true);
        }
    }
    paint_rare(atlas, pixels_per_point);
    characters->something_is_missing = false;
}

void finish_fonts(ImFontAtlas& atlas) {
    for (const auto& [number, size, place, pixels] : characters->painted) {
        const ImFontAtlasCustomRect& rect = *atlas.GetCustomRectByIndex(place);
        for (int row = 0; row < pixels.height; ++row) {
            std::memcpy(atlas.TexPixelsAlpha8 + (rect.Y + row) * atlas.TexWidth + rect.X,
                        pixels.covered.data() + row * pixels.width,
                        static_cast<std::size_t>(pixels.width));
        }
        ImVec2 first, last;
        atlas.CalcCustomRectUV(&rect, &first, &last);
        last.x -= atlas.TexUvScale.x;
        last.y -= atlas.TexUvScale.y;
        ImFont& font = *atlas.Fonts[size];
        const auto left = static_cast<float>(pixels.left);
        const float top = std::round(font.Ascent) + static_cast<float>(pixels.top);
        font.AddGlyph(nullptr, number, left, top, left + static_cast<float>(pixels.width),
                      top + static_cast<float>(pixels.height), first.x, first.y, last.x, last.y,
                      std::round(pixels.advance));
    }
    for (ImFont* font : atlas.Fonts) {
        for (ImFontGlyph& glyph : font->Glyphs) {
            if (glyph.Codepoint == soft_hyphen) glyph.Visible = 0, glyph.AdvanceX = 0;
        }
        font->BuildLookupTable();
    }
    characters->painted.clear();
}

}  // namespace quv::ui
