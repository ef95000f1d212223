/*
 * Plays a session of random actions on two open drawings and compares the program's state with
 * itself after each of them. run() records the state, lets act() do one thing, cancels what is
 * still waiting, and then calls the checks. Drawings are compared as the text that picture() makes
 * of them, and scenes through the sums per colour that shown() collects. Actions note themselves
 * in done_. Its last entry also tells run() whether undo steps can be counted, so the order of
 * these notes matters. The first failed check fills complaint_, which ends the session.
 */
#include "random_user.h"

#include <algorithm>
#include <cmath>
#include <thread>

#include "app/dialogs/drawing_units.h"
#include "app/dialogs/style_editors.h"
#include "app/drawings/block_editor.h"
#include "app/drawings/selecting.h"
#include "app/drawings/steps.h"
#include "app/drawings/tabs.h"
#include "app/input/command_line.h"
#include "app/input/command_table.h"
#include "app/layers/layer_edits.h"
#include "app/layers/layer_manager.h"
#include "app/properties/properties.h"
#include "app/sheets/annotation_scale.h"
#include "app/sheets/layout_tabs.h"
#include "app/sheets/page_setup.h"
#include "app/sheets/sheets.h"
#include "app/sheets/viewport_editing.h"
#include "base/json.h"
#include "base/numbers.h"
#include "base/text.h"
#include "formats/native/native.h"
#include "formats/output/output.h"
#include "formats/output/sheet.h"
#include "formats/outside.h"
#include "model/annotation.h"
#include "model/constraints/constraints.h"
#include "model/geometry/geom.h"
#include "model/layers/layer_states.h"
#include "model/layouts/plot_set.h"
#include "model/layouts/title_block.h"
#include "model/settings.h"
#include "model/units.h"
#include "model/upkeep/audit.h"

namespace quv::random_use {
namespace {

// A session has at most 80 actions. Once a space holds more than 150 live objects, the next action
// there erases them all, which keeps the comparisons quick.
constexpr std::size_t actions = 80, most_objects = 150;
// As the last entry of done_, either of these tells run() that the number of undo steps before the
// action can't be compared with the number after it.
constexpr std::string_view went_back = "UNDO and REDO", opened_anew = "saved and opened";

/// Commands that are never chosen. Scenes show endless lines (XLINE, RAY) in pieces that differ
/// from scene to scene, so they can't be compared. The other commands wait for files or windows, or
/// draw without end.
constexpr std::string_view left_out[] = {"XLINE",     "RAY",        "STRESS", "WBLOCK",
                                         "PDFIMPORT", "PLOTWINDOW", "STYLE",  "DIMSTYLE"};
// Names that stand here twice, such as BEDIT and BCLOSE, have twice as many entries to be drawn.
constexpr std::string_view favourites[] = {
    "LINE",         "CIRCLE",      "RECTANG",        "HATCH",    "MTEXT",     "TEXT",
    "TABLE",        "BLOCK",       "BLOCK",          "INSERT",   "INSERT",    "BEDIT",
    "BEDIT",        "BCLOSE",      "BCLOSE",         "EXPLODE",  "GROUP",     "PURGE",
    "ERASE",        "COPY",        "DIMLINEAR",      "DIM",      "MLEADER",   "MOVE",
    "MIRROR",       "HIDEOBJECTS", "ISOLATEOBJECTS", "LAYISO",   "LAYMCH",    "COPYCLIP",
    "PASTEBLOCK",   "PASTECLIP",   "XATTACH",        "XREF",     "DATALINK",  "DATALINK",
    "GCCOINCIDENT", "GCPARALLEL",  "DCLINEAR",       "DCRADIUS", "DRAWORDER", "TEXTTOFRONT",
    "HATCHTOBACK",  "WIPEOUT"};

/// Texts in several writing systems.
constexpr std::string_view writings[] = {"Room 1.2",        "%%c 20 %%p 0.1", "חדר 12 (צפון)",
                                         "غرفة ١٢",         "거실 12 m²",     "ห้องนั่งเล่น",
                                         "客厅，朝南的房间"};

/// Returns a drawing as text, for comparing it with others. Leaves out what UNDO doesn't restore,
/// such as the current layer and the open layout.
std::string picture(Document document) {
    // The document is a copy, so these changes don't reach the drawing. The counter for ids gets a
    // fixed value, because it may differ between two drawings that hold the same objects.
    document.next_id = 1;
    document.kept.erase("cur");
    document.kept.erase("space");
    for (Layout& layout : document.layouts) {
        // All viewports get the same default view, so panning and zooming don't count as a change.
        // What the viewports really show, and the text of the scale cells, is compared through
        // choices() instead.
        for (Viewport& viewport : layout.viewports) layout::set_view(viewport, {});
        layout::restore_cell_value(layout, "scale");
    }
    layout::update_cells(document.layouts, document);
    document.current_layer = 0;
    for (const std::string_view key : {"filletRad", "chamferA", "chamferB", "nextGroup"}) {
        document.settings.erase(key);
    }
    // The comparison is as fine as the native format: whatever the writer leaves out, a picture
    // can't show either.
    return io_json::write_drawing(document);
}

/// Returns the user's choices as text: the current layer, and what each viewport shows. Choosing a
/// layer makes no undo step. But if UNDO removes the chosen layer, REDO must choose this layer
/// again.
std::string choices(const Document& document) {
    // The layer goes in by name, not by index, so the text still tells layers apart when UNDO and
    // REDO have removed and added some.
    std::string all = document.layers[document.current_layer].name;
    // Five decimals hide the tiny rounding differences that may remain after a view has been
    // restored.
    const auto add = [&](double number) { all += " " + format_fixed_decimals(number, 5); };
    for (const Layout& layout : document.layouts) {
        all += message("\n    {}", layout.name);
        for (const Viewport& viewport : layout.viewports) {
            add(viewport.cx);
            add(viewport.cy);
            // The logarithm turns the fixed decimals into a relative measure. A change by 0.1
            // percent moves it by about 0.001, whether the scale is 0.01 or 100.
            add(std::log(viewport.scale));
            all += viewport.fit ? " fitted" : "";
        }
        layout.entities.for_each([&](EntityIndex, const Entity& entity) {
            if (entity.as<Text>() && entity.props.text("field") == "scale")
                all += message(" \"{}\"", entity.as<Text>()->s.view());
        });
    }
    return all;
}

/// A summary of everything that a scene shows in one colour. `size` is the sum of the lengths of
/// all lines and the areas of all fills. `x` and `y` are the sums of their midpoints, weighted by
/// size. These sums don't depend on how the scene is divided into chunks.
struct Shown {
    double size = 0, x = 0, y = 0;
    /// `size_off` is the largest possible error of `size`, and `sums_off` that of `x` and `y`.
    /// Chunks store coordinates as floats, relative to an origin of their own, so each rounds them
    /// differently.
    double size_off = 1e-3, sums_off = 1e-3;

    /// Adds a line or triangle of the size `more` around the point `middle`. The point may be wrong
    /// by `off`, and the size by `more_off`.
    void add(double more, P middle, double off, double more_off) {
        // A long line counts more than a short one. A line of length 10 around (3, 0) adds 30 to
        // x, and its two halves around (0.5, 0) and (5.5, 0) add 2.5 + 27.5, which is the same.
        size += more;
        x += more * middle.x;
        y += more * middle.y;
        size_off += more_off;
        // A product is wrong by each factor's error times the other factor. A line of length 10
        // around (100, 0), with 0.00001 for the point and 0.00002 for the length, adds 10 *
        // 0.00001 + 0.00002 * 100 = 0.0021.
        sums_off += more * off + more_off * (std::abs(middle.x) + std::abs(middle.y));
    }
    bool like(const Shown& other) const {
        const auto near = [](double a, double b, double off) {
            // Besides the collected errors, one millionth of the larger value is allowed. For a
            // size of 1,000,000 that is 1, so very small objects can go missing unnoticed in a
            // very full colour.
            return std::abs(a - b) <= off + 1e-6 * std::max(std::abs(a), std::abs(b));
        };
        const double off = sums_off + other.sums_off;
        return near(size, other.size, size_off + other.size_off) && near(x, other.x, off) &&
               near(y, other.y, off);
    }
};
/// Returns the largest error that rounding to floats may have caused in the coordinates of these
/// points. The points are relative to the origin of their chunk.
double rounding(std::initializer_list<P> from_origin) {
    double farthest = 0;
    for (const P p : from_origin) farthest = std::max({farthest, std::abs(p.x), std::abs(p.y)});
    // The epsilon of a float is about 0.00000012, so a coordinate of 1000 gets an error of about
    // 0.00012. Rounding to the nearest float errs by half of that at most, which leaves some room.
    return farthest * std::numeric_limits<float>::epsilon();
}
// Adds up the plain lines, the fills and the styled lines of all chunks. The map is sorted by
// colour, so expect_same() can walk through two results side by side.
std::map<ColorWord, Shown> shown(const Scene& scene) {
    std::map<ColorWord, Shown> all;
    for (const SceneChunk& chunk : scene.chunks()) {
        const auto place = [](const PlainVertex& v) { return P{v.x, v.y}; };
        const auto add_line = [&](ColorWord color, P a, P b) {
            const double off = rounding({a, b});
            // Both ends of the line may be off, so the length gets twice the error of a point. The
            // chunk's origin is added in double precision, after the error has been taken from the
            // small relative coordinates.
            all[color].add(distance(a, b), chunk.origin + midpoint(a, b), off, 2 * off);
        };
        const auto &lines = *chunk.plain_lines, &fills = *chunk.fills;
        // Two vertices in a row make one line, and the first one gives the colour. Stopping at i +
        // 1 skips a single vertex at the end.
        for (std::size_t i = 0; i + 1 < lines.size(); i += 2) {
            add_line(lines[i].color, place(lines[i]), place(lines[i + 1]));
        }
        for (std::size_t i = 0; i + 2 < fills.size(); i += 3) {
            const P a = place(fills[i]), b = place(fills[i + 1]), c = place(fills[i + 2]);
            const double off = rounding({a, b, c});
            const double around = distance(a, b) + distance(b, c) + distance(c, a);
            // Moving the corners by `off` changes the area by about `off` times the perimeter. The
            // corners (0, 0), (3, 0) and (0, 4) give an area of 12 / 2 = 6 and a perimeter of 12.
            // The absolute value below makes the direction of the corners irrelevant.
            all[fills[i].color].add(std::abs(cross(b - a, c - a)) / 2,
                                    chunk.origin + (a + b + c) * (1.0 / 3), off,
                                    off * (around + off));
        }
        for (const StyledLine& line : *chunk.styled_lines) {
            // Only the ends and the colour enter the sums, so a difference in any other member of
            // a styled line stays unnoticed.
            add_line(line.color, {line.ax, line.ay}, {line.bx, line.by});
        }
    }
    return all;
}

std::string difference(const std::string& one, const std::string& other) {
    // Finds the first place where the texts differ and shows 300 bytes of both, starting 120 bytes
    // before it. If they first differ at 500, the excerpts start at 380. If they differ at 50,
    // they start at 0.
    const auto at = std::ranges::mismatch(one, other).in1 - one.begin();
    const auto from = static_cast<std::size_t>(std::max<std::ptrdiff_t>(at - 120, 0));
    return message("\n    {}\n    {}", one.substr(std::min(from, one.size()), 300),
                   other.substr(std::min(from, other.size()), 300));
}

}  // namespace

// Fills the drawing that the app starts with, then a second one in metres. change_drawing() relies
// on there being exactly these two.
RandomUser::RandomUser(std::uint64_t seed) : random_(seed) {
    begin_drawing();
    tabs::open_new(app_);
    // The unit is set before begin_drawing(), which records the starting state in first_. Set
    // later, it would be missing there, and undoing everything would seem to lead to another
    // drawing.
    app_.space().doc.settings.set("units", UnitFormat{.unit = "m"}.to_json());
    begin_drawing();
}

// Writes into the document directly, not through an edit, so none of this can be undone. The
// picture at the end is therefore what check_all_steps() must find after undoing all steps.
void RandomUser::begin_drawing() {
    Document& document = app_.space().doc;
    document.layouts.clear();
    document.layers.push_back({.name = "Sheet"});
    for (int i = 0; i < 4; ++i) {
        const P at = point();
        // The four lines rise by 0, 5, 10 and 15 over a width of 10, so the first one is
        // horizontal. Each starts at the centre of a circle.
        document.push_entity({.geom = Line{at, at + P{10, 5.0 * i}}});
        document.push_entity({.geom = Circle{at, 5}});
    }
    layout::default_layouts(document);
    Layout plan = layout::new_layout("Plan", document, {{0, 0}, {100, 100}});
    // The ids must go on from the document's counter, and the counter must then move past them, so
    // that no later object gets an id twice.
    document.next_id = layout::give_missing_ids(plan, document.next_id);
    document.layouts.push_back(std::move(plan));
    // This reference points into the vector, so no other layout may be added while it is in use.
    Layout& sheet = document.layouts.emplace_back();
    sheet.name = "Sheet";
    sheet.entities.append({.id = document.next_id++, .geom = Line{{}, {9, 9}}, .layer = 2});
    // The direct changes above haven't told the app anything, so it must bring everything up to
    // date before the first action.
    app_.update_after_change(app_.space(), {.everything = true});
    first_[app_.drawing().serial] = picture(document);
}

// Returns an empty string if the session went well, otherwise the first complaint.
std::string RandomUser::run() {
    for (std::size_t i = 0; i < actions && complaint_.empty(); ++i) {
        // The log goes into a complaint, so it should hold the messages of this action alone.
        app_.log.clear();
        // The switch must come before the values below are taken, as they belong to the drawing
        // that is then open.
        if (below(10) == 0) change_drawing(false);
        Drawing& drawing = app_.drawing();
        const bool in_block = drawing.block.has_value();
        const auto sheet = drawing.edited_sheet();
        const std::size_t steps = drawing.shown_steps().undo.size();
        const std::string before = picture(drawing.whole_drawing_space().doc);
        // A full copy, since check_locked() needs the old objects and not just their text.
        const Document held = app_.space().doc;
        try {
            act();
            // A command may still wait after its last answer. Cancelling it first lets the checks
            // see a finished state.
            app_.cancel();
            // After reopen(), another Drawing has taken the place of the one that `drawing` refers
            // to. So this test must come first in the condition below, before `drawing` is used
            // again.
            const bool travelled =
                !done_.empty() && (done_.back() == went_back || done_.back() == opened_anew);
            // Opening or closing a block changes which undo steps are shown, so the earlier number
            // and picture no longer fit.
            if (!travelled && in_block == drawing.block.has_value()) {
                check_steps(steps, before);
                // On another sheet, app_.space() holds other objects, and the indices in `held`
                // would point to the wrong ones.
                if (sheet == drawing.edited_sheet()) check_locked(held);
            }
            check_sheet();
            check_state();
            if (below(3) == 0) check_scene();
            if (below(3) == 0) check_viewports();
            if (below(3) == 0) check_file();
            // Runs after the actions 20, 40, 60 and 80. It comes last because it may close the
            // block editor.
            if (i % 20 == 19) check_all_steps();
        } catch (const std::exception& thrown) {
            // An exception counts as a complaint, so it ends this session but not the program.
            expect(false, message("thrown: {}", thrown.what()));
        }
    }
    return complaint_;
}

// --- random choices ------------------------------------------------------------

P RandomUser::point() {
    // The points lie on a grid from 0 to 97.5 in steps of 2.5. With just 1600 places, objects
    // often share points, and lines of zero length can occur.
    return {static_cast<double>(below(40)) * 2.5, static_cast<double>(below(40)) * 2.5};
}

// Draws one to four objects, or one time in ten takes all of them. The same object may be drawn
// twice, so the result can be shorter. It is sorted, free of duplicates, and empty if there is
// nothing to select.
Picks RandomUser::objects() {
    Picks all = selecting::all(app_), some;
    if (all.empty()) return all;
    for (std::size_t i = below(4) + 1; i > 0; --i) some.push_back(any(all));
    std::ranges::sort(some);
    // Removes neighbours that are equal, which is why the list is sorted first.
    some.erase(std::unique(some.begin(), some.end()), some.end());
    return below(10) == 0 ? all : some;
}

// Collects answers that the prompt takes and draws one. Copies of an answer give it more weight: a
// prompt for a point with two options has 4 + 2 + 1 = 7 entries, so four in seven are the point,
// and one is Enter. Enter is there for every prompt, so the list is never empty.
CommandInput RandomUser::answer(const Prompt& prompt) {
    constexpr double numbers[] = {0.5, 1, 2, 3, 5, 10, 45, 90, -4, 0};
    std::vector<CommandInput> possible;
    const auto& takes = prompt.takes;
    if (takes.point || takes.click) possible.insert(possible.end(), 4, point());
    if (takes.number) possible.insert(possible.end(), 2, any(numbers));
    if (takes.text) {
        possible.insert(possible.end(), 4, name());
        possible.emplace_back(std::string(any(writings)));
    }
    if (takes.objects) possible.insert(possible.end(), 4, objects());
    if (takes.object) {
        for (const EntityIndex index : objects()) {
            // Picks the object either at the lower corner of its bounds, which is close to it, or
            // at a random point that may be far away.
            const BBox box = app_.space().scene.bounds(index);
            possible.emplace_back(PickedObject{index, below(2) == 0 ? box.min : point()});
        }
    }
    for (const std::string_view option : prompt.options) possible.emplace_back(Option{option});
    possible.emplace_back(Enter{});
    return any(possible);
}

// --- actions -------------------------------------------------------------------

void RandomUser::act() {
    // Erasing everything counts as a normal action, so undo and redo are checked for it as well.
    if (app_.space().doc.entities.live_count() > most_objects) {
        done_.emplace_back("ERASE all");
        return app_.start("ERASE", {selecting::all(app_), Enter{}});
    }
    // In one of four actions, objects are already selected when it starts.
    if (below(4) == 0) selecting::pick(app_, objects(), false);
    // Of the 19 numbers, ten lead to the special actions, three to any command of the table, and
    // the remaining six (7 to 11 and 18) to the favourites.
    switch (below(19)) {
        case 0:
            return change_layers();
        case 1:
            return below(3) == 0 ? type_over() : change_properties();
        case 2:
            return change_styles();
        case 3:
            return travel();
        case 12:
            return change_space();
        case 13:
            return below(4) == 0 ? change_unit() : change_annotation();
        case 14:
            return change_layouts();
        case 15:
            return drag();
        case 16:
            return copy_and_paste();
        case 17:
            return below(3) == 0 ? reopen() : reload();
        case 4:
        case 5:
        case 6: {
            const commands::Row& row = any(commands::rows());
            // Rows that don't start a conversation are passed over. The action then does nothing,
            // but the checks still run.
            if (!std::holds_alternative<commands::StartConversation>(row.start)) return;
            if (std::ranges::count(left_out, row.name) == 0) command(row.name);
            return;
        }
        default:
            command(any(favourites));
    }
}

// Starts a command and gives it up to 12 random answers. A command that is still waiting after
// that stays active, and the caller has to cancel it.
void RandomUser::command(std::string_view name) {
    done_.emplace_back(name);
    files_.choose(below(2));
    app_.start(name);
    for (std::size_t i = 0; i < 12 && app_.active; ++i) {
        // Results of background work are taken in before the next answer. They may end the
        // command, as may a switch of drawings or a palette, so app_.active is tested again before
        // it is used.
        wait_for_files();
        files_.choose(below(2));
        if (below(40) == 0) change_drawing(true);
        if (!app_.active) break;
        // The palettes also work while a command waits for an answer.
        if (below(12) == 0) below(2) == 0 ? change_layers() : change_properties();
        if (!app_.active) break;
        // A drawing can also be saved in the middle of a command, and the file must be complete
        // then, too.
        if (below(12) == 0) check_file();
        app_.feed(answer(app_.active->command.prompt()));
    }
}

void RandomUser::change_drawing(bool comes_back) {
    const std::size_t shown = app_.current;
    done_.emplace_back(comes_back ? "a look at the other drawing" : "the other drawing");
    // Turns 0 into 1 and 1 into 0, so it works for two drawings and no more.
    tabs::show(app_, 1 - shown);
    if (comes_back) tabs::show(app_, shown);
}

void RandomUser::wait_for_files() {
    // Results are taken in on this thread, and the loop ends when no job is left. This keeps the
    // time that a job takes from deciding which action it falls into.
    while (app_.jobs.running()) {
        if (!app_.jobs.take_results(app_)) std::this_thread::yield();
    }
}

// Makes one of nine kinds of change, where adding a layer has two of the ten numbers. The layer is
// drawn from all of them, so some changes are refused. A refusal goes to the log and is no
// complaint.
void RandomUser::change_layers() {
    const std::size_t layer = below(app_.space().doc.layers.size());
    const std::size_t what = below(10);
    done_.push_back(message("layer {}, change {}", layer, what));
    switch (what) {
        case 0:
        case 1:
            layers::add(app_);
            return;
        case 2:
            // The layer manager must be open and up to date before a layer can be chosen in it.
            layer_manager::open(app_);
            layer_manager::follow(app_);
            app_.layers->chosen = {layer};
            return layer_manager::delete_chosen(app_);
        case 3:
            return layers::log_refusal(app_, layers::turn(app_, layer, any(layers::toggles)));
        case 4:
            return layers::log_refusal(app_, layers::make_current(app_, layer));
        case 5:
            return layers::log_refusal(app_, layers::rename(app_, layer, name()));
        case 6:
            return layers::freeze_in_viewport(app_, {layer}, below(2) == 0);
        case 7:
            app_.edit_drawing("Layer states", [](EditContext& edit) {
                // The new setting holds this one state, named "A", and replaces what an earlier
                // call has stored.
                const LayerState state{"A", layer_states::capture(edit.document().layers)};
                edit.set_setting(layer_states::key, layer_states::to_json({state}));
            });
            return;
        case 8:
            app_.edit_drawing("Restore layer state", [](EditContext& edit) {
                const auto states = layer_states::read(edit.document().settings);
                // Before the first state has been stored there is nothing to restore, and the edit
                // changes nothing.
                if (!states.empty()) layer_states::restore(edit, states.front());
            });
            return;
        default:
            return layers::change(app_, {layer}, [&](Layer& changed) {
                changed.color = Color::aci(static_cast<std::uint8_t>(below(7) + 1));
            });
    }
}

// Selects random objects and writes a random property to them. Properties with choices get one of
// these, flags get on or off, and typed numbers get 0 to 19. Others stay as they are; type_over()
// is what tries texts.
void RandomUser::change_properties() {
    const std::span<const Property> tables[] = {properties::general(), properties::general_more(),
                                                properties::geometry(), properties::contents()};
    const Property& property = any(any(tables));
    selecting::pick(app_, objects(), false);
    if (!property.write) return;
    done_.push_back(message("property {}", property.key));
    // Choices come first, whatever the kind of the property, so that it gets a value from its own
    // list.
    if (property.choices.all) {
        const std::vector<PropertyValue> all = property.choices.all(app_.space().doc);
        if (!all.empty()) properties::set(app_, property, any(all));
    } else if (property.kind == Property::Kind::Flag) {
        properties::set(app_, property, below(2) == 0);
    } else if (property.is_typed_number()) {
        // The number goes in as text, the way a user types it, so reading the input is tried as
        // well.
        properties::enter(app_, property, std::to_string(below(20)), EditRun());
    }
}

// Changes a property of one object and changes it back within the same run, as when a user types
// over a value and restores it. A 5 becomes 6 and then 5 again, and "Plot" becomes "Plotx" and
// then "Plot". Afterwards the undo steps, the redo steps and the change number must be as before.
void RandomUser::type_over() {
    // With constraints, other objects follow the change. Rounding errors may then remain when the
    // old value is restored.
    if (app_.space().doc.settings.has(constraints::settings_key)) return change_properties();
    const std::span<const Property> tables[] = {properties::geometry(), properties::contents()};
    const Property& property = any(any(tables));
    const Picks some = objects();
    if (some.empty() || !property.write) return;
    selecting::pick(app_, {some.front()}, false);
    const CommonValue shown = properties::common(app_, property);
    const bool is_text =
        property.kind == Property::Kind::Text || property.kind == Property::Kind::Lines;
    // The old value must be known to be typed back, and no command may be waiting.
    if (!shown.same() || app_.active || !(is_text || property.is_typed_number())) return;
    done_.push_back(message("property {}, typed over as it was", property.key));
    const auto state = [&] {
        const UndoStack& steps = app_.drawing().shown_steps();
        return std::tuple(steps.undo.size(), steps.redo.size(), app_.drawing().changes);
    };
    const auto before = state();
    // The pictures don't decide anything here. They show in the complaint what has changed.
    const std::string picture_before = picture(app_.drawing().whole_drawing_space().doc);
    // Both edits share this run. That is what allows them to cancel each other out.
    const EditRun run;
    const auto* text = std::get_if<std::string>(&shown.value);
    const PropertyValue other =
        text ? PropertyValue(*text + "x") : std::get<double>(shown.value) + 1;
    properties::set(app_, property, other, run);
    properties::set(app_, property, shown.value, run);
    const std::string picture_after = picture(app_.drawing().whole_drawing_space().doc);
    expect(state() == before, message("what was typed over as it was has left a trace:{}",
                                      difference(picture_before, picture_after)));
}

void RandomUser::change_styles() {
    const std::size_t what = below(3);
    // Number 0 saves a text style, and 1 and 2 a dimension style. With 1, the dimension style is
    // meant for the selection.
    done_.push_back(message("style, change {}", what));
    const double height = static_cast<double>(below(4) + 1);
    if (what == 0) return style_editors::save(app_, TextStyleEditor{name(), "", height, false});
    DimStyleEditor editor{.name = name(), .for_selection = what == 1};
    editor.members.set_number("dimTxt", height);
    style_editors::save(app_, editor);
}

void RandomUser::change_annotation() {
    const bool on = below(3) > 0;
    const std::size_t what = below(5);
    done_.push_back(message("annotation, change {}{}", what, on ? ", on" : ""));
    // Numbers 0 and 1 change the scale and don't use `on`, although done_ may mention it.
    if (what < 2) return annotate::viewport_anno_scale(app_, any(std::array{0.5, 1.0, 2.0}));
    if (what == 2) {
        constexpr setting::Key<bool> keys[] = {"annoAutoScale", "annoAll"};
        const setting::Key<bool> key = any(keys);
        return void(app_.edit_drawing("Annotation",
                                      [=](EditContext& edit) { setting::set(edit, key, on); }));
    }
    app_.edit("Annotation", [&](EditContext& edit) {
        // `on` is true two times in three, so more objects become annotative than lose it.
        annotate::make_annotative(edit, annotate::candidates(edit.document(), objects(), on), on);
    });
}

// Imitates dragging one object, with undo and redo in between. Of the numbers 0 to 7, the first
// three undo, redo or take the run back, 3 to 5 put the old shape back, and 6 and 7 set a random
// line. The edits share one run.
void RandomUser::drag() {
    const Picks chosen = objects();
    if (chosen.empty()) return;
    const Geom start = app_.space().doc.entity(chosen[0])->geom;
    if (std::holds_alternative<Insert>(start)) return;  // UNDO may remove the block of a reference
    const EditRun run;
    for (std::size_t i = below(12); i > 0; --i) {
        const std::size_t what = below(8);
        if (what == 0) steps::undo(app_);
        if (what == 1) steps::redo(app_);
        if (what == 2) app_.take_back(run);
        if (what < 3) continue;
        app_.edit(
            "Drag",
            [&](EditContext& edit) {
                edit.set_geom(chosen[0], what < 6 ? start : Line{point(), point()});
            },
            run);
    }
    check_redo();
    done_.emplace_back("a drag");
    // This must be the last note. Undo and redo during the drag may have changed the number of
    // steps in any way, so run() must not count them.
    done_.emplace_back(went_back);
}

void RandomUser::change_unit() {
    // Units are changed for the whole drawing, so nothing happens while a block is open.
    if (app_.drawing().block) return;
    const UnitFormat format = UnitFormat::from_settings(app_.drawing().model.doc.settings);
    DrawingUnits chosen{format, format.unit, below(3) > 0};
    chosen.format.unit = any(std::array{"mm", "m", "in", "unitless"});
    done_.push_back(message("unit {}{}", chosen.format.unit, chosen.converts ? ", converted" : ""));
    drawing_units::apply(app_, chosen);
}

void RandomUser::change_space() {
    Drawing& drawing = app_.drawing();
    const std::vector<Layout>& layouts = drawing.model.doc.layouts;
    // One number more than there are layouts: the last one stands for model space. With three
    // layouts, 0 to 2 open a layout, and 3 leaves them.
    const std::size_t wanted = below(layouts.size() + 1);
    done_.push_back(message("space {}", wanted));
    if (wanted == layouts.size()) return sheets::activate_layout(app_, {});
    sheets::activate_layout(app_, layouts[wanted].number);
    if (!drawing.on_paper() || below(2) == 0) return;
    done_.emplace_back("MSPACE");
    sheets::enter_active_viewport(app_);
    // Zooming in an open viewport changes what it shows. check_steps() carries this over to the
    // viewport before it notes the choices.
    if (below(2) == 0) app_.space().view.zoom_by(1.5);
}

void RandomUser::copy_and_paste() {
    if (app_.space().doc.entities.live_count() == 0) return;
    const std::string_view taken = any(std::array{"COPYCLIP", "CUTCLIP"});
    done_.emplace_back(taken);
    app_.start(taken, {objects(), Enter{}});
    app_.cancel();
    // Half of the time, the objects are pasted into a space that may differ from the one they came
    // from.
    if (below(2) == 0) change_space();
    command(any(std::array{"PASTECLIP", "PASTEORIG", "PASTEBLOCK"}));
}

void RandomUser::reload() {
    if (app_.drawing().block) return;
    const Document& document = app_.space().doc;
    // An attached drawing is a reference to a block that has kept a path. A reference whose block
    // doesn't exist is left out.
    const Picks attached = document.indices_matching([&](const Entity& entity) {
        const Insert* insert = entity.as<Insert>();
        const Block* block = insert ? document.blocks.find(insert->name) : nullptr;
        return block && block->kept.has("xrefPath");
    });
    // Without an attached drawing, the action attaches one, so that a later call finds something
    // to reload.
    if (attached.empty()) return command("XATTACH");
    done_.emplace_back("XREF Reload");
    // With the contents exchanged, the reload must replace the block by something different.
    // Otherwise it reads the same content again.
    if (below(2) == 0) files_.save_others();
    app_.start("XREF", {Option{"Reload"}, PickedObject{any(attached), point()}});
    wait_for_files();
}

// Saves the drawing to text, reads it, and puts the result in place of the open drawing. The
// session then goes on with what was read, so later actions also try out a drawing that comes from
// a file.
void RandomUser::reopen() {
    if (app_.drawing().block) return;
    done_.emplace_back(opened_anew);
    const std::string text = io_json::write_drawing(app_.drawing().snapshot());
    auto read = outside::load(text, outside::Format::Native);
    if (!read) return expect(false, "the saved drawing cannot be read");
    auto drawing = std::make_unique<Drawing>(std::move(read->document));
    drawing->model.doc.name = app_.drawing().name();
    // The new drawing needs its scene before it is shown.
    drawing->model.scene.rebuild(drawing->model.doc, {.fixed_tolerance = 0.1}, app_.toggles);
    tabs::renew(app_, std::move(drawing));
    // The new drawing has no steps yet, so undoing everything must from now on lead back to this
    // state.
    first_[app_.drawing().serial] = picture(app_.drawing().model.doc);
}

void RandomUser::change_layouts() {
    const std::vector<Layout>& layouts = app_.drawing().model.doc.layouts;
    if (layouts.empty()) return command("LAYOUT");
    // Takes the number by value, since the calls below change the list that it comes from.
    const LayoutNumber layout = any(layouts).number;
    // Numbers 0 to 3 change the layout directly, and 4 to 6 run a command.
    const std::size_t what = below(7);
    done_.push_back(message("layout, change {}", what));
    switch (what) {
        case 0:
            return layout_tabs::copy(app_, layout);
        case 1:
            return layout_tabs::remove(app_, layout);
        case 2:
            return layout_tabs::move(app_, layout,
                                     any(std::array{layout::Side::Left, layout::Side::Right}));
        case 3:
            return page_setup::apply(app_, {layout, std::string(any(papers).name), below(2) == 0});
        default:
            return command(any(std::array{"LAYOUT", "MVIEW", "VPSCALE", "VIEW"}));
    }
}

// Takes up to four steps back and up to four forward. The drawing may be left between its steps,
// so later actions can start from there.
void RandomUser::travel() {
    for (std::size_t i = below(5); i > 0; --i) steps::undo(app_);
    for (std::size_t i = below(5); i > 0; --i) steps::redo(app_);
    done_.emplace_back(went_back);
}

// --- checks --------------------------------------------------------------------

void RandomUser::expect(bool so, std::string_view what) {
    // Later failures often follow from the first one, so they are dropped.
    if (so || !complaint_.empty()) return;
    // Shows the last 12 actions. After 30 of them, `first` is 18; with 12 or fewer, it is 0.
    const std::size_t first = done_.size() - std::min<std::size_t>(done_.size(), 12);
    complaint_ = message(
        "{}\n  after {}\n    {}", what,
        join(std::vector(done_.begin() + static_cast<std::ptrdiff_t>(first), done_.end()), ", "),
        whole_text(app_.log));
}

// Undoes the steps that the last action has made and redoes them. After two new steps there are
// two undos and two redos. If the action has made no step, nothing is undone, and the picture must
// still equal the earlier one. So this also finds changes without an undo step.
void RandomUser::check_steps(std::size_t before, const std::string& picture_before) {
    const std::size_t made = app_.drawing().shown_steps().undo.size() - before;
    const auto now = [&] { return picture(app_.drawing().whole_drawing_space().doc); };
    const std::string after = now();
    if (made > 20) return;  // the drawing has dropped old steps, so `made` has wrapped around
    // Carries the view of an open viewport over to the viewport itself, so that choices() includes
    // it.
    sheets::viewport_edit_sync_view(app_);
    const std::string chosen = choices(app_.drawing().whole_drawing_space().doc);
    for (std::size_t i = 0; i < made; ++i) steps::undo(app_);
    const std::string undone = now();
    for (std::size_t i = 0; i < made; ++i) steps::redo(app_);
    const std::string redone = now();
    expect(undone == picture_before,
           message("undo leaves something changed:{}", difference(picture_before, undone)));
    expect(redone == after, message("redo brings something else:{}", difference(after, redone)));
    // Choices are compared after the redo but not after the undo, since UNDO doesn't restore them.
    const std::string chosen_again = choices(app_.drawing().whole_drawing_space().doc);
    expect(chosen == chosen_again,
           message("redo forgets a choice: {}\n  {}", chosen, chosen_again));
}

// Goes back to the very start of the drawing and forward to its end again. Both ends must look as
// recorded, and the scene is also checked at the start.
void RandomUser::check_all_steps() {
    if (app_.drawing().block) return check_closing();
    // This refers to the document itself, not to a copy, so each picture below shows the state at
    // that moment.
    const Document& drawing = app_.drawing().model.doc;
    sheets::viewport_edit_sync_view(app_);
    const std::string last = picture(drawing), chosen = choices(drawing);
    const std::size_t undone = app_.drawing().steps.undo.size();
    // At the limit, the oldest steps may have been dropped, and then undo can't reach the start
    // any more.
    if (undone >= UndoStack::limit) return;
    for (std::size_t i = 0; i < undone; ++i) steps::undo(app_);
    const std::string first = picture(drawing);
    check_scene();
    for (std::size_t i = 0; i < undone; ++i) steps::redo(app_);
    const std::string& start = first_[app_.drawing().serial];
    expect(first == start, message("all undone is not the start:{}", difference(start, first)));
    const std::string again = picture(drawing);
    expect(last == again, message("all redone is not the end:{}", difference(last, again)));
    expect(chosen == choices(drawing),
           message("all redone forgets a choice: {}\n  {}", chosen, choices(drawing)));
}

void RandomUser::check_redo() {
    // The number is taken first, as each redo shortens this list.
    const std::size_t count = app_.drawing().shown_steps().redo.size();
    const auto now = [&] { return picture(app_.drawing().whole_drawing_space().doc); };
    const std::string before = now();
    for (std::size_t i = 0; i < count; ++i) steps::redo(app_);
    for (std::size_t i = 0; i < count; ++i) steps::undo(app_);
    const std::string after = now();
    expect(before == after, message("redo leads elsewhere:{}", difference(before, after)));
}

// Remembers one picture for each change number of a drawing. When a number turns up again, for
// example after undo, the picture must be the same. If it isn't, something has changed the drawing
// without giving it a new number.
void RandomUser::check_state() {
    const Drawing& drawing = app_.drawing();
    if (drawing.block) return;
    const std::string now = picture(drawing.model.doc);
    // Keeps the first picture and returns it on later calls. For a new number, the comparison
    // below is with itself.
    const auto [known, is_new] = states_.try_emplace({drawing.serial, drawing.changes}, now);
    expect(known->second == now,
           message("changed without a number:{}", difference(known->second, now)));
}

// Compares the objects on locked layers by their index with those before the action. An object
// that is gone counts as changed.
void RandomUser::check_locked(const Document& before) {
    const Document& after = app_.space().doc;
    const auto unit = [](const Document& drawing) {
        return UnitFormat::from_settings(drawing.settings).unit;
    };
    // Converting the unit may change every object, and with other layers the lock itself may be
    // new or gone. In both cases the comparison would prove nothing.
    if (unit(after) != unit(before) || after.layers != before.layers) return;
    before.entities.for_each([&](EntityIndex index, const Entity& entity) {
        // Title blocks change with their layout, even on a locked layer.
        if (!before.is_locked(index) || layout::is_title_block_part(entity)) return;
        const Entity* now = after.entity(index);
        expect(now && record_text(now->geom) == record_text(entity.geom) &&
                   now->layer == entity.layer && now->color == entity.color,
               "an object on a locked layer has changed");
    });
}

void RandomUser::check_scene() {
    Space& space = app_.space();
    const Scene anew = expect_same(space.scene, space.doc, "the scene");
    // Compares the extents, too. `check_viewports` doesn't, since the program never uses the
    // extents of a viewport's scene.
    expect(space.scene.extents() == anew.extents(), "the scene has other extents than a new one");
}

void RandomUser::check_viewports() {
    Drawing& drawing = app_.drawing();
    if (drawing.shown != Drawing::Shown::Sheet) return;
    for (const Viewport& viewport : drawing.current_layout()->viewports) {
        // A viewport has its own hidden layers and annotation scale. The copy of the drawing gets
        // both, so that a scene built from it must show what the viewport shows.
        const SceneLook look = sheets::look_through(viewport, drawing.model.doc);
        Document seen = drawing.model.doc;
        seen.hidden_layers = look.hidden_layers;
        seen.viewport_anno_scale = look.anno_scale;
        expect_same(*drawing.viewport_scenes.of(drawing.model.scene, {look}).front(), seen,
                    "a viewport");
    }
}

// Compares a scene that has followed the changes with one built from scratch, and returns the new
// one. The first isn't const, as its pending chunks get tessellated here.
Scene RandomUser::expect_same(Scene& scene, const Document& document, std::string_view which) {
    // Tessellates the chunks that no view has shown yet.
    const Scene::SeenArea everything{{{-1e9, -1e9}, {1e9, 1e9}}, scene.tolerance()};
    scene.tessellate_pending(document, {&everything, 1}, platform::Seconds(60), app_.toggles);
    Scene anew;
    // The new scene needs the same tolerance. With another one, curves would have lines of other
    // lengths, and the sums would differ.
    anew.rebuild(document, {everything.tolerance}, app_.toggles);
    // Chunks may be divided differently in the two scenes, so the comparison uses sums per colour.
    const auto followed = shown(scene), wanted = shown(anew);
    const auto found = std::ranges::mismatch(followed, wanted, [](const auto& a, const auto& b) {
        return a.first == b.first && a.second.like(b.second);
    });
    // Either side may end first. If the followed scene has two colours and the new one has just
    // the first of them, in1 stands at the second colour and in2 at the end, which is reported as
    // "nothing more".
    if (found.in1 != followed.end() || found.in2 != wanted.end()) {
        const auto told = [](const auto& all, auto at) {
            if (at == all.end()) return std::string("nothing more");
            return message("color {}: size {}, sums {} and {}", at->first,
                           format_shortest(at->second.size), format_shortest(at->second.x),
                           format_shortest(at->second.y));
        };
        expect(false, message("{} shows\n    {}, a new one\n    {}", which,
                              told(followed, found.in1), told(wanted, found.in2)));
    }
    return anew;
}

void RandomUser::check_sheet() {
    const Drawing& drawing = app_.drawing();
    const Layout* layout = drawing.current_layout();
    expect(!drawing.sheet || layout, "a sheet is open that the drawing doesn't have");
    if (!layout || drawing.block) return;
    const Document &sheet = drawing.sheet->doc, &model = drawing.model.doc;
    // The open sheet has a document of its own beside the layout and the model, and an edit must
    // reach both sides. If it doesn't, the sheet shows something that a save would not hold.
    expect(sheet.entities.same(layout->entities), "the sheet has other objects than its layout");
    expect(sheet.layers == model.layers && sheet.blocks.same(model.blocks) &&
               sheet.settings == model.settings && sheet.current_layer == model.current_layer,
           "the sheet has other tables than the drawing");
}

// Writes the drawing, reads it and writes it again. A value that the reader loses is missing from
// the second text. A value that the writer leaves out is missing from both, which only the plots
// and the scene below can reveal.
void RandomUser::check_file() {
    const Document whole = app_.drawing().snapshot();
    if (!app_.drawing().block) {
        // With an open block, the two may differ, so check_closing() compares that case.
        expect(picture(whole) == picture(app_.drawing().model.doc), "a save holds something else");
    }
    const std::string text = io_json::write_drawing(whole);
    const auto read = outside::load(text, outside::Format::Native);
    if (!read) return expect(false, "the saved drawing cannot be read");
    const std::string again = io_json::write_drawing(read->document);
    expect(text == again, message("the file holds something else:{}", difference(text, again)));
    // Notes from the reader mean that it had to change something, which a file just written must
    // not need.
    expect(read->notes.empty(), message("the file is repaired: {}", read->notes));
    if (below(5) == 0) check_plots(whole, read->document);
    if (below(3) == 0) {
        Scene saved;
        saved.rebuild(whole, {.fixed_tolerance = 0.1}, app_.toggles);
        expect_same(saved, read->document, "the saved drawing");
    }

    manage::Audit audit = manage::audit(whole);
    // Some findings of AUDIT are no fault of the program. The user may draw a line of zero length,
    // or copy the scale from the title block of a layout without viewports, which is an empty text.
    const auto is_bad = [](std::string_view problem) {
        return !problem.ends_with("of zero length") && !problem.ends_with("is empty text");
    };
    std::erase_if(audit.findings,
                  [&](const Document::AuditFinding& finding) { return !is_bad(finding.problem); });
    std::erase_if(audit.elsewhere, [&](std::string_view found) {
        // Leaves out the last character, since these texts have one more after the words that
        // is_bad() looks for.
        return !is_bad(found.substr(0, found.size() - 1));
    });
    // Counts after the harmless findings have been removed.
    if (audit.errors() == 0) return;
    std::vector<std::string> found = whole.audit_report_lines(audit.findings, 3);
    found.insert(found.end(), audit.elsewhere.begin(), audit.elsewhere.end());
    expect(false, message("there is something to repair: {} doubles, {}", audit.doubles.size(),
                          join(found, " ")));
}

void RandomUser::check_plots(const Document& saved, const Document& read) {
    const auto plotted = [](const Document& drawing) {
        const PlotOptions options = output::plot_options(drawing, 1, false);
        std::string all;
        for (const Layout& layout : drawing.layouts) {
            const auto page = output::layout_plot_content(drawing, layout, options);
            // A layout that can't be plotted adds the reason instead, so both drawings must fail
            // in the same way.
            all += page ? output::write_svg(*page, options) : page.reason();
        }
        return all;
    };
    const std::string before = plotted(saved), after = plotted(read);
    expect(before == after, message("plots look different:{}", difference(before, after)));
}

// A snapshot taken while a block is open must already contain what saving and closing the editor
// brings into the drawing. The first picture has to be taken before the editor closes.
void RandomUser::check_closing() {
    const std::string saved = picture(app_.drawing().snapshot());
    done_.emplace_back("the block editor closed");
    block_editor::close(app_, {.save = true});
    const std::string closed = picture(app_.drawing().snapshot());
    expect(saved == closed,
           message("a save with an open block holds something else:{}", difference(saved, closed)));
}

}  // namespace quv::random_use
