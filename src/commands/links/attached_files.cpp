#include "commands/links/attached_files.h"

#include <algorithm>
#include <chrono>
#include <set>

#include "base/text.h"
#include "model/blocks/shown_blocks.h"
#include "model/every_entity.h"
#include "model/stored_names.h"
#include "platform/digest.h"
#include "platform/files.h"

namespace quv::attached {

namespace fs = std::filesystem;

std::string stamp_of(const fs::path& file) {
    const auto time = platform::time_of(file);
    std::error_code error;
    const std::uintmax_t size = fs::file_size(file, error);
    if (!time || error) return {};
    using Nanoseconds = std::chrono::nanoseconds;
    const Nanoseconds since_1970 = fs::file_time_type::clock::to_sys(*time).time_since_epoch();
    const auto seconds = std::chrono::floor<std::chrono::seconds>(since_1970);
    return message("{} {} {}", size, seconds.count(), Nanoseconds(since_1970 - seconds).count());
}

Result<fs::path> file_of(const Block& block, const std::optional<fs::path>& drawing) {
    const auto named = block.kept.text(stored::xref_path);
    if (!named) return Failure{"Missing path. Use ChangePath."};
    const fs::path path = *named;
    if (path.is_absolute()) return path;
    if (!drawing) return Failure{"Save the host drawing or use ChangePath."};
    return drawing->parent_path() / path;
}

namespace {

NotedFile noted_file(std::string_view name, fs::path path, const Block& block) {
    return {std::string(name), std::move(path),
            std::string(block.kept.text(stamp_key).value_or("")),
            std::string(block.kept.text(checksum_key).value_or(""))};
}

using FilesByBlock = std::map<std::string, fs::path, std::less<>>;

/// Returns the files of all attached drawings by the names of their blocks. This includes drawings
/// that are attached to an attached drawing. Leaves out blocks that no reference shows, which may
/// be left over from erased attached drawings.
FilesByBlock attached_files_by_block(const Document& document,
                                     const std::optional<fs::path>& drawing) {
    FilesByBlock files;
    for (const BlockMap::Entry& entry : document.blocks) {
        if (const auto inner = entry.block->kept.text("xrefFile")) {
            files[entry.name] = fs::path(*inner).lexically_normal();
        } else if (entry.block->kept.has(stored::xref_path)) {
            const Result<fs::path> file = file_of(*entry.block, drawing);
            if (file) files[entry.name] = file->lexically_normal();
        }
    }
    if (files.empty()) return files;
    const BlockSet shown = blocks_shown_in(document);
    std::erase_if(files, [&](const auto& plan) { return !shown.contains(plan.first); });
    return files;
}

/// Returns the files of all drawings that contain the attached drawing `plan`. The name "a|b|c"
/// means that "c" is attached to "b", and "b" to "a". So the result has the files of "a" and "a|b".
std::vector<fs::path> holders_of(std::string_view plan, const FilesByBlock& files) {
    std::vector<fs::path> holders;
    for (std::size_t end = plan.find('|'); end != plan.npos; end = plan.find('|', end + 1)) {
        const auto holder = files.find(plan.substr(0, end));
        if (holder != files.end()) holders.push_back(holder->second);
    }
    return holders;
}

}  // namespace

std::vector<NotedFile> attached_drawings(const Document& document,
                                         const std::optional<fs::path>& drawing) {
    std::vector<NotedFile> files;
    for (const BlockMap::Entry& entry : document.blocks) {
        if (!entry.block->kept.has(stored::xref_path) || !entry.block->kept.has(stamp_key))
            continue;
        const Result<fs::path> file = file_of(*entry.block, drawing);
        // Leaves out a drawing that is attached to itself, because its file changes with each save.
        if (file && *file != drawing) files.push_back(noted_file(entry.name, *file, *entry.block));
    }
    if (files.empty()) return files;
    const BlockSet shown = blocks_shown_in(document);
    std::erase_if(files, [&](const NotedFile& file) { return !shown.contains(file.name); });
    return files;
}

std::vector<NotedFile> nested_attached_drawings(const Document& document,
                                                const std::optional<fs::path>& drawing) {
    const FilesByBlock files = attached_files_by_block(document, drawing);
    std::set<std::pair<fs::path, fs::path>> held;  // pairs: containing file, attached file
    for (const auto& [name, file] : files) {
        for (const fs::path& holder : holders_of(name, files)) held.emplace(holder, file);
    }
    std::vector<NotedFile> plans;
    if (held.empty()) return plans;
    const BlockSet visible = visible_blocks(document);
    for (const auto& [name, file] : files) {
        const Block& block = *document.blocks.find(name);
        const std::string_view attached = block.kept.text("xrefParent").value_or("");
        if (!block.kept.has(stamp_key) || !visible.contains(name)) continue;
        // If the outer attached drawing was exploded, no Reload can update the drawings inside it.
        // So these are left out.
        if (!visible.contains(attached)) continue;
        // Leaves out two drawings that are attached to each other, because the user could never
        // bring both up to date. Each file contains a copy of the other drawing. When the copy in
        // one file is updated, this file changes, and so its copy in the other file is out of date
        // again.
        const auto holds_it = [&](const fs::path& holder) { return held.contains({file, holder}); };
        if (std::ranges::any_of(holders_of(name, files), holds_it)) continue;
        plans.push_back(noted_file(attached, file, block));
    }
    return plans;
}

std::vector<NotedFile> linked_tables(const Document& document) {
    using Files = std::vector<NotedFile>;
    const auto look = [](const Entity& entity, const EntitySpan&, Files& found) {
        if (entity.kind() != GeomKind::Table) return;
        const auto link = entity.props.text(table_link);
        const auto checksum = entity.props.text(table_checksum);
        if (!link || !checksum) return;
        const fs::path file = *link;
        found.push_back({file.filename().string(), file, {}, std::string(*checksum)});
    };
    std::vector<EntitySpan> spans = own_entity_spans(document);
    const BlockSet shown = blocks_shown_in(document);
    std::erase_if(spans, [&](const EntitySpan& span) {
        return span.in == EntitySpan::In::Block && !shown.contains(span.name);
    });
    Files files;
    for (Files& some : look_through<Files>(spans, look)) {
        std::ranges::move(some, std::back_inserter(files));
    }
    return files;
}

FilesNow::State FilesNow::operator()(const NotedFile& noted) {
    std::error_code error;
    if (fs::status(noted.path, error).type() == fs::file_type::not_found) return State::Gone;
    const std::string now = stamp_of(noted.path);
    if (now.empty() || now == noted.stamp) return State::AsBefore;
    const auto [known, is_new] = checksums_.try_emplace(noted.path);
    if (is_new) {
        const Result<std::string> content = platform::read_file(noted.path);
        if (content) known->second = platform::sha256(*content);
    }
    const bool is_same = known->second.empty() || known->second == noted.checksum;
    return is_same ? State::AsBefore : State::Changed;
}

}  // namespace quv::attached
