/*
 * Compresses a whole buffer in one call, with a new compressor each time, so calls share no state.
 */
#include "formats/output/deflate.h"

#include <libdeflate.h>

#include <memory>
#include <new>

namespace quv::output {

std::string deflated(std::string_view data) {
    constexpr int level = 6;
    const std::unique_ptr<libdeflate_compressor, decltype(&libdeflate_free_compressor)> packer(
        libdeflate_alloc_compressor(level), libdeflate_free_compressor);
    if (!packer) throw std::bad_alloc();
    // Room for the worst case, since libdeflate returns 0 if the output doesn't fit.
    std::string packed(libdeflate_zlib_compress_bound(packer.get(), data.size()), '\0');
    packed.resize(libdeflate_zlib_compress(packer.get(), data.data(), data.size(), packed.data(),
                                           packed.size()));
    // Shortening the string keeps its capacity, which is still the worst case.
    packed.shrink_to_fit();
    return packed;
}

}  // namespace quv::output
