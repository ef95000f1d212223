#pragma once

#include "formats/pdf_import/pdf_import.h"

// Reads PDF files inside the separate process that pdf_import.h describes. These functions have no
// limits for memory and time: the process has them.
namespace quv::pdf_import::inside {

Result<std::size_t> count_pages(const std::filesystem::path& file);
Result<std::vector<PagePath>> read_page(const std::filesystem::path& file, std::size_t page);

}  // namespace quv::pdf_import::inside
