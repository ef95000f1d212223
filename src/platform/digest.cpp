/*
 * Hashes a content with OpenSSL and spells out the resulting bytes as text.
 */
#include "platform/digest.h"

#include <openssl/sha.h>

namespace quv::platform {

std::string sha256(std::string_view content) {
    constexpr std::string_view digits = "0123456789abcdef";
    unsigned char digest[SHA256_DIGEST_LENGTH];
    ::SHA256(reinterpret_cast<const unsigned char*>(content.data()), content.size(), digest);
    std::string text;
    for (const unsigned char byte : digest) {
        // The upper four bits come first: 0xa7 gives `digits[10]` and `digits[7]`, so "a7".
        text += digits[byte >> 4];
        text += digits[byte & 15];
    }
    return text;
}

}  // namespace quv::platform
