#pragma once

#include "commands/command.h"
#include "commands/drawing/unit_conversion.h"

namespace quv::commands {

/// The drawing from which objects are copied into another drawing: its layers, blocks and settings,
/// and how to convert the objects.
struct Origin {
    std::span<const Layer> layers;
    const BlockMap& blocks;
    const Props& settings;
    /// Whether the objects are pasted into the drawing from which they were copied. They then use
    /// its layers and blocks, unless these were removed in the meantime.
    bool same_drawing = false;
    /// Name of the attached drawing, if the objects are a whole drawing that is being attached.
    /// Otherwise empty. All layers and blocks of an attached drawing are added with names such as
    /// "plan|Walls".
    std::string_view attached_as = {};
    /// Whether the objects are the sheet of a layout that is copied from another drawing. All
    /// layers of that drawing are added, except those whose names exist already. If the drawing
    /// already has a different block "Door", the copied block "Door" is added as "Door$template1".
    bool is_template = false;
    /// Whether the objects come from a sheet or are added to one. Their coordinates are not
    /// converted to another unit then.
    bool on_paper = false;
    /// The unit of length in the new place of the objects, divided by the unit in their old place:
    /// 1000 from a sheet in millimetres to a model in metres. This ratio adapts hatch patterns if
    /// the coordinates are not converted to the new unit. Otherwise it is 1.
    double unit_ratio = 1;
    /// The drawing to which the objects are added, if annotative objects have to get its current
    /// annotation scale. Null if they keep their own scales.
    const Document* takes_scale_of = nullptr;
    /// Name of the block that is being edited, or empty. The objects may be added to this block,
    /// which can't contain a reference to itself.
    std::string_view edited_block = {};

    std::string_view mark() const { return is_template ? "$template" : "$paste"; }
    UnitConversion conversion(const Document& here) const {
        UnitConversion conversion = UnitConversion::between(settings, here.settings);
        conversion.blocks = blocks;
        return conversion;
    }
    /// Returns the factor that converts the coordinates of the objects to the unit of the drawing
    /// `here`.
    double growth(const Document& here) const { return on_paper ? 1 : conversion(here).growth; }
};
/// Returns the `Origin` of the objects on the clipboard, which describes the drawing from which
/// they were copied. `into_paper` is true if they are added to a sheet, or to a block for sheets,
/// where lengths are in millimetres.
Origin origin_of(const Answer& a, bool into_paper);

/// Tells the user by which factor a drawing was scaled, and why: "plan.dxf is in inches and was
/// scaled by 25.4 to match this drawing." The user may have to correct that, because many programs
/// write that a file is in inches whatever its unit is. Says nothing if the scale is 1.
void tell_scaling(const Answer& a, std::string_view drawing, const Props& its_settings,
                  double scale);

/// The blocks and layers that were added under a new name, because the drawing had different ones
/// with their old name.
struct ImportedNames {
    /// The new names, such as "Walls$paste1".
    std::vector<std::string> new_blocks, new_layers;
    /// Tells the user the new names, as in "1 layer came in under a new name: Walls$paste1". Says
    /// nothing if no name has changed.
    void tell_new_names(const Answer& a) const;
};

/// Prepares objects from another drawing or from the clipboard. Adds the layers, blocks and styles
/// that the objects need, and changes the objects to use these.
///
/// If the drawing has an equal layer, block or style, the objects use that one. If the drawing has
/// a different one with the same name, the added one is called "name$paste1". Each group of objects
/// becomes a new group.
ImportedNames adapt_to_drawing(EditContext& edit, std::vector<Entity>& objects,
                               const Origin& origin);
/// A function that changes objects before they are added to the drawing.
using FinishObjects = std::function<void(std::vector<Entity>&)>;
/// The indices of the objects that were added to a drawing. `imported` has the names of those
/// blocks and layers that were added with them and had to be renamed.
struct Brought {
    Picks objects;
    ImportedNames imported;
};
/// Prepares objects with `adapt_to_drawing`, moves them by the vector `offset`, and adds them to
/// the drawing. `finish` can change the objects before they are added.
Brought bring_objects(EditContext& edit, std::vector<Entity> objects, const Origin& origin,
                      P offset, const FinishObjects& finish = {});

}  // namespace quv::commands
