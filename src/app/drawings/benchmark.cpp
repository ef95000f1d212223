/*
 * Runs one document through loading, scene building, a small edit, a window query, saving and a
 * DXF round trip, and times each step. The steps share the document and the scene, so their order
 * matters: the query needs the extents from the scene, and what is saved already contains the
 * moved object. Memory reports and errors go to stderr and the table of results to stdout, so the
 * table can be redirected alone. A failed load ends the run with status 1.
 */
#include "app/drawings/benchmark.h"

#include <algorithm>
#include <cstdio>
#include <fstream>
#include <string>

#include "app/drawings/test_drawing.h"
#include "base/numbers.h"
#include "base/text.h"
#include "display/scene/scene.h"
#include "formats/dxf/dxf.h"
#include "formats/native/native.h"
#include "formats/outside.h"
#include "model/geometry/geom.h"
#include "platform/clock.h"
#include "platform/files.h"

namespace quv {
namespace {

// Starts when it is constructed and never stops, so each reading is the time since its
// declaration. Declare it directly before the work, and read it before anything else runs.
class Stopwatch {
  public:
    double seconds() const { return platform::Seconds(platform::now() - start_).count(); }
    std::string text() const { return format_fixed_decimals(seconds(), 3); }
    std::string milliseconds() const { return format_fixed_decimals(seconds() * 1000, 2); }

  private:
    platform::Instant start_ = platform::now();
};

template <class... Values>
void print(std::FILE* stream, std::string_view pattern, const Values&... values) {
    std::fputs((message(pattern, values...) + '\n').c_str(), stream);
    // Flushed at once, so that the lines already printed can be seen during a long step.
    std::fflush(stream);
}

/// Returns the peak memory of the process so far, such as "120 MB peak"; an empty text if the
/// system doesn't tell.
std::string memory_report() {
    std::ifstream status("/proc/self/status");
    for (std::string line; std::getline(status, line);) {
        // The kernel gives this peak in kB: "VmHWM: 122880 kB" becomes 122880 >> 10 = 120 MB. As a
        // peak it never falls, so a later report also covers the steps before it.
        if (!line.starts_with("VmHWM")) continue;
        constexpr std::string_view digits = "0123456789";
        // Without a digit, `start` becomes the length of the line. Then `substr` returns an empty
        // text instead of throwing, and the report says 0 MB.
        const std::size_t start = std::min(line.find_first_of(digits), line.size());
        const std::size_t end = line.find_first_not_of(digits, start);
        const auto kilobytes = parse_whole<std::uint64_t>(line.substr(start, end - start));
        return message("{} MB peak", kilobytes.value_or(0) >> 10);
    }
    return {};
}

std::string megabytes(std::size_t bytes) {
    return format_fixed_decimals(static_cast<double>(bytes) / 1e6, 1);
}

Document generated_drawing(std::uint64_t count) {
    Document document;
    const std::uint64_t side = stress::grid_side(count);
    document.entities = EntityStore::build(count, [&](std::size_t first, std::span<Entity> slots) {
        for (Entity& slot : slots) slot = stress::test_entity(first++, side, 0);
    });
    // Leaves the ids up to `count` to the generated objects.
    document.next_id = count + 1;
    return document;
}

Result<Document> benchmark_drawing(std::string_view value) {
    // A number is tried first, so a file whose name is only digits needs a path such as "./1000".
    if (const auto count = parse_whole<std::uint64_t>(value)) return generated_drawing(*count);
    const Result<std::string> bytes = platform::read_file(value);
    if (!bytes) return Failure{message("could not read the file: {}", bytes.reason())};
    const outside::Format format = outside::format_of(value);
    Result<outside::Loaded> loaded = outside::load(*bytes, format);
    if (loaded) return std::move(loaded->document);
    return Failure{message(format == outside::Format::Dxf ? "could not read the DXF: {}"
                                                          : "could not read the drawing: {}",
                           loaded.reason())};
}

std::string objects_read_back(std::string_view bytes, outside::Format format) {
    const Result<outside::Loaded> loaded = outside::load(bytes, format);
    // A text that can't be loaded counts as 0 objects. The benchmark goes on, and the failure
    // shows in the table.
    return fmt_thousands(loaded ? loaded->document.entities.live_count() : 0);
}

void move_one(Document& document, Scene& scene) {
    if (document.entities.size() == 0) return;
    const auto middle = static_cast<EntityIndex>(document.entities.size() / 2);
    document.entities.edit_all({middle}, [](EntityIndex, Entity& entity) {
        geom::transform_entity(entity, Affine::move({5, 5}));
    });
    // Only the changed index is passed on, so the measured time is that of a small edit and not of
    // a full rebuild.
    scene.sync(document, {middle});
}

/// Returns how many objects lie in the lower left corner of the drawing, on a hundredth of its
/// area.
std::size_t count_in_window(const Scene& scene, const BBox& extents) {
    if (!extents.valid()) return 0;
    // A tenth of the width times a tenth of the height is a hundredth of the area.
    const P corner = extents.min + (extents.max - extents.min) * 0.1;
    std::size_t count = 0;
    scene.query(BBox::around(extents.min, corner), [&](EntityIndex) {
        ++count;
        return true;
    });
    return count;
}

}  // namespace

int run_benchmark(std::string_view value) {
    const Stopwatch load;
    Result<Document> loaded = benchmark_drawing(value);
    const std::string load_time = load.text();
    if (!loaded) {
        print(stderr, "{}", loaded.reason());
        return 1;
    }
    Document& document = *loaded;
    print(stderr, "after load: {}", memory_report());

    const Stopwatch prepare;
    Scene scene;
    scene.rebuild(document, {.view_size = 1600});
    BBox extents;
    for (const SceneChunk& chunk : scene.chunks()) extents.add(chunk.bounds);
    // The time is read before the memory report and the count of vertices, which are not part of
    // the preparation.
    const std::string prepare_time = prepare.text();
    print(stderr, "after prepare: {}", memory_report());
    const std::size_t chunks = scene.chunks().size();
    std::size_t vertices = 0;
    for (const SceneChunk& chunk : scene.chunks()) {
        vertices += chunk.plain_lines ? chunk.plain_lines->size() : 0;
        vertices += chunk.fills ? chunk.fills->size() : 0;
        // Each element of the styled lines counts as two vertices, while the other two lists count
        // one per element.
        vertices += chunk.styled_lines ? 2 * chunk.styled_lines->size() : 0;
    }

    const Stopwatch edit;
    move_one(document, scene);
    const std::string edit_time = edit.milliseconds();

    const Stopwatch query;
    const std::size_t in_window = count_in_window(scene, extents);
    const std::string query_time = query.milliseconds();

    const Stopwatch save;
    std::string saved = io_json::write_drawing(document);
    const std::string save_time = save.text();
    print(stderr, "after save: {}", memory_report());
    // Reading back happens after `save_time` was taken, so it doesn't count as saving.
    const std::string read_back = objects_read_back(saved, outside::Format::Native);
    print(stderr, "after reload: {}", memory_report());

    print(stdout, "objects        {}", fmt_thousands(document.entities.live_count()));
    print(stdout, "entity size    {} bytes", sizeof(Entity));
    print(stdout, "load           {} s", load_time);
    print(stdout, "prepare (GPU)  {} s   {} chunks, {} vertices", prepare_time,
          fmt_thousands(chunks), fmt_thousands(vertices));
    print(stdout, "edit one       {} ms", edit_time);
    print(stdout, "window query   {} ms   {} objects in 1% of the area", query_time,
          fmt_thousands(in_window));
    print(stdout, "save .quvcad   {} s   {} MB   (reads back {} objects)", save_time,
          megabytes(saved.size()), read_back);
    // Swapping with an empty temporary releases the buffer, which `clear` may keep. So the saved
    // text doesn't take up memory during the DXF steps.
    std::string().swap(saved);

    const Stopwatch dxf_export;
    const std::string dxf = io_dxf::write_dxf_r12(document);
    print(stdout, "DXF export     {} s   {} MB", dxf_export.text(), megabytes(dxf.size()));
    const Stopwatch dxf_import;
    // `imported` is computed before the call of `print`, so that the stopwatch is read only after
    // the import has ended.
    const std::string imported = objects_read_back(dxf, outside::Format::Dxf);
    print(stdout, "DXF import     {} s   {} objects   ({})", dxf_import.text(), imported,
          memory_report());
    return 0;
}

}  // namespace quv
