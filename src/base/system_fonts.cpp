/*
 * Asks Fontconfig for the file of a family, for the installed families, and for the families that
 * contain a character. Each query describes the wanted fonts in a pattern and reads names or paths
 * from the patterns that come back. Those strings belong to their pattern, so they are copied
 * before it is freed.
 */
#include "base/system_fonts.h"

#include <fontconfig/fontconfig.h>

#include <memory>

#include "base/text.h"

namespace quv::fonts {
namespace {

// Lets `std::unique_ptr` free Fontconfig's objects. It skips null pointers, so the result of a
// failed call can be stored as well.
template <auto Free>
struct Freed {
    template <class T>
    void operator()(T* object) const {
        Free(object);
    }
};
using Pattern = std::unique_ptr<FcPattern, Freed<FcPatternDestroy>>;
using Objects = std::unique_ptr<FcObjectSet, Freed<FcObjectSetDestroy>>;
using FontSet = std::unique_ptr<FcFontSet, Freed<FcFontSetDestroy>>;

/// A family may have several names, one for each language.
std::vector<std::string> names_of(const FcPattern* font) {
    std::vector<std::string> names;
    FcChar8* name = nullptr;
    for (int i = 0; FcPatternGetString(font, FC_FAMILY, i, &name) == FcResultMatch; ++i) {
        names.emplace_back(reinterpret_cast<const char*>(name));
    }
    return names;
}

}  // namespace

std::optional<FontFile> find_system_font(const std::string& family) {
    const Pattern wanted(FcPatternCreate());
    if (!wanted) return std::nullopt;
    FcPatternAddString(wanted.get(), FC_FAMILY, reinterpret_cast<const FcChar8*>(family.c_str()));
    FcPatternAddInteger(wanted.get(), FC_WEIGHT, FC_WEIGHT_REGULAR);
    FcPatternAddInteger(wanted.get(), FC_WIDTH, FC_WIDTH_NORMAL);
    FcPatternAddInteger(wanted.get(), FC_SLANT, FC_SLANT_ROMAN);
    FcPatternAddBool(wanted.get(), FC_OUTLINE, FcTrue);
    // Both substitutions must come before the match: first the rules of the user's configuration,
    // then defaults for whatever is still unset.
    FcConfigSubstitute(nullptr, wanted.get(), FcMatchPattern);
    FcDefaultSubstitute(wanted.get());

    FcResult result;
    const Pattern font(FcFontMatch(nullptr, wanted.get(), &result));
    if (!font) return std::nullopt;
    // There is always some match, such as another family that looks alike.
    bool found = false;
    // The family may match under any of its names. An alias such as "sans-serif" usually leads to
    // a font of another name, and then the result is empty.
    for (const std::string& name : names_of(font.get())) found |= equal_ignoring_case(name, family);
    FcChar8* path = nullptr;
    if (!found || FcPatternGetString(font.get(), FC_FILE, 0, &path) != FcResultMatch) {
        return std::nullopt;
    }
    FontFile file{reinterpret_cast<const char*>(path)};
    // Tells which font of a collection file is meant. If the pattern has no index, the initial
    // value stays.
    FcPatternGetInteger(font.get(), FC_INDEX, 0, &file.index);
    return file;
}

std::vector<std::string> system_families() {
    const Pattern outlines(FcPatternBuild(nullptr, FC_OUTLINE, FcTypeBool, FcTrue, nullptr));
    // Only the family is asked for. Fontconfig merges equal results, so the regular and bold fonts
    // of a family don't each add an entry.
    const Objects objects(FcObjectSetBuild(FC_FAMILY, nullptr));
    const FontSet fonts(FcFontList(nullptr, outlines.get(), objects.get()));
    std::vector<std::string> names;
    for (int i = 0; fonts && i < fonts->nfont; ++i) {
        const std::vector<std::string> all = names_of(fonts->fonts[i]);
        if (!all.empty()) names.push_back(all.front());
    }
    return names;
}

std::vector<std::string> families_with(char32_t character) {
    // Sorted once, at the first call, since sorting all fonts is slow. Fonts installed later don't
    // appear until the program starts again.
    static const FontSet sorted = [] {
        const Pattern wanted(FcPatternBuild(nullptr, FC_FAMILY, FcTypeString, "sans-serif",
                                            FC_OUTLINE, FcTypeBool, FcTrue, nullptr));
        FcConfigSubstitute(nullptr, wanted.get(), FcMatchPattern);
        FcDefaultSubstitute(wanted.get());
        FcResult result;
        // FcFalse keeps fonts that add no new characters to those before them, so every family
        // with the character can be found.
        return FontSet(FcFontSort(nullptr, wanted.get(), FcFalse, nullptr, &result));
    }();
    std::vector<std::string> families;
    for (int i = 0; sorted && i < sorted->nfont; ++i) {
        FcCharSet* characters = nullptr;
        const FcPattern* font = sorted->fonts[i];
        if (FcPatternGetCharSet(font, FC_CHARSET, 0, &characters) != FcResultMatch) continue;
        if (!FcCharSetHasChar(characters, character)) continue;
        // The best matches for "sans-serif" come first. A family occurs once for each of its fonts
        // that has the character, so names may repeat.
        if (const auto names = names_of(font); !names.empty()) families.push_back(names.front());
    }
    return families;
}

}  // namespace quv::fonts
