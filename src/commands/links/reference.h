#pragma once

#include <filesystem>

#include "commands/command.h"
#include "formats/outside.h"

// A reference is a block with the objects of another drawing, which remembers that
// drawing's file. Its own layers and blocks stand beside it, as "plan|Walls".
namespace quv::commands {

/// A drawing as its file held it.
struct Referenced {
    std::string path;
    Document drawing;
    std::string notes;                      // see outside::Loaded
    std::string left_out;                   // see reference_loops.h
    std::string stamp = {}, checksum = {};  // see attached_files.h
};
/// In the background; a failure says what the user can do.
Talk<Result<Referenced>> read_referenced(std::filesystem::path& file, Answer& a);
void say_notes(const Answer& a, const Referenced& from);
/// When the user chooses none, the command ends.
Prompt ask_referenced();

/// A name that no block has and under which no layer or block stands.
std::string free_reference_name(const Document& document, const std::filesystem::path& file);

/// Makes a block of the drawing, or replaces the one that it was before. What came with
/// that one goes unless something still uses it; for a sheet, that takes the `whole` drawing.
void keep_reference(EditContext& edit, const std::string& name, const Referenced& from,
                    const Document* whole = nullptr);
/// The same for the command's drawing, in the background where it would take long.
Talk<> keep_reference_for(Answer& a, std::string& name, Referenced& from);
/// It stays as it is, without its file.
void bind_reference(EditContext& edit, const std::string& name);
Talk<> bind_reference_for(Answer& a, std::string& name);
/// The scale at which it is placed here. Blocks are drawn in the drawing's unit, sheets
/// in millimetres.
double reference_scale(const Document& here, const Document& from);

}  // namespace quv::commands
