/*
 * Checks the drawing, reports what was found and, if the user agreed, repairs it. The question
 * comes first, but the report is printed for either answer. One audit result feeds both the report
 * and the repair, so the repair works from the same findings that the user sees.
 */
#include "model/upkeep/audit.h"

#include "base/text.h"
#include "commands/conversations.h"

namespace quv::commands {
namespace {

// Limits the findings and the entries from elsewhere separately, so a badly damaged drawing
// doesn't flood the output.
constexpr std::size_t most_lines = 20;

void report(const Answer& a, const manage::Audit& found) {
    for (std::string& line : a.document().audit_report_lines(found.findings, most_lines)) {
        a.say(std::move(line));
    }
    // With 25 findings, the limit is 20 and this line says that 5 more exist.
    if (found.findings.size() > most_lines) {
        a.say(message("  ...and {} more.", found.findings.size() - most_lines));
    }
    if (const std::size_t count = found.doubles.size()) {
        a.say(message("  {} object{} share an id with another object.", count, plural(count)));
    }
    if (found.current_layer_is_bad) a.say("  The current layer does not exist.");
    const std::size_t elsewhere = found.elsewhere.size();
    for (std::size_t i = 0; i < std::min(elsewhere, most_lines); ++i) a.say(found.elsewhere[i]);
    // The message gives the full count, even if the loop above has printed only the first 20
    // entries.
    if (elsewhere > 0) {
        a.say(
            message("{} errors in layouts or block definitions require manual review.", elsewhere));
    }
}

}  // namespace

Conversation audit(CommandStart) {
    Prompt next = ask::option("Fix any errors detected?", {"Yes", "No"})
                      .with_default("No")
                      .else_say("Enter Yes or No.");
    Answer a = co_await next;
    const manage::Audit found = manage::audit(a.document(), a.here().edited_block);
    const std::size_t errors = found.errors();
    report(a, found);
    if (errors == 0) co_return a.say("Audit found no errors.");
    if (a.chose("No")) {
        co_return a.say(
            message("{} error{} found, none fixed. Run AUDIT again and answer Yes to fix them.",
                    errors, plural(errors)));
    }
    const manage::Repair done = manage::repair(a.edit(), found);
    a.say(message("{} error{} found: {} fixed, {} bad object{} removed.", errors, plural(errors),
                  done.fixed, done.removed, plural(done.removed)));
}

}  // namespace quv::commands
