#pragma once

#include <filesystem>
#include <optional>
#include <span>
#include <string>

#include "formats/pdf_import/path_reader.h"

// Vector paths from PDF files. A small file can ask for more memory and time than
// anybody has, so a process of its own with limits of both reads it.
namespace quv::pdf_import {

inline const Failure too_complex{"Page too complex. Select a simpler PDF page."};

/// How many pages a file has, or why it cannot be used.
Result<std::size_t> count_pages(const std::filesystem::path& file);
/// The painted paths of a page, counted from 1.
Result<std::vector<PagePath>> read_page(const std::filesystem::path& file, std::size_t page);

/// The other process: when the program's arguments ask for a PDF file, answers on
/// the standard output and gives the exit status.
std::optional<int> serve(std::span<const std::string> arguments);

}  // namespace quv::pdf_import
