#pragma once

#include <filesystem>

#include "commands/command.h"
#include "formats/outside.h"

// Attaches other drawings to a drawing. Users call an attached drawing an external reference. The
// drawing stores an attached drawing as a block, with all its objects and the path of its file. The
// layers and blocks of the attached drawing are added with names such as "plan|Walls".
namespace quv::commands {

/// A drawing that was read from a file to be attached.
struct Referenced {
    std::string path;
    Document drawing;
    std::string notes;  // messages for the user about the import
    /// A message that names the files which were left out, because these drawings would contain
    /// themselves. Empty if there are none.
    std::string left_out;
    std::string stamp = {}, checksum = {};  // size and time of the file, and SHA-256 of its content
};
/// Reads a drawing that the user wants to attach, on another thread. If that fails, the message
/// tells the user what to do.
Talk<Result<Referenced>> read_referenced(std::filesystem::path& file, Answer& a);
void say_notes(const Answer& a, const Referenced& from);
/// Asks the user for a drawing file to attach. If the user cancels, the command ends.
Prompt ask_referenced();

/// Returns a new name for an attached drawing, made from its file name: "plan" for "plan.dxf", or
/// "plan_1" if "plan" is taken. A name is taken if a block has it, or if a layer or block begins
/// with it, such as "plan|Walls".
std::string free_reference_name(const Document& document, const std::filesystem::path& file);

/// Adds the attached drawing `from` as the block `name`, or replaces the old version of this block.
/// Removes blocks and styles of the old version that nothing uses any more.
///
/// `whole` is the whole drawing. It is only needed while a sheet is edited, because the sheet alone
/// doesn't tell which blocks the model uses. If `whole` is null while a sheet is edited, the old
/// blocks and styles are not removed.
void store_attached_drawing(EditContext& edit, const std::string& name, const Referenced& from,
                            const Document* whole = nullptr);
/// Calls `store_attached_drawing` for the drawing in which the command runs. Works on another
/// thread if there are many objects.
Talk<> store_attached_drawing_in_background(Answer& a, std::string& name, Referenced& from);
/// Binds an attached drawing, which turns it into an ordinary block without a link to its file.
void bind_reference(EditContext& edit, const std::string& name);
Talk<> bind_reference_in_background(Answer& a, std::string& name);
/// Returns the scale for a new reference to the attached drawing `from`. On a sheet, the scale
/// converts the unit of the drawing to millimetres: it is 1000 if the drawing is in metres. In the
/// model, the scale is 1.
double reference_scale(const Document& here, const Document& from);

}  // namespace quv::commands
