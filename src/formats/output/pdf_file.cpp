/*
 * Keeps the bodies of objects in a list, where the number of an object is its index plus one, and
 * at the end wraps them in order while noting their byte offsets for the cross-reference table.
 */
#include "formats/output/pdf_file.h"

#include "base/text.h"
#include "formats/output/deflate.h"

namespace quv::output {
std::size_t PdfFile::add(std::string body) {
    bodies_.push_back(std::move(body));
    return bodies_.size();
}

std::size_t PdfFile::add_stream(std::string_view data, std::string_view extra) {
    const std::string packed = deflated(data);
    std::string body =
        message("<< /Length {} /Filter /FlateDecode {} >>\nstream\n", packed.size(), extra);
    body.reserve(body.size() + packed.size() + 10);
    body += packed;
    body += "\nendstream";
    return add(std::move(body));
}

std::string PdfFile::finish() const {
    std::string file = "%PDF-1.4\n%\xE2\xE3\xCF\xD3\n";
    std::size_t size = 0;
    for (const std::string& body : bodies_) size += body.size() + 64;
    file.reserve(size);

    std::string places = "0000000000 65535 f \n";
    for (std::size_t i = 0; i < bodies_.size(); ++i) {
        const std::string place = std::to_string(file.size());
        // An entry must be exactly 20 bytes long, so the offset is padded to ten digits: the first
        // object follows the 15 bytes of the header and gets 0000000015.
        places += std::string(10 - std::min<std::size_t>(place.size(), 10), '0') + place;
        places += " 00000 n \n";
        file += std::to_string(i + 1) + " 0 obj\n";
        file += bodies_[i];
        file += "\nendobj\n";
    }
    // The table also has entry 0, the head of the free objects, so it counts one more than there
    // are bodies.
    const std::size_t table = file.size(), count = bodies_.size() + 1;
    file += message("xref\n0 {}\n{}", count, places);
    file += message("trailer\n<< /Size {} /Root 1 0 R >>\nstartxref\n{}\n%%EOF\n", count, table);
    return file;
}

std::string reference(std::size_t number) { return std::to_string(number) + " 0 R"; }

}  // namespace quv::output
