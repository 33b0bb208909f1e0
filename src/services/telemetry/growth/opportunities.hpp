#pragma once
#include <vector>
#include "base/core/json.hpp"
#include "services/telemetry/growth/objective_timers.hpp"

// The chances that a match brings the player, and what became of them
namespace tarnivel::telemetry {

// These stand as numbers in what is sent, and so do all flags below.
enum class Chance : std::uint8_t { gank = 1, objective, roam, trade, retreat };
enum class ChanceAction : std::uint8_t { none, moved_there, took_part, went_back, gave_way };
enum class ChanceOutcome : std::uint8_t { none, kill, own_objective, enemy_objective, reached_base, died };

struct Opportunity {
    Chance kind{};
    int target = 0;  // a lane or an objective
    std::int64_t at_ms = 0, until_ms = 0;
    int conditions = 0, visible = 0;  // why it was one, and what of that the player could see
    ChanceAction action = ChanceAction::none;
    int outcome = 0;  // with what followed from it
    int flags = 1;
    int challenge = 0;
    int playback = 0;

    bool is_at(std::int64_t time_ms) const { return at_ms < time_ms && time_ms <= until_ms; }
};

struct ChanceUpdate {
    std::int64_t at_ms = 0;
    Chance kind{};
    int target = 0;  // 0 for any
    ChanceAction action = ChanceAction::none;
    ChanceOutcome outcome = ChanceOutcome::none;
};

class OpportunityTracker {
public:
    // Not while there is one of its kind, and not soon after it
    void open(Opportunity next, double health);
    void update(const ChanceUpdate& update);      // only where it is certain which one is meant
    void follow_up(std::int64_t at_ms, int bit);  // what the team took after a successful gank
    void note_objective(const ObjectiveKill& kill);
    void note_coach_call(Opportunity call, int bit, double health);
    void note_playback(std::int64_t at_ms, Chance kind, int target);

    Json wire_form() const;
    Json trace() const;  // every change; null when there was none

    ObjectiveTimers timers;
    std::int64_t processed_ms = 0;

private:
    std::vector<Opportunity> all_;
    Json::Items log_;
};

}
