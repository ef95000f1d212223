#include "ui/toolkit/text_lines.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <unordered_map>

#include "base/text.h"
#include "ui/toolkit/inside.h"
#include "ui/toolkit/toolkit.h"

namespace quv::ui {
namespace {

/// The most bytes that are drawn at once. Dear ImGui allows 65,536 vertices, and each character has
/// four.
constexpr std::size_t most_letters = 4096;
constexpr std::string_view blanks = " \t";

/// Breaks a text into lines, and long lines into pieces, from top to bottom.
class Layout {
  public:
    Layout(std::string_view text, float room) : text_(text), room_(room) {
        for (std::size_t at = 0; at < text.size();) {
            const std::size_t end = std::min(text.find('\n', at), text.size());
            add_paragraph(text.substr(at, end - at));
            at = end + 1;
        }
        if (text.empty()) y_ += height_;
        lines_.extent.height = y_;
    }
    TextLines lines() && { return std::move(lines_); }

  private:
    float width_of(std::string_view part) const {
        return font_.CalcTextSizeA(height_, FLT_MAX, 0, part.data(), part.data() + part.size()).x;
    }

    bool fits(std::string_view word) const {
        const char* end = nullptr;
        font_.CalcTextSizeA(height_, room_, 0, word.data(), word.data() + word.size(), &end);
        return end == word.data() + word.size();
    }

    void add_paragraph(std::string_view rest) {
        do {
            const std::string_view line = room_ > 0 ? first_line(rest) : rest;
            add_line(line);
            rest.remove_prefix(line.size());
            // Skips the spaces at the end of the line, so that the next line doesn't begin with
            // them.
            if (!line.empty())
                rest.remove_prefix(std::min(rest.find_first_not_of(blanks), rest.size()));
        } while (!rest.empty());
    }

    /// Returns the part of a text that fits on one line. Dear ImGui would also end the line after a
    /// full stop in the middle of a number or an address. Such a word goes to the next line as a
    /// whole if it fits there.
    std::string_view first_line(std::string_view rest) const {
        const char* end = font_.CalcWordWrapPositionA(ImGui::GetIO().FontGlobalScale, rest.data(),
                                                      rest.data() + rest.size(), room_);
        std::size_t length = static_cast<std::size_t>(end - rest.data());
        if (length == 0 && !rest.empty()) next_character(rest, length);
        const std::string_view line = rest.substr(0, length);
        const std::size_t word = line.find_last_of(blanks) + 1;
        if (length == rest.size() || word == 0 || word == length ||
            blanks.find(rest[length]) != blanks.npos) {
            return line;
        }
        const std::size_t end_of_word = std::min(rest.find_first_of(blanks, length), rest.size());
        return fits(rest.substr(word, end_of_word - word)) ? line.substr(0, word) : line;
    }

    void add_line(std::string_view line) {
        float x = 0;
        while (!line.empty()) {
            std::string_view piece = start_of(line, most_letters);
            if (piece.empty()) piece = line.substr(0, most_letters);  // not valid UTF-8
            const float width = width_of(piece);
            lines_.pieces.push_back({static_cast<std::uint32_t>(piece.data() - text_.data()),
                                     static_cast<std::uint32_t>(piece.size()), x, y_, width});
            x += width;
            line.remove_prefix(piece.size());
        }
        lines_.extent.width = std::max(lines_.extent.width, x);
        y_ += height_;
    }

    ImFont& font_ = *ImGui::GetFont();
    const float height_ = ImGui::GetFontSize();
    std::string_view text_;
    float room_;
    float y_ = 0;
    TextLines lines_;
};

struct Kept {
    std::shared_ptr<const TextLines> lines;
    int frame;  // number of the last frame that has used the lines
};
PerToolkit<std::unordered_map<std::size_t, Kept>> kept;

std::size_t key_of(std::string_view text, float room) {
    const float look[]{room, ImGui::GetFontSize(), ImGui::GetIO().FontGlobalScale,
                       static_cast<float>(characters_emptied())};
    return std::hash<std::string_view>()(text) ^ ImHashData(look, sizeof look);
}

}  // namespace

bool is_long(std::string_view text) { return text.size() > most_letters; }

std::shared_ptr<const TextLines> lines_of(std::string_view text, float room) {
    if (!is_long(text)) {
        want_characters(text);
        return std::make_shared<TextLines>(Layout(text, room).lines());
    }
    const std::size_t key = key_of(text, room);
    if (const auto found = kept->find(key); found != kept->end()) {
        found->second.frame = ImGui::GetFrameCount();
        return found->second.lines;
    }
    want_characters(text);
    auto lines = std::make_shared<TextLines>(Layout(text, room).lines());
    // If the texture still lacks a character of the text, the next frame adds it. Then the width of
    // the character changes, so the lines of this frame are not kept.
    if (!glyphs_are_missing()) kept->insert_or_assign(key, Kept{lines, ImGui::GetFrameCount()});
    return lines;
}

void draw_lines(ImVec2 at, Rgba color, std::string_view text, const TextLines& lines) {
    ImDrawList& draw = *ImGui::GetWindowDrawList();
    const ImVec2 first = draw.GetClipRectMin(), last = draw.GetClipRectMax();
    const float height = ImGui::GetFontSize();
    const auto in_sight =
        std::ranges::lower_bound(lines.pieces, first.y - at.y - height, {}, &TextLines::Piece::y);
    for (auto piece = in_sight; piece != lines.pieces.end(); ++piece) {
        const ImVec2 corner{at.x + piece->x, at.y + piece->y};
        if (corner.y > last.y) return;
        if (corner.x > last.x || corner.x + piece->width < first.x) continue;
        const std::string letters = from_left_to_right(text.substr(piece->begin, piece->length));
        draw.AddText(corner, ImGui::GetColorU32(color), letters.data(),
                     letters.data() + letters.size());
    }
}

void forget_lines() {
    std::erase_if(*kept,
                  [](const auto& each) { return each.second.frame < ImGui::GetFrameCount() - 2; });
}

}  // namespace quv::ui
