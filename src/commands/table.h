#pragma once

#include <optional>
#include <span>
#include <string_view>
#include <variant>

#include "commands/command.h"

// Every command name of the program, its aliases, what it is for and how it
// starts: name resolution, HELP, suggestions and the processor all read this.
namespace quv::commands {

using StartConversation = Conversation (*)(CommandStart);

/// Commands that the application itself carries out; src/app/app_commands.cpp
/// maps each to a function.
enum class AppCommand : std::uint8_t {
    Account,
    ActPlay,
    ActRecord,
    ActStop,
    CheckStandards,
    CleanScreen,
    Cui,
    DataExtraction,
    DraftingSettings,
    DxfIn,
    ExportDxf,
    ExportPng,
    ExportSvg,
    Help,
    Layer,
    Model,
    ModelSpace,
    NavigationBar,
    New,
    Open,
    Options,
    PageSetup,
    Pan,
    PaperSpace,
    PickAdd,
    Plot,
    Preview,
    Properties,
    Publish,
    QuickCalc,
    QuickProperties,
    Recover,
    Redo,
    Regen,
    Save,
    SaveAs,
    SelectAll,
    Status,
    Survey,
    UcsIcon,
    Undo,
    Units,
    WhatsNew
};

struct NotYet {};

struct Row {
    std::string_view name;
    std::variant<NotYet, StartConversation, AppCommand> start;
    struct Flags {
        bool refused_in_block_editor = false;
        bool recordable = false;
        bool keeps_selection = false;
        /// Acts at once beside a running command, without an echo.
        bool transparent = false;
        /// Begins with the objects on the system's clipboard.
        bool pastes = false;
    } flags;
    std::string_view help;  // one short line for suggestions and tooltips
};

/// In the order in which HELP lists them.
std::span<const Row> rows();
struct Alias {
    std::string_view alias, name;
};
std::span<const Alias> aliases();

const Row* find(std::string_view canonical_name);
/// The canonical name that a typed text stands for.
std::optional<std::string_view> resolve_name(std::string_view text);

}  // namespace quv::commands
