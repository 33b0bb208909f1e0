#pragma once
#include <optional>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include "base/game/live_match.hpp"

// Some reminders are for one champion only, or for one against another, or against a class of opponents. Lessons about
// a champion say so in their `championBook`, other rules in their `matchScope`; both have the same members:
// ownChampion, laneOpponent, opponentClass.
namespace tarnivel::coach {

// Who meets whom in the running match. Champions are named by the keys of champion_key_from_alias.
struct ReminderBookContext {
    std::string game_id;  // empty outside a match; then there is nothing else
    std::string own_champion, role;
    std::optional<std::string> lane_opponent;  // only when it is sure
    std::set<std::string, std::less<>> enemies;
    Json signal;  // how he and his opponent stand (build_mainline_teaching_signal)

    bool operator==(const ReminderBookContext&) const = default;
};

ReminderBookContext build_reminder_book_context(std::string_view game_id, const LiveMatch& match, MatchRole role);

bool is_valid_champion_book_condition(const Json& condition);

enum class BookVerdict {
    matches,
    pending,  // the opponent isn't known yet, and the champion is in the other team
    differs,
};
struct BookMatch {
    int specificity = 0;  // 0: for everybody, 1: own champion, 2: class of opponents, 3: opponent
    BookVerdict verdict = BookVerdict::differs;
    bool operator==(const BookMatch&) const = default;
};

// The match-up is what a book of this match says of the opponent: {opponent, opponentClass}.
BookMatch match_reminder_book_condition(const ReminderBookContext& context, const Json& condition,
                                        const Json& matchup = {});
BookMatch rule_champion_book_verdict(const ReminderBookContext& context, const Json& rule, const Json& matchup,
                                     std::span<const std::string> disabled_owners);

std::string champion_book_owner(const Json& rule);  // its champion, or "general"

}
