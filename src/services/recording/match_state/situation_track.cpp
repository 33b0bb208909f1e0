/*
 * Joins a minimap track with the roster of a review, so that champion names become participant
 * ids. attach_situation_track first checks that the samples and the track are of the same match,
 * then builds the champion table and turns the rows of each segment into runs. Track gathers the
 * runs of all segments and whether there was a point in them. The payload is changed only at the
 * very end, once there is a point and the result fits.
 */
#include "services/recording/match_state/situation_track.hpp"
#include <algorithm>
#include <map>
#include "base/core/json_fields.hpp"
#include "base/core/json_size.hpp"
#include "services/recording/match_state/sample_readers.hpp"

namespace tarnivel::recording {

namespace {

constexpr const char* samples_key = "match_state_samples_v1";

struct Participant {
    std::int64_t id = 0;
    bool is_ally = false, is_ambiguous = false;
};
using Champions = std::map<std::string, Participant>;

Champions champions_of(const Json& roster) {
    Champions champions;
    for (const Json& entry : roster.items()) {
        const auto id = sample_participant_id(entry);
        const auto champion = entry["champion"].as_text();
        if (!id || !champion) continue;
        const auto [found, is_new] =
            champions.try_emplace(ascii_lower(*champion), Participant{*id, text_of(entry["team"]) == "ALLY"});
        // A name met again keeps its first entry but is marked, so that points of a champion
        // played by two participants are given to neither.
        found->second.is_ambiguous |= !is_new;
    }
    return champions;
}

enum class RowKind : std::uint64_t { everybody = 1, allies_only = 2 };

Json points_of(const Json& row, const Json& settled, const Champions& champions) {
    Json points = Json::array();
    const auto kind = row[1].as_u64();
    const bool allies_only = kind == static_cast<std::uint64_t>(RowKind::allies_only);
    // A row of an unknown kind yields no points, yet its time stays in the run with an empty list.
    if (!allies_only && kind != static_cast<std::uint64_t>(RowKind::everybody)) return points;
    const auto named = [](const Json& name) { return [&name](const Json& point) { return point[0] == name; }; };
    for (const Json& point : row[3].items()) {
        const Json& name = point[0];
        const auto participant = name.is_text() ? champions.find(ascii_lower(text_of(name))) : champions.end();
        if (participant == champions.end() || participant->second.is_ambiguous) continue;
        // Dropped are enemies in a row for allies only, names that stand more than once in the
        // row, and names found in row[4] or among the settled places.
        const bool is_left_out =
            (allies_only && !participant->second.is_ally) || std::ranges::count_if(row[3].items(), named(name)) != 1 ||
            std::ranges::count(row[4].items(), name) != 0 ||
            std::ranges::any_of(settled.items(), [&](const Json& place) { return place["champion"] == name; });
        if (!is_left_out) points.push(Json::array({participant->second.id, point[1], point[2], point[3]}));
    }
    return points;
}

struct Track {
    Json runs = Json::array();
    bool has_points = false;
};

void add_segment(const Json& segment, const Champions& champions, Track& track) {
    Json run = Json::array();
    std::optional<std::uint64_t> run_key;
    const auto close = [&] {
        if (!std::as_const(run).empty()) track.runs.push(std::exchange(run, Json::array()));
    };
    for (const Json& row : segment["frames"].items()) {
        const auto time = row[0].as_u64();
        if (!time) continue;
        // A run ends when row[2] changes: 7, 7, 8 give one run of two rows and one of a single
        // row. A missing key counts as a value of its own. For the first row close() finds nothing
        // to push.
        if (const auto key = row[2].as_u64(); std::exchange(run_key, key) != key) close();
        // Settled places are filed under the time as text, so the row at 65000 looks under
        // "65000".
        Json points = points_of(row, segment["settled"][std::to_string(*time)]["positions"], champions);
        track.has_points |= !std::as_const(points).empty();
        run.push(Json::array({*time, std::move(points)}));
    }
    // The last run has no change of key after it that would close it.
    close();
}

}

void attach_situation_track(Json& payload, std::int64_t game_id, const Json& source, std::size_t room) {
    const Json& read = payload;
    const Json& roster = read["core"]["match"]["roster"]["players"];
    if (read[samples_key]["available"].as_bool() != true || read[samples_key]["game_id"].as_i64() != game_id ||
        text_of(source["schemaVersion"]) != "review_minimap_track_v1" || source["gameId"].as_i64() != game_id ||
        !roster.is_array())
        return;
    const Champions champions = champions_of(roster);
    Track track;
    for (const Json& segment : source["segments"].items()) add_segment(segment, champions, track);
    if (!track.has_points) return;

    Json added = Json::object({{"minimap_track", std::move(track.runs)}});
    // The text has two braces that the samples already have, but needs a comma before it, hence
    // one byte less. A track of 100 bytes measures 118 here and adds 117.
    if (json_text_size(added) - 1 > room) return;
    payload.member(samples_key).set("minimap_track", std::move(added.member("minimap_track")));
}

}
