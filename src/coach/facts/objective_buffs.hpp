#pragma once
#include <array>
#include <cstdint>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/result.hpp"
#include "base/game/live_match.hpp"

// Who carries the buff of a baron or an elder dragon, and how many dragons each side has. The game doesn't say, so it
// follows from the kills.
namespace tarnivel::coach {

enum class FightSide : std::uint8_t { ally, enemy };
std::string_view side_word(FightSide side);

struct OfficialBuffState {
    struct TimedBuff {
        std::string_view name;  // "baron" or "elder"
        double start = 0, end = 0;
    };
    struct OfSide {
        std::vector<TimedBuff> buffs;
        int dragons = 0;  // without elder ones
    };
    OfSide allies, enemies;
    const OfSide& of(FightSide side) const { return side == FightSide::ally ? allies : enemies; }
    bool dragons_complete = true;  // false when one can't be credited to a side

    // Times, by the player's place; deaths of nobody known stand apart
    std::map<std::size_t, std::vector<double>> deaths, participation;
    std::vector<double> unresolved_deaths;
    std::vector<std::string> reasons;  // what couldn't be judged
};
// Fails with the reason why nothing can be said at all.
Result<OfficialBuffState> collect_official_buff_state(const LiveMatch& match, Team own_team, double game_time);

// The first of these players who carries a buff of his side
struct BuffHolder {
    std::optional<std::size_t> index;
    std::string_view buff;
    std::vector<std::string> reasons;
};
using Attendees = std::span<const LivePlayer* const>;  // of one side
BuffHolder side_holds_active_buff(const OfficialBuffState& state, FightSide side, Attendees attendees, double game_time,
                                  std::string_view only = {});  // or a buff of this name alone

// How many of these players carry each buff, and how many dragons their side has; nothing where that can't be said
struct BuffCounts {
    std::optional<int> baron, elder, dragons;
    std::optional<int> soul() const;  // 1 with a dragon soul, else 0
    std::optional<int> of(std::string_view buff) const { return buff == "baron" ? baron : elder; }
};
BuffCounts count_buff_holders(const OfficialBuffState& state, FightSide side, Attendees players, double game_time);

// Which teams carry which buff, ORDER first; nothing for one about which that can't be said
struct TeamBuffs {
    std::array<std::optional<bool>, 2> baron, elder;
};
std::optional<TeamBuffs> team_buffs_at(const LiveMatch& match, double game_time);

}
