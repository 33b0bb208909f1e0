/*
 * Makes ordinary rules out of the ready-made templates and puts them into a deck. template_rule
 * checks the chosen version, picks the language and normalises the result. install_template uses
 * it three times: once for the rule to be added, then once per language to see whether the deck
 * already holds the same content.
 */
#include "coach/reminders/library/builtin_templates.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "coach/reminders/library/library_edits.hpp"
#include "coach/reminders/rules/rule_definition.hpp"
#include "coach/reminders/rules/rule_normalisation.hpp"

namespace tarnivel::coach {

const Json& builtin_reminder_templates() {
    // Loaded on the first call and kept until the program ends, so references into it stay valid.
    static const Json templates = json_resource("reminders/templates.json");
    return templates;
}

bool template_exists(std::string_view id) { return !record_by_id(builtin_reminder_templates(), id).is_null(); }

Result<Json> template_rule(const TemplateChoice& choice) {
    const Json& chosen = record_by_id(builtin_reminder_templates(), choice.id);
    // An unknown id, a template without a version and a different version all end in the same
    // failure, so the player never installs a text he hasn't seen.
    if (chosen.is_null() || chosen["version"].as_u64() != choice.version) return fail("reminder_template_changed");
    const bool english = choice.locale == "en-US";
    // The normaliser works on lists, hence the list of one and rules[0] below.
    const Json rules =
        TRY(normalize_reminder_rules(Json::array({Json::object({{"id", choice.rule_id},
                                                                {"enabled", true},
                                                                {"name", chosen[english ? "nameEn" : "nameZh"]},
                                                                {"text", chosen[english ? "textEn" : "textZh"]},
                                                                {"op", "and"},
                                                                {"cooldownSec", 30},
                                                                {"delaySec", 0},
                                                                {"conditions", chosen["conditions"]}})})));
    return rules[0];
}

Result<InstalledTemplate> install_template(ReminderLibrary& library, DeckId deck, const TemplateChoice& choice) {
    Json rule = TRY(template_rule(choice));
    const Json present = TRY(find_library_deck(library, deck));
    // Name and text depend on the language, so a reminder installed in Chinese wouldn't be
    // recognised by its English form alone.
    for (const char* locale : {"zh-CN", "en-US"}) {
        TemplateChoice translated = choice;
        translated.locale = locale;
        const Json same = TRY(template_rule(translated));
        const auto found =
            std::ranges::find_if(present.items(), [&](const Json& each) { return same_rule_content(each, same); });
        // Gives back the id of the rule that is already there, not choice.rule_id, and leaves the
        // library untouched.
        if (found != present.items().end()) return InstalledTemplate{std::string(text_of((*found)["id"])), true};
    }
    return InstalledTemplate { TRY(add_rule_to_deck(library, deck, std::move(rule))) };
}

}
