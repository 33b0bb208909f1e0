#pragma once
#include <cstdint>
#include "coach/reminders/library/library_queries.hpp"

// Ready-made reminders that a player can begin with.
namespace tarnivel::coach {

// [{id, version, nameZh, nameEn, textZh, textEn, conditions}]
const Json& builtin_reminder_templates();
bool template_exists(std::string_view id);

struct TemplateChoice {
    std::string_view id;
    std::uint64_t version = 0;  // as the player saw it
    std::string_view rule_id;   // for the reminder that is made of it
    std::string_view locale;    // "en-US", else Chinese
};
// Fails with "reminder_template_changed" when there is no such version.
Result<Json> template_rule(const TemplateChoice& choice);

struct InstalledTemplate {
    std::string rule_id;
    bool was_present = false;  // in either language, switched on or off; nothing has changed then
};
Result<InstalledTemplate> install_template(ReminderLibrary& library, DeckId deck, const TemplateChoice& choice);

}
