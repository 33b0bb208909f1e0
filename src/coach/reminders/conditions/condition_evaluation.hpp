#pragma once
#include <optional>
#include <string>
#include "base/game/condition_kinds.hpp"
#include "coach/reminders/conditions/condition_context.hpp"
#include "coach/reminders/conditions/condition_memory.hpp"
#include "coach/reminders/conditions/state_conditions.hpp"

namespace tarnivel::coach {

// What became of one condition of a rule in a pass
struct ConditionOutcome {
    Truth truth = Truth::unknown;
    std::optional<Truth> alone;  // where it is something else when nothing is asked beside it
    bool is_level = false;       // a state that lasts; else something that happens
    bool is_waiting = false;     // it holds, but not for long enough
    bool is_decided = true;      // false while something that must last doesn't, or not yet
    bool was_latched = false;    // it has held all along: that it still does is no news
    bool first_pass = false;     // of the time before a great monster, seen as it begins

    // What it rests on. A rule fires once for each.
    std::optional<std::string> objective, call;
    Json resource_evidence;

    // What it speaks of. The pointers lead into the pass.
    Json facts = Json::object();
    const LivePlayer* player = nullptr;
    const LiveItem* item = nullptr;
    const Json* jungle_call = nullptr;
    std::optional<std::string> event_key;
};

// Holds the conditions of one rule against a pass, and remembers what they were.
class ConditionEvaluation {
public:
    ConditionEvaluation(ConditionMemory& memory, const ConditionContext& context, const Json& rule);

    ConditionOutcome run(const Json& condition, std::size_t index);

private:
    ConditionOutcome state(const Json& condition, ConditionKind kind);
    ConditionOutcome resource_call(const Json& condition) const;
    ConditionOutcome event(const Json& condition);
    ConditionOutcome objective_spawn(const Json& condition, std::size_t index);
    Truth interval(const Json& condition);
    Truth at_time(const Json& condition, std::size_t index);
    Truth before_time(const Json& condition);
    Truth opening_once() const;
    Truth team_diff(const Json& condition);

    ConditionOutcome of_players(const Json& condition, ConditionKind kind);
    struct PlayerAnswer {
        Truth truth = Truth::unknown;
        const LiveItem* item = nullptr;
    };
    PlayerAnswer of_player(const Json& condition, ConditionKind kind, const LivePlayer& player);
    Truth stat(const Json& condition, const LivePlayer& player, const std::string& player_key);
    Truth death(const Json& condition, const LivePlayer& player, const std::string& player_key);
    Truth respawn(const LivePlayer& player, const std::string& player_key);
    std::optional<double> figure_of(const LivePlayer& player, std::string_view metric, std::string_view team) const;
    bool is_subject(const LivePlayer& player, const Json& condition) const;

    Truth lasting(Truth now, const Json& sample_ms);
    Truth clearly_over(Truth now, std::optional<double> value, double threshold);
    Truth new_sighting(const Json& condition, const ConditionAnswer& answer);
    std::optional<bool> remembered() const;
    Truth remember(bool value);
    bool is_clause_of_its_own(std::size_t index) const;
    std::int64_t game_ms() const;

    ConditionMemory& memory_;
    const ConditionContext& context_;
    const ReminderPass& pass_;
    const PassPlayer& player_;
    const Json& rule_;
    const bool is_single_, has_logic_, joins_all_;
    const bool is_new_;        // seen for the first time, or edited: what it sees now is where it starts from
    const bool proves_calls_;  // its calls about great monsters are states that can be checked again
    const RuleAim aim_;
    std::string key_;  // of the condition
};

}
