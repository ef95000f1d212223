#pragma once

#include <filesystem>
#include <optional>
#include <span>
#include <string>

#include "formats/pdf_import/path_reader.h"

// Imports vector paths from PDF files. Reading a small file may need any amount of memory and time.
// So a separate process reads it, which has limits for both.
namespace quv::pdf_import {

inline const Failure too_complex{"Page too complex. Select a simpler PDF page."};

/// Returns the number of pages in a PDF file.
Result<std::size_t> count_pages(const std::filesystem::path& file);
/// Returns the painted paths of a page. The first page is 1.
Result<std::vector<PagePath>> read_page(const std::filesystem::path& file, std::size_t page);

/// Reads a PDF file if `arguments` say that this process was started only for that. Then writes the
/// result to the standard output and returns the exit status. Returns nothing if the process was
/// started with other arguments.
std::optional<int> serve(std::span<const std::string> arguments);

}  // namespace quv::pdf_import
