#pragma once

#include <filesystem>

#include "commands/command.h"
#include "formats/outside.h"

// Attached drawings, which users call external references. The drawing stores an attached one as a
// block with all its objects, and with the path of its file. Layers and blocks of the attached
// drawing are added under names such as "plan|Walls".
namespace quv::commands {

/// An attached drawing as it was read from its file.
struct Referenced {
    std::string path;
    Document drawing;
    std::string notes;                      // messages of the import, from `outside::Loaded`
    std::string left_out;                   // message of `leave_out_loops`, or empty
    std::string stamp = {}, checksum = {};  // size and time of the file, and SHA-256 of its content
};
/// Reads a drawing that is to be attached, in the background. If that fails, the reason tells the
/// user what to do.
Talk<Result<Referenced>> read_referenced(std::filesystem::path& file, Answer& a);
void say_notes(const Answer& a, const Referenced& from);
/// Asks the user for a drawing file to attach. If the user cancels, the command ends.
Prompt ask_referenced();

/// Returns a name for an attached drawing, made from its file name. No block has this name, and no
/// layer or block begins with it, as "plan|Walls" does with "plan".
std::string free_reference_name(const Document& document, const std::filesystem::path& file);

/// Adds an attached drawing as the block `name`, or replaces its old version by `from`. Blocks and
/// styles that came with the old version are removed if nothing uses them any more. While a sheet
/// is edited, that needs the `whole` drawing.
void keep_reference(EditContext& edit, const std::string& name, const Referenced& from,
                    const Document* whole = nullptr);
/// Adds or replaces an attached drawing in the command's drawing, like `keep_reference`. Works in
/// the background if there are many objects.
Talk<> keep_reference_for(Answer& a, std::string& name, Referenced& from);
/// Binds an attached drawing: makes it an ordinary block, without a link to its file.
void bind_reference(EditContext& edit, const std::string& name);
Talk<> bind_reference_for(Answer& a, std::string& name);
/// Returns the scale for a new reference to the attached drawing `from`. Blocks are in the
/// drawing's unit, but sheets in millimetres: on a sheet, the scale is 1000 if the drawing is in
/// metres.
double reference_scale(const Document& here, const Document& from);

}  // namespace quv::commands
