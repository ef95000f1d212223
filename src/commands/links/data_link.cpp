#include <algorithm>

#include "commands/annotate/writing.h"
#include "commands/awaited_task.h"
#include "commands/conversations.h"
#include "commands/links/attached_files.h"
#include "display/tess/tess.h"
#include "formats/csv/cells.h"
#include "model/styles/style_records.h"
#include "platform/digest.h"
#include "platform/files.h"

// DATALINK makes tables from CSV files. A linked table stores the path of its file, so that the
// user can update the table after the file has changed.
namespace quv::commands {
namespace {

constexpr std::string_view refusal = "Choose New, Update or Unlink.";

struct CsvFile {
    std::string path;
    std::string checksum;  // SHA-256 of the file's content
    csv::Cells cells;
};

Result<CsvFile> read_csv(const std::string& path) {
    const Result<std::string> text = platform::read_file(path);
    if (!text) return Failure{text.reason()};
    Result<csv::Cells> cells = csv::read_cells(*text);
    if (!cells) return Failure{cells.reason()};
    return CsvFile{path, platform::sha256(*text), std::move(*cells)};
}

Talk<Result<CsvFile>> choose_csv() {
    Prompt ask_file = ask::file({.title = "CSV data link", .filters = {{"CSV", {"csv"}}}});
    const Answer a = co_await ask_file;
    auto read = [path = a.text()] { return read_csv(path); };
    Result<CsvFile> file = co_await in_background("Reading CSV", read);
    co_return file;
}

/// Fills a table with the cells of a CSV file and links the table to this file. Existing rows and
/// columns keep their sizes, unless they are too small for the new texts.
void fill(Entity& entity, const CsvFile& file) {
    Table& table = std::get<Shared<Table>>(entity.geom).edit();
    table.rows.resize(file.cells.size(), 2 * table.th);
    table.cols.resize(file.cells.front().size(), 14 * table.th);
    table.cells = file.cells;
    table::make_room(table);
    // The text in a low row is drawn smaller than the table's text height. If at least one row is
    // high enough for the full text height, all rows are made high enough, so that all texts have
    // the same size.
    const auto has_whole_letters = [&](double row) { return Table::text_share * row >= table.th; };
    if (std::ranges::any_of(table.rows, has_whole_letters)) table::make_room_for_letters(table);
    entity.props.set_text(attached::table_link, file.path);
    entity.props.set_text(attached::table_checksum, file.checksum);
}

Conversation place_table(CsvFile& file) {
    Table table;
    Prompt next = ask::point("Specify table insertion point:").else_say(refusal);
    const Answer a = co_await next;
    table.th = std::max(styles::text_height(a.document()), 0.01);
    table.p = a.point();
    Entity entity = a.edit().new_entity(Shared<Table>(std::move(table)));
    fill(entity, file);
    a.edit().add_entity(std::move(entity));
}

/// Asks the user to pick a linked table. Fills the table from `file`. If `file` is absent, removes
/// the link of the table instead.
Conversation change_table(std::optional<CsvFile>& file) {
    constexpr PickRule is_linked{[](const Document&, const Entity& entity) {
                                     return entity.props.has(attached::table_link);
                                 },
                                 "This table is not linked."};
    Prompt next = ask::object("Select linked table:")
                      .that_is({{pick::unlocked.met, "Select an unlocked table."},
                                pick::a<Shared<Table>>("Select a linked table."),
                                is_linked})
                      .else_say(refusal);
    const Answer a = co_await next;
    Entity entity = a.entity();
    entity.props.erase(attached::table_link);
    entity.props.erase(attached::table_checksum);
    if (file) fill(entity, *file);
    a.edit().replace_entity(a.object().index, std::move(entity));
}

}  // namespace

Conversation link_data(CommandStart) {
    Prompt next = ask::option("CSV data link", {"New", "Update", "Unlink"}).else_say(refusal);
    for (;;) {
        const Answer a = co_await next;
        std::optional<CsvFile> file;
        if (a.chose("Unlink")) co_return co_await change_table(file);
        const bool is_new = a.chose("New");
        Result<CsvFile> chosen = co_await choose_csv();
        if (!chosen) {
            a.refuse(chosen.reason());
            continue;
        }
        file = std::move(*chosen);
        if (is_new) co_return co_await place_table(*file);
        co_return co_await change_table(file);
    }
}

}  // namespace quv::commands
