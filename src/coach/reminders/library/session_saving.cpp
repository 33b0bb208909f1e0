/*
 * Saves an edited list by splitting it into rules for this match, which stay in the session, and
 * the rest, which go to the library. The library is changed as a copy and stored first; only then
 * is the session updated, so an error on the way leaves both as they were. The session is locked
 * twice, briefly, and not while storing.
 */
#include "coach/reminders/library/session_saving.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "coach/reminders/library/library_edits.hpp"

namespace tarnivel::coach {

namespace {

bool is_for_session(const Json& rule) { return rule["sessionOnly"].as_bool() == true; }

// The list as it was given: what holds for this match alone, and what the library takes
struct SavedRules {
    std::vector<Json> own;
    Json stored = Json::array();
    RuleIds stored_ids;
};
SavedRules split_rules(Json rules) {
    SavedRules saved;
    for (Json& rule : rules.items()) {
        if (is_for_session(rule)) {
            saved.own.push_back(std::move(rule));
            continue;
        }
        // The library's rules carry no such mark, not even a false one.
        rule.erase("sessionOnly");
        saved.stored_ids.emplace(text_of(rule["id"]));
        saved.stored.push(std::move(rule));
    }
    return saved;
}

void replace_own_rules(ReminderSession& session, SavedRules saved, const std::optional<std::string>& deck_id) {
    RuleIds own_ids;
    for (const Json& rule : saved.own) {
        // Each rule for this match gets its entry renewed, and one removed earlier comes back if
        // the list holds it again.
        const std::string& id = *own_ids.emplace(text_of(rule["id"])).first;
        SessionEntry& entry = session.entries[id];
        entry.rule = rule;
        entry.removed = false;
    }
    // The former rules are gone through while the new ones take their place. One missing from the
    // new list has either moved to the library, and is marked saved under its own id, or was
    // deleted, and its entry is kept as removed.
    for (const Json& rule : std::exchange(session.rules, std::move(saved.own))) {
        const std::string id(text_of(rule["id"]));
        if (own_ids.contains(id)) continue;
        if (saved.stored_ids.contains(id))
            mark_session_rule_saved(session, id, deck_id, id);
        else if (const auto entry = session.entries.find(id); entry != session.entries.end())
            entry->second.removed = true;
    }
}

}

Result<> save_session_reminders(Guarded<ReminderSession>& session, Json rules, const SessionSave& save) {
    if (!rules.is_array()) return fail("invalid_reminders");
    SavedRules saved = split_rules(std::move(rules));
    if (!save.in_game) {
        const auto known = session.lock();
        // Outside a match, a rule for it alone must equal one the session has; leaving such rules
        // out is still allowed.
        const auto is_kept = [&](const Json& rule) {
            return std::ranges::find(known->rules, rule) != known->rules.end();
        };
        if (!std::ranges::all_of(saved.own, is_kept)) return fail("session_game_required");
    }

    ReminderLibrary library = save.library;
    TRY(save_deck_reminders(library, save.deck_id, std::move(saved.stored)));
    if (save.review_source) TRY(add_review_source(library, *save.review_source));
    TRY(save.store(std::move(library)));

    const auto current = session.lock();
    // What held for one match alone ends with it, also when that was a moment ago.
    if (session_id(*current) == save.session_id) replace_own_rules(*current, std::move(saved), save.deck_id);
    return {};
}

}
