/*
 * Asks Fontconfig which outline fonts the system has, and passes on only family names, file paths
 * and indexes. `find_system_font` and `system_families` both choose from the fonts that
 * `drawable_fonts` lists, while `families_with` searches a sorted list of its own, made at its
 * first call. Smart pointers own the Fontconfig objects, so strings that point into them are
 * copied before they go.
 */
#include "base/fonts/system_fonts.h"

#include <fontconfig/fontconfig.h>

#include <array>
#include <memory>

#include "base/run_with_timeout.h"

namespace quv::fonts {
namespace {

// Lets `std::unique_ptr` release an object with the Fontconfig function given as `Free`. For a
// configuration, this gives back the reference that `FcConfigReference` has taken.
template <auto Free>
struct Freed {
    template <class T>
    void operator()(T* object) const {
        Free(object);
    }
};
using Config = std::unique_ptr<FcConfig, Freed<FcConfigDestroy>>;
using Pattern = std::unique_ptr<FcPattern, Freed<FcPatternDestroy>>;
using Objects = std::unique_ptr<FcObjectSet, Freed<FcObjectSetDestroy>>;
using FontSet = std::unique_ptr<FcFontSet, Freed<FcFontSetDestroy>>;

void add_family(FcPattern& pattern, const std::string& family) {
    FcPatternAddString(&pattern, FC_FAMILY, reinterpret_cast<const FcChar8*>(family.c_str()));
}

/// Returns the names of a font's family. There may be one for each language.
std::vector<std::string> names_of(const FcPattern* font) {
    std::vector<std::string> names;
    FcChar8* name = nullptr;
    for (int i = 0; FcPatternGetString(font, FC_FAMILY, i, &name) == FcResultMatch; ++i) {
        names.emplace_back(reinterpret_cast<const char*>(name));
    }
    return names;
}

/// Returns all TrueType and CFF fonts of a family, or of all families if `family` is null. Other
/// formats, such as Type 1, are left out, as PDF files can't embed them.
std::array<FontSet, 2> drawable_fonts(const std::string* family) {
    // The listed fonts carry only these properties. `FcFontSetMatch` needs slant, weight and width
    // to compare them, and the callers read family, file and index.
    const Objects objects(FcObjectSetBuild(FC_FAMILY, FC_SLANT, FC_WEIGHT, FC_WIDTH, FC_VARIABLE,
                                           FC_FILE, FC_INDEX, nullptr));
    // The list of fonts in memory. `FcFontList` would also accept null for this list, but then
    // first look for new fonts on the disk.
    const Config known(FcConfigReference(nullptr));
    const auto list = [&](const char* format) {
        const Pattern wanted(FcPatternBuild(nullptr, FC_OUTLINE, FcTypeBool, FcTrue, FC_FONTFORMAT,
                                            FcTypeString, format, nullptr));
        if (family) add_family(*wanted, *family);
        return FontSet(FcFontList(known.get(), wanted.get(), objects.get()));
    };
    return {list("TrueType"), list("CFF")};
}

}  // namespace

bool look_for_system_fonts() { return FcInit(); }

std::optional<FontFile> find_system_font(const std::string& family) {
    const Pattern wanted(FcPatternCreate());
    if (!wanted) return std::nullopt;
    add_family(*wanted, family);
    FcPatternAddInteger(wanted.get(), FC_WEIGHT, FC_WEIGHT_REGULAR);
    FcPatternAddInteger(wanted.get(), FC_WIDTH, FC_WIDTH_NORMAL);
    FcPatternAddInteger(wanted.get(), FC_SLANT, FC_SLANT_ROMAN);
    FcConfigSubstitute(nullptr, wanted.get(), FcMatchPattern);
    FcDefaultSubstitute(wanted.get());

    // The substitution above may have added other families to `wanted`. They can't win, because
    // the match sees only fonts of `family` itself. If there are none, both sets are empty and
    // `font` is null.
    const std::array<FontSet, 2> fonts = drawable_fonts(&family);
    FcFontSet* sets[]{fonts[0].get(), fonts[1].get()};
    FcResult result;
    const Pattern font(FcFontSetMatch(nullptr, sets, 2, wanted.get(), &result));
    FcChar8* path = nullptr;
    if (!font || FcPatternGetString(font.get(), FC_FILE, 0, &path) != FcResultMatch) {
        return std::nullopt;
    }
    FontFile file{reinterpret_cast<const char*>(path)};
    // If the font states no index, 0 stays.
    FcPatternGetInteger(font.get(), FC_INDEX, 0, &file.index);
    return file;
}

std::vector<std::string> system_families() {
    // Must come before the listing, which looks only at the fonts in memory. The result is
    // ignored, so if the update fails, the fonts known so far are listed.
    run_with_timeout([] { return FcInitBringUptoDate(); });
    std::vector<std::string> names;
    for (const FontSet& fonts : drawable_fonts(nullptr)) {
        for (int i = 0; fonts && i < fonts->nfont; ++i) {
            const std::vector<std::string> all = names_of(fonts->fonts[i]);
            // A family comes once for each of its fonts, so regular and bold files give the same
            // name twice.
            if (!all.empty()) names.push_back(all.front());
        }
    }
    return names;
}

std::vector<std::string> families_with(char32_t character) {
    // Sorted by likeness to "sans-serif". `FcFalse` also keeps fonts that add no new characters to
    // those before them. Font formats aren't filtered here, so `find_system_font` may return
    // nothing for a resulting name.
    static const FontSet sorted = [] {
        const Pattern wanted(FcPatternBuild(nullptr, FC_FAMILY, FcTypeString, "sans-serif",
                                            FC_OUTLINE, FcTypeBool, FcTrue, nullptr));
        FcConfigSubstitute(nullptr, wanted.get(), FcMatchPattern);
        FcDefaultSubstitute(wanted.get());
        FcResult result;
        return FontSet(FcFontSort(nullptr, wanted.get(), FcFalse, nullptr, &result));
    }();
    std::vector<std::string> families;
    for (int i = 0; sorted && i < sorted->nfont; ++i) {
        FcCharSet* characters = nullptr;
        const FcPattern* font = sorted->fonts[i];
        if (FcPatternGetCharSet(font, FC_CHARSET, 0, &characters) != FcResultMatch) continue;
        if (!FcCharSetHasChar(characters, character)) continue;
        if (const auto names = names_of(font); !names.empty()) families.push_back(names.front());
    }
    return families;
}

}  // namespace quv::fonts
