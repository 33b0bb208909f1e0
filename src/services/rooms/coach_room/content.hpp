#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include "base/core/json.hpp"
#include "base/game/game_phase.hpp"

namespace tarnivel::rooms {

// What the player's phone shows: kept up to date whether or not it looks, so that it has all of it at once.
struct CoachRoomContent {
    std::string status = "active";  // or "ended"
    GamePhase last_phase = GamePhase::none;
    Json match = Json::object({{"phase", "None"}});
    Json strategy = Json::object(), quest = Json::object(), mainline = Json::object();
    bool has_plan = false;  // for the mainline; else the selected task stands in
    Json plan_generation;   // of the match and line-up that the plan is for
    Json guidance, guidance_light, quest_light;
    std::string guidance_reminder;                    // whose text that is, where it is a reminder's
    std::uint64_t revision = 0, urgent_revision = 0;  // an urgent change doesn't wait for the next one
    std::uint64_t updated_at = 0;
    std::uint64_t matches = 0;
    bool in_game = false;

    bool has_ended() const { return status == "ended"; }
};

void empty_coach_room(CoachRoomContent& content, GamePhase phase);  // for the next match

// A new champion select empties everything, and the lobby after a match ends it. True when something changed.
bool apply_coach_room_phase(CoachRoomContent& content, GamePhase phase);

// The phase, role and hero that a document about the client or the draft tells.
Json build_match_context(const Json& payload);
Json merge_match_context(const Json& match, const Json& news);

bool replace_if_changed(Json& stored, Json value);
enum class Urgency { plain, urgent };
std::uint64_t bump_coach_room_revision(CoachRoomContent& content, Urgency urgency, std::uint64_t now_ms);

Json coach_room_public_record(const CoachRoomContent& content);

}
