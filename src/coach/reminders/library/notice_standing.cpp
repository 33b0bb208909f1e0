/*
 * Checks a notice against what holds now: a purchase against a freshly built context, other kinds,
 * save for openings, against the rules currently loaded.
 */
#include "coach/reminders/library/notice_standing.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "coach/reminders/engine/phase_notices.hpp"
#include "coach/reminders/engine/purchase_advice.hpp"
#include "coach/reminders/library/game_rules.hpp"
#include "services/draft/draft_runtimes.hpp"

namespace tarnivel::coach {

namespace {

// Phase notices are looked up in another set of rules than the rest.
SharedRules rules_of(const CoachServices& services, const Json& notice) {
    if (is_phase_notice(notice)) return library_rules_for_game(services);
    return load_game_reminder_rules(services);
}

}

bool notice_still_stands(const CoachServices& services, const Json& notice) {
    const std::string_view kind = text_of(notice["kind"]);
    if (kind == "opening") return true;
    if (kind == "purchase")
        return purchase_notice_current(
            notice, draft::build_purchase_context_for(services, text_of(notice["gameId"]), text_of(notice["role"])));
    const SharedRules rules = rules_of(services, notice);
    const auto version = notice["ruleVersion"].as_text();
    // The version is the rule's whole JSON text, so any edit, even to its name, ends the notice,
    // as does switching the rule off. A notice without a version doesn't stand.
    return version && std::ranges::any_of(rules->items(), [&](const Json& rule) {
               return rule["id"] == notice["ruleId"] && rule["enabled"].as_bool() == true && rule.to_text() == version;
           });
}

}
