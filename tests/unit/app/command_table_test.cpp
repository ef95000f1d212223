/*
 * Checks the command table in two ways: that its names and aliases are consistent, and that typed
 * text resolves to the right name.
 */
#include "app/input/command_table.h"

#include <gtest/gtest.h>

#include <set>

namespace quv::commands {
namespace {

TEST(CommandTable, NamesAndAliasesAreWhole) {
    std::set<std::string_view> names, short_forms;
    for (const Row& row : rows()) EXPECT_TRUE(names.insert(row.name).second) << row.name;
    // Runs after the loop over the rows, because each alias must lead to a name collected there.
    for (const Alias& alias : aliases()) {
        EXPECT_TRUE(short_forms.insert(alias.alias).second) << alias.alias;
        EXPECT_TRUE(names.contains(alias.name)) << alias.alias;
    }
}

TEST(CommandTable, ResolvesWhatUsersType) {
    const std::pair<std::string_view, std::string_view> known[] = {
        {"l", "LINE"},
        {"\tL\n", "LINE"},
        {"line", "LINE"},
        {"c", "CIRCLE"},
        {"u", "UNDO"},
        {"exportpdf", "PLOT"},
        {"Find", "FIND"},
        {"units", "UNITS"},
        {"whatsnew", "WHATSNEW"},
        {"LI", "LIST"},
        {"unhide", "UNISOLATEOBJECTS"},
        {"\u00a0LINE\u3000", "LINE"},
    };
    for (const auto& [typed, name] : known) EXPECT_EQ(resolve_name(typed), name) << typed;
    // Only whole words count: "LIN" merely begins LINE, and "LI NE" fails although LI alone gives
    // LIST, since only spaces around the word are ignored.
    for (std::string_view typed : {"", "  ", "LIN", "LI NE", "lïne", "-QSELECT"}) {
        EXPECT_EQ(resolve_name(typed), std::nullopt) << typed;
    }
}

}  // namespace
}  // namespace quv::commands
