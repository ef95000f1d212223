/*
 * Asks for the size of a table and whether it has a title, fills in the placeholder texts, and
 * adds the table at the point that the user picks. The same Table object collects the answers,
 * serves the preview and finally moves into the drawing.
 */
#include <cmath>

#include "commands/annotate/writing.h"
#include "commands/conversations.h"
#include "commands/draw/preview.h"
#include "model/styles/style_records.h"

namespace quv::commands {
namespace {

/// Asks for a number and returns it as a whole number: 40.4 gives 40.
Talk<std::size_t> ask_count(const char* question, double usual, double most, const char* refusal) {
    // The upper limit is the last number below `most` + 0.5, so rounding can't exceed `most`. With
    // 40, an input of 40.4 gives 40, but 40.5 is refused because it would round to 41. The lower
    // limit is 1 itself, so 0.7 is refused, too.
    Prompt next = ask::number(question).with_default(usual).within(
        1, std::nextafter(most + 0.5, 0.0), refusal);
    const double count = (co_await next).number();
    co_return static_cast<std::size_t>(std::round(count));
}

Talk<double> ask_size(const char* question, double usual) {
    Prompt next = ask::number(question).with_default(usual).above(0, "Enter a size more than 0.");
    co_return (co_await next).number();
}

}  // namespace

Conversation draw_table(CommandStart start) {
    Table table;
    table.th = styles::text_height(start.document);
    const std::size_t columns =
        co_await ask_count("Enter number of columns <{}>:", 5, 40, "Enter 1 to 40 columns.");
    const std::size_t data_rows =
        co_await ask_count("Enter number of data rows <{}>:", 4, 200, "Enter 1 to 200 rows.");
    const double width = co_await ask_size("Specify column width <{}>:", 10 * table.th);
    const double height = co_await ask_size("Specify row height <{}>:", 3 * table.th);
    Prompt next =
        ask::option("Add a title and header row? <{}>", {"Yes", "No"}).with_default("Yes");
    table.title = (co_await next).chose("Yes");

    // The title and the headers take rows 0 and 1, ahead of the data: 4 data rows make 6 rows in
    // all. `rows` and `cells` must have the same number of rows.
    const std::size_t rows = data_rows + (table.title ? 2 : 0);
    table.rows.assign(rows, height);
    table.cols.assign(columns, width);
    table.cells.assign(rows, std::vector<std::string>(columns));
    if (table.title) {
        table.cells[0][0] = "Title";
        table.cells[1].assign(columns, "Header");
    }
    next = ask::point("Specify insertion point:");
    // Captures `table` by reference, so it must stay intact until the point is answered. The
    // preview therefore gets a copy.
    next.preview = [&](P cursor) {
        table.p = cursor;
        return preview_shapes(Shared<Table>(table));
    };
    Answer a = co_await next;
    // The preview left its last cursor position here, which need not be the point of the answer.
    table.p = a.point();
    a.edit().add_new_entity(Shared<Table>(std::move(table)));
    a.say("Table created. Use TEXTEDIT (or double click) to fill in cells.");
}

}  // namespace quv::commands
