#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <span>
#include <vector>
#include "base/core/json.hpp"

// Who was alive in a finished match, by its official timeline: that tells of deaths, and how long they last is known.
namespace tarnivel::coach {

enum class LifeState : std::uint8_t { alive, dead, unknown };

struct TimelineDeath {
    std::uint64_t participant = 0;
    double time = 0;                     // seconds of the match
    std::optional<std::uint64_t> level;  // only where all of the player's levels are known
    std::optional<double> respawn;       // when he is back
    bool may_revive_early = false;       // a champion of his team can bring him back
};

class TimelineLife {
public:
    TimelineLife(const Json& timeline, const Json& match_detail);

    LifeState state_of(std::uint64_t participant, double game_time) const;
    std::span<const TimelineDeath> deaths() const { return deaths_; }
    bool is_complete() const;  // nobody's state is ever in doubt
    Json json() const;

private:
    struct Level {
        double from = 0;
        std::uint64_t level = 1;
    };
    using Levels = std::vector<Level>;
    static std::optional<Levels> levels_of(const Json& timeline, std::span<const Json* const> events,
                                           std::uint64_t participant);

    std::map<std::uint64_t, Levels> levels_;  // of those whose levels are known without a gap
    std::vector<TimelineDeath> deaths_;
    std::optional<double> end_;
    bool has_formula_ = false;  // it holds for this match
};

// All events in their order, each once
std::vector<const Json*> timeline_events_by_time(const Json& timeline);
std::optional<double> timeline_event_time(const Json& event);      // seconds
std::optional<std::uint64_t> official_team_id(const Json& value);  // 100 or 200
inline constexpr const char* respawn_formula_id = "sr_14_16_base_wiki_halfminute_v1";

}
