#include "formats/output/png.h"

#include <libdeflate.h>

#include <cmath>

#include "base/numbers.h"
#include "formats/output/deflate.h"

namespace quv::output {
namespace {

void append_number(std::string& out, std::uint32_t value) {
    for (const int shift : {24, 16, 8, 0}) out += static_cast<char>(value >> shift);
}

void append_chunk(std::string& file, std::string_view kind, std::string_view data) {
    append_number(file, static_cast<std::uint32_t>(data.size()));
    const std::size_t start = file.size();
    file += kind;
    file += data;
    append_number(file, libdeflate_crc32(0, file.data() + start, file.size() - start));
}

/// Returns the picture in the form that PNG files compress: three bytes for each pixel, and a 0
/// before each row, which says that the row is not filtered. Drawings are mostly white paper, which
/// compresses well without filters.
std::string rows_of(const Picture& picture) {
    const auto width = static_cast<std::size_t>(picture.width);
    std::string rows((1 + 3 * width) * static_cast<std::size_t>(picture.height), '\0');
    char* out = rows.data();
    for (std::size_t i = 0; i < picture.pixels.size(); ++i) {
        if (i % width == 0) ++out;
        for (const int shift : {16, 8, 0}) *out++ = static_cast<char>(picture.pixels[i] >> shift);
    }
    return rows;
}

}  // namespace

std::string png_file(const Picture& picture, double pixels_per_millimetre) {
    std::string head;
    append_number(head, static_cast<std::uint32_t>(picture.width));
    append_number(head, static_cast<std::uint32_t>(picture.height));
    head += std::string_view("\x08\x02\0\0\0", 5);  // 8 bits each for red, green and blue
    std::string resolution;
    const auto per_metre = saturate<std::uint32_t>(std::round(pixels_per_millimetre * 1000));
    for (int i = 0; i < 2; ++i) append_number(resolution, per_metre);  // horizontal and vertical
    resolution += '\x01';                                              // the unit is the metre
    std::string file = "\x89PNG\r\n\x1A\n";
    append_chunk(file, "IHDR", head);
    append_chunk(file, "pHYs", resolution);
    append_chunk(file, "IDAT", deflated(rows_of(picture)));
    append_chunk(file, "IEND", {});
    return file;
}

}  // namespace quv::output
