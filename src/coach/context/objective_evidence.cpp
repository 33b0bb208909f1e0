/*
 * Builds the document on neutral objectives from the kill counters and, for an objective window,
 * the objective's type and the seconds left until its time. window_type() sorts the name into a
 * type, and time_in() takes the time from the window's id. Requests of another kind get the
 * counters alone.
 */
#include "coach/context/objective_evidence.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/text.hpp"

namespace tarnivel::coach {

namespace {

// In seconds of game time, so a window counts as early before 8:30; at exactly 510 it no longer
// does.
constexpr double early_until = 510;

// The order of the tests decides for names that match several. The dragon test comes first and
// therefore has to leave out "大龙", which falls through to baron.
std::string_view window_type(std::string_view name) {
    const std::string lower = to_lower(name);
    const bool is_baron = name.contains("大龙");  // its name contains the dragon's
    if ((name.contains("龙") && !is_baron) || lower.contains("dragon") || lower.contains("drake")) return "dragon";
    if (name.contains("巢虫") || lower.contains("void") || lower.contains("grub")) return "voidgrubs";
    if (name.contains("先锋") || lower.contains("herald")) return "herald";
    if (is_baron || name.contains("男爵") || lower.contains("baron") || lower.contains("nashor")) return "baron";
    return "objective";
}

// None when the id has no second field or when that isn't a number; the snapshot then goes without
// the seconds left.
std::optional<double> time_in(std::string_view window_id) {
    const auto fields = split(window_id, ':');
    return fields.size() > 1 ? parse_f64(fields[1]) : std::nullopt;
}

}

Json build_objective_evidence_snapshot(const ObjectiveWindow& window, const ObjectiveCounters& counters) {
    Json snapshot = Json::object({{"dragonKills", counters.dragon_kills},
                                  {"allyDragonKills", counters.ally_dragon_kills},
                                  {"enemyDragonKills", counters.enemy_dragon_kills},
                                  {"baronKills", counters.baron_kills},
                                  {"heraldKills", counters.herald_kills},
                                  {"voidMonsterKills", counters.void_monster_kills}});
    if (window.kind != "objective") return snapshot;

    const std::string_view type = window_type(window.objective_name);
    snapshot.set("objective", window.objective_name);
    snapshot.set("windowType", type);
    snapshot.set("earlyWindow", window.game_time < early_until);
    if (const auto time = time_in(window.id)) {
        // A time that has passed gives 0. With 300 in the id and a game time of 287.66, 12.34
        // seconds are left and 12.3 is told.
        const double left = std::max(*time - window.game_time, 0.0);
        // An objective of no known type has no member of its own: its name stands there already.
        if (std::isfinite(left) && !snapshot.contains(type)) snapshot.set(type, std::round(left * 10) / 10);
    }
    return snapshot;
}

}
