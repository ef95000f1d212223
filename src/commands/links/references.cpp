/*
 * Runs the conversation that lists the attached drawings, reloads one, links it to another file or
 * binds it. A picked block reference is traced to the name of one attached drawing. The same
 * search decides whether the pick is accepted, so the later steps can rely on finding a block
 * under that name. Reload and ChangePath get their path in different ways, but then both read the
 * file and store the result under the old name. Nothing is stored until the file has been read, so
 * a failed read leaves the drawing as it was.
 */
#include "base/text.h"
#include "commands/conversations.h"
#include "commands/links/attached_files.h"
#include "commands/links/reference.h"
#include "model/stored_names.h"

namespace quv::commands {
namespace {

// Null stands both for an object that is no block reference and for a name without a block, so
// `has_file` can test any object.
const Block* block_of(const Document& document, const Entity& entity) {
    const Insert* insert = entity.as<Insert>();
    return insert ? document.blocks.find(insert->name) : nullptr;
}

/// Returns the name of the attached drawing that the user means by picking a block reference. The
/// reference either shows the attached drawing itself, or a block with exactly one attached drawing
/// inside. Otherwise returns an empty text.
std::string attached_by(const Document& document, const Entity& entity) {
    const Block* block = block_of(document, entity);
    if (!block) return {};
    if (block->kept.has(stored::xref_path)) return entity.as<Insert>()->name.str();
    std::string found;
    for (const BlockMap::Entry& entry : document.blocks) {
        if (!entry.block->kept.has(stored::xref_path)) continue;
        if (!block_reaches(document.blocks, entity.as<Insert>()->name, entry.name)) continue;
        // A second match makes the pick ambiguous. If the block holds both "plan" and "site", the
        // result is empty and `has_file` refuses the pick.
        if (!found.empty()) return {};
        found = entry.name;
    }
    return found;
}

constexpr PickRule has_file{[](const Document& document, const Entity& entity) {
                                return !attached_by(document, entity).empty();
                            },
                            "This block is not linked."};

void say_references(const Answer& a) {
    bool any = false;
    for (const BlockMap::Entry& entry : a.document().blocks) {
        const auto path = entry.block->kept.text(stored::xref_path);
        if (path) a.say(message("{}   {}", entry.name, *path));
        any |= path.has_value();
    }
    if (!any) a.say("No references. Use XATTACH to attach a drawing.");
}

}  // namespace

Conversation manage_references(CommandStart) {
    constexpr std::string_view refusal = "Choose List, Reload, ChangePath or Bind.";
    Prompt next = ask::option("External references", {"List", "Reload", "ChangePath", "Bind"})
                      .with_default("List")
                      .else_say(refusal);
    Answer a = co_await next;
    if (a.chose("List")) co_return say_references(a);
    // If both are false, the choice was ChangePath.
    const bool binds = a.chose("Bind"), reloads = a.chose("Reload");
    next = ask::object("Select a referenced drawing:")
               .that_is({pick::a<Insert>("Select an external reference."), has_file})
               .else_say(refusal);
    for (;;) {
        a = co_await next;
        std::string name = attached_by(a.document(), a.entity());
        if (binds) {
            co_await bind_reference_in_background(a, name);
            co_return;
        }
        const Block& block = *a.document().blocks.find(name);
        std::string stored_path(block.kept.text(stored::xref_path).value_or(""));
        std::filesystem::path file;
        if (reloads) {
            const Result<std::filesystem::path> found = attached::file_of(block, a.here().file);
            if (!found) {
                a.refuse(found.reason());
                continue;
            }
            file = *found;
        } else {
            Prompt ask_file = ask_referenced();
            Answer chosen = co_await ask_file;
            file = stored_path = chosen.text();
        }
        Result<Referenced> from = co_await read_referenced(file, a);
        if (!from) {
            // The loop then asks for a reference again, and ChangePath also asks for the file
            // again.
            a.refuse(from.reason());
            continue;
        }
        // The path in `from` is the one that was opened. A Reload puts back the text that the
        // block had before, so a relative path such as "parts/plan.dxf" stays relative.
        from->path = stored_path;
        co_await store_attached_drawing_in_background(a, name, *from);
        say_notes(a, *from);
        if (reloads) a.say(message("{} reloaded from {}.", name, file.string()));
        co_return;
    }
}

}  // namespace quv::commands
