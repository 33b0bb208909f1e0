/*
 * Puts together the rules that hold now, from decks, session and lessons.
 * `load_game_reminder_rules` takes the match that `remember_match_context` stored, lets
 * `rules_in_force` merge decks and session, and adds lessons when a game is running.
 * `library_rules_for_game` goes the same way without match or lessons, while
 * `library_rules_without_context` reads one stored deck and the session. Match, merged rules and
 * lessons are shared through `ReminderRuntime`, and the session has its own lock. A `SharedRules`
 * list is never changed once made; additions go into a new one.
 */
#include "coach/reminders/library/game_rules.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "coach/context/runtime_features.hpp"
#include "coach/reminders/library/champion_lessons.hpp"
#include "coach/reminders/library/effective_rules.hpp"
#include "coach/reminders/library/library_queries.hpp"
#include "coach/reminders/library/reminder_session_runtime.hpp"
#include "coach/reminders/library/stored_library.hpp"
#include "coach/reminders/rules/reminder_books.hpp"
#include "coach/reminders/rules/rule_branches.hpp"
#include "coach/reminders/rules/rule_density.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/settings/runtime_auth.hpp"
#include "services/settings/setting_readers.hpp"

namespace tarnivel::coach {

namespace {

// What the player has chosen for all reminders
struct Choices {
    explicit Choices(const settings::Settings& settings) {
        const Json stored = settings::read_reminder_preferences(settings);
        density = text_of(stored["reminderDensity"]);
        // A missing value counts as off.
        has_branches = stored["reminderMultiEnabled"].as_bool() == true;
    }
    std::string density;
    bool has_branches = false;
};

// With branches off, rules that carry `_logicalRuleId` are removed altogether. That comes first,
// so cooldowns are applied just to the rules that remain.
void apply_choices(Json& rules, const Choices& choices, const ReminderLibrary& library) {
    if (!choices.has_branches) {
        Json::Items kept = rules.take_items();
        std::erase_if(kept, [](const Json& rule) { return rule.contains("_logicalRuleId"); });
        rules = Json(std::move(kept));
    }
    apply_density_cooldowns(rules, choices.density, library.execution_epoch);
}

// Merging the decks takes long, so it is done once for each library, match-up and choice.
SharedRules rules_of_decks(const bridge::ServiceContext& context, const ReminderLibrary& library,
                           const ReminderBookContext& match, const Choices& choices) {
    const auto& settings = context.settings;
    // The key names what the merge depends on. If the role changes from JUNGLE to another, the key
    // differs and the decks are merged again. A new input to the merge has to be added here too,
    // or old rules would be served.
    MatchRules::Key wanted{
        stored_library_key(settings), library.revision, match.own_champion, match.role, choices.density,
        choices.has_branches};
    auto& shared_cache = context.application.managed().get<ReminderRuntime>().library_cache;
    // The lock ends with this statement, so the slow merge below doesn't hold up others. Two
    // callers may then merge at once; the later one to store replaces the entry.
    if (const auto cache = shared_cache.lock(); cache->match_rules && cache->match_rules->key == wanted)
        return cache->match_rules->rules;

    RuleSelection selection{.role = match.role, .density = choices.density};
    // An unknown champion has to stay unset, because `fits` skips the champion test just for a
    // missing value, not for an empty name.
    if (!match.own_champion.empty()) selection.champion = match.own_champion;
    Json merged = resolve_effective_rules(library, selection);
    apply_choices(merged, choices, library);
    const auto rules = std::make_shared<const Json>(std::move(merged));
    // The settings are read again, as they may have come to point to another library during the
    // merge. The result is then still returned, but not kept.
    if (stored_library_key(settings) == wanted.stored) shared_cache.lock()->match_rules = {std::move(wanted), rules};
    return rules;
}

// Rules that the decks bring for this champion anyway; a match never has them twice.
RuleIds deck_rule_ids(const ReminderLibrary& library, const ReminderBookContext& match) {
    // Ids come from the stored decks, not the merged list, so rules that are switched off or lost
    // to another deck count too.
    RuleIds ids;
    for (const Deck* deck : find_deck_for_champion(library, match.own_champion))
        for (const Json& rule : deck->rules.items())
            if (const auto id = rule["id"].as_text()) ids.emplace(*id);
    return ids;
}

SharedRules rules_in_force(const bridge::ServiceContext& context, const ReminderBookContext& match, SessionRules own) {
    const auto library = current_reminder_library(context);
    // Callers read the list without a null check, so no library gives an empty array.
    if (!library) return std::make_shared<const Json>(Json::array());
    const Choices choices(context.settings);
    SharedRules rules = rules_of_decks(context, **library, match, choices);

    // Taken after the merge and held to the end, so that the session can't change between reading
    // its rules and tracking the result.
    const auto session = lock_reminder_session(context);
    mark_session_game_started(*session, primary_applied_deck_id(**library));
    // With nothing in the session, the cached list is passed on without a copy.
    if (own == SessionRules::included && !(session->rules.empty() && session->entries.empty())) {
        Json all = session_rules_for_game(*session, *rules, own, deck_rule_ids(**library, match));
        all = expand_session_rule_branches(all.take_items());
        // The choices are applied again after the expansion, so that they also reach what the
        // session has added.
        apply_choices(all, choices, **library);
        rules = std::make_shared<const Json>(std::move(all));
    }
    track_recommendation_rules(*session, *rules);
    return rules;
}

// The player's own lessons about champions
std::vector<const Json*> imported_lessons(const ReminderLibrary& library) {
    // Looks through all decks, not just those for the champion. `match_candidates` skips these
    // rules, so they don't come in twice. The pointers lead into the library, which must outlive
    // them.
    std::vector<const Json*> lessons;
    for (const Deck& deck : library.decks)
        for (const Json& rule : deck.rules.items())
            if (text_of(rule["teachingOrigin"]) == "imported" && book_rule_enabled(library, &deck, rule))
                lessons.push_back(&rule);
    return lessons;
}

// The program's own lessons that may be told in this match
std::vector<const Json*> official_lessons(const bridge::ServiceContext& context, const ReminderBookContext& match,
                                          const ReminderLibrary& library, const MatchLessons& lessons) {
    const auto& settings = context.settings;
    // Lessons fetched for another game or another sign-in are not told.
    const bool is_current = lessons.game_id == bridge::current_game_id_text(context.bridge) &&
                            lessons.scope == settings::auth_token_scope_hash(settings);
    if (!is_current) return {};
    const bool shows_openings = context.application.managed().get<ReminderRuntime>().shows_lessons;
    const auto& off = library.disabled_builtin_teaching_cards;
    std::vector<const Json*> told;
    // Any role but JUNGLE, an empty one included, is checked against the switch for mid.
    if (!role_feature_enabled(settings, match.role == "JUNGLE" ? MatchRole::jungle : MatchRole::mid, "openingMainline"))
        return told;
    for (const Json& lesson : lessons.books)
        if (std::ranges::find(off, text_of(lesson["id"])) == off.end() && (shows_openings || !is_opening_card(lesson)))
            told.push_back(&lesson);
    return told;
}

void register_lessons(const bridge::ServiceContext& context, const LessonMatch& match,
                      std::span<const Json* const> lessons, const std::optional<std::string>& opening) {
    const auto session = lock_reminder_session(context);
    for (const Json* lesson : lessons) {
        // Of the opening cards, the selected one alone goes on; if none was selected, those with
        // an id are passed over.
        if (is_opening_card(*lesson) && (*lesson)["id"].as_text() != opening) continue;
        const BookVerdict verdict =
            rule_champion_book_verdict(match.context, *lesson, match.matchup, match.disabled_owners).verdict;
        if (verdict == BookVerdict::differs) continue;
        // A pending verdict still registers the card, but as a fallback; one that differs was
        // skipped above.
        const CardMatch fit = verdict == BookVerdict::pending ? CardMatch::fallback : CardMatch::own;
        register_teaching_card(*session, *lesson, fit, match.context.role);
    }
}

// `known` grows with each line added, so an id that repeats within the lesson or among earlier
// rules is taken once. Branches that expand to nothing are skipped.
void add_lines(Json& rules, const Json& lesson, RuleIds& known) {
    for (const Json& branch : lesson["branches"].items())
        if (auto line = expand_book_branch(lesson, branch))
            if (known.emplace(text_of(std::as_const(*line)["id"])).second) rules.push(std::move(*line));
}

// Of the lessons, those that fit this match-up
SharedRules with_lessons(const bridge::ServiceContext& context, const ReminderBookContext& match, SharedRules rules) {
    const auto library = current_reminder_library(context);
    if (!library) return rules;
    std::vector<const Json*> lessons;
    if (settings::reminder_multi_enabled(context.settings)) lessons = imported_lessons(**library);
    // Marks where the imported lessons end. With 2 imported and 3 official ones, the first 2 are
    // expanded as rules and the 3 from index 2 on as book lines.
    const std::size_t imported = lessons.size();
    // This copy must live as long as `lessons`, which points into its books.
    const MatchLessons own = context.application.managed().get<ReminderRuntime>().lessons.copy();
    std::ranges::copy(official_lessons(context, match, **library, own), std::back_inserter(lessons));
    const auto is_lesson = [](const Json& rule) { return rule.contains("championBook"); };
    // Returns the shared list untouched when there is neither a lesson to add nor a lesson rule in
    // it to select from.
    if (lessons.empty() && std::ranges::none_of(rules->items(), is_lesson)) return rules;

    Json all = *rules;
    for (const Json* lesson : std::span(lessons).first(imported))
        for (Json& sentence : expand_rule_branches(*lesson)) all.push(std::move(sentence));
    RuleIds known;
    // Collected after the imported sentences are in, so that official lines can't repeat their
    // ids.
    for (const Json& rule : std::as_const(all).items()) known.emplace(text_of(rule["id"]));
    for (const Json* lesson : std::span(lessons).subspan(imported)) add_lines(all, *lesson, known);
    const LessonMatch fitting{match, (*library)->disabled_champion_books, own.matchup};
    // Selects from the complete list, and before registering, which needs the selected id.
    const auto opening = select_teaching_card(all, fitting, own.cards, context.bridge.clock().unix_ms_u64());
    if (!lessons.empty()) register_lessons(context, fitting, lessons, opening);
    return std::make_shared<const Json>(std::move(all));
}

}

// The right side of the assignment is evaluated first, so the context is built before the lock is
// taken.
void remember_match_context(const bridge::ServiceContext& context, const TickView& tick) {
    *context.application.managed().get<ReminderRuntime>().match.lock() =
        build_reminder_book_context(tick.game_key, tick.match, tick.role);
}

SharedRules load_game_reminder_rules(const bridge::ServiceContext& context) {
    ReminderBookContext match = *context.application.managed().get<ReminderRuntime>().match.lock();
    const std::string game_id = bridge::current_game_id_text(context.bridge);
    // A context left from another game would filter by the wrong champion and role; an empty one
    // filters by neither.
    if (match.game_id != game_id) match = {};
    const SessionRules own = reminder_runtime_active(context) ? SessionRules::included : SessionRules::left_out;
    SharedRules rules = rules_in_force(context, match, own);
    if (game_id.empty()) return rules;
    return with_lessons(context, match, std::move(rules));
}

// Includes the session rules even when the reminder runtime isn't active, unlike the call for a
// running match.
SharedRules library_rules_for_game(const bridge::ServiceContext& context) {
    return rules_in_force(context, {}, SessionRules::included);
}

Json library_rules_without_context(const bridge::ServiceContext& context) {
    const auto library = current_reminder_library(context);
    if (!library) return Json::array();
    const auto deck = primary_applied_deck_id(**library);
    // No deck of the player's own, or one that isn't found, gives an empty base, to which session
    // rules can still be added.
    Json rules = deck ? find_library_deck(**library, *deck).value_or(Json::array()) : Json::array();
    const auto session = lock_reminder_session(context);
    mark_session_game_started(*session, deck);
    return session_rules_with_base(*session, std::move(rules));
}

// Follows the order in which decks were applied: with creator packs p1 and p2 before d3, the
// answer is d3. It is empty when no deck is applied or all are creator packs.
std::optional<std::string> primary_applied_deck_id(const ReminderLibrary& library) {
    const auto& applied = library.applied_deck_ids;
    const auto own = std::ranges::find_if_not(
        applied, [&](const std::string& id) { return library_deck_is_creator_pack(library, id); });
    return own == applied.end() ? std::nullopt : std::optional(*own);
}

}
