#pragma once
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>
#include "base/core/json_fields.hpp"
#include "base/core/result.hpp"
#include "base/game/map_geometry.hpp"

// Readers for the official timeline of a finished match: one frame a minute with all players, and the events between.
// Sources name the same member differently; the first name that is there decides, even over a null.
namespace tarnivel {

inline const Keys event_type_keys = {"type", "eventType", "event_type", "eventName", "name"};
inline const Keys killer_keys = {"killerId", "killerID", "killer_id", "killerParticipantId"};
inline const Keys victim_keys = {"victimId", "victimID", "victim_id", "victimParticipantId"};
inline const Keys assist_keys = {"assistingParticipantIds", "assisting_participant_ids", "assistIds", "assist_ids"};
inline const Keys team_keys = {"teamId", "teamID", "team_id"};

// Players and teams are known by their ids; what isn't there or can't be read is 0.
std::int64_t timeline_json_int(const Json& value);
std::int64_t timeline_int_by_keys(const Json& object, Keys keys);

std::string timeline_event_type(const Json& event);  // "CHAMPION_KILL" and the like, however it was spelled
std::vector<std::int64_t> timeline_assist_ids(const Json& event);

// Seconds, also from milliseconds; 0 when unknown. Only an event without a time of its own has its frame's, which comes
// at the end of a minute, with all that happened in it.
double normalize_game_time(const Json& value);
double timeline_event_time(const Json& frame, const Json& event);

struct ParticipantInfo {
    std::string_view role;  // "top" … "support"; empty when unknown
    std::string position;   // as the match calls it, in lower case
    std::int64_t team_id = 0;
    double kills = 0;
};
using ParticipantMap = std::unordered_map<std::int64_t, ParticipantInfo>;
ParticipantMap timeline_participant_map(const Json& detail);

// The player that an analysis is about: the one that the id names, or with an id of 0 the one with this account.
struct TimelineFocus {
    std::string_view puuid;
    std::int64_t participant_id = 0;
};

// What every analysis of one player begins with. Where the documents don't allow it, the record that says so; the
// source of the timeline is only passed on to it.
struct FocusPlayer {
    std::int64_t id = 0;
    std::int64_t team = 0;
    ParticipantMap players;  // all of the match
};
std::expected<FocusPlayer, Json> resolve_focus_player(const Json& detail, const Json& timeline, TimelineFocus focus,
                                                      std::string_view source);
Json unavailable_timeline(std::string_view reason, std::string_view source);

std::int64_t resolve_lane_opponent(const Json& detail, const FocusPlayer& focus);

// The frame nearest to a full minute, as frames come some milliseconds to seconds after theirs; null when none has a
// time. Then one player's part of it, or null.
const Json& timeline_frame_at(std::span<const Json> frames, double game_time);
const Json& timeline_participant_frame(const Json& frame, std::int64_t participant);
std::optional<double> frame_total_cs(const Json& participant_frame);
std::optional<double> frame_damage_taken(const Json& participant_frame);

struct ChampionKill {
    double time = 0;
    std::int64_t killer = 0;  // 0 for minions and towers
    std::int64_t victim = 0;
    std::int64_t killer_team = 0, victim_team = 0;
    std::vector<std::int64_t> assists;
    std::optional<MapPoint> position;

    bool is_taken_by(std::int64_t participant) const;  // as killer or assistant
};
std::vector<ChampionKill> timeline_champion_kills(const Json& timeline, const ParticipantMap& players);  // by time

}
