/*
 * Decides whether a recording, its official evidence and a sample belong to the same eligible
 * match, and condenses the evidence into small records with bounded values. Checking a sample runs
 * the check of manifest and evidence first and relies on what that has proved. Collecting the
 * match source is a separate path: it takes ten participants or gives nothing, then runs through
 * the timeline's frames, dropping unusable entries one by one. The lenient readers at the end
 * serve both this code and the search for the focus participant. Nothing is kept between calls.
 */
#include "services/recording/replay/official_truth.hpp"
#include <algorithm>
#include <cmath>
#include <limits>
#include "base/core/json_fields.hpp"
#include "base/game/roles.hpp"
#include "services/recording/lookup/recorded_sessions.hpp"
#include "services/recording/replay/focus_participant.hpp"
#include "services/recording/replay/replay_archive.hpp"
#include "services/sidecar/match_state.hpp"

namespace tarnivel::recording {

namespace {

// Also the highest participant number that is accepted.
constexpr std::size_t players_of_match = 10;
// One day, as is latest_ms in milliseconds. Times beyond it are refused, not cut.
constexpr double longest_match_sec = 86'400;
constexpr std::uint64_t latest_ms = 86'400'000, map_edge = 14'820;

// The binding of a recording

bool has_eligible_length_and_queue(const Json& detail) {
    const auto duration = detail["gameDuration"].as_f64();
    return duration && *duration > 0 && *duration <= longest_match_sec &&
           sidecar::is_classic_queue(detail["queueId"].as_i64());
}

// A player who doesn't say whether he is a bot passes here; a single true is enough to refuse the
// list.
bool may_be_people(const Json& players) {
    return players.items().size() == players_of_match &&
           std::ranges::none_of(players.items(), [](const Json& player) { return player["isBot"].as_bool() == true; });
}

// Here silence isn't enough: each must say false. An empty list would pass, so the number is
// checked elsewhere: may_be_people() does it for the players, check_official_record() for the
// participants.
bool are_surely_people(const Json& players) {
    return players.is_array() &&
           std::ranges::all_of(players.items(), [](const Json& player) { return player["isBot"].as_bool() == false; });
}

// One list with proof is enough. Ten players in the sample without "isBot" pass if the official
// participants all say false.
bool is_played_by_people(const Json& players, const Json& participants) {
    return may_be_people(players) && std::ranges::all_of(players.items(), &Json::is_object) &&
           (are_surely_people(players) || are_surely_people(participants));
}

// What a sample says of the match besides is right, or isn't said.
bool is_null_or(const Json& value, std::optional<std::uint64_t> expected) {
    // Without the test for a number, an unreadable value would equal an expected one that is
    // missing, since two empty optionals are equal.
    return value.is_null() || (value.as_u64() && value.as_u64() == expected);
}

// What happened

struct Place {
    std::uint64_t x = 0, y = 0;
};
// Both coordinates or nothing. The edge itself still counts: 14820 is accepted, 14821 isn't.
std::optional<Place> place_of(const Json& record) {
    const auto x = lenient_u64(record["position"]["x"]), y = lenient_u64(record["position"]["y"]);
    if (!x || !y || *x > map_edge || *y > map_edge) return {};
    return Place{*x, *y};
}

std::optional<std::uint64_t> time_of(const Json& record) {
    const auto time = lenient_u64(record["timestamp"]);
    return time && *time <= latest_ms ? time : std::nullopt;
}

// Cuts to the limit where place_of() and time_of() refuse: a level of 35 becomes 30, and a missing
// one 0.
std::uint64_t count_of(const Json& value, std::uint64_t most = std::numeric_limits<std::uint64_t>::max()) {
    return std::min(lenient_u64(value).value_or(0), most);
}

// 0 stands for an id that is missing or not among the known ones.
std::uint64_t one_of_ids(const Json& value, std::initializer_list<std::uint64_t> known) {
    const auto id = lenient_u64(value);
    return id && std::ranges::find(known, *id) != known.end() ? *id : 0;
}

std::string_view position_of(const Json& participant) {
    // The first key that exists settles it, even if its text is empty or names no role; later ones
    // are then not asked.
    const Json* told = participant.find("teamPosition");
    for (const auto& [holder, key] :
         std::initializer_list<std::pair<const Json*, const char*>>{{&participant["stats"], "teamPosition"},
                                                                    {&participant, "individualPosition"},
                                                                    {&participant["stats"], "individualPosition"},
                                                                    {&participant["timeline"], "lane"}})
        if (!told) told = holder->find(key);
    const MatchRole role = match_role_named(told ? text_of(*told) : "");
    if (role == MatchRole::unknown) return "";
    // The lane alone doesn't tell the two players at the bottom apart. A role such as
    // "DUO_SUPPORT" turns the adc into the support.
    const bool is_support =
        role == MatchRole::adc && ascii_upper(text_of(participant["timeline"]["role"])).contains("SUPPORT");
    return match_role_label(is_support ? MatchRole::support : role);
}

std::optional<Json> participant_record(const Json& participant, std::uint64_t place) {
    // Without a number of its own, the participant gets its place in the list, counted from 1.
    const std::uint64_t id = lenient_u64(participant["participantId"]).value_or(place);
    const std::uint64_t team = one_of_ids(participant["teamId"], {100, 200});
    if (id < 1 || id > players_of_match || !team) return {};
    Json record = Json::object({{"participantId", id},
                                {"teamId", team},
                                {"championName", bounded_text(own_or_in_stats(participant, "championName"), 64)},
                                {"teamPosition", position_of(participant)},
                                {"win", own_or_in_stats(participant, "win").as_bool() == true}});
    for (const char* key : {"championId", "kills", "deaths", "assists"})
        record.set(key, count_of(own_or_in_stats(participant, key)));
    return record;
}

class Timeline {
public:
    explicit Timeline(const Json& frames) {
        constexpr std::size_t most_frames = 200;
        // first() mustn't be asked for more frames than there are, hence the smaller of the two.
        for (const Json& frame : frames.items().first(std::min(frames.items().size(), most_frames))) {
            add_frame(frame);
            for (const Json& event : frame["events"].items()) add_event(event);
        }
    }

    // Filled by the constructor in the order of the frames, then moved out by the caller.
    Json kills = Json::array(), objectives = Json::array(), minutes = Json::array();

private:
    void add_frame(const Json& frame);
    void add_event(const Json& event);
};

void Timeline::add_frame(const Json& frame) {
    std::vector<std::pair<std::uint64_t, Json>> players;
    for (const auto& [key, player] : frame["participantFrames"].members()) {
        auto id = lenient_u64(player["participantId"]);
        // The member's key, such as "3", stands in for a missing number.
        if (!id) id = parse_u64(key);
        const auto place = place_of(player);
        // A player without a usable position is left out of this frame; the others stay.
        if (!id || *id < 1 || *id > players_of_match || !place) continue;
        players.emplace_back(*id,
                             Json::object({{"participantId", *id},
                                           {"x", place->x},
                                           {"y", place->y},
                                           {"level", count_of(player["level"], 30)},
                                           {"totalGold", count_of(player["totalGold"], 1'000'000)},
                                           {"minionsKilled", count_of(player["minionsKilled"], 5000)},
                                           {"jungleMinionsKilled", count_of(player["jungleMinionsKilled"], 5000)}}));
    }
    // Such a frame leaves no record, but the constructor still reads its events.
    if (players.empty()) return;
    // As texts, "10" comes before "2", so the order of the members can't be relied on. Sorting is
    // by number, and equal numbers keep their order.
    std::ranges::stable_sort(players, {}, [](const auto& player) { return player.first; });
    Json records = Json::array();
    for (auto& [id, record] : players) records.push(std::move(record));
    minutes.push(Json::object({{"timestamp", time_of(frame).value_or(0)}, {"participantFrames", std::move(records)}}));
}

void Timeline::add_event(const Json& event) {
    constexpr std::size_t most_kills = 500, most_objectives = 300, most_helpers = 9, longest_text = 32;
    const auto time = time_of(event);
    const auto place = place_of(event);
    const auto type = event["type"].as_text();
    // Time, place and type are required; an event that lacks one leaves no trace.
    if (!time || !place || !type) return;
    // A killer who isn't one of the ten is kept as 0, so the event itself isn't lost.
    Json record = Json::object({{"timestamp", *time},
                                {"killerId", participant_id_in_range(event["killerId"]).value_or(0)},
                                {"x", place->x},
                                {"y", place->y}});
    if (*type == "CHAMPION_KILL") {
        const auto victim = participant_id_in_range(event["victimId"]);
        // Unlike the killer, the victim must be known. Once the list is full, later kills are
        // dropped.
        if (!victim || kills.size() == most_kills) return;
        Json helpers = Json::array();
        for (const Json& helper : event["assistingParticipantIds"].items())
            if (const auto id = participant_id_in_range(helper); id && helpers.size() < most_helpers) helpers.push(*id);
        record.set("victimId", *victim);
        record.set("assistingParticipantIds", std::move(helpers));
        kills.push(std::move(record));
    } else if (one_of(*type, {"BUILDING_KILL", "ELITE_MONSTER_KILL"}) && objectives.size() < most_objectives) {
        // Teams and texts that aren't usable become 0 or empty here, and the objective is still
        // kept.
        record.set("type", *type);
        record.set("killerTeamId", one_of_ids(event["killerTeamId"], {100, 200, 300}));
        record.set("teamId", one_of_ids(event["teamId"], {100, 200}));
        for (const char* key : {"monsterType", "monsterSubType", "buildingType", "laneType", "towerType"})
            record.set(key, bounded_text(event[key], longest_text));
        objectives.push(std::move(record));
    }
}

}

Result<> check_official_record(const Json& manifest, const Json& evidence, std::string_view account_key,
                               std::string_view user_scope_key) {
    const Json& detail = evidence["detail"];
    const auto game_id = manifest["gameId"].as_u64();
    // The number must be above 0 besides being equal: three missing numbers would equal each other
    // as well.
    const bool is_bound = !account_key.empty() && !user_scope_key.empty() &&
                          is_bound_to_player(manifest, account_key, user_scope_key) &&
                          manifest["lifecycleStatus"].as_text() == "finished" &&
                          evidence["schemaVersion"].as_text() == official_archive_schema &&
                          evidence["detailAvailable"].as_bool() == true && !text_of(evidence["detailSource"]).empty() &&
                          is_bound_to_player(evidence, account_key, user_scope_key) && game_id.value_or(0) > 0 &&
                          evidence["gameId"].as_u64() == game_id && detail["gameId"].as_u64() == game_id;
    if (!is_bound) return fail("match_not_bound");

    const Json& participants = detail["participants"];
    // Participants that aren't a list pass here. For a sample, its own roster must then prove that
    // people played.
    if (!has_eligible_length_and_queue(detail) || detail["mapId"].as_u64() != 11 ||
        detail["gameMode"].as_text() != "CLASSIC" || (participants.is_array() && !may_be_people(participants)))
        return fail("match_not_eligible");
    return {};
}

Result<Json> check_recorded_game_binding(const Json& manifest, const Json& evidence, const Json& sample,
                                         std::string_view account_key, std::string_view user_scope_key) {
    // Must come first: the values taken below from game_id and gameDuration without a test are
    // known to exist because this has succeeded.
    TRY(check_official_record(manifest, evidence, account_key, user_scope_key));
    const Json& detail = evidence["detail"];
    const auto game_id = manifest["gameId"].as_u64();
    if (sample["gameId"].as_u64() != game_id) return fail("match_not_bound");
    if (!is_played_by_people(sample.at_pointer("/allGameData/allPlayers"), detail["participants"]))
        return fail("match_not_eligible");
    // The identity may be absent, but what it does say must agree with the evidence.
    const Json& identity = sample.at_pointer("/replayContext/identity");
    if (!is_null_or(identity["gameId"], game_id) || !is_null_or(identity["queueId"], detail["queueId"].as_u64()))
        return fail("match_not_bound");

    // Map, mode and the ten players are written as constants, since the checks above have let
    // nothing else through.
    return Json::object({{"gameId", *game_id},
                         {"durationSeconds", *detail["gameDuration"].as_f64()},
                         {"queueId", detail["queueId"]},
                         {"mapId", 11},
                         {"gameMode", "CLASSIC"},
                         {"players", Json::Items(players_of_match, Json::object({{"isBot", false}}))}});
}

std::optional<Json> collect_telemetry_match_source(const Json& evidence, const Json& sample, std::uint64_t game_id) {
    const Json& detail = evidence["detail"];
    const auto participants = detail["participants"].items();
    if (detail["gameId"].as_u64() != game_id || !has_eligible_length_and_queue(detail) ||
        participants.size() != players_of_match)
        return {};
    Json records = Json::array();
    for (std::size_t i = 0; i < participants.size(); ++i) {
        auto record = participant_record(participants[i], i + 1);
        // One bad participant gives up the whole source, so whoever gets one can count on ten
        // records.
        if (!record) return {};
        records.push(*std::move(record));
    }
    const Json& frames = evidence["timeline"]["frames"];
    Timeline timeline(frames);
    // A missing timeline gives three empty lists, the same as one without usable entries.
    // "timelineAvailable" tells the two apart, as it asks for frames and not for what was taken
    // from them.
    return Json::object({{"schemaVersion", "official_truth_v1"},
                         {"gameId", game_id},
                         {"durationSeconds", *detail["gameDuration"].as_f64()},
                         {"queueId", detail["queueId"]},
                         {"focusParticipantId", resolve_focus_participant_id(detail, sample)},
                         {"participants", std::move(records)},
                         {"timelineAvailable", !frames.items().empty()},
                         {"kills", std::move(timeline.kills)},
                         {"objectives", std::move(timeline.objectives)},
                         {"minuteFrames", std::move(timeline.minutes)}});
}

std::optional<std::uint64_t> lenient_u64(const Json& value) {
    // This is 2 to the power of 64, which a double holds exactly; the largest 64-bit number, one
    // less, it can't hold.
    constexpr double beyond = 18'446'744'073'709'551'616.0;  // the first that doesn't fit
    if (const auto whole = value.as_u64()) return whole;
    const auto real = value.as_f64();
    // Negative numbers are refused before rounding, so -0.4 gives nothing and not 0.
    if (!real || *real < 0 || *real > beyond) return {};
    // Rounds to the nearest: 2.4 gives 2, and 3.5 gives 4.
    const double rounded = std::round(*real);
    // A value of exactly 2 to the power of 64 gets this far and becomes the largest number.
    // Casting it would be undefined behaviour.
    return rounded >= beyond ? std::numeric_limits<std::uint64_t>::max() : static_cast<std::uint64_t>(rounded);
}

std::optional<std::uint64_t> participant_id_in_range(const Json& value) {
    const auto id = lenient_u64(value);
    return id && *id >= 1 && *id <= players_of_match ? id : std::nullopt;
}

std::string bounded_text(const Json& value, std::size_t longest) {
    const std::string_view text = trim(text_of(value));
    // Too long a text is refused, not cut: with a limit of 32, one of 33 bytes gives "". The
    // length 2 is needed because a view made from the bare literal would end before the zero byte,
    // and that byte would no longer be looked for.
    const bool is_plain = text.size() <= longest && text.find_first_of(std::string_view("#\0", 2)) == text.npos;
    return is_plain ? std::string(text) : "";
}

const Json& own_or_in_stats(const Json& participant, std::string_view key) {
    // A member of its own wins whatever it holds. The result refers into the participant, which
    // must outlive it.
    const Json* own = participant.find(key);
    return own ? *own : participant["stats"][key];
}

}
