/*
 * Takes the official record of a finished match and its timeline and answers what was so at a
 * given second: where a player stood, his health, gold, level, items and score, and which events
 * had been told. The constructor does all the reading, in an order that matters: mode, players,
 * frames, events, then places and wards, since later steps ask what earlier ones stored. Events
 * are spread into lists by player, of stops, changes, fights and deaths. The const methods look up
 * the last entry at or before a time or walk a list up to it, so the lists they search must be in
 * order of time.
 */
#include "support/played_match/official_match.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/game/lane_paths.hpp"
#include "base/game/match_fields.hpp"
#include "base/game/respawn.hpp"
#include "base/game/roles.hpp"
#include "base/game/timeline/match_timeline.hpp"

namespace tarnivel::test {

namespace {

constexpr double walking = 380;    // map units a second
// take_kill brings the fighters to the spot this early, and health_of lets their health fall over
// the same span, so the two agree.
constexpr double before_kill = 4;  // seconds that a fight has lasted when somebody falls
constexpr std::string_view steps_of_items[] = {"ITEM_PURCHASED", "ITEM_SOLD", "ITEM_DESTROYED", "ITEM_UNDO"};
constexpr std::string_view grown = "ITEM_GROWN";  // our own word: the timeline only tells that the old one is gone

// What an item turns into by itself. A support chooses between the last five.
constexpr std::pair<std::int64_t, std::int64_t> grows_into[] = {{3865, 3866}, {3866, 3867}, {3867, 3869}, {3867, 3870},
                                                                {3867, 3871}, {3867, 3876}, {3867, 3877}, {3004, 3042},
                                                                {3003, 3040}, {3119, 3121}, {3010, 3013}, {2420, 2421}};

std::string_view type_of(const Json& event) { return text_of(event["type"]); }

MapPoint point_of(const Json& position) {
    return {json_finite_f64(position["x"]).value_or(0), json_finite_f64(position["y"]).value_or(0)};
}

MapPoint on_the_way(MapPoint from, MapPoint to, double part) {
    return {from.x + (to.x - from.x) * part, from.y + (to.y - from.y) * part};
}

// Those who fight together don't stand in each other.
MapPoint beside(MapPoint point, std::int64_t id) {
    // 0.63 radians is about 36 degrees, so the ten numbers go once round a circle of 320 units,
    // and neighbours stand about 198 units apart. At the map's edge the clamp draws them closer.
    const double angle = 0.63 * static_cast<double>(id);
    return {std::clamp(point.x + 320 * std::cos(angle), 0.0, map_extent),
            std::clamp(point.y + 320 * std::sin(angle), 0.0, map_extent)};
}

std::string_view other_team(std::string_view team) { return team == "ORDER" ? "CHAOS" : "ORDER"; }

std::string_view dragon_type(std::string_view official) {
    constexpr std::pair<std::string_view, std::string_view> types[] = {
        {"FIRE_DRAGON", "Fire"},  {"WATER_DRAGON", "Water"},     {"EARTH_DRAGON", "Earth"},
        {"AIR_DRAGON", "Air"},    {"HEXTECH_DRAGON", "Hextech"}, {"CHEMTECH_DRAGON", "Chemtech"},
        {"ELDER_DRAGON", "Elder"}};
    const auto* found = std::ranges::find(types, official, &std::pair<std::string_view, std::string_view>::first);
    return found == std::end(types) ? "" : found->second;
}

// "Turret_TOrder_L2_P3_…": the game's names count lanes from below and turrets from the base.
std::string structure_name(std::string_view team, const Json& event) {
    // The red middle inhibitor becomes "Inhib_TChaos_L1_P1_" and a number, the blue top inner
    // turret "Turret_TOrder_L2_P2_" and a number. Nexus turrets count as the middle lane whatever
    // lane the event names, and a tier not listed here counts as P3, like the outer one.
    const std::string_view lane = text_of(event["laneType"]), tier = text_of(event["towerType"]);
    const bool is_inhibitor = text_of(event["buildingType"]) == "INHIBITOR_BUILDING", is_nexus = tier == "NEXUS_TURRET";
    const char* place = is_inhibitor || tier == "BASE_TURRET" ? "P1"
                        : tier == "INNER_TURRET"              ? "P2"
                        : is_nexus                            ? "P4"
                                                              : "P3";
    const int number = lane == "TOP_LANE" && !is_nexus ? 2 : lane == "BOT_LANE" && !is_nexus ? 0 : 1;
    return fmt::format("{}_T{}_L{}_{}_{}", is_inhibitor ? "Inhib" : "Turret", team == "ORDER" ? "Order" : "Chaos",
                       number, place, 2521511112 + number);
}

// Finds the first step later than the time, so one at that very time has already happened and
// stands just before the result. The steps must be sorted by at. begin() means that nothing has
// happened yet, end() that nothing follows.
template <class Steps>
auto after(const Steps& steps, double time) {
    return std::ranges::upper_bound(steps, time, {}, [](const auto& step) { return step.at; });
}

// A lookup that adds nothing: the const methods can't use the map's operator[], which inserts an
// empty entry. nullptr stands for a player of whom nothing is recorded.
template <class Value>
const Value* found_in(const std::map<std::int64_t, Value>& values, std::int64_t id) {
    const auto found = values.find(id);
    return found == values.end() ? nullptr : &found->second;
}

}

OfficialMatch::OfficialMatch(Json detail, const Json& timeline) : detail_(std::move(detail)) {
    constexpr std::int64_t howling_abyss = 12;
    // Must come before read_players, which asks mode_ whether the players have roles. On other
    // maps mode_ keeps its default.
    if (std::as_const(detail_)["mapId"].as_i64() == howling_abyss)
        mode_ = {text_of(std::as_const(detail_)["gameMode"]), timeline_json_int(std::as_const(detail_)["queueId"]),
                 howling_abyss};
    read_players();
    for (const Json& frame : timeline["frames"].items())
        frames_.push_back({json_finite_f64(frame["timestamp"]).value_or(0) / 1000, frame["participantFrames"]});
    if (players_.size() != 10 || frames_.size() < 2) throw std::runtime_error("this isn't a match of ten players");
    length_ = frames_.back().at;
    tell(0.03, "GameStart", {});
    tell(30, "MinionsSpawning", {});
    read_events(timeline);
    // Events of one moment keep the order they were told in, so a kill stays before its first
    // blood and its ace. The numbers are given only afterwards, so that they rise with time.
    std::ranges::stable_sort(told_, {}, [](const Json& event) { return event["EventTime"].as_f64().value_or(0); });
    for (std::size_t i = 0; i < told_.size(); ++i) told_[i].set("EventID", i);

    // The deaths must be known by now, so that a frame that finds a player dead adds no stop for
    // him.
    for (const Frame& frame : frames_)
        for (const OfficialPlayer& player : players_)
            if (!is_dead(player.id, frame.at)) {
                const Json& record = frame.players[std::to_string(player.id)];
                const MapPoint at = point_of(record["position"]);
                stops_[player.id].push_back({frame.at, at, is_at_fountain(at, player.team)});
            }
    // Kills, purchases and frames have added their stops in turn, and a kill also adds one for the
    // later respawn, so the lists are out of order until here. place_wards asks place_of, which
    // searches them, and so comes last.
    for (auto& [id, stops] : stops_) std::ranges::stable_sort(stops, {}, &Stop::at);
    place_wards();
}

void OfficialMatch::read_players() {
    for (const Json& participant : detail_["participants"].items()) {
        OfficialPlayer player{
            .id = timeline_json_int(participant["participantId"]),
            .team = timeline_json_int(participant["teamId"]) == 100 ? "ORDER" : "CHAOS",
            .position = mode_.has_roles()
                            ? match_role_position(match_role_named(participant_role_key(participant).value_or("")))
                            : "",
            .champion = timeline_json_int(participant["championId"]),
            .name = fmt::format("Player{}", players_.size() + 1),
            .puuid = fmt::format("player-{}", players_.size() + 1),
            .spells = {timeline_json_int(first_present_key(participant, {"spell1Id", "summoner1Id"})),
                       timeline_json_int(first_present_key(participant, {"spell2Id", "summoner2Id"}))}};
        // The numbered name and puuid from above stand until a filled one is found, first in the
        // participant and then in the identities below, which have the last word.
        if (const auto name = participant["riotIdGameName"].as_text(); name && !name->empty()) player.name = *name;
        if (const auto puuid = participant["puuid"].as_text(); puuid && !puuid->empty()) player.puuid = *puuid;
        players_.push_back(std::move(player));
    }
    for (const Json& identity : detail_["participantIdentities"].items()) {
        // An id of 0 gives -1, which wraps to a huge unsigned number, so the one test below turns
        // it away together with ids past the end.
        const auto id = static_cast<std::size_t>(timeline_json_int(identity["participantId"]) - 1);
        if (id >= players_.size()) continue;
        const Json& known = identity["player"];
        if (const auto name = known["gameName"].as_text(); name && !name->empty()) players_[id].name = *name;
        if (const auto puuid = known["puuid"].as_text(); puuid && !puuid->empty()) players_[id].puuid = *puuid;
    }
}

// Empty for whoever isn't a player, such as a killer of 0; names_of leaves such entries out.
std::string OfficialMatch::name_of(const Json& id) const {
    const std::int64_t number = timeline_json_int(id);
    return number >= 1 && number <= 10 ? player(number).name : "";
}

Json OfficialMatch::names_of(const Json& ids) const {
    Json names = Json::array();
    for (const Json& id : ids.items())
        if (std::string name = name_of(id); !name.empty()) names.push(std::move(name));
    return names;
}

// Only appends: the constructor sorts and numbers later, and take_monster counts on the new event
// being the last in told_.
void OfficialMatch::tell(double at, std::string_view name, std::initializer_list<Json::Field> members) {
    Json event = Json::object(members);
    event.set("EventName", name);
    event.set("EventTime", at);
    told_.push_back(std::move(event));
}

void OfficialMatch::read_events(const Json& timeline) {
    for (const Json& frame : timeline["frames"].items())
        for (const Json& event : frame["events"].items()) {
            const double at = timeline_event_time(frame, event);
            const std::string_view type = type_of(event);
            if (type == "CHAMPION_KILL") take_kill(at, event);
            if (type == "ELITE_MONSTER_KILL") take_monster(at, event);
            if (type == "BUILDING_KILL") take_building(at, event);
            if (type == "WARD_PLACED") ward_events_.push_back({at, event});
            const std::int64_t id = timeline_json_int(event["participantId"]);
            if (id < 1) continue;
            const bool is_shopping = std::ranges::find(steps_of_items, type) != std::end(steps_of_items);
            if (is_shopping || one_of(type, {"LEVEL_UP", "SKILL_LEVEL_UP"})) changes_[id].push_back({at, event});
            // Buying and selling happen at the fountain, so they also tell where he is. An item
            // can be destroyed elsewhere and gives no stop.
            if (one_of(type, {"ITEM_PURCHASED", "ITEM_SOLD"}))
                stops_[id].push_back({at, team_fountain(player(id).team), true});
        }
    // Only now is the list whole: whether an item has grown depends on what comes later in it.
    for (auto& [id, changes] : changes_) {
        std::ranges::stable_sort(changes, {}, &Change::at);
        let_items_grow(id, changes);
    }
}

// An item that is gone without another in its place has grown, not been built into something.
void OfficialMatch::let_items_grow(std::int64_t id, std::vector<Change>& changes) const {
    constexpr double at_once = 0.1;
    const auto item_of = [](const Change& change) { return timeline_json_int(change.event["itemId"]); };
    const auto carries_later = [&](std::int64_t item, double time) {
        const Json& participant = detail_["participants"][static_cast<std::size_t>(id - 1)];
        return std::ranges::any_of(changes,
                                   [&](const Change& change) { return change.at > time && item_of(change) == item; }) ||
               std::ranges::any_of(std::array{"item0", "item1", "item2", "item3", "item4", "item5"}, [&](auto slot) {
                   return timeline_json_int(stat_or_own(participant, slot)) == item;
               });
    };
    std::vector<Change> growth;
    for (const Change& change : changes) {
        // Components vanish at the moment when what they are built into is bought: a loss at
        // 600.00 and a purchase at 600.05 belong together, but not a purchase at 600.20.
        const bool is_built_in = std::ranges::any_of(changes, [&](const Change& other) {
            return type_of(other.event) == "ITEM_PURCHASED" && std::abs(other.at - change.at) < at_once;
        });
        if (type_of(change.event) != "ITEM_DESTROYED" || is_built_in) continue;
        std::int64_t next = 0;
        // The first pair that fits is taken for the time being, and a later one replaces it only
        // if its item is seen afterwards. With 3867 gone and 3876 in a slot at the end, next is
        // first 3869 and then 3876; with none of the five seen it stays 3869.
        for (const auto& [from, to] : grows_into)
            if (from == item_of(change) && (!next || carries_later(to, change.at))) next = to;
        if (next) growth.push_back({change.at, Json::object({{"type", grown}, {"itemId", next}})});
    }
    // Gathered apart, since adding to changes inside the loop would invalidate its iterators. The
    // stable sort then puts the new item behind the loss of the old one, which has the same time.
    std::ranges::move(growth, std::back_inserter(changes));
    std::ranges::stable_sort(changes, {}, &Change::at);
}

void OfficialMatch::take_kill(double at, const Json& event) {
    const std::int64_t killer = timeline_int_by_keys(event, killer_keys),
                       victim = timeline_int_by_keys(event, victim_keys);
    if (victim < 1) return;
    const MapPoint place = point_of(event["position"]);
    stops_[victim].push_back({at - before_kill, place});
    stops_[victim].push_back({at, place});
    std::vector<std::int64_t> others = timeline_assist_ids(event);
    if (killer > 0) others.push_back(killer);
    // The victim is given no fight here, as health_of takes his dying from deaths_. When no player
    // has the kill, only the helpers are in this list.
    for (const std::int64_t id : others) {
        stops_[id].push_back({at - before_kill, beside(place, id)});
        stops_[id].push_back({at, beside(place, id)});
        fights_[id].push_back(at);
    }
    kills_.push_back({at, event});

    // His level at that moment, from the level-ups read so far, or 1 without any. It sets how long
    // he stays dead, with 30 seconds where the formula gives nothing: a death at 600 then puts him
    // back at the fountain at 630.
    std::int64_t level = 1;
    if (const auto* changes = found_in(changes_, victim))
        for (const Change& change : *changes)
            if (change.at <= at && type_of(change.event) == "LEVEL_UP")
                level = std::max(level, timeline_json_int(change.event["level"]));
    const auto lasts = respawn_formula_seconds({static_cast<std::uint64_t>(std::clamp<std::int64_t>(level, 1, 18)), at},
                                               "16.15.1", 420);
    const double back = at + lasts.value_or(30);
    deaths_[victim].push_back({at, back});
    stops_[victim].push_back({back, team_fountain(player(victim).team), true});

    const std::string_view side = player(victim).team;
    tell(at, "ChampionKill",
         {{"KillerName", killer > 0 ? name_of(killer) : fmt::format("Turret_T{}", other_team(side))},
          {"VictimName", name_of(victim)},
          {"Assisters", names_of(first_present_key(event, assist_keys))}});
    if (kills_.size() == 1 && killer > 0) tell(at, "FirstBlood", {{"Recipient", name_of(killer)}});
    // An ace needs the victim's whole side down. His own death has to be in deaths_ before this
    // test, or he would still count as alive.
    const bool is_ace = std::ranges::all_of(
        players_, [&](const OfficialPlayer& each) { return each.team != side || is_dead(each.id, at); });
    if (is_ace && killer > 0) tell(at, "Ace", {{"Acer", name_of(killer)}, {"AcingTeam", other_team(side)}});
}

void OfficialMatch::take_monster(double at, const Json& event) {
    const Json& killer = first_present_key(event, killer_keys);
    const Json& helpers = first_present_key(event, assist_keys);
    // Whoever kills it has been there for 8 seconds, while helpers are placed only at the moment
    // itself. Both happen even for a monster that isn't told of below.
    if (const std::int64_t id = timeline_json_int(killer); id > 0)
        for (const double when : {at - 8, at}) stops_[id].push_back({when, beside(point_of(event["position"]), id)});
    for (const std::int64_t id : timeline_assist_ids(event))
        stops_[id].push_back({at, beside(point_of(event["position"]), id)});
    const std::string_view monster = text_of(event["monsterType"]);
    const char* name = monster == "DRAGON"         ? "DragonKill"
                       : monster == "BARON_NASHOR" ? "BaronKill"
                       : monster == "RIFTHERALD"   ? "HeraldKill"
                       : monster == "HORDE"        ? "HordeKill"
                       : monster == "ATAKHAN"      ? "AtakhanKill"
                                                   : nullptr;
    if (!name) return;
    tell(at, name, {{"KillerName", name_of(killer)}, {"Assisters", names_of(helpers)}, {"Stolen", "False"}});
    // Added to the event that tell has just pushed, so nothing else may be told in between.
    if (monster == "DRAGON") told_.back().set("DragonType", dragon_type(text_of(event["monsterSubType"])));
}

void OfficialMatch::take_building(double at, const Json& event) {
    const bool is_inhibitor = text_of(event["buildingType"]) == "INHIBITOR_BUILDING";
    // The team in the event is read as the one that lost the building. Without a player as killer
    // the fall is put down to a minion of the other side: Minion_T200L1S1N1 when a blue one falls.
    const std::string_view owner = timeline_int_by_keys(event, team_keys) == 100 ? "ORDER" : "CHAOS";
    const std::int64_t killer = timeline_int_by_keys(event, killer_keys);
    if (killer > 0) stops_[killer].push_back({at, beside(point_of(event["position"]), killer)});
    tell(at, is_inhibitor ? "InhibKilled" : "TurretKilled",
         {{is_inhibitor ? "InhibKilled" : "TurretKilled", structure_name(owner, event)},
          {"KillerName", killer > 0 ? name_of(killer) : fmt::format("Minion_T{}L1S1N1", owner == "ORDER" ? 200 : 100)},
          {"Assisters", names_of(first_present_key(event, assist_keys))}});
}

// The timeline tells when a ward was placed and by whom, but not where: it lies where he stood.
void OfficialMatch::place_wards() {
    constexpr double lasts = 100;
    for (const Change& ward : ward_events_) {
        const std::int64_t creator = timeline_json_int(ward.event["creatorId"]);
        if (creator < 1 || creator > 10) continue;
        wards_.push_back({ward.at, ward.at + lasts, player(creator).team, place_of(creator, ward.at)});
    }
}

// A frame past the end is the last one, so callers can ask for the frame after the one they have.
const Json& OfficialMatch::frame_of(std::int64_t id, std::size_t frame) const {
    return frames_[std::min(frame, frames_.size() - 1)].players[std::to_string(id)];
}

std::size_t OfficialMatch::frame_before(double time) const {
    const auto next = after(frames_, time);
    return next == frames_.begin() ? 0 : static_cast<std::size_t>(next - frames_.begin()) - 1;
}

// An amount of 500 at 60 seconds and 800 at 120 is 575 at 75. After the last frame it stays as it
// was; that return has to stand before the division, which reads the next frame's time.
double OfficialMatch::between_frames(std::int64_t id, double time, std::string_view key) const {
    const std::size_t before = frame_before(time);
    const double from = json_finite_f64(frame_of(id, before)[key]).value_or(0),
                 to = json_finite_f64(frame_of(id, before + 1)[key]).value_or(from);
    if (before + 1 >= frames_.size()) return from;
    const double part = (time - frames_[before].at) / (frames_[before + 1].at - frames_[before].at);
    return from + (to - from) * std::clamp(part, 0.0, 1.0);
}

// What he spends within a minute he spends where the timeline has him buy.
double OfficialMatch::gold_of(std::int64_t id, double time) const {
    // Say he holds 300 and has earned 2000 in one frame, and 100 and 2400 in the next: he spent
    // 300 + 400 - 100 = 600. With two purchases between them, half of it is gone after the first,
    // so midway he has 300 + 200 - 300 = 200. Purchases count alike, whatever their price, and the
    // floor of 0 below covers one that comes before the gold for it.
    const std::size_t before = frame_before(time);
    const auto value = [&](std::size_t frame, const char* key) {
        return json_finite_f64(frame_of(id, frame)[key]).value_or(0);
    };
    const double earned = between_frames(id, time, "totalGold") - value(before, "totalGold");
    if (before + 1 >= frames_.size()) return value(before, "currentGold");
    const double spent = value(before, "currentGold") + value(before + 1, "totalGold") - value(before, "totalGold") -
                         value(before + 1, "currentGold");
    int all = 0, done = 0;
    if (const auto* changes = found_in(changes_, id))
        for (const Change& change : *changes) {
            if (change.at <= frames_[before].at || change.at > frames_[before + 1].at ||
                type_of(change.event) != "ITEM_PURCHASED")
                continue;
            ++all;
            done += change.at <= time;
        }
    return std::max(0.0, value(before, "currentGold") + earned - (all ? spent * done / all : 0));
}

double OfficialMatch::respawns_in(std::int64_t id, double time) const {
    const auto* deaths = found_in(deaths_, id);
    if (!deaths) return 0;
    // The last death at or before the time decides: dead at 600 and back at 630, he has 20 seconds
    // left at 610. 0 means that he is alive.
    const auto next = after(*deaths, time);
    return next == deaths->begin() ? 0 : std::max(0.0, std::prev(next)->back - time);
}

double OfficialMatch::health_of(std::int64_t id, double time) const {
    constexpr double dying = 5, recovers_in = 40, wounded = 0.55;
    if (is_dead(id, time)) return 0;
    // Goes from 0 to 1. What follows can only lower it, so where fights overlap the worst one
    // counts.
    double health = 1;
    // Two seconds before his death he has (2 + 0.5) / 5 = 0.5, and just before it still about 0.1.
    if (const auto* deaths = found_in(deaths_, id))
        for (const Death& death : *deaths)
            if (death.at >= time && death.at - time < dying) health = std::min(health, (death.at - time + 0.5) / dying);
    if (const auto* fights = found_in(fights_, id))
        for (const double fight : *fights) {
            // Towards a kill it sinks evenly to 0.55 within 4 seconds, and it takes 40 to be full
            // again: both 2 seconds before and 20 seconds after, he has 0.775.
            if (time > fight - before_kill && time <= fight)
                health = std::min(health, 1 - (1 - wounded) * (time - fight + before_kill) / before_kill);
            if (time > fight && time < fight + recovers_in)
                health = std::min(health, wounded + (1 - wounded) * (time - fight) / recovers_in);
        }
    return std::min(health, 1.0);
}

MapPoint OfficialMatch::place_of(std::int64_t id, double time) const {
    const auto* stops = found_in(stops_, id);
    if (!stops || stops->empty()) return team_fountain(player(id).team);
    const auto next = after(*stops, time);
    if (next == stops->begin()) return next->point;
    const Stop& from = *std::prev(next);
    if (next == stops->end()) return from.point;
    // The time is at or after from and before next, so has is above 0. takes is the length of the
    // walk at 380 units a second: 3800 units take 10.
    const double way = distance(from.point, next->point), takes = way / walking, left = next->at - time,
                 has = next->at - from.at;
    if (next->is_home && !from.is_home) return from.point;                    // he recalls, and is there at once
    // With 40 seconds of way and 20 to do it in, 40 > 1.6 * 20: he stands still for 10 seconds and
    // is then at the next place. Below that factor he just walks faster.
    if (takes > 1.6 * has) return left > has / 2 ? from.point : next->point;  // he has been home, or teleports
    // From home he sets out at once and waits at the other end; from elsewhere he leaves late.
    // With 10 seconds of way and 30 between the stops, he arrives 10 seconds after leaving home,
    // but elsewhere he stays at the old place until 10 are left.
    if (from.is_home)
        return on_the_way(from.point, next->point, std::min(1.0, (time - from.at) / std::min(takes, has)));
    // He stays with what he does as long as he can.
    return on_the_way(next->point, from.point, std::min(1.0, left / std::min(takes, has)));
}

OfficialMatch::Standing OfficialMatch::standing_of(std::int64_t id, double time) const {
    // The frame before gives the level to start from. Level-ups since then raise it, and the max
    // below keeps older ones from lowering it.
    Standing now{.level = std::max<std::int64_t>(1, timeline_json_int(frame_of(id, frame_before(time))["level"])),
                 .creeps = between_frames(id, time, "minionsKilled") + between_frames(id, time, "jungleMinionsKilled"),
                 .gold = gold_of(id, time)};
    if (const auto* changes = found_in(changes_, id))
        for (const Change& change : *changes) {
            if (change.at > time) break;
            const Json& event = change.event;
            const std::string_view type = type_of(event);
            const std::int64_t item = timeline_json_int(event["itemId"]);
            if (type == "LEVEL_UP") now.level = std::max(now.level, timeline_json_int(event["level"]));
            if (type == "SKILL_LEVEL_UP")
                if (const auto slot = static_cast<std::size_t>(timeline_json_int(event["skillSlot"]) - 1); slot < 4)
                    ++now.abilities[slot];
            if (one_of(type, {"ITEM_PURCHASED", grown})) ++now.items[item];
            if (type == "ITEM_SOLD" || type == "ITEM_DESTROYED") --now.items[item];
            if (type == "ITEM_UNDO") {
                --now.items[timeline_json_int(event["beforeId"])];
                ++now.items[timeline_json_int(event["afterId"])];
            }
        }
    // Counts may pass through 0 or less on the way, and an undone step may name item 0. They are
    // dropped only here, when the sums are final.
    std::erase_if(now.items, [](const auto& item) { return item.first < 1 || item.second < 1; });
    for (const Change& kill : kills_) {
        if (kill.at > time) break;
        now.kills += timeline_int_by_keys(kill.event, killer_keys) == id;
        now.deaths += timeline_int_by_keys(kill.event, victim_keys) == id;
        now.assists += std::ranges::count(timeline_assist_ids(kill.event), id);
    }
    for (const Change& ward : ward_events_)
        now.wards += ward.at <= time && timeline_json_int(ward.event["creatorId"]) == id ? 1 : 0;
    return now;
}

// The third dragon's kind is that of the soul, and the ground shows it once the second has fallen.
std::string_view OfficialMatch::terrain_at(double time) const {
    constexpr std::pair<std::string_view, std::string_view> names[] = {
        {"Fire", "Infernal"}, {"Water", "Ocean"},     {"Earth", "Mountain"},
        {"Air", "Cloud"},     {"Hextech", "Hextech"}, {"Chemtech", "Chemtech"}};
    // Takes in all the dragons of the match, also those after the time, for the third decides what
    // is seen after the second. With fire at 5:52, water at 11:24 and earth at 17:12, the answer
    // is "Default" before 11:24 and "Mountain" from then on. With fewer than three it stays
    // "Default".
    std::vector<const Json*> dragons;
    for (const Json& event : told_)
        if (event["EventName"] == Json("DragonKill")) dragons.push_back(&event);
    if (dragons.size() < 3 || (*dragons[1])["EventTime"].as_f64() > time) return "Default";
    const auto* found = std::ranges::find(names, text_of((*dragons[2])["DragonType"]),
                                          &std::pair<std::string_view, std::string_view>::first);
    return found == std::end(names) ? "Default" : found->second;
}

Json OfficialMatch::events_until(double time) const {
    Json events = Json::array();
    // told_ is sorted by time, so the first later event ends the loop; one at the very time is
    // still included.
    for (const Json& event : told_) {
        if (event["EventTime"].as_f64() > time) break;
        events.push(event);
    }
    return events;
}

}
