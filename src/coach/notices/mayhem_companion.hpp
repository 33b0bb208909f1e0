#pragma once
#include <optional>
#include <string_view>
#include "base/game/live_match.hpp"

// In a Mayhem match players die all the time: the companion says less of it.
namespace tarnivel::coach {

struct MayhemCompanion {
    bool active = false;  // from the first tick of such a match on
    bool allies_are_falling = false;
    bool end_was_spoken = false;
    int death_lines = 0;
    std::optional<double> last_death_line;  // game time
};
void update_mayhem_companion(MayhemCompanion& companion, const LiveMatch& match);  // whose time is known
bool mayhem_companion_allows(const MayhemCompanion& companion, std::string_view kind, double game_time);
void record_mayhem_line(MayhemCompanion& companion, std::string_view kind, double game_time);
bool mayhem_line_still_fits(const MayhemCompanion& companion, std::string_view kind);

}
