#pragma once
#include <array>
#include <cstdint>
#include <optional>
#include <string_view>
#include "base/game/great_monsters.hpp"

namespace tarnivel::telemetry {

// As they stand in what is sent
enum class Objective : std::uint8_t { none, dragon, grubs, herald, baron, elder };

constexpr std::int64_t ms_of(double seconds) { return static_cast<std::int64_t>(seconds * 1000); }

struct ObjectiveKill {
    std::int64_t at_ms = 0;
    Objective objective = Objective::none;
    std::int64_t team = 0;  // 0: not known
    bool stolen = false;
    auto operator<=>(const ObjectiveKill&) const = default;
};

// When each of them comes next, from what was killed
struct ObjectiveTimers {
    std::array<std::optional<std::int64_t>, 6> next = {std::nullopt,
                                                       ms_of(great_monsters::dragon.appears),
                                                       ms_of(great_monsters::grubs.appears),
                                                       ms_of(great_monsters::herald.appears),
                                                       ms_of(great_monsters::baron.appears),
                                                       std::nullopt};
    std::array<int, 2> dragons{};  // of each team

    std::optional<std::int64_t>& of(Objective objective) { return next[static_cast<std::size_t>(objective)]; }
    // False for what can't have happened like this; then nothing changes.
    bool take(const ObjectiveKill& kill);
};

}
