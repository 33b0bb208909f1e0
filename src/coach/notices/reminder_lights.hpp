#pragma once
#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>
#include "base/game/live_match.hpp"

// A coloured light with a word or two over the match. A jungler's reminders switch it on for a call; laners see whether
// now is a good moment to go home. The best light is shown, and the pages are told of every change.
namespace tarnivel::coach {

struct ReminderLightState {
    struct Light {
        Json light;  // "reminder_light_v1"
        std::uint8_t priority = 0;
        Json call;  // the jungler's call that it is about; null without one
    };
    std::map<std::string, Light, std::less<>> lights;  // by where they come from
    Json current;                                      // the one on display; null without one
};

void reminder_light_from_rule(ReminderLightState& state, std::string_view role, const Json& notice, bool is_english,
                              std::uint64_t now_ms);

struct LightMoment {
    std::string_view game_id, role;
    bool enabled = false;
    std::uint64_t now_ms = 0;
};
struct LaneRecallView {
    const LiveMatch& match;
    bool is_dead = false, is_home = false;
    double game_time = 0;
    bool is_english = false;
};
// Whether the next minion wave is lost by going home now. Who is there, or has no gold for anything, isn't told.
void update_lane_recall_light(ReminderLightState& state, const LightMoment& moment, const LaneRecallView& view);

// What the pages must be told: the light to show, and the one to take away.
std::vector<Json> evaluate_reminder_light(ReminderLightState& state, const LightMoment& moment,
                                          const Json& jungle_call);
std::vector<Json> clear_reminder_lights(ReminderLightState& state, std::uint64_t now_ms);

}
