#pragma once

#include "commands/command.h"
#include "commands/drawing/unit_conversion.h"

namespace quv::commands {

/// What objects from elsewhere refer to.
struct Origin {
    std::span<const Layer> layers;
    const BlockMap& blocks;
    const Props& settings;
    /// They come from the drawing into which they go: what it still has serves.
    bool same_drawing = false;
    /// They are a whole drawing that is attached under this name. All of its layers and
    /// blocks come along, as "plan|Walls".
    std::string_view attached_as = {};
    /// They are a sheet of another drawing, all of whose layers come along. Here layers of
    /// the same name serve, and other blocks come as "name$template1".
    bool is_template = false;
    /// They stood on a sheet or go onto one, and keep their numbers.
    bool on_paper = false;
    /// By how much larger the unit of their new place is than that of the old one, where they keep
    /// their numbers: patterns in inches follow it.
    double unit_ratio = 1;
    /// Where they come from, another annotation scale may hold: annotative ones get that of
    /// their new place. This is the whole drawing into which they go.
    const Document* takes_scale_of = nullptr;
    /// They may go into this block, which can't show itself.
    std::string_view edited_block = {};

    std::string_view mark() const { return is_template ? "$template" : "$paste"; }
    UnitConversion conversion(const Document& here) const {
        UnitConversion conversion = UnitConversion::between(settings, here.settings);
        conversion.blocks = blocks;
        return conversion;
    }
    /// Of the objects' numbers.
    double growth(const Document& here) const { return on_paper ? 1 : conversion(here).growth; }
};
/// That of the objects on the clipboard, which go into a list that counts as paper does, or as the
/// model. Model, sheets and blocks are one drawing.
Origin origin_of(const Answer& a, bool into_paper);

/// Tells why a drawing looks larger or smaller here: "plan.dxf is in inches and was scaled by 25.4
/// to match this drawing." Many programs write that a file is in inches, whatever it holds. Says
/// nothing where the scale is 1.
void tell_scaling(const Answer& a, std::string_view drawing, const Props& its_settings,
                  double scale);

/// What came in beside a namesake.
struct ImportedNames {
    /// Those that weren't here yet, as they are called now.
    std::vector<std::string> new_blocks, new_layers;
    /// "1 layer came in under a new name: Walls$paste1."; nothing when all kept theirs.
    void tell_new_names(const Answer& a) const;
};

/// Brings the layers, blocks and styles into a drawing that objects need there, and lets
/// the objects refer to them. Equal ones are shared; what clashes comes as
/// "name$paste1". Each group becomes a new group.
ImportedNames settle_objects(EditContext& edit, std::vector<Entity>& objects, const Origin& origin);
/// Settles the objects in and adds them, moved by an offset. `finish` may change them before
/// they are stored.
using FinishObjects = std::function<void(std::vector<Entity>&)>;
struct Brought {
    Picks objects;
    ImportedNames imported;
};
Brought bring_objects(EditContext& edit, std::vector<Entity> objects, const Origin& origin,
                      P offset, const FinishObjects& finish = {});

}  // namespace quv::commands
