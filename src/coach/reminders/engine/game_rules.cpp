/*
 * Puts together the reminder rules that hold in a match. remember_match_context stores the
 * match-up of a tick in the shared ReminderRuntime; load_game_reminder_rules copies it, has the
 * decks merged for it, passes the result through the reminder session and then adds the lessons.
 * The merged list is shared through a cache, while the later steps work on a list of their own.
 * The session is locked once for the rules and once more for the lessons, and the first lock is
 * released before the second is taken.
 */
#include "coach/reminders/engine/game_rules.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/missing.hpp"
#include "coach/reminders/engine/rule_branches.hpp"
#include "coach/reminders/engine/rule_density.hpp"
#include "coach/reminders/library/coach_reminder_library_runtime.hpp"
#include "coach/reminders/library/library_queries.hpp"
#include "coach/reminders/library/reminder_rules_runtime.hpp"
#include "coach/reminders/library/reminder_session_runtime.hpp"
#include "coach/reminders/packs/champion_lessons.hpp"
#include "coach/reminders/packs/effective_rules.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/settings/setting_readers.hpp"

namespace tarnivel::coach {

namespace {

using SharedRules = std::shared_ptr<const Json>;

// Merging the decks takes long, so it is done once for each library, match-up and density.
SharedRules match_rules(const bridge::ServiceContext& context, const ReminderLibrary& library,
                        const ReminderBookContext& match, std::string_view density) {
    const auto& settings = context.settings;
    // Whatever changes the merged result has to be part of this key, or the cache would return a
    // list made for other conditions.
    MatchRules::Key wanted{stored_library_key(settings), library.revision, match.own_champion, match.role,
                           std::string(density)};
    auto& shared_cache = context.application.managed().get<ReminderRuntime>().library_cache;
    // The lock ends with this statement, so nobody has to wait for it during the merge below.
    if (const auto cache = shared_cache.lock(); cache->match_rules && cache->match_rules->key == wanted)
        return cache->match_rules->rules;

    RuleSelection selection{.role = match.role, .density = density};
    if (!match.own_champion.empty()) selection.champion = match.own_champion;
    const auto rules = std::make_shared<const Json>(resolve_effective_rules(library, selection));
    // The settings may change during the merge. The result is cached only if the stored library is
    // still the one in the key; the caller gets it either way.
    if (stored_library_key(settings) == wanted.stored) shared_cache.lock()->match_rules = {std::move(wanted), rules};
    return rules;
}

void drop_branches(Json& rules) {
    Json::Items kept = rules.take_items();
    std::erase_if(kept, [](const Json& rule) { return rule.contains("_logicalRuleId"); });
    rules = Json(std::move(kept));
}

// Rules that the decks bring for this champion anyway; a match never has them twice.
RuleIds deck_rule_ids(const ReminderLibrary& library, const ReminderBookContext& match) {
    RuleIds ids;
    for (const Deck* deck : find_deck_for_champion(library, match.own_champion))
        for (const Json& rule : deck->rules.items())
            if (const auto id = rule["id"].as_text()) ids.emplace(*id);
    return ids;
}

// Without a library the result is an empty array. The order of the steps matters: branches are
// expanded before they can be dropped, and cooldowns are set on what is left.
Json rules_in_force(const bridge::ServiceContext& context, const ReminderBookContext& match, SessionRules own) {
    const auto library = current_reminder_library(context);
    if (!library) return Json::array();
    const Json preferences = settings::read_reminder_preferences(context.settings);
    const std::string_view density = text_of(preferences["reminderDensity"]);
    const SharedRules merged = match_rules(context, **library, match, density);

    // Locked only after the merge, which can take long, and held until the return, so that the
    // steps below work on one state of the session.
    const auto session = lock_reminder_session(context);
    mark_session_game_started(*session, primary_applied_deck_id(**library));
    Json rules = session_rules_for_game(*session, *merged, own, deck_rule_ids(**library, match));
    rules = expand_session_rule_branches(rules.take_items());
    // Anything but an explicit true counts as off, a missing preference included.
    if (preferences["reminderMultiEnabled"].as_bool() != true) drop_branches(rules);
    apply_density_cooldowns(rules, density, (*library)->execution_epoch);
    // Comes last, so that what is tracked is the list that is returned, without the dropped
    // branches.
    track_recommendation_rules(*session, rules);
    return rules;
}

// The player's lessons about champions: those that fit this match-up
void add_lessons(const bridge::ServiceContext& context, const ReminderBookContext& match, Json& rules) {
    const auto library = current_reminder_library(context);
    if (!library || !settings::reminder_multi_enabled(context.settings)) return;
    const auto& disabled = (*library)->disabled_champion_books;
    // The pointers lead into the library's decks, so the library has to be held until the cards
    // are registered.
    std::vector<std::pair<const Json*, CardMatch>> cards;
    for (const Deck& deck : (*library)->decks)
        for (const Json& lesson : deck.rules.items()) {
            if (text_of(lesson["teachingOrigin"]) != "imported" || !book_rule_enabled(**library, &deck, lesson))
                continue;
            // The sentences go in even when the verdict below is that the lesson differs; in that
            // case only its card is left out.
            for (Json& sentence : expand_rule_branches(lesson)) rules.push(std::move(sentence));
            const BookVerdict verdict = rule_champion_book_verdict(match, lesson, {}, disabled).verdict;
            if (verdict != BookVerdict::differs)
                cards.emplace_back(&lesson, verdict == BookVerdict::pending ? CardMatch::fallback : CardMatch::own);
        }
    // Runs once over the whole list, after the last lesson is in, and also when there is no card
    // to register.
    plan_book_rule_delivery(rules, match, disabled);
    if (cards.empty()) return;
    const auto session = lock_reminder_session(context);
    for (const auto& [card, fit] : cards) register_teaching_card(*session, *card, fit, match.role);
}

}

void remember_match_context(const bridge::ServiceContext& context, const TickView& tick) {
    *context.application.managed().get<ReminderRuntime>().match.lock() =
        build_reminder_book_context(tick.game_key, tick.snapshot, tick.client_context, tick.role);
}

Json load_game_reminder_rules(const bridge::ServiceContext& context) {
    ReminderBookContext match = *context.application.managed().get<ReminderRuntime>().match.lock();
    const std::string game_id = bridge::current_game_id_text(context.bridge);
    // The remembered match-up may be an earlier one's. If it holds game 1 while the bridge reports
    // game 2, it is replaced by an empty one, and the rules are chosen without a champion or role.
    if (match.game_id != game_id) match = {};
    Json rules = rules_in_force(context, match,
                                reminder_runtime_active(context) ? SessionRules::included : SessionRules::left_out);
    if (game_id.empty()) return rules;
    add_lessons(context, match, rules);
    missing<"reminders: the program's own lessons">();
    return rules;
}

Json library_rules_for_game(const bridge::ServiceContext& context) {
    // The empty match-up leaves the champion out of the selection, and session rules are included
    // whether or not the runtime is active.
    return rules_in_force(context, {}, SessionRules::included);
}

// Takes the primary deck as it stands: no merging, branches or density. The session is still told
// that a game has started, without a deck if there is none.
Json library_rules_without_context(const bridge::ServiceContext& context) {
    const auto library = current_reminder_library(context);
    if (!library) return Json::array();
    const auto deck = primary_applied_deck_id(**library);
    Json rules = deck ? find_library_deck(**library, *deck).value_or(Json::array()) : Json::array();
    const auto session = lock_reminder_session(context);
    mark_session_game_started(*session, deck);
    return session_rules_with_base(*session, std::move(rules));
}

// The order of the applied decks decides. With a creator pack, then A, then B, the answer is A;
// with creator packs alone, or nothing applied, there is none.
std::optional<std::string> primary_applied_deck_id(const ReminderLibrary& library) {
    const auto& applied = library.applied_deck_ids;
    const auto own = std::ranges::find_if_not(
        applied, [&](const std::string& id) { return library_deck_is_creator_pack(library, id); });
    return own == applied.end() ? std::nullopt : std::optional(*own);
}

// Only a field that is missing or isn't an array lets every role through; an empty array fits
// none.
bool rule_applies_to_role(const Json& rule, std::string_view role) {
    const Json& roles = rule["roles"];
    return !roles.is_array() ||
           std::ranges::any_of(roles.items(), [&](const Json& each) { return each.as_text() == role; });
}

}
