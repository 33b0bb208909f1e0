/*
 * Works on a ReminderSession that the caller passes in and holds; nothing here locks or stores.
 * sync_reminder_session comes first, since it replaces the session when user, match or lobby phase
 * change and notes the phase that the other functions test. mark_session_game_started then opens
 * the match, and only from there on are teaching cards and failed drafts taken. Rules in force are
 * put together from a base list, the session's own rules and the saved entries. After the match
 * the snapshot shows what happened, and functions that take a session id turn down the id of an
 * earlier session.
 */
#include "coach/reminders/library/reminder_session.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "coach/reminders/rules/rule_branches.hpp"
#include "coach/reminders/rules/rule_roles.hpp"
#include "coach/reminders/rules/stored_texts.hpp"

namespace tarnivel::coach {

namespace {

// Both limits still let the named number through: five drafts are kept, and a draft of exactly
// 1200 characters is taken.
constexpr std::size_t most_failed_drafts = 5, longest_draft = 1200;

// An empty game id counts as no news, so losing the id doesn't end a session. A first id does: a
// session without one becomes another as soon as "7" arrives. Entering the lobby or champion
// select also begins anew, but only on the change of phase, or else each call made there would
// reset the session.
bool begins_anew(const ReminderSession& session, const SessionMoment& now) {
    const bool is_same = session.scope == now.scope && (now.game_id.empty() || session.game_id == now.game_id);
    return !is_same || (session.phase != now.phase && (is_in_lobby(now.phase) || now.phase == GamePhase::champ_select));
}

std::string text_id(const Json& record) { return std::string(text_of(record["id"])); }

// Lessons

std::string taught_key(const Json& card, const Json& branch) {
    // Progress is looked up by this key. Built-in lessons are counted under the branch's own id,
    // the branches of other cards under an id derived from card and branch, so a wrong choice here
    // would show a heard sentence as unheard.
    const std::string_view origin = text_of(card["teachingOrigin"]), id = text_of(branch["id"]);
    const bool is_builtin = origin == "builtin_opening" || origin == "builtin_situation";
    return is_builtin ? std::string(id) : derived_branch_id(text_of(card["id"]), id);
}

// The first reason that fits wins, from those that rule the sentence out to those that depend on
// the match. Only an explicit false counts as switched off; a missing field doesn't. A sentence
// that fired without being noted as taught is "not_acknowledged", one with no count or zero fires
// "not_triggered".
Json unheard_reason(const ReminderSession& session, const Json& card, const Json& branch, const std::string& key) {
    const Json& role = card["teachingMatchRole"];
    if (role.is_text() && !rule_applies_to_role(branch, text_of(role))) return stored_text("other_role");
    if (branch["teachingMuteReason"].is_text()) return branch["teachingMuteReason"];
    if (branch["enabled"].as_bool() == false || branch["speak"].as_bool() == false) return stored_text("voice_off");
    const auto counts = session.progress.counts.find(key);
    const bool has_fired = counts != session.progress.counts.end() && counts->second.fires > 0;
    return has_fired ? stored_text("not_acknowledged") : stored_text("not_triggered");
}

// Being in `taught` is what makes a sentence played. Of start time and reason, the one that
// doesn't apply is null.
Json sentence_json(const ReminderSession& session, const Json& card, const Json& branch) {
    const std::string key = taught_key(card, branch);
    const auto taught = session.progress.taught.find(key);
    const bool is_played = taught != session.progress.taught.end();
    return Json::object({{"id", branch["id"]},
                         {"number", branch["sourceSentence"]},
                         {"original", branch["sourceText"]},
                         {"subtitle", branch["teachingSubtitle"]},
                         {"spoken", branch["speak"].as_bool() == false ? Json() : branch["text"]},
                         {"played", is_played},
                         {"startedGameTime", is_played ? Json(taught->second) : Json()},
                         {"delaySec", branch["delaySec"]},
                         {"reason", is_played ? Json() : unheard_reason(session, card, branch, key)}});
}

Json card_json(const ReminderSession& session, const std::string& id, const Json& card) {
    Json sentences = Json::array();
    // Branches without an id are left out, as their progress couldn't be looked up.
    for (const Json& branch : card["branches"].items())
        if (branch.contains("id")) sentences.push(sentence_json(session, card, branch));
    Json shown = Json::object({{"id", id},
                               {"name", card["name"]},
                               {"original", card["teachingCardSource"]},
                               {"sentences", std::move(sentences)}});
    if (card["teachingOrigin"].is_text()) shown.set("teachingOrigin", card["teachingOrigin"]);
    if (card["teachingBookFallback"].as_bool() == true) shown.set("matchFallback", stored_text("lane_unknown"));
    return shown;
}

// The snapshot

Json counts_json(const SessionProgress& progress) {
    Json all = Json::array();
    for (const auto& [rule, counts] : progress.counts) {
        Json each = Json::object({{"rule", rule}, {"fireCount", counts.fires}, {"playbackCount", counts.playbacks}});
        // Only rules known as branches get these three fields. A branch with no noted start has a
        // null startCount, which differs from a count of zero.
        if (const auto branch = progress.branches.find(rule); branch != progress.branches.end()) {
            const auto starts = progress.starts.find(rule);
            each.set("logicalRuleId", branch->second.logical_rule_id);
            each.set("branchId", branch->second.branch_id);
            each.set("startCount", starts == progress.starts.end() ? Json() : Json(starts->second));
        }
        all.push(std::move(each));
    }
    return all;
}

Json entries_json(const ReminderSession& session) {
    Json all = Json::array();
    for (const auto& [id, entry] : session.entries)
        all.push(Json::object({{"rule", entry.rule},
                               {"saved", entry.saved_rule_id.has_value()},
                               {"savedDeckId", entry.saved_deck_id},
                               {"savedRuleId", entry.saved_rule_id},
                               {"removed", entry.removed}}));
    return all;
}

// Back in the lobby, the player wants to see what became of his reminders.
Json match_to_show(ReminderSession& session, std::string_view scope) {
    // Another user gets null, so nobody is shown someone else's match. If this session never
    // reached a game, the earlier snapshot is handed on, which carries it from the lobby through
    // champion select. It is moved out, so the caller must replace the session afterwards.
    if (session.scope != scope) return {};
    return session.game_started ? reminder_session_snapshot(session) : std::move(session.last_match);
}

}

void sync_reminder_session(ReminderSession& session, const SessionMoment& now) {
    if (begins_anew(session, now)) {
        // Taken before the assignment below, which drops rules, entries, progress, cards and
        // drafts. The number goes up by one, so a page that still holds "session-4" fails
        // check_session once "session-5" has begun.
        Json last_match = match_to_show(session, now.scope);
        session = {.scope = std::string(now.scope),
                   .game_id = std::string(now.game_id),
                   .phase = session.phase,
                   .number = session.number + 1,
                   .last_match = std::move(last_match)};
    }
    // An unknown phase leaves the last known one standing, so a gap in the client's answers
    // doesn't look like a change.
    if (now.phase != GamePhase::unknown) session.phase = now.phase;
}

std::string session_id(const ReminderSession& session) { return fmt::format("session-{}", session.number); }

bool is_session_in_game(const ReminderSession& session) { return session.game_started && is_playing(session.phase); }

bool is_session_post_game(const ReminderSession& session) {
    return session.game_started && has_match_results(session.phase);
}

Result<> check_session(const ReminderSession& session, std::string_view id) {
    if (id != session_id(session) || !is_session_post_game(session)) return fail("reminder_session_expired");
    return {};
}

// Anything but an array counts as an empty list. The session's rules are appended as they are,
// without a look for duplicates.
Json session_rules_with_base(const ReminderSession& session, Json base_rules) {
    if (!base_rules.is_array()) base_rules = Json::array();
    for (const Json& rule : session.rules) base_rules.push(rule);
    return base_rules;
}

Json session_rules_for_game(const ReminderSession& session, Json base_rules, SessionRules own, const RuleIds& known) {
    if (!base_rules.is_array()) base_rules = Json::array();
    if (own == SessionRules::left_out) return base_rules;

    // Ids that need no addition: those the caller knows and those in the base list. Logical ids
    // count too, so a base rule "a:1" with the logical id "a" keeps a session rule "a" from being
    // added again.
    RuleIds present = known;
    for (const Json& rule : std::as_const(base_rules).items())
        for (const char* key : {"id", "_logicalRuleId"})
            if (const auto id = rule[key].as_text()) present.emplace(*id);
    std::vector<Json> added;
    for (const Json& rule : session.rules)
        if (!present.contains(text_of(rule["id"]))) added.push_back(rule);

    // A rule that was just saved holds through its entry until its deck's copy is in force.
    RuleIds listed;
    for (const Json& rule : std::as_const(base_rules).items()) listed.insert(text_id(rule));
    for (const Json& rule : added) listed.insert(text_id(rule));
    // Take a session rule "s1" that was saved as "r9". As long as "r9" isn't present, the entry's
    // own copy is added; once it is, the copy stays out, so the rule isn't in force twice. The
    // insert stands last in the condition because it also notes the id, which may happen only for
    // a rule that is really added.
    for (const auto& [id, entry] : session.entries)
        if (!entry.removed && entry.saved_rule_id && !present.contains(*entry.saved_rule_id) &&
            listed.insert(text_id(entry.rule)).second)
            added.push_back(entry.rule);

    for (Json& rule : added) base_rules.push(std::move(rule));
    return base_rules;
}

void mark_session_game_started(ReminderSession& session, std::optional<std::string> deck_id) {
    // Later calls in the same match change nothing, so deck_at_start stays the deck of the first
    // one, even if the player switches.
    if (session.game_started || !is_playing(session.phase)) return;
    session.game_started = true;
    // Dropped now that the next match runs. This also keeps snapshots from nesting, as this
    // match's snapshot would otherwise carry the one before inside it.
    session.last_match = {};
    session.deck_at_start = std::move(deck_id);
}

// Takes a card only during the game, and only if it has an id, a source text, an explicit enabled
// flag and at least one branch for this role.
void register_teaching_card(ReminderSession& session, const Json& card, CardMatch match, std::string_view role) {
    const auto id = card["id"].as_text();
    const bool is_for_role = std::ranges::any_of(
        card["branches"].items(), [&](const Json& branch) { return rule_applies_to_role(branch, role); });
    if (!is_session_in_game(session) || !id || card["enabled"].as_bool() != true ||
        !card["teachingCardSource"].is_text() || !is_for_role)
        return;
    // The first copy of a card is kept; registering it again only renews the role. The fallback
    // mark is set but not taken back by a later match of its own.
    Json& registered = session.teaching_cards.try_emplace(std::string(*id), card).first->second;
    registered.set("teachingMatchRole", role);
    if (match == CardMatch::fallback) registered.set("teachingBookFallback", true);
}

void record_failed_draft(ReminderSession& session, Json draft) {
    const Json& given = draft;
    const std::string_view original = text_of(given["originalText"]);
    // Length is counted in characters, not bytes, so Chinese text gets the same room as English.
    if (!is_session_in_game(session) || original.empty() || count_characters(original) > longest_draft ||
        !given["reason"].is_text())
        return;
    // Compared without the id, which is given only below. A draft that has already been pushed out
    // of the list may come in again.
    const auto is_equal = [&](const Json& kept) {
        return std::ranges::all_of(std::array{"originalText", "spec", "reason"},
                                   [&](const char* key) { return kept[key] == given[key]; });
    };
    if (std::ranges::any_of(session.failed_drafts, is_equal)) return;
    // Numbered by a counter that doesn't shrink with the list, so ids stay unique. After six
    // drafts in session 3 the list holds "failed-3-2" to "failed-3-6".
    draft.set("id", fmt::format("failed-{}-{}", session.number, ++session.failed_draft_count));
    session.failed_drafts.push_back(std::move(draft));
    if (session.failed_drafts.size() > most_failed_drafts) session.failed_drafts.erase(session.failed_drafts.begin());
}

// The rule leaves the session's own list, but its entry stays and remembers the new id. Through
// that entry session_rules_for_game can still bring the rule in.
void mark_session_rule_saved(ReminderSession& session, std::string_view rule_id, std::optional<std::string> deck_id,
                             std::string saved_rule_id) {
    if (const auto entry = session.entries.find(rule_id); entry != session.entries.end()) {
        entry->second.saved_deck_id = std::move(deck_id);
        entry->second.saved_rule_id = std::move(saved_rule_id);
    }
    std::erase_if(session.rules, [&](const Json& rule) { return rule["id"].as_text() == rule_id; });
}

void set_saved_rule_deck(ReminderSession& session, std::string_view saved_rule_id, std::optional<std::string> deck_id) {
    for (auto& [id, entry] : session.entries)
        if (entry.saved_rule_id == saved_rule_id) entry.saved_deck_id = deck_id;
}

Json reminder_session_snapshot(const ReminderSession& session) {
    Json snapshot = Json::object({{"sessionId", session_id(session)},
                                  {"postGame", is_session_post_game(session)},
                                  {"gameId", session.game_id},
                                  {"postgameReview", session.review.review},
                                  {"deckAtStart", session.deck_at_start},
                                  {"counts", counts_json(session.progress)},
                                  {"failedDrafts", session.failed_drafts},
                                  {"entries", entries_json(session)}});
    // lastMatch and teachingCards are missing altogether when there is nothing to show, not null
    // or empty.
    if (!session.last_match.is_null()) snapshot.set("lastMatch", session.last_match);
    if (session.teaching_cards.empty()) return snapshot;
    Json cards = Json::array();
    for (const auto& [id, card] : session.teaching_cards) cards.push(card_json(session, id, card));
    snapshot.set("teachingCards", std::move(cards));
    return snapshot;
}

// An error means a wrong session or an unknown rule; success without a value means that the rule
// was already saved or removed.
Result<std::optional<Json>> pending_session_rule(const ReminderSession& session, std::string_view id,
                                                 std::string_view rule_id) {
    TRY(check_session(session, id));
    const auto entry = session.entries.find(rule_id);
    if (entry == session.entries.end()) return fail("reminder_session_missing");
    const bool is_settled = entry->second.saved_rule_id || entry->second.removed;
    return is_settled ? std::nullopt : std::optional(entry->second.rule);
}

Result<Json> find_failed_draft(const ReminderSession& session, std::string_view id, std::string_view draft_id) {
    TRY(check_session(session, id));
    for (const Json& draft : session.failed_drafts)
        if (draft["id"].as_text() == draft_id) return draft;
    return fail("reminder_session_missing");
}

Result<> remove_failed_draft(ReminderSession& session, std::string_view id, std::string_view draft_id) {
    // Looked up first, so that an expired session or an unknown draft fails instead of passing as
    // a removal of nothing.
    TRY(find_failed_draft(session, id, draft_id));
    std::erase_if(session.failed_drafts, [&](const Json& draft) { return draft["id"].as_text() == draft_id; });
    return {};
}

}
