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

// The properties of what is selected, for every view that shows them: what the objects
// have in common, and the one way to change it. While nothing is selected, they are
// those of new objects.
namespace quv {

class App;

/// What the views remember.
struct PropertyViews {
    std::string type;         // of which objects are shown; empty: all
    std::string message;      // the last refusal
    std::size_t vertex = 0;   // that is shown
    std::uint64_t shown = 0;  // grows with every other selection or type

    /// The version of the selection that is shown. A new one begins without a type, a message
    /// and at the first vertex.
    std::uint64_t selection = 0;
    struct Key {
        Space::Moment moment;
        std::uint64_t changes = 0;
        std::string type;
        friend bool operator==(const Key&, const Key&) = default;
    };
    Cached<Key, SelectionSummary> listed, selected;

    /// The run of changes that may go on: each starts from the object as it was at first.
    struct Run {
        std::optional<EditRun> run;
        /// The only object that it changes, as it was at first and as the run has left it.
        struct Single {
            std::uint64_t space;
            EntityIndex object;
            Entity start, left;
        };
        std::optional<Single> single;
    } run;
    struct Presses {
        std::uint64_t shown = 0;
        std::string kind;
        EditRun run;
    } presses;
};

/// What a change makes of each object.
struct PropertyChange {
    std::function<void(Entity&)> write;
    std::function<std::string_view(const Entity&)> refuse = {};  // empty for one that takes it
    bool only_looks = false;
};

namespace properties {

/// Palette and Quick Properties may list one type of the selected objects only, and change
/// these. Everywhere else it counts what is selected.
enum class Among : std::uint8_t { Listed, Selected };

/// Holds until the next change.
const SelectionSummary& selected(App& app, Among among = Among::Listed);
/// Of the selected objects only those of a type are shown; empty for all.
void show_type(App& app, std::string_view type);
bool shows_one_type(App& app);

CommonValue common(App& app, const Property& property, Among among = Among::Listed);
const SelectionSummary::Annotative& annotative(App& app);

/// A change for which the scale of an annotative hatch is the one on paper.
std::function<void(Entity&)> as_on_paper(const App& app, std::function<void(Entity&)> write);
/// Changes objects as the user asks outside of commands, in the step "Properties"; how
/// many. Those that refuse and those on locked layers stay as they are, and he hears of
/// it. The changes of a run are one step; what all objects have already is none.
std::size_t change(App& app, const Picks& objects, const PropertyChange& change,
                   std::optional<EditRun> run = {});
/// For buttons: presses of one kind that follow one another on the same objects.
EditRun run_of_presses(App& app, std::string_view kind);
/// Gives the selected objects a value.
std::size_t set(App& app, const Property& property, const PropertyValue& value,
                std::optional<EditRun> run = {}, Among among = Among::Listed);
/// How a chosen length of the selected objects is shown.
ChosenLengths lengths_of_selected(App& app, Among among = Among::Listed);
/// … as it was typed. A refusal may say of which property it is, and whether any object
/// has taken the value.
enum class Refusal : std::uint8_t { Plain, Explained };
/// Whether any object has it now.
bool enter(App& app, const Property& property, std::string_view typed, EditRun run,
           Refusal refusal = Refusal::Plain, Among among = Among::Listed);
/// But for rounding.
bool is_same_number(double a, double b);
/// A number as it was typed. Nothing, and a message, for a text that is none.
std::optional<double> read(App& app, std::string_view label, Property::Kind kind,
                           std::string_view typed);
void make_annotative(App& app, const Picks& objects, bool annotative);

}  // namespace properties
}  // namespace quv
