#include "coach/reminders/conditions/flash_down.hpp"

namespace tarnivel::coach {

namespace {

// The game's own time where it is known: it stands still in a pause.
std::optional<double> remaining_seconds(const Json& timer, std::optional<double> game_time, std::uint64_t now_ms) {
    if (const auto expires = timer["expiresAtGameTime"].as_f64(); expires && game_time) return *expires - *game_time;
    const auto expires_ms = timer["expiresAtMs"].as_u64();
    if (!expires_ms) return {};
    return (static_cast<double>(*expires_ms) - static_cast<double>(now_ms)) / 1000;
}

}

std::optional<Json> evaluate_flash_down(const Json& condition, const Json& flash_timers, std::string_view own_role,
                                        std::optional<double> game_time, std::uint64_t now_ms) {
    const auto position = condition["position"].as_text();
    if (!position) return {};
    const std::string_view role = position == "self" ? own_role : *position;
    for (const Json& timer : flash_timers["timers"].items()) {
        if (role != "any" && timer["role"].as_text() != role) continue;
        const auto remaining = remaining_seconds(timer, game_time, now_ms);
        if (!remaining || !(*remaining > 0)) continue;
        return Json::object(
            {{"flash_in", *remaining}, {"position", timer["role"]}, {"flash_champion", timer["champion"]}});
    }
    return {};
}

}
