#pragma once

#include "commands/command.h"
#include "commands/drawing/unit_conversion.h"

namespace quv::commands {

/// Where objects come from that are added to a drawing, and what they refer to there.
struct Origin {
    std::span<const Layer> layers;
    const BlockMap& blocks;
    const Props& settings;
    /// Whether the objects come from the same drawing. They then use the layers and blocks that the
    /// drawing still has.
    bool same_drawing = false;
    /// If the objects are a whole drawing that is attached, the name of the attachment; otherwise
    /// empty. All layers and blocks of that drawing are added with names such as "plan|Walls".
    std::string_view attached_as = {};
    /// Whether the objects are a sheet of another drawing. All layers of that drawing are added,
    /// unless this one has a layer of the same name. Different blocks of the same name are added as
    /// "name$template1".
    bool is_template = false;
    /// Whether the objects come from a sheet or go onto one. Their coordinates are then not
    /// converted to another unit.
    bool on_paper = false;
    /// Ratio of the unit at the new place to the old one, if the coordinates are not converted.
    /// Hatch patterns that are defined in inches are scaled by it.
    double unit_ratio = 1;
    /// The whole drawing into which the objects go, if annotative objects have to get its
    /// annotation scale. Null if they keep their own scales.
    const Document* takes_scale_of = nullptr;
    /// Name of the block that is being edited; empty if there is none. The objects may go into this
    /// block, which can't contain itself.
    std::string_view edited_block = {};

    std::string_view mark() const { return is_template ? "$template" : "$paste"; }
    UnitConversion conversion(const Document& here) const {
        UnitConversion conversion = UnitConversion::between(settings, here.settings);
        conversion.blocks = blocks;
        return conversion;
    }
    /// Returns the factor by which the coordinates of the objects are multiplied.
    double growth(const Document& here) const { return on_paper ? 1 : conversion(here).growth; }
};
/// Returns the origin of the objects on the clipboard. `into_paper` tells whether they are added to
/// a sheet, or to a block for sheets, where lengths are in millimetres.
Origin origin_of(const Answer& a, bool into_paper);

/// Tells the user why a drawing looks larger or smaller here: "plan.dxf is in inches and was scaled
/// by 25.4 to match this drawing." The unit may be wrong, because many programs write that a file
/// is in inches, whatever it holds. Says nothing if the scale is 1.
void tell_scaling(const Answer& a, std::string_view drawing, const Props& its_settings,
                  double scale);

/// Blocks and layers that were added under a new name, because the drawing has others of their
/// name.
struct ImportedNames {
    /// The new names, such as "Walls$paste1".
    std::vector<std::string> new_blocks, new_layers;
    /// Tells the user the new names: "1 layer came in under a new name: Walls$paste1." Says nothing
    /// if there are none.
    void tell_new_names(const Answer& a) const;
};

/// Prepares objects from elsewhere for a drawing: adds the layers, blocks and styles that they
/// need, and lets the objects refer to these. Uses what the drawing has already if it is equal. If
/// something different has the same name, the new one is called "name$paste1". Each group becomes a
/// new group.
ImportedNames settle_objects(EditContext& edit, std::vector<Entity>& objects, const Origin& origin);
/// Changes objects before they are added to the drawing.
using FinishObjects = std::function<void(std::vector<Entity>&)>;
/// The slots of added objects, and the names that have changed for them.
struct Brought {
    Picks objects;
    ImportedNames imported;
};
/// Prepares objects with `settle_objects`, moves them by `offset`, and adds them to the drawing.
Brought bring_objects(EditContext& edit, std::vector<Entity> objects, const Origin& origin,
                      P offset, const FinishObjects& finish = {});

}  // namespace quv::commands
