/*
 * Runs the same series of actions on four synthetic drawings and prints the times for plain lines
 * in milliseconds and those for the others as ratios. `measure` returns its figures in a fixed
 * order and `main` pairs them by row, so each drawing must yield the same figures. Opening is
 * timed in a child process: `open` starts this same program with `--open` and a path, and parses
 * the number that the child prints. Piled objects, undone copies and a comparison with ogrinfo
 * follow after the table.
 */
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <limits>
#include <string>

#include "app/app.h"
#include "app/drawings/steps.h"
#include "app/drawings/tabs.h"
#include "formats/dxf/dxf.h"
#include "formats/native/native.h"
#include "formats/outside.h"
#include "memory.h"
#include "model/geometry/geom.h"
#include "platform/files.h"
#include "platform/process.h"
#include "stopwatch.h"

// Measures whether drawings of hatches, large fills and long polylines take longer than a drawing
// of a million lines. The drawings have equally much to draw: the hatches show a million strokes,
// and the fills and polylines have two million points. Also compares 20,000 objects that lie on
// others with a tenth of their number.
//
//     tests/benchmark/run
namespace quv {
namespace {

constexpr std::size_t strokes = 1'000'000;

// --- the drawings ------------------------------------------------------------

Document grid_of(std::size_t count, const std::function<Geom(std::size_t, P corner)>& object) {
    // Rounds up so that the grid has room for every object. With 20 objects the side is 5, and
    // object 7 lands in column 2 of row 1, with its corner at (2000, 1000).
    const auto side = static_cast<std::size_t>(std::ceil(std::sqrt(count)));
    Document drawing;
    // `first` is the index of the first slot in the span. Id, place and geometry follow from the
    // index alone, so it doesn't matter how the slots are divided among calls.
    drawing.entities = EntityStore::build(count, [&](std::size_t first, std::span<Entity> slots) {
        for (Entity& slot : slots) {
            const P cell{static_cast<double>(first % side), static_cast<double>(first / side)};
            slot.id = first + 1;
            slot.geom = object(first++, cell * 1000);
        }
    });
    drawing.next_id = count + 1;
    return drawing;
}

// Returns a ring whose radius swings between 380 and 420 in 97 waves. It is at most 840 wide, so
// rings in neighbouring cells don't touch. The first point is not repeated at the end.
std::vector<P> coast(std::size_t points, P center) {
    std::vector<P> line(points);
    for (std::size_t i = 0; i < points; ++i) {
        const double turn = 2 * pi * static_cast<double>(i) / static_cast<double>(points);
        line[i] = center + at_angle(turn) * (400 + 20 * std::sin(turn * 97));
    }
    return line;
}

Document lines() {
    return grid_of(strokes, [](std::size_t, P at) { return Line{at, at + P{900, 900}}; });
}
// Makes 2 * 1,000,000 / 100,000 = 20 polylines, so a cost that grows with the length of a single
// object shows up here.
Document polylines() {
    constexpr std::size_t points = 100'000;
    return grid_of(2 * strokes / points, [](std::size_t, P at) {
        return Pline{coast(points, at), {}, false};
    });
}
Document fills() {
    constexpr std::size_t points = 4'000;
    return grid_of(2 * strokes / points, [](std::size_t, P at) {
        Hatch hatch;
        hatch.htype = HatchType::Solid;
        hatch.loops = {coast(points, at)};
        return Shared<Hatch>(std::move(hatch));
    });
}
Document patterns() {
    // The number of hatches rests on this figure: 1,000 hatches of about 1,000 strokes make a
    // million. It depends on the pattern, the scale and the size of the square, so it must change
    // along with them.
    constexpr std::size_t strokes_in_room = 1'000;
    return grid_of(strokes / strokes_in_room, [](std::size_t, P at) {
        Hatch hatch;
        hatch.pattern = "AR-SAND";
        hatch.scale = 3.2;
        hatch.loops = {{at, at + P{900, 0}, at + P{900, 900}, at + P{0, 900}}};
        return Shared<Hatch>(std::move(hatch));
    });
}

/// Returns a drawing of numbers that stand on wipeouts. Each object lies above all objects before
/// it.
Document masked_numbers(std::size_t count) {
    // A number moves one cell to the left, onto the wipeout before it: object 5 is the text "2" on
    // wipeout 4. This needs a grid with an even side, or some pairs would be split between two
    // rows. The counts used here, 20,000 and 2,000, give sides of 200 and 64.
    Document drawing = grid_of(2 * count, [](std::size_t i, P at) -> Geom {
        if (i % 2 == 0) return Wipeout{{at, at + P{900, 0}, at + P{900, 300}, at + P{0, 300}}};
        return Text{at - P{1000, 0}, 250, 0, std::to_string(i / 2)};
    });
    for (EntityIndex i = 0; i < 2 * count; ++i) {
        Entity entity = *drawing.entity(i);
        entity.dorder = static_cast<std::int32_t>(i) + 1;
        drawing.put_slot(i, std::move(entity));
    }
    return drawing;
}
Document pile_of_fills(std::size_t count) {
    return grid_of(count, [](std::size_t i, P) {
        // Ignores the cell of the grid. The squares are shifted by at most 96 and 88, so they all
        // share the area from (96, 88) to (900, 900). The same shift returns after 97 * 89 = 8,633
        // fills.
        const P at{static_cast<double>(i % 97), static_cast<double>(i % 89)};
        Hatch hatch;
        hatch.htype = HatchType::Solid;
        hatch.loops = {{at, at + P{900, 0}, at + P{900, 900}, at + P{0, 900}}};
        return Shared<Hatch>(std::move(hatch));
    });
}

// --- what is done with them --------------------------------------------------

Scene::SeenArea middle_part(const App& app, double part) {
    // `part` applies to width and height, so 0.1 shows a hundredth of the area. The tolerance is
    // the size of a pixel, with 1600 of them across this part, times `pixel_share`. The million
    // lines are 999,900 wide, which makes about 625 units per pixel for the whole drawing.
    const BBox all = app.space().scene.extents();
    const P half = (all.max - all.min) * (part / 2);
    constexpr double pixels = 1600;
    return {BBox::around(all.center() - half, all.center() + half),
            all.width() * part / pixels * pixel_share};
}

/// How long a zoom takes, in milliseconds: `whole` until everything is drawn in detail, and
/// `longest_frame` for the slowest frame.
struct Zoom {
    double whole = 0, longest_frame = 0;
};
// Calls the scene until it reports that nothing is pending. A call is asked to stop after 12
// milliseconds but is timed as a whole, so an overrun shows in `longest_frame`.
Zoom zoom(App& app, double part) {
    const Scene::SeenArea area = middle_part(app, part);
    Zoom took;
    for (bool more = true; more;) {
        const double frame = milliseconds([&] {
            more = app.space().scene.tessellate_pending(app.space().doc, {&area, 1},
                                                        platform::Seconds(0.012));
        });
        took.whole += frame;
        took.longest_frame = std::max(took.longest_frame, frame);
    }
    return took;
}

void move_all(App& app) {
    app.edit("MOVE", [&](EditContext& edit) {
        edit.change_entities(edit.document().indices_matching([](const Entity&) { return true; }),
                             [](Entity& entity) {
                                 geom::transform_entity(entity, Affine::move({5, 5}));
                             });
    });
}

void copy_all(App& app) {
    const Picks all = app.space().doc.indices_matching([](const Entity&) { return true; });
    app.start("COPY", {all, P{0, 0}, P{5, 5}, Enter{}});
}

// --- opening -----------------------------------------------------------------

/// Reads a file and builds its scene. Prints the milliseconds that both take together.
int open_here(const std::filesystem::path& file) {
    const double time = milliseconds([&] {
        const auto loaded = outside::load_file(file);
        if (loaded) Scene().rebuild(loaded->document, {});
    });
    // The output must begin with the number, because `open` reads it with `strtod`.
    std::printf("%f\n", time);
    return 0;
}

/// Returns the milliseconds that it takes to open a file in a new process, as when a user starts
/// the program. A process that has already used as much memory would need only a third of the time.
double open(const std::filesystem::path& file) {
    double best = std::numeric_limits<double>::infinity();
    for (int again = 0; again < 3; ++again) {
        const auto run = platform::run_program({platform::own_program(), "--open", file.string()});
        if (run) best = std::min(best, std::strtod(run->output.c_str(), nullptr));
    }
    return best;
}

// Writes the file before the child starts its clock, so writing is not part of the result. Returns
// 0 if the file cannot be written.
double open_written(std::string_view name, std::string_view content) {
    const std::filesystem::path file = platform::temporary_folder() / name;
    if (!platform::replace_file(file, content)) return 0;
    const double time = open(file);
    std::filesystem::remove(file);
    return time;
}

struct Figure {
    const char* what;
    double value;
};

// The steps run one after another in the same App, so later ones also see the lines and moves of
// earlier ones. Saving, exporting and opening use the unchanged `drawing` instead.
std::vector<Figure> measure(const Document& drawing) {
    std::vector<Figure> results;
    App app;
    tabs::open(app, std::make_unique<Drawing>(drawing));
    Space& space = app.space();
    // Runs the work three times and keeps the best, so the work must be repeatable.
    const auto time = [&](const char* what, const std::function<void()>& work) {
        double best = milliseconds(work);
        for (int again = 0; again < 2; ++again) best = std::min(best, milliseconds(work));
        results.push_back({what, best});
    };
    time("show", [&] { space.scene.rebuild(space.doc, {}); });
    const auto draw_line = [&] {
        const P at = space.scene.extents().center();
        app.edit("LINE", [&](EditContext& edit) { edit.add_new_entity(Line{at, at + P{9, 9}}); });
    };
    // Timed once and by itself, because the best of several runs would hide a cost that arises
    // just at the first edit.
    results.push_back({"first line", milliseconds(draw_line)});
    time("next line", draw_line);
    Zoom in, out;
    for (int again = 0; again < 3; ++again) {
        // Alternates the two views so that each zoom starts from the other one. The first round is
        // accepted without a comparison, because `whole` starts at 0 and no time is below that.
        const Zoom one = zoom(app, 0.1), other = zoom(app, 1);
        if (again == 0 || one.whole < in.whole) in = one;
        if (again == 0 || other.whole < out.whole) out = other;
    }
    results.push_back({"zoom in", in.whole});
    results.push_back({"zoom out", out.whole});
    results.push_back({"longest frame", std::max(in.longest_frame, out.longest_frame)});
    const Picks all = space.doc.indices_matching([](const Entity&) { return true; });
    time("highlight", [&] {
        space.scene.tessellate_highlight(space.doc, all, middle_part(app, 1).tolerance, {});
    });
    time("move", [&] { move_all(app); });
    time("to clipboard", [&] { app.start("COPYCLIP", {all}); });
    // Needs the clipboard that the step before has filled. The undo counts towards the time, but
    // without it each repetition would paste into a larger drawing.
    time("paste", [&] {
        app.start("PASTEORIG");
        steps::undo(app);
    });
    const auto nowhere = [](std::string_view) {};
    time("save", [&] { io_json::write_drawing(drawing, nowhere); });
    results.push_back(
        {"open", open_written("quvcad-benchmark.quvcad", io_json::write_drawing(drawing))});
    time("export DXF", [&] { io_dxf::write_dxf_r12(drawing, nowhere); });
    results.push_back(
        {"open DXF", open_written("quvcad-benchmark.dxf", io_dxf::write_dxf_r12(drawing))});
    return results;
}

/// Measures whether copies that UNDO has removed slow down later edits or keep memory occupied.
void measure_undone_copies() {
    App app;
    tabs::open(app, std::make_unique<Drawing>(lines()));
    app.space().scene.rebuild(app.space().doc, {});
    const auto move_and_undo = [&] {
        const double time = milliseconds([&] { move_all(app); });
        steps::undo(app);
        return time;
    };
    // This round is not counted, nor is the one after the copies. Both measured rounds thus follow
    // directly on another move and undo.
    move_and_undo();
    const double time = move_and_undo(), memory = megabytes_in_use();
    for (int i = 0; i < 10; ++i) {
        copy_all(app);
        steps::undo(app);
    }
    move_and_undo();
    const double time_after = move_and_undo(), memory_after = megabytes_in_use();
    std::printf(
        "\nAfter ten times COPY and UNDO of all lines, MOVE takes %.2f times as long, and\n"
        "the program %.2f times the memory.\n",
        time_after / time, memory_after / memory);
}

void measure_piles() {
    constexpr std::size_t many = 20'000;
    const auto time_of_line = [](std::size_t numbers) {
        App app;
        tabs::open(app, std::make_unique<Drawing>(masked_numbers(numbers)));
        app.space().scene.rebuild(app.space().doc, {});
        double best = std::numeric_limits<double>::infinity();
        // The App stays the same, so each repetition adds one more line. The line crosses the
        // first five cells on the diagonal, where both drawings are equally dense.
        for (int again = 0; again < 5; ++again) {
            const double time = milliseconds([&] {
                app.start("LINE", {P{0, 0}, P{5000, 5000}, Enter{}});
            });
            best = std::min(best, time);
        }
        return best;
    };
    const auto time_to_open = [](std::size_t fills) {
        return open_written("quvcad-benchmark.quvcad",
                            io_json::write_drawing(pile_of_fills(fills)));
    };
    std::printf(
        "\nLINE takes %.2f times as long beside %zu masked numbers as beside a tenth of them, and\n"
        "opening as many fills on one another %.1f times as long as a tenth.\n",
        time_of_line(many) / time_of_line(many / 10), many,
        time_to_open(many) / time_to_open(many / 10));
}

/// Compares the time for opening a DXF file with that of ogrinfo, which only reads through the
/// file. Does nothing if ogrinfo is not installed.
void measure_next_to_ogrinfo() {
    const std::filesystem::path file = platform::temporary_folder() / "quvcad-benchmark.dxf";
    if (!platform::replace_file(file, io_dxf::write_dxf_r12(lines()))) return;
    double ours = std::numeric_limits<double>::infinity(), theirs = ours;
    bool installed = true;
    for (int i = 0; i < 3; ++i) {
        // `open` already returns the best of three, so this is the best of nine processes. It
        // counts the time that the child reports, while the time of ogrinfo spans its whole run.
        ours = std::min(ours, open(file));
        theirs = std::min(theirs, milliseconds([&] {
                              const auto run = platform::run_program(
                                  {"ogrinfo", "-ro", "-so", "-al", file.string()});
                              installed = run && run->status == 0;
                          }));
    }
    // Comes before the early return, so the file is removed even if ogrinfo is missing.
    std::filesystem::remove(file);
    if (!installed) return;
    std::printf("\nOpening a DXF file of all lines takes %.2f of the time that ogrinfo needs.\n",
                ours / theirs);
}

}  // namespace
}  // namespace quv

int main(int count, char** values) {
    using namespace quv;
    // Must come before the measurements. Otherwise the child that `open` starts would run the
    // whole benchmark and start children of its own.
    if (count == 3 && std::string_view(values[1]) == "--open") return open_here(values[2]);
    const std::vector<Figure> of_lines = measure(lines());
    const std::vector<Figure> others[] = {measure(patterns()), measure(fills()),
                                          measure(polylines())};
    std::printf("%-14s %12s %10s %10s %10s\n", "", "lines", "patterns", "fills", "polylines");
    for (std::size_t row = 0; row < of_lines.size(); ++row) {
        std::printf("%-14s %9.2f ms", of_lines[row].what, of_lines[row].value);
        for (const auto& other : others) {
            // Divides by the time for lines in the same row: 45 ms beside 30 ms prints as 1.50.
            std::printf("     × %4.2f", other[row].value / of_lines[row].value);
        }
        std::printf("\n");
    }
    measure_piles();
    measure_undone_copies();
    measure_next_to_ogrinfo();
}
