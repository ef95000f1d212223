/*
 * Asks for one option and runs the matching conversation, after which the command ends. The
 * conversations that need an existing layout repeat their prompt until the change succeeds: a
 * wrong name or a failed change refuses the answer, and the loop asks again. Changes go through
 * `a.edit()`, while a switch to another space is requested with `ask_app`.
 */
#include "model/layouts/layout.h"
#include "base/letters.h"
#include "base/text.h"
#include "commands/conversations.h"
#include "model/layouts/layout_edits.h"
#include "model/layouts/title_block.h"

// LAYOUT makes, copies, deletes, renames and lists layouts, and switches to a layout.
namespace quv::commands {
namespace {

/// Returns the typed text without spaces at its ends. Returns an empty text if the user has pressed
/// Enter.
std::string typed(const Answer& a) { return a.enter() ? "" : std::string(trim(a.text())); }

/// Tells the user the result of a change. If the change has failed, refuses the answer and returns
/// false.
bool tell(const Answer& a, const Result<std::string>& told) {
    told ? a.say(*told) : a.refuse(told.reason());
    return bool(told);
}

// Returns null after it has told the user that the name is unknown, so callers only need to ask
// again.
const Layout* layout_named(const Answer& a, std::string_view name) {
    const Layout* found = layout::find_layout(a.document().layouts, name);
    if (!found) a.refuse(message("There is no layout \"{}\".", name));
    return found;
}

Conversation make() {
    Prompt ask_name = ask::text("Enter new layout name:").or_enter();
    const Answer a = co_await ask_name;
    // Enter gives an empty name. `unique_layout_name` determines the final name in either case, so
    // this prompt is never repeated.
    const std::string name = layout::unique_layout_name(a.document().layouts, typed(a));
    Layout made = layout::new_layout(name, a.document(), a.here().extents);
    // The title block is checked and the number is read before `made` is moved into the drawing.
    // The message waits until the user has been told that the layout exists.
    std::string hidden = layout::why_title_block_is_hidden(made, a.document().layers);
    a.ask_app(SwitchSpace{made.number});
    a.edit().add_layout(std::move(made));
    a.say(message("Layout {} made.", name));
    if (!hidden.empty()) a.say(std::move(hidden));
}

Conversation copy_one() {
    Prompt next =
        ask::text("Enter the name of the layout to copy (Enter for the current one):").or_enter();
    for (;;) {
        const Answer a = co_await next;
        const std::vector<Layout>& layouts = a.document().layouts;
        const std::string name = typed(a);
        const Layout* original = layout::find_layout(layouts, name);
        // Enter means the current layout. `here().layout` is an index into the list, whereas
        // `layout::copy` needs the layout's own number. In model space there is no current layout,
        // so the result of the search stands.
        if (name.empty() && a.here().layout) original = &layouts[*a.here().layout];
        if (!original) {
            a.refuse("There is no such layout.");
        } else if (tell(a, layout::copy(a.edit(), original->number))) {
            co_return;
        }
    }
}

Conversation remove() {
    Prompt next = ask::text("Enter the name of the layout to delete:").or_enter();
    for (;;) {
        const Answer a = co_await next;
        // This is checked for each answer and not once before the prompt, so the user can switch
        // to the Model tab and then answer again.
        if (a.here().layout) {
            a.refuse("Go to the Model tab before deleting a layout.");
            continue;
        }
        const Layout* unwanted = layout_named(a, typed(a));
        if (unwanted && tell(a, layout::remove(a.edit(), unwanted->number))) co_return;
    }
}

Conversation rename() {
    Prompt next = ask::text("Enter old name=new name:").or_enter();
    for (;;) {
        const Answer a = co_await next;
        const std::string names = typed(a);
        // The first "=" separates the names: "A=B=C" renames A to "B=C". An old name that contains
        // "=" can't be typed here.
        const std::size_t middle = names.find('=');
        if (middle == names.npos) {
            a.refuse("Type it as old name=new name.");
            continue;
        }
        // `trim` gives views of the text, so the parts are cut from a view of `names`. Cutting the
        // string itself would create temporary strings that are gone before the names are used.
        const std::string_view all = names;
        const Layout* renamed = layout_named(a, trim(all.substr(0, middle)));
        const std::string_view name = trim(all.substr(middle + 1));
        // The new name isn't checked here. `layout::rename` judges it, and `tell` shows the reason
        // if it fails.
        if (renamed && tell(a, layout::rename(a.edit(), renamed->number, name))) co_return;
    }
}

Conversation choose() {
    Prompt next = ask::text("Enter the layout to make current (Model for model space):").or_enter();
    for (;;) {
        const Answer a = co_await next;
        const std::string name = typed(a);
        // Model is compared before the layouts are searched, so it always means model space. A
        // `SwitchSpace` without a number stands for that space.
        if (same_name(name, "Model")) co_return a.ask_app(SwitchSpace{});
        const Layout* chosen = layout_named(a, name);
        if (chosen) co_return a.ask_app(SwitchSpace{chosen->number});
    }
}

void list(const Answer& a) {
    std::vector<std::string> names;
    for (const Layout& layout : a.document().layouts) names.push_back(layout.name);
    a.say(names.empty() ? "No layouts yet. LAYOUT New makes one."
                        : message("Layouts: {}", quv::join(names, ", ")));
}

}  // namespace

Conversation manage_layouts(CommandStart) {
    Prompt next =
        ask::option("Enter layout option", {"New", "Copy", "Delete", "Rename", "Set", "?"})
            .enter_ends()
            .else_say("Choose New, Copy, Delete, Rename, Set or ?.");
    const Answer a = co_await next;
    if (a.chose("New")) co_return co_await make();
    if (a.chose("Copy")) co_return co_await copy_one();
    if (a.chose("Delete")) co_return co_await remove();
    if (a.chose("Rename")) co_return co_await rename();
    if (a.chose("Set")) co_return co_await choose();
    // The other options have returned above, so this is reached for "?".
    list(a);
}

}  // namespace quv::commands
