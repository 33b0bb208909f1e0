/*
 * Turns the JSON of a finished match and its timeline into values that measurements can read. The
 * constructor picks out the player's record and gathers the events of all frames once, in order of
 * time; later questions about kills, spawns and teams are answered from those. Events and records
 * are references into the JSON given, so what is built here must not outlive it.
 */
#include "services/telemetry/growth/match_facts.hpp"
#include <algorithm>
#include <cmath>
#include <limits>
#include "base/game/ganks/match_gank_profile.hpp"
#include "base/game/match_fields.hpp"

namespace tarnivel::telemetry {

namespace {

const Json& participant_record(const Json& match, std::int64_t id) {
    static const Json none;
    const auto players = match["participants"].items();
    const auto found =
        std::ranges::find_if(players, [&](const Json& each) { return json_integer(each["participantId"]) == id; });
    return found == players.end() ? none : *found;
}

constexpr std::int64_t longest_ms = 24 * 60 * 60 * 1000;  // no match comes near it

std::vector<MatchEvent> events_in(const Json& frames) {
    std::vector<std::pair<std::int64_t, const Json*>> found;
    for (const Json& frame : frames.items())
        for (const Json& event : frame["events"].items())
            if (const auto time = json_integer(event["timestamp"]); time && *time >= 0 && *time < longest_ms)
                found.emplace_back(*time, &event);
    // Pairs with pointers are sorted because a MatchEvent has a reference member and so can't be
    // assigned. Only the time is compared, and events of one moment keep the order of the
    // timeline.
    std::ranges::stable_sort(found, {}, &std::pair<std::int64_t, const Json*>::first);
    std::vector<MatchEvent> events;
    for (const auto& [time, event] : found) events.push_back({time, *event});
    return events;
}

std::vector<MatchEvent> kills_among(const std::vector<MatchEvent>& events) {
    std::vector<MatchEvent> kills;
    for (const MatchEvent& event : events)
        if (event.is("CHAMPION_KILL")) kills.push_back(event);
    return kills;
}

}

std::set<std::int64_t> MatchEvent::killers() const {
    std::set<std::int64_t> ids;
    // Ids outside 1 to 10 are dropped, and with them a missing killerId, which becomes 0. The set
    // keeps an id once even if it is named twice.
    const auto add = [&](const Json& value) {
        const std::int64_t id = json_integer(value).value_or(0);
        if (id >= 1 && id <= 10) ids.insert(id);
    };
    add(told["killerId"]);
    for (const Json& id : told["assistingParticipantIds"].items()) add(id);
    return ids;
}

std::optional<MapPoint> MatchEvent::place() const {
    const auto x = told["position"]["x"].as_f64(), y = told["position"]["y"].as_f64();
    return x && y ? std::optional(MapPoint{*x, *y}) : std::nullopt;
}

std::string_view MatchEvent::area() const {
    if (is("ELITE_MONSTER_KILL")) return "river";
    const std::string_view lane = text_of(told["laneType"]);
    if (lane == "TOP_LANE") return "top";
    if (lane == "MID_LANE") return "mid";
    if (lane == "BOT_LANE") return "bot";
    const auto point = place();
    return point ? map_area_of_point(*point) : std::string_view();
}

Objective MatchEvent::objective() const {
    // Has to come first: an elder whose monsterType is DRAGON would otherwise count as a common
    // dragon.
    if (told["monsterSubType"] == "ELDER_DRAGON") return Objective::elder;
    const std::string_view monster = text_of(told["monsterType"]);
    if (monster == "DRAGON") return Objective::dragon;
    if (one_of(monster, {"HORDE", "VOID_GRUB"})) return Objective::grubs;
    if (monster == "RIFTHERALD") return Objective::herald;
    return monster == "BARON_NASHOR" ? Objective::baron : Objective::none;
}

// The order of the tests decides where they overlap: (1000, 1000) lies on the diagonal too, but is
// base before it can be mid. (6000, 8000) is too near the diagonal for top, and its sum of 14000
// is within 1350 of 14600, so it is river.
std::string_view map_area_of_point(MapPoint point) {
    const auto [x, y] = point;
    if ((x < 2200 && y < 2200) || (x > 12500 && y > 12500)) return "base";
    if (std::abs(x - y) < 1250) return "mid";
    if (y - x > 2700 && (y > 12500 || x < 2100)) return "top";
    if (x - y > 2700 && (x > 12500 || y < 2100)) return "bot";
    return std::abs(x + y - 14600) < 1350 ? "river" : "jungle";
}

// Members are initialized in the order in which the header declares them, and some need earlier
// ones: own_team needs own_id, kills and is_complete need events. Seconds are clamped to a day
// before they are multiplied, so the product can't overflow. 300 - own_team turns 100 into 200 and
// back; with an unknown team it gives 300, which is neither.
MatchFacts::MatchFacts(const Json& detail, const Json& timeline, const MatchBinding& binding,
                       std::span<const LiveSample> seen)
    : match(unwrapped_match(detail)),
      frames(unwrapped_match(timeline)["frames"]),
      who(binding),
      samples(seen),
      own_id(binding.own_id),
      own_team(binding.team_of(own_id).value_or(0)),
      other_team(300 - own_team),
      role(binding.own_role),
      opponent(binding.opponent()),
      own(participant_record(match, own_id)),
      stats(own["stats"].is_object() ? own["stats"] : own),
      duration_ms(std::clamp<std::int64_t>(json_integer(match["gameDuration"]).value_or(0), 0, longest_ms / 1000) *
                  1000),
      events(events_in(frames)),
      kills(kills_among(events)),
      is_complete(has("GAME_END") && has("ITEM_PURCHASED")),
      patch(game_patch(text_of(match["gameVersion"]))) {}

bool MatchFacts::has(std::string_view type) const {
    return std::ranges::any_of(events, [&](const MatchEvent& event) { return event.is(type); });
}

const Json& MatchFacts::frame_at(std::int64_t at_ms) const {
    // For 600000 a frame at 600020 fits and one at 599990 doesn't. Two that fit give null, since
    // nothing tells which one is meant.
    constexpr std::int64_t late_ms = 5000;
    static const Json none;
    const Json* found = nullptr;
    for (const Json& frame : frames.items()) {
        const auto time = json_integer(frame["timestamp"]);
        if (!time || *time < at_ms || *time > at_ms + late_ms) continue;
        if (found) return none;
        found = &frame;
    }
    return found ? *found : none;
}

std::optional<std::int64_t> MatchFacts::killing_team(const MatchEvent& event) const {
    if (const auto team = json_integer(event.told["killerTeamId"])) return team;
    const auto killer = json_integer(event.told["killerId"]);
    return killer ? who.team_of(*killer) : std::nullopt;
}

std::vector<std::int64_t> MatchFacts::objective_spawns() const {
    using namespace great_monsters;
    constexpr std::int64_t same_moment_ms = 1500;
    // Without a soul its time is the largest possible, so each dragon brings another dragon.
    // Otherwise the soul may be logged up to 1.5 seconds after its dragon: a kill at 1500000 with
    // the soul at 1500900 already starts the elder's delay, with the soul at 1600000 it doesn't.
    const auto soul = std::ranges::find_if(events, [](const auto& event) { return event.is("DRAGON_SOUL_GIVEN"); });
    const std::int64_t soul_ms = soul == events.end() ? std::numeric_limits<std::int64_t>::max() : soul->at_ms;
    std::vector<std::int64_t> spawns = {ms_of(dragon.appears), ms_of(grubs.appears), ms_of(herald.appears),
                                        ms_of(baron.appears)};
    for (const MatchEvent& event : events) {
        if (!event.is("ELITE_MONSTER_KILL")) continue;
        const Objective killed = event.objective();
        if (killed == Objective::dragon)
            spawns.push_back(event.at_ms +
                             ms_of(soul_ms > event.at_ms + same_moment_ms ? dragon.returns : elder.returns));
        if (killed == Objective::elder) spawns.push_back(event.at_ms + ms_of(elder.returns));
        if (killed == Objective::baron) spawns.push_back(event.at_ms + ms_of(baron.returns));
    }
    // A spawn at the very end is left out too, and a match without a duration has none at all.
    std::erase_if(spawns, [&](std::int64_t at_ms) { return at_ms >= duration_ms; });
    std::ranges::sort(spawns);
    return spawns;
}

const Json& participant_frame(const Json& frame, std::int64_t participant) {
    return frame["participantFrames"][std::to_string(participant)];
}

std::optional<std::int64_t> minions_in(const Json& frame, std::int64_t participant) {
    const Json& own = participant_frame(frame, participant);
    // Both counts must be there, or one alone would pass for a low total.
    const auto lane = json_integer(own["minionsKilled"]), jungle = json_integer(own["jungleMinionsKilled"]);
    return lane && jungle ? std::optional(*lane + *jungle) : std::nullopt;
}

}
