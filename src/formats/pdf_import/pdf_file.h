#pragma once

#include "formats/pdf_import/pdf_import.h"

// What happens in the other process: nothing here has limits of its own.
namespace quv::pdf_import::inside {

Result<std::size_t> count_pages(const std::filesystem::path& file);
Result<std::vector<PagePath>> read_page(const std::filesystem::path& file, std::size_t page);

}  // namespace quv::pdf_import::inside
