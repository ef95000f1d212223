#include "formats/native/runs.h"

#include <bit>
#include <cstdint>
#include <cstring>

#ifdef __SSE2__
#include <emmintrin.h>
#endif

// Finds the brackets of a JSON text that are not part of a string, for 64 bytes at a time. For each
// block of 64 bytes there are masks with one bit for each byte:
//
// 1. `bytes_equal` finds all quotes, and those that are escaped by a backslash are removed.
// 2. A byte is in a string if the number of quotes up to this byte is odd.
// 3. Brackets in strings are removed from the masks of brackets.
//
// An example, with the first byte on the left:
//
//     text        ["a]",{}]
//     quotes      010010000
//     in string   011100000
//     brackets    100000111
namespace quv::io_json {
namespace {

/// One bit for each byte of a block: bit i stands for byte i.
using Mask = std::uint64_t;
constexpr std::size_t block_size = 64;

/// Greatest length of a run in bytes. A run is a part of a list that one thread reads, and ends at
/// this length even if it has few records.
constexpr std::size_t most_run_bytes = 2 << 20;

/// Returns a mask of the bytes that equal `wanted`, whatever the bits of `ignored` are in these
/// bytes. `wanted` must have all bits of `ignored`.
Mask bytes_equal(const char* block, char wanted, char ignored = 0) {
    Mask mask = 0;
#ifdef __SSE2__
    for (std::size_t i = 0; i < block_size; i += 16) {
        const __m128i bytes = _mm_loadu_si128(reinterpret_cast<const __m128i*>(block + i));
        const __m128i equal =
            _mm_cmpeq_epi8(_mm_or_si128(bytes, _mm_set1_epi8(ignored)), _mm_set1_epi8(wanted));
        mask |= static_cast<Mask>(_mm_movemask_epi8(equal)) << i;
    }
#else
    for (std::size_t i = 0; i < block_size; ++i) {
        mask |= static_cast<Mask>((block[i] | ignored) == wanted) << i;
    }
#endif
    return mask;
}

/// Returns a mask whose bit i is set if an odd number of bits from 0 to i is set in the given mask.
Mask parity_so_far(Mask mask) {
    for (int shift = 1; shift < 64; shift *= 2) mask ^= mask << shift;
    return mask;
}

/// Finds the brackets of a text that stand outside of strings. `next` gets the text block by block.
class BracketFinder {
  public:
    struct Brackets {
        Mask opening, closing;
    };
    Brackets next(const char* block) {
        const Mask quotes = bytes_equal(block, '"') & ~escaped(bytes_equal(block, '\\'));
        const Mask in_string = parity_so_far(quotes) ^ (in_string_ ? ~Mask{0} : Mask{0});
        in_string_ = in_string >> 63;
        // '[' and '{' differ only in the bit 0x20, and so do ']' and '}'. With this bit ignored,
        // one comparison finds both.
        return {bytes_equal(block, '{', 0x20) & ~in_string,
                bytes_equal(block, '}', 0x20) & ~in_string};
    }

  private:
    /// Returns a mask of the bytes that a backslash escapes: those behind a backslash that isn't
    /// escaped itself.
    Mask escaped(Mask backslashes) {
        Mask escaped = escaped_ ? 1 : 0;
        escaped_ = false;
        for (backslashes &= ~escaped; backslashes != 0;) {
            const int i = std::countr_zero(backslashes);
            if (i == 63) {
                escaped_ = true;
                break;
            }
            escaped |= Mask{2} << i;
            backslashes &= ~(Mask{3} << i);
        }
        return escaped;
    }

    bool in_string_ = false;
    bool escaped_ = false;
};

}  // namespace

std::vector<RecordRun> find_runs(std::string_view text, std::size_t list, std::size_t first,
                                 std::size_t run_size) {
    std::vector<RecordRun> runs;
    RecordRun run{list, 0, first, 0};
    const auto close_run = [&](std::size_t end) {
        run.end = end;
        runs.push_back(run);
        run = {end, 0, run.first + run.count, 0};
    };

    BracketFinder finder;
    std::size_t depth = 0;
    for (std::size_t at = list; at < text.size(); at += block_size) {
        char rest[block_size] = {};
        const char* block = text.data() + at;
        if (text.size() - at < block_size) {
            std::memcpy(rest, block, text.size() - at);
            block = rest;
        }
        const auto [opening, closing] = finder.next(block);
        for (Mask left = opening | closing; left != 0; left &= left - 1) {
            const int i = std::countr_zero(left);
            if (opening >> i & 1) {
                ++depth;
                continue;
            }
            const std::size_t behind = at + static_cast<std::size_t>(i) + 1;
            if (--depth == 0) {
                if (run.count > 0 || runs.empty()) close_run(behind);
                runs.back().end = behind;
                runs.back().last = true;
                return runs;
            }
            if (depth == 1 && block[i] == '}') {
                ++run.count;
                const bool full = (run.first + run.count) % run_size == 0;
                if (full || behind - run.begin >= most_run_bytes) close_run(behind);
            }
        }
    }
    return {};
}

}  // namespace quv::io_json
