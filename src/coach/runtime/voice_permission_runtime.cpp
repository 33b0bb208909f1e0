#include "coach/runtime/voice_permission_runtime.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

void observe_game_clock(GameClock&, std::optional<std::int64_t>, const Json&) {
    missing<"coach: permission to speak">();
}
bool game_still_loading(const GameClock&, std::string_view, std::optional<std::int64_t>) {
    return missing<"coach: permission to speak", bool>();
}
bool route_voice_lease_action(const CoachServices&, GuardedLiveState&, std::string_view, const Json&) {
    return missing<"coach: permission to speak", bool>();
}
bool arbitrate_live_question_voice(const CoachServices&, GuardedLiveState&, const Json&) {
    return missing<"coach: permission to speak", bool>();
}
bool renew_voice_lease(const CoachServices&, GuardedLiveState&, const Json&) {
    return missing<"coach: permission to speak", bool>();
}
std::optional<std::string> voice_surface_check(const CoachServices&, GuardedLiveState&, const Json&) {
    missing<"coach: permission to speak">();
    return "not_available";
}
bool voice_allowed_for_current_game(const CoachServices&, const GuardedLiveState&) {
    return missing<"coach: permission to speak", bool>();
}
MayhemVoice voice_permission_for_game(const CoachServices&, const GuardedLiveState&, std::string_view) {
    return missing<"coach: permission to speak", MayhemVoice>();
}
std::string current_game_id_text(const bridge::BridgeState&) {
    return missing<"coach: permission to speak", std::string>();
}

}
