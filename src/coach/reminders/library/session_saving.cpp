#include "coach/reminders/library/session_saving.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "coach/reminders/library/library_edits.hpp"

namespace tarnivel::coach {

namespace {

bool is_for_session(const Json& rule) { return rule["sessionOnly"].as_bool() == true; }

bool holds_rule(const std::vector<Json>& rules, const Json& rule) {
    return std::ranges::find(rules, rule) != rules.end();
}

bool holds_id(std::span<const Json> rules, std::string_view id) {
    return std::ranges::any_of(rules, [&](const Json& rule) { return rule["id"].as_text() == id; });
}

}

Result<> save_session_reminders(ReminderSession& session, const Json& rules, const SessionSave& save) {
    if (!rules.is_array()) return fail("invalid_reminders");
    std::vector<Json> own;
    Json stored = Json::array();
    for (const Json& rule : rules.items()) {
        if (is_for_session(rule)) {
            own.push_back(rule);
        } else {
            stored.push(rule);
            stored.items().back().erase("sessionOnly");
        }
    }
    const auto is_kept = [&](const Json& rule) { return holds_rule(session.rules, rule); };
    if (!save.in_game && !std::ranges::all_of(own, is_kept)) return fail("session_game_required");

    ReminderLibrary library = save.library;
    const auto stored_rules = std::as_const(stored).items();
    const std::vector<Json> kept_for_later(stored_rules.begin(), stored_rules.end());
    TRY(save_deck_reminders(library, save.deck_id, std::move(stored)));
    if (save.review_source) TRY(add_review_source(library, *save.review_source));
    TRY(save.store(std::move(library)));

    const std::vector<Json> before = std::exchange(session.rules, std::move(own));
    for (const Json& rule : session.rules) {
        SessionEntry& entry = session.entries[std::string(text_of(rule["id"]))];
        entry.rule = rule;
        entry.removed = false;
    }
    for (const Json& rule : before) {
        const std::string id(text_of(rule["id"]));
        if (holds_id(session.rules, id)) continue;
        if (holds_id(kept_for_later, id))
            mark_session_rule_saved(session, id, save.deck_id, id);
        else if (const auto entry = session.entries.find(id); entry != session.entries.end())
            entry->second.removed = true;
    }
    return {};
}

}
