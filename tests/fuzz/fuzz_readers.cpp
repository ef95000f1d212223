#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <string_view>

#include <tbb/global_control.h>

#include "base/json.h"
#include "display/scene/scene.h"
#include "formats/dxf/dxf.h"
#include "formats/native/native.h"
#include "formats/outside.h"
#include "model/constraints/constraints.h"

// Gives broken files to all file readers. The first byte of an input chooses the reader, and the
// rest is the file. tests/fuzz/run builds and starts this program.
namespace quv {
namespace {

void demand(bool holds, const char* what) {
    if (holds) return;
    std::fprintf(stderr, "%s\n", what);
    std::abort();
}

/// Checks that saving is repeatable: a drawing that is saved, read and saved again gives the same
/// text.
void check_saving(const Document& document) {
    const std::string saved = io_json::write_drawing(document);
    const Result<Document> first = io_json::read_drawing(saved);
    demand(static_cast<bool>(first), "A saved drawing cannot be read");
    const std::string again = io_json::write_drawing(*first);
    const Result<Document> second = io_json::read_drawing(again);
    demand(second && io_json::write_drawing(*second) == again, "A drawing changes while it rests");
}

void native_drawing(std::string_view file) {
    const auto loaded = outside::load(file, outside::Format::Native);
    if (loaded) return check_saving(loaded->document);
    demand(loaded.reason().find("file:  at") == std::string::npos, "A refusal without a reason");
}

void dxf_drawing(std::string_view file) {
    const auto loaded = outside::load(file, outside::Format::Dxf);
    if (!loaded) return;
    check_saving(loaded->document);
    (void)io_dxf::export_loss_notice(loaded->document);
    (void)outside::load(io_dxf::write_dxf_r12(loaded->document), outside::Format::Dxf);
}

void json(std::string_view file) {
    const Json value = json_parse(file);
    const std::string text = json_text(value);
    demand(json_value_eq(json_parse(text), value), "A JSON value changes when it is written");
    Props settings;
    settings.set(constraints::settings_key, value);
    (void)constraints::read_list(settings);
}

/// Checks that the program can show every drawing that the reader accepts.
void shown(std::string_view file) {
    const auto loaded = outside::load(file, outside::Format::Native);
    if (!loaded) return;
    Scene scene;
    scene.rebuild(loaded->document, {});
}

constexpr void (*readers[])(std::string_view) = {native_drawing, dxf_drawing, json, shown};

}  // namespace
}  // namespace quv

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    // With only one thread, small inputs are read sooner, and a crash can be repeated.
    static const tbb::global_control serial(tbb::global_control::max_allowed_parallelism, 1);
    if (size == 0) return 0;
    const std::string_view file(reinterpret_cast<const char*>(data) + 1, size - 1);
    quv::readers[data[0] % std::size(quv::readers)](file);
    return 0;
}
