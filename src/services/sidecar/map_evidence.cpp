/*
 * Turns one observation of the sidecar into a single JSON record, reading the line-up beside it to
 * tell the teams apart. The one entry point settles the camera's lane first, then has helpers
 * build the parts: icons on the minimap, minion counts, health estimates and the teammates' HUD.
 * No state is kept between calls, so a record depends on nothing but its arguments. Several parts
 * are stored under both a snake_case and a camelCase key, and a change to one spelling has to
 * reach the other. Parts that couldn't be read stay in the record as null.
 */
#include "services/sidecar/map_evidence.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/game/player_champion.hpp"
#include "services/evidence/surely_seen.hpp"
#include "services/sidecar/frame_binding.hpp"
#include "services/sidecar/hero_health.hpp"
#include "services/sidecar/lane_pressure.hpp"
#include "services/sidecar/minimap_champions.hpp"
#include "services/sidecar/minimap_waves.hpp"
#include "services/sidecar/observation_values.hpp"
#include "services/sidecar/teammate_hud.hpp"

namespace tarnivel::sidecar {

namespace {

constexpr std::string_view on_minimap = "pixels within detected minimap crop", on_screen = "screen pixels";

// What the numbers mean and how far they can be trusted, for who reads the record without this program
Json coordinate_semantics() {
    return Json::object(
        {{"minimap_point", on_minimap},
         {"screen_anchor", on_screen},
         {"game_coord", "LoL map coordinates, x/y in 0..14820 with y converted from minimap top-left origin"},
         {"lane_region", "top/mid/bot/unknown from lane-region projection"}});
}

// The map size stands here as a number and in the text of coordinate_semantics as a range; the two
// have to change together.
Json coordinate_system() {
    return Json::object(
        {{"minimap_point", on_minimap},
         {"screen_anchor", on_screen},
         {"game_coord", Json::object({{"map_size", 14820},
                                      {"origin", "bottom-left after y conversion from minimap image space"},
                                      {"units", "League of Legends map coordinates"}})}});
}

// Describes the rules to the reader and enforces none of them. The minimum confidence comes from
// the shared constant, so a change there shows in the record too.
Json policy() {
    return Json::object({{"degraded_frames_do_not_update_stable_state", true},
                         {"lane_minion_counts_min_confidence", evidence::surely_seen},
                         {"camera_view_source", "minimap_camera_box_preferred"},
                         {"hero_health_estimates", "soft_signal_only_until_validated"},
                         {"teammate_hud", "soft_signal_role_bound_from_minimap_anchored_hud"},
                         {"minimap_champion_team", "joined from current LCU lineup when champion key is available"}});
}

// A champion on both sides is on neither.
void add_player(ChampionTeams& teams, const Json& player, std::string_view team) {
    const std::string champion = lineup_champion_key(player);
    if (champion.empty()) return;
    // emplace leaves an earlier entry alone. The same champion listed again for the same team
    // changes nothing, while ally followed by enemy gives "unknown". That sticks, because neither
    // team's name equals "unknown" when a later list is added.
    const auto [known, is_new] = teams.emplace(champion, team);
    if (!is_new && known->second != team) known->second = "unknown";
}

ChampionTeams teams_in(const Json& lineup) {
    ChampionTeams teams;
    // The same player can stand in several of these lists, and any of them may be missing, so all
    // are read into one table and add_player copes with the repeats.
    const auto add_side = [&](std::string_view team, Keys lists, Keys lanes, std::string_view own) {
        for (std::string_view key : lists)
            for (const Json& player : lineup[key].items()) add_player(teams, player, team);
        // These are objects with the lane as key, not arrays, hence members() instead of items().
        // The lane itself isn't needed here.
        for (std::string_view key : lanes)
            for (const auto& [lane, player] : lineup[key].members()) add_player(teams, player, team);
        add_player(teams, lineup[own], team);
        for (const Json& player : lineup["matchContext"]["teams"][team].items()) add_player(teams, player, team);
    };
    add_side("ally", {"myTeam", "allyTeam"}, {"myLaneAssignments", "allyLaneAssignments"}, "myHero");
    add_side("enemy", {"enemyTeam", "theirTeam"}, {"enemyLaneAssignments", "theirLaneAssignments"}, "enemyHero");
    return teams;
}

Json champions_on_minimap(const Json& observation, const Json& lineup, const Json& frame_age) {
    const Json* icons = nullptr;
    // The first key that holds an array wins, even if that array is empty; the two lists are not
    // merged.
    for (std::string_view key : {"minimap_champions", "minimap_positions"})
        if (!icons && observation[key].is_array()) icons = &observation[key];
    // Null means that the minimap wasn't read. A minimap without a list of icons still gives a
    // record, with a champion count of 0.
    if (!icons && observation["minimap"].is_null()) return {};

    const ChampionTeams teams = teams_in(lineup);
    Json champions = Json::array(), by_team = Json::object();
    for (const Json& icon : icons ? icons->items() : std::span<const Json>()) {
        Json entry = minimap_champion_entry(icon, teams);
        if (entry.is_null()) continue;
        const std::string_view team = text_of(entry["team"]);
        // A team seen for the first time has no number yet and starts from 0, so ally, ally, enemy
        // gives ally 2 and enemy 1. A team without icons gets no key at all. This has to come
        // before the entry, which holds the team's text, is moved away.
        by_team.set(team, by_team[team].as_u64().value_or(0) + 1);
        champions.push(std::move(entry));
    }
    // The members are built in the order written: the count and the copy for "positions" have to
    // stand before the move into "champions", or they would read an emptied list.
    return Json::object({{"source", "minimap_yolo_sidecar"},
                         {"frame_age_ms", frame_age},
                         {"minimap", observation["minimap"]},
                         {"champion_count", champions.size()},
                         {"counts_by_team", std::move(by_team)},
                         {"positions", champions},
                         {"champions", std::move(champions)},
                         {"coordinate_system", coordinate_system()}});
}

Json minion_counts(const Json& observation) {
    std::uint64_t allies = 0, enemies = 0;
    const auto minions = observation["minions"].items();
    for (const Json& minion : minions) {
        const std::string_view team = sidecar_team_text(text_of(minion["team"]));
        allies += team == "ally";
        enemies += team == "enemy";
    }
    // Whatever is on neither side is unknown, so the three add up to the length of the list: 7
    // minions with 3 allies and 2 enemies leave 2.
    return Json::object({{"ally", allies}, {"enemy", enemies}, {"unknown", minions.size() - allies - enemies}});
}

Json health_estimates(const Json& observation, std::string_view self_champion, std::uint64_t now_ms) {
    const std::string own_id = check_self_identity_binding(observation, self_champion, now_ms).value_or("");
    // Starts as null and becomes a list with the first push, so a frame without heroes gives null
    // and not an empty list.
    Json estimates;
    for (const Json& hero : observation["heroes"].items())
        estimates.push(hero_health_estimate(hero, {own_id, self_champion}, observation, now_ms));
    return estimates;
}

// Asks the observation itself first, then the camera view, then the view's "semantic" part. The
// result is empty if none of them names a lane.
std::string_view camera_lane(const Json& observation, const Json& view) {
    const auto lane_in = [](const Json& record, Keys keys) -> std::string_view {
        // A key with an unknown lane doesn't end the search; the next key still gets its turn.
        for (std::string_view key : keys)
            if (const std::string_view lane = sidecar_lane_text(text_of(record[key])); lane != "unknown") return lane;
        return {};
    };
    std::string_view lane = lane_in(observation, {"camera_lane", "cameraLane"});
    if (lane.empty()) lane = lane_in(view, {"camera_lane", "cameraLane", "current_lane", "currentLane", "lane"});
    if (lane.empty()) lane = lane_in(view["semantic"], {"lane_code", "laneCode", "lane_tag", "laneTag"});
    return lane;
}

}

Json sidecar_map_evidence(const SeenFrame& frame, std::string_view self_champion, const Json& lineup) {
    const auto& [observation, captured_at_ms, now_ms] = frame;
    // Degraded has to be exactly true. A frame that doesn't say is read as a good one.
    if (observation["degraded"].as_bool() == true) return {};
    // Without a capture time the age is null and not 0, which would pass for a brand-new frame.
    const auto age = captured_at_ms ? std::optional(ms_since(*captured_at_ms, now_ms)) : std::nullopt;

    const Json* told_view = first_member(observation, {"camera_view", "cameraView"});
    // A copy, because the lane is written into it below and the observation must stay as it came.
    Json view = told_view ? *told_view : Json();
    const std::string_view lane = camera_lane(observation, view);
    if (!lane.empty()) {
        // If just the lane is known, a small view is made up to carry it, and its status says that
        // there is nothing more.
        if (view.is_null()) view = Json::object({{"source", "ostrel_state_camera_lane"}, {"status", "lane_only"}});
        // The lane found overwrites all five spellings, so they can't contradict each other. A
        // view that is neither null nor an object is passed on as it came.
        if (view.is_object())
            for (std::string_view key : {"lane", "current_lane", "currentLane", "camera_lane", "cameraLane"})
                view.set(key, lane);
    }
    const Json seen_lane = lane.empty() ? Json() : Json(lane);
    TeammateHud teammates = bind_teammate_hud(observation, lineup, self_champion);
    Json on_map = champions_on_minimap(observation, lineup, age);

    // Order matters here: for each pair of spellings the copy comes first and the move second, and
    // the two minimap lists are taken out of on_map before it is moved as a whole. If on_map is
    // null, these lists are null too.
    Json record = Json::object({{"source", "ostrel_sidecar"},
                                {"selfIdentityBinding", observation["self_identity_binding"]},
                                {"frame_age_ms", age},
                                {"camera_view", view},
                                {"cameraView", std::move(view)},
                                {"camera_lane", seen_lane},
                                {"cameraLane", seen_lane},
                                {"lane_minion_counts", sidecar_lane_pressure(observation, captured_at_ms, now_ms)},
                                {"minimap_waves", read_minimap_waves(observation, age)},
                                {"visible_minion_counts", minion_counts(observation)},
                                {"hero_health_estimates", health_estimates(observation, self_champion, now_ms)},
                                {"teammate_hud", teammates.hud},
                                {"teammateHud", std::move(teammates.hud)},
                                {"champion_state", teammates.champion_state},
                                {"championState", std::move(teammates.champion_state)},
                                {"minimap_champions", on_map["champions"]},
                                {"minimap_positions", on_map["positions"]},
                                {"map_position_evidence", std::move(on_map)},
                                {"coordinate_semantics", coordinate_semantics()},
                                {"policy", policy()}});
    // Passed on unread; what the observation lacks becomes null.
    for (std::string_view copied :
         {"capturedAtMs", "captureStartedAtMs", "matchContext", "screenMidContactBlueProgress",
          "screenMidContactHeldMs", "minimap", "turret_plates"})
        record.set(copied, observation[copied]);
    // Unlike the keys above, this one is left out altogether when the observation doesn't have it.
    if (const Json* region = observation.find("roi")) record.set("roi", *region);
    return record;
}

}
