#pragma once
#include <string_view>
#include "base/core/json.hpp"

// Where the facts of a decision come from and how far they can be trusted, in one record that goes with it.
namespace tarnivel::evidence {

// What is known at the moment of a decision; null where there is nothing
struct RuntimeAuthorityInput {
    static inline const Json none;

    std::string_view role, champion, team;
    double game_time = 0;
    std::string_view camera_lane;  // empty where none is known
    std::string_view camera_source = "ostrel_camera_box";

    const Json& client_context = none;  // with the match context, both teams and their lanes
    const Json& visual_evidence = none;
    const Json& lane_pressure = none;
    const Json& objectives = none;
    const Json& visual_model = none;
    const Json& jungle_evidence = none;
    const Json& champions = none;
    const Json& runes = none;
    const Json& enemy_jungle_tracking = none;
    const Json& jungle_live_state = none;
    const Json& jungle_live_verdict = none;
    const Json& team_power = none;
    const Json& status = none;
};

// "runtime_authority_frame_v1"
Json build_runtime_authority_summary(const RuntimeAuthorityInput& input);

// Puts the frame beside a status, and its id into all that the status says: whoever has only a part knows the frame.
void attach_runtime_authority_frame(Json& payload, const Json& frame);

}
