/*
 * Decides whether a reminder meant for certain champions fits the running match. First a context
 * is built from the live match: own champion, role, enemies and, when it is sure, the lane
 * opponent. A rule's condition is then checked for its form and compared with that context, which
 * gives a verdict and how specific the condition is. While the lane opponent is unknown, a named
 * champion of the other team is pending instead of refused.
 */
#include "coach/reminders/rules/champion_books.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "base/game/player_champion.hpp"
#include "coach/facts/teaching_signal.hpp"
#include "coach/reminders/rules/condition_fields.hpp"
#include "coach/reminders/rules/rule_roles.hpp"

namespace tarnivel::coach {

namespace {

// By role, then by class: the champions that are known to be of it
const Json& opponent_classes() {
    static const Json classes = json_resource("reminders/opponent_classes.json");
    return classes;
}

// A name counts when either of the two roles lists it. Whether it exists for the player's own role
// is seen later, in meets_class.
bool is_opponent_class(const Json& value) {
    const auto name = value.as_text();
    return name && (opponent_classes()["MID"].contains(*name) || opponent_classes()["JUNGLE"].contains(*name));
}

BookVerdict verdict(bool matches) { return matches ? BookVerdict::matches : BookVerdict::differs; }

BookVerdict meets_opponent(const ReminderBookContext& context, const Json& opponent) {
    const std::string key = champion_key_from_alias(text_of(opponent));
    // A known lane opponent settles it: the champion may be in the other team and still differ.
    // Only without one do the enemies matter, and then the answer can't be better than pending.
    if (context.lane_opponent) return verdict(!key.empty() && key == *context.lane_opponent);
    return context.enemies.contains(key) ? BookVerdict::pending : BookVerdict::differs;
}

bool meets_class(const ReminderBookContext& context, std::string_view name, const Json& matchup) {
    const Json* known = opponent_classes()[context.role].find(name);
    if (!known || !context.lane_opponent) return false;
    // What the match-up says of this very opponent goes before the list, even if the list has the
    // champion in the class. The list is asked only when the match-up is about somebody else or
    // nobody.
    if (champion_key_from_alias(text_of(matchup["opponent"])) == *context.lane_opponent)
        return text_of(matchup["opponentClass"]) == name;
    return std::ranges::any_of(known->items(),
                               [&](const Json& champion) { return text_of(champion) == *context.lane_opponent; });
}

}

ReminderBookContext build_reminder_book_context(std::string_view game_id, const LiveMatch& match, MatchRole role) {
    const LivePlayer* me = match.me();
    // Without a game, the own player or his side the whole context stays empty, so readers can
    // tell by game_id alone.
    if (game_id.empty() || !me || match.own_team == Team::unknown) return {};

    ReminderBookContext context{
        .game_id = std::string(game_id), .own_champion = me->champion, .role = std::string(match_role_label(role))};
    std::vector<const LivePlayer*> opponents;
    for (const LivePlayer& enemy : match.enemies()) {
        // A role that comes from the draft isn't sure enough to make an enemy the lane opponent.
        if (enemy.role != MatchRole::unknown && enemy.role == role && enemy.role_source != RoleSource::draft)
            opponents.push_back(&enemy);
        if (!enemy.champion.empty()) context.enemies.insert(enemy.champion);
    }
    // Two enemies with the same role leave the opponent open, as none does. The signal is then
    // built with a null opponent.
    const LivePlayer* opponent = opponents.size() == 1 ? opponents.front() : nullptr;
    if (opponent && !opponent->champion.empty()) context.lane_opponent = opponent->champion;
    if (match.game_time) context.signal = build_mainline_teaching_signal(match, *match.game_time, opponent);
    return context;
}

// An empty object is valid and means everybody. Anything else must name the own champion, and may
// add an opponent or a class of opponents but not both, since the match looks at just one of them.
bool is_valid_champion_book_condition(const Json& condition) {
    return condition.is_object() && only_keys(condition, {"ownChampion", "laneOpponent", "opponentClass"}) &&
           absent_or(condition, "ownChampion", names_champion) &&
           absent_or(condition, "laneOpponent", names_champion) &&
           absent_or(condition, "opponentClass", is_opponent_class) &&
           !(condition.contains("laneOpponent") && condition.contains("opponentClass")) &&
           (condition.empty() || condition.contains("ownChampion"));
}

// A wrong own champion ends it with specificity 0 and differs. Otherwise the narrowest field
// decides: own champion with laneOpponent gives 3, with opponentClass 2, alone 1, and an empty
// condition gives 0 and matches. Only the first of these can be pending.
BookMatch match_reminder_book_condition(const ReminderBookContext& context, const Json& condition,
                                        const Json& matchup) {
    const auto own = condition["ownChampion"].as_text();
    if (own) {
        const std::string key = champion_key_from_alias(*own);
        if (key.empty() || key != context.own_champion) return {};
    }
    if (condition["laneOpponent"].is_text()) return {3, meets_opponent(context, condition["laneOpponent"])};
    if (const auto name = condition["opponentClass"].as_text())
        return {2, verdict(meets_class(context, *name, matchup))};
    return {own ? 1 : 0, BookVerdict::matches};
}

BookMatch rule_champion_book_verdict(const ReminderBookContext& context, const Json& rule, const Json& matchup,
                                     std::span<const std::string> disabled_owners) {
    const Json* book = rule.find("championBook");
    // The form is checked before the match, because a malformed book could otherwise pass as one
    // for everybody. A disabled owner or another role gives the same default as a book that
    // differs.
    if (!book || !is_valid_champion_book_condition(*book) ||
        std::ranges::find(disabled_owners, champion_book_owner(rule)) != disabled_owners.end() ||
        !rule_applies_to_role(rule, context.role))
        return {};
    return match_reminder_book_condition(context, *book, matchup);
}

std::string champion_book_owner(const Json& rule) {
    std::string champion = champion_key_from_alias(text_of(rule["championBook"]["ownChampion"]));
    // Books without a champion share this owner, so "general" among the disabled owners turns all
    // of them off.
    return champion.empty() ? "general" : champion;
}

}
