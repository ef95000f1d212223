#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "app/drawings/space.h"
#include "app/properties/property.h"
#include "app/properties/selection_summary.h"
#include "base/cached.h"
#include "commands/prompt.h"
#include "model/chosen_lengths.h"

// The properties of the selected objects, for the palettes, menus and ribbon tabs that show them.
// These functions find out which values the objects have in common, and change them. While nothing
// is selected, the properties are those of new objects.
namespace quv {

class App;

/// What the palettes that show properties remember between frames.
struct PropertyViews {
    std::string type;         // shows only selected objects of this type; empty: all types
    std::string message;      // why the last input was refused
    std::size_t vertex = 0;   // index of the vertex that is shown
    std::uint64_t shown = 0;  // counts the changes of the selection and of `type`

    /// The version of the selection that the palettes show. When it changes, `type`, `message` and
    /// `vertex` are reset.
    std::uint64_t selection = 0;
    struct Key {
        Space::Moment moment;
        std::uint64_t changes = 0;
        std::string type;
        friend bool operator==(const Key&, const Key&) = default;
    };
    Cached<Key, SelectionSummary> listed, selected;

    /// The last series of changes, such as those while the user drags a slider. All changes of a
    /// series have the same `EditRun`, and are one step of UNDO. More changes of this series may
    /// follow.
    struct Run {
        std::optional<EditRun> run;
        /// Only set if all changes of the series concern the same single object. `start` is the
        /// state of this object before the first change of the series, and `left` its state after
        /// the latest one.
        struct Single {
            std::uint64_t space;
            EntityIndex object;
            Entity start, left;
        };
        std::optional<Single> single;
    } run;
    /// The last press of a button that changes properties. If the user presses a button of the same
    /// `kind` next, both presses are one step of UNDO.
    struct Presses {
        std::uint64_t shown = 0;
        std::string kind;
        EditRun run;
    } presses;
};

/// A change that is applied to each selected object.
struct PropertyChange {
    std::function<void(Entity&)> write;
    /// Returns why an object can't take the change; an empty text if it can.
    std::function<std::string_view(const Entity&)> refuse = {};
    /// Whether only colour, linetype or lineweight change. The scene shows such changes faster.
    bool only_looks = false;
};

namespace properties {

/// Which objects a function reads or changes. `Listed` means those that the palette lists, which
/// the user can restrict to one type. `Selected` means all selected objects.
enum class Among : std::uint8_t { Listed, Selected };

/// Returns a summary of the selected objects. The reference is valid until the selection or the
/// drawing changes.
const SelectionSummary& selected(App& app, Among among = Among::Listed);
/// Restricts the palettes to the selected objects of one type, such as all circles. If the type is
/// empty, they show all selected objects again.
void show_type(App& app, std::string_view type);
bool shows_one_type(App& app);

CommonValue common(App& app, const Property& property, Among among = Among::Listed);
const SelectionSummary::Annotative& annotative(App& app);

/// Returns a function that calls `write` for an object. If the object is an annotative hatch, its
/// pattern scale is converted first, from the stored number to the scale on paper that users see.
/// After the call, the scale is converted back.
std::function<void(Entity&)> as_on_paper(const App& app, std::function<void(Entity&)> write);
/// Changes objects without a command, in an undo step called "Properties". Objects on locked
/// layers, and objects that refuse the change, stay as they are, and the user is told. All changes
/// with the same `run` are one step. If no object would change, there is no step. Returns how many
/// objects accept the change.
std::size_t change(App& app, const Picks& objects, const PropertyChange& change,
                   std::optional<EditRun> run = {});
/// Returns the `EditRun` for a press of a button. Successive presses of one `kind` for the same
/// objects have the same `EditRun`, which makes them one step of UNDO.
EditRun run_of_presses(App& app, std::string_view kind);
/// Sets a property of the selected objects to a value. Returns how many objects accept the value.
std::size_t set(App& app, const Property& property, const PropertyValue& value,
                std::optional<EditRun> run = {}, Among among = Among::Listed);
/// Returns the unit and format for lengths that the user sets for the selected objects, such as
/// text heights. Lengths that are only measured, such as that of a line, are shown differently.
ChosenLengths lengths_of_selected(App& app, Among among = Among::Listed);
/// What the message says if the function `enter` can't give an object the typed value. `Plain`
/// gives only the reason. `Explained` adds the name of the property, and whether some objects have
/// taken the value.
enum class Refusal : std::uint8_t { Plain, Explained };
/// Sets a property of the selected objects to a value that the user has typed. Returns false if the
/// text is no value, or if no object has taken the value.
bool enter(App& app, const Property& property, std::string_view typed, EditRun run,
           Refusal refusal = Refusal::Plain, Among among = Among::Listed);
/// Whether two numbers are equal except for rounding errors.
bool is_same_number(double a, double b);
/// Reads a number that the user has typed. If the text is no number, returns nothing and sets a
/// message that the palettes show.
std::optional<double> read(App& app, std::string_view label, Property::Kind kind,
                           std::string_view typed);
void make_annotative(App& app, const Picks& objects, bool annotative);

}  // namespace properties
}  // namespace quv
