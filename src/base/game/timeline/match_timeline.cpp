#include "base/game/timeline/match_timeline.hpp"
#include <algorithm>
#include <cmath>
#include <limits>
#include "base/game/match_fields.hpp"
#include "base/game/roles.hpp"

namespace tarnivel {

namespace {

const Keys event_time_keys = {"timestamp", "time", "t", "eventTime"};
constexpr double longest_game = 10000;  // seconds; a larger time is in milliseconds

// The id in the first record whose account, under the pointer, is this one.
std::int64_t participant_of_account(const Json& records, std::string_view pointer, std::string_view puuid) {
    for (const Json& record : records.items())
        if (ascii_equal(json_id_text(record.at_pointer(pointer)), puuid))
            return timeline_json_int(record["participantId"]);
    return 0;
}

// The other team's only player in this place; 0 where there are several.
template <class Place>
std::int64_t only_opponent(const Json& detail, const FocusPlayer& focus, Place ParticipantInfo::*place,
                           const Place& wanted) {
    if (wanted.empty()) return 0;
    std::int64_t found = 0;
    for (const Json& participant : detail["participants"].items()) {
        const std::int64_t id = timeline_json_int(participant["participantId"]);
        const auto other = focus.players.find(id);
        if (other == focus.players.end() || id == focus.id || other->second.team_id == focus.team ||
            other->second.*place != wanted)
            continue;
        if (found) return 0;
        found = id;
    }
    return found;
}

std::int64_t team_of(const ParticipantMap& players, std::int64_t participant) {
    const auto found = players.find(participant);
    return found == players.end() ? 0 : found->second.team_id;
}

std::optional<std::int64_t> resolve_focus_participant(const Json& detail, TimelineFocus focus) {
    if (focus.participant_id > 0) return focus.participant_id;
    const Json& participants = detail["participants"];
    if (const std::string_view puuid = trim(focus.puuid); !puuid.empty()) {
        if (auto id = participant_of_account(detail["participantIdentities"], "/player/puuid", puuid); id > 0)
            return id;
        if (auto id = participant_of_account(participants, "/puuid", puuid); id > 0) return id;
    }
    return positive(participants.items().size() == 1 ? timeline_json_int(participants[0]["participantId"]) : 0);
}

std::optional<MapPoint> event_position(const Json& event) {
    const auto x = json_finite_f64(event["position"]["x"]), y = json_finite_f64(event["position"]["y"]);
    if (!x || !y || (*x == 0 && *y == 0)) return {};
    return MapPoint{*x, *y};
}

}

std::int64_t timeline_json_int(const Json& value) { return json_i64_rounded(value).value_or(0); }

std::int64_t timeline_int_by_keys(const Json& object, Keys keys) {
    return timeline_json_int(first_present_key(object, keys));
}

std::string timeline_event_type(const Json& event) {
    std::string type;
    for (char c : json_id_text(first_present_key(event, event_type_keys)))
        if (is_ascii_letter(static_cast<unsigned char>(c)) || is_ascii_digit(static_cast<unsigned char>(c))) type += c;
    type = ascii_upper(type);
    if (type == "CHAMPIONKILL") return "CHAMPION_KILL";
    if (type == "ELITEMONSTERKILL") return "ELITE_MONSTER_KILL";
    if (type == "BUILDINGKILL") return "BUILDING_KILL";
    return type;
}

std::vector<std::int64_t> timeline_assist_ids(const Json& event) {
    std::vector<std::int64_t> ids;
    for (const Json& each : first_present_key(event, assist_keys).items())
        if (const std::int64_t id = timeline_json_int(each); id > 0) ids.push_back(id);
    return ids;
}

double normalize_game_time(const Json& value) {
    const double time = json_finite_f64(value).value_or(0);
    if (time <= 0) return 0;
    return time > longest_game ? time / 1000 : time;
}

// The milliseconds of a match's first ten seconds could be seconds as well; those of their frame tell.
double timeline_event_time(const Json& frame, const Json& event) {
    const auto is_in_ms = [](const Json& time) { return json_finite_f64(time).value_or(0) > longest_game; };
    const Json &time = first_present_key(event, event_time_keys), &end = frame["timestamp"];
    const double own = normalize_game_time(time);
    if (own <= 0) return normalize_game_time(end);
    return is_in_ms(end) && !is_in_ms(time) ? own / 1000 : own;
}

ParticipantMap timeline_participant_map(const Json& detail) {
    ParticipantMap players;
    for (const Json& participant : detail["participants"].items()) {
        const std::int64_t id = timeline_json_int(participant["participantId"]);
        if (id < 1) continue;
        players.insert_or_assign(id, ParticipantInfo{
                                         .role = participant_role_key(participant).value_or(""),
                                         .position = participant_role_from_match_detail(participant),
                                         .team_id = timeline_json_int(participant_stat(participant, "teamId")),
                                         .kills = json_finite_f64(stat_or_own(participant, "kills")).value_or(0),
                                     });
    }
    return players;
}

std::expected<FocusPlayer, Json> resolve_focus_player(const Json& detail, const Json& timeline, TimelineFocus focus,
                                                      std::string_view source) {
    if (!timeline["frames"].is_array()) return std::unexpected(unavailable_timeline("timeline_unavailable", source));
    const auto id = resolve_focus_participant(detail, focus);
    if (!id) {
        Json record = unavailable_timeline("participant_mapping_unavailable", source);
        record.set("participantId", nullptr);
        return std::unexpected(std::move(record));
    }
    FocusPlayer player{.id = *id, .players = timeline_participant_map(detail)};
    player.team = player.players.contains(*id) ? team_of(player.players, *id) : timeline_json_int(detail["teamId"]);
    return player;
}

Json unavailable_timeline(std::string_view reason, std::string_view source) {
    return Json::object({{"available", false}, {"reason", reason}, {"source", source}});
}

std::int64_t resolve_lane_opponent(const Json& detail, const FocusPlayer& focus) {
    const auto self = focus.players.find(focus.id);
    if (self == focus.players.end()) return 0;
    const auto by_role = [&](std::string_view role) {
        return only_opponent(detail, focus, &ParticipantInfo::role, role);
    };
    if (const std::int64_t opponent = by_role(self->second.role)) return opponent;
    const std::int64_t candidate = only_opponent(detail, focus, &ParticipantInfo::position, self->second.position);
    if (!candidate) return 0;
    // What a match calls the position can stand for two roles, so the role of that player has the last word.
    const std::int64_t opponent = by_role(focus.players.at(candidate).role);
    return opponent ? opponent : candidate;
}

const Json& timeline_frame_at(std::span<const Json> frames, double game_time) {
    static const Json none;
    const Json* nearest = nullptr;
    double smallest_distance = std::numeric_limits<double>::infinity();
    for (const Json& frame : frames) {
        const double time = normalize_game_time(frame["timestamp"]);
        if (time <= 0) continue;
        const double away = std::abs(time - game_time);
        if (away < smallest_distance || (away == smallest_distance && time <= game_time)) {
            nearest = &frame;
            smallest_distance = away;
        }
    }
    return nearest ? *nearest : none;
}

const Json& timeline_participant_frame(const Json& frame, std::int64_t participant) {
    static const Json none;
    if (participant < 1) return none;
    const Json& players = frame["participantFrames"];
    for (const Json& each : players.items())
        if (timeline_int_by_keys(each, {"participantId", "participant_id"}) == participant) return each;
    const std::string id = std::to_string(participant);
    return first_present_key(players, {id, "participant" + id});
}

std::optional<double> frame_total_cs(const Json& participant_frame) {
    const auto minions = json_finite_f64(participant_frame["minionsKilled"]);
    const auto monsters = json_finite_f64(participant_frame["jungleMinionsKilled"]);
    if (!minions && !monsters) return {};
    return minions.value_or(0) + monsters.value_or(0);
}

std::optional<double> frame_damage_taken(const Json& participant_frame) {
    const auto direct = json_finite_f64(first_present_key(participant_frame, {"totalDamageTaken", "damageTaken"}));
    return direct ? direct : json_finite_f64(participant_frame["damageStats"]["totalDamageTaken"]);
}

bool ChampionKill::is_taken_by(std::int64_t participant) const {
    return killer == participant || std::ranges::find(assists, participant) != assists.end();
}

std::vector<ChampionKill> timeline_champion_kills(const Json& timeline, const ParticipantMap& players) {
    std::vector<ChampionKill> kills;
    for (const Json& frame : timeline["frames"].items()) {
        for (const Json& event : frame["events"].items()) {
            if (timeline_event_type(event) != "CHAMPION_KILL") continue;
            const std::int64_t killer = timeline_int_by_keys(event, killer_keys);
            const std::int64_t victim = timeline_int_by_keys(event, victim_keys);
            if (victim < 1) continue;
            kills.push_back({
                .time = timeline_event_time(frame, event),
                .killer = killer,
                .victim = victim,
                .killer_team = team_of(players, killer),
                .victim_team = team_of(players, victim),
                .assists = timeline_assist_ids(event),
                .position = event_position(event),
            });
        }
    }
    std::ranges::stable_sort(kills, {}, &ChampionKill::time);
    return kills;
}

}
