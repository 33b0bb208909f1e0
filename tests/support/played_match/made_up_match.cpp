#include "support/played_match/made_up_match.hpp"
#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <optional>
#include <stdexcept>
#include <vector>
#include "base/core/atomic_file.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/champion_identity.hpp"
#include "base/game/lane_paths.hpp"
#include "base/game/respawn.hpp"
#include "support/played_match/match_stories.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::test {

namespace {

constexpr std::string_view roles = "TJMAS";
constexpr int player_count = 10, minute_ms = 60'000;
constexpr double minions_meet = 90;

struct Place {
    std::string_view name;
    MapPoint at;
};
constexpr Place places[] = {
    {"top_lane", {2200, 12700}},      {"top_blue", {1250, 11400}},      {"top_red", {3500, 13650}},
    {"top_inner_blue", {1400, 7400}}, {"top_inner_red", {7300, 13500}}, {"mid_lane", {7400, 7400}},
    {"mid_river", {7200, 7700}},      {"mid_blue", {6200, 6500}},       {"mid_red", {8600, 8300}},
    {"mid_inner_blue", {5000, 4900}}, {"mid_base_blue", {3700, 3700}},  {"bot_lane", {12600, 2100}},
    {"bot_blue", {11200, 1300}},      {"bot_red", {13650, 3600}},       {"bot_inner_blue", {7600, 1400}},
    {"bot_river", {11500, 3300}},     {"dragon_pit", {9866, 4414}},     {"dragon_river", {9300, 5300}},
    {"baron_pit", {5007, 10471}},     {"baron_river", {5500, 9600}},    {"blue_buff", {3800, 7900}},
    {"red_buff", {7700, 4000}},       {"red_raptors", {7800, 9500}},    {"blue_base", {1900, 2100}},
    {"red_base", {12800, 12700}},
};

MapPoint place_named(std::string_view name) {
    const auto* found = std::ranges::find(places, name, &Place::name);
    if (found == std::end(places)) throw std::runtime_error(fmt::format("no place is called {}", name));
    return found->at;
}

// In the order in which a jungler takes them
constexpr MapPoint blue_camps[] = {{7700, 4000}, {8400, 2700}, {6900, 5400}, {3800, 6500}, {3800, 7900}, {2100, 8400}},
                   red_camps[] = {{7100, 10900}, {6400, 12200}, {7800, 9500},
                                  {11000, 8400}, {11000, 7000}, {12700, 6400}};

struct Champion {
    const char* name;
    std::array<int, 2> spells;
    std::string_view abilities;  // in the order in which he learns them
    std::vector<int> items;
};
const Champion champions[] = {
    {"Ornn", {12, 4}, "QWEQQRQWQWRWWEERE", {1054, 3047, 3068, 3075, 3143, 6665}},
    {"LeeSin", {11, 4}, "QWEQQRQWQWRWWEERE", {1103, 3047, 6692, 6610, 3071, 3026}},
    {"Ahri", {4, 14}, "QWEQQRQWQWRWWEERE", {1056, 3020, 6655, 4645, 3157, 3089}},
    {"Jinx", {7, 4}, "QWEQQRQWQWRWWEERE", {1055, 3006, 6672, 3031, 3036, 3026}},
    {"Thresh", {4, 14}, "EQWEEREQEQRQQWWRW", {3865, 3009, 3190, 3109, 3050}},
    {"Darius", {4, 6}, "QWEQQRQWQWRWWEERE", {1055, 3047, 6631, 3053, 3143}},
    {"Vi", {11, 4}, "WQEWWRWQWQRQQEERE", {1101, 3047, 6692, 3071, 6610, 3026}},
    {"Syndra", {4, 12}, "QWEQQRQWQWRWWEERE", {1056, 3020, 6655, 4645, 3157, 3089}},
    {"Caitlyn", {21, 4}, "QWEQQRQWQWRWWEERE", {1055, 3006, 3142, 3031, 3036, 3072}},
    {"Nautilus", {4, 14}, "QEWEEREQEQRQQWWRW", {3865, 3111, 3190, 3109, 3050}},
    {"Garen", {4, 14}, "QEWQQRQEQEREEWWRW", {1054, 3047, 6631, 3053, 3742}},
    {"Camille", {12, 4}, "QEWQQRQEQEREEWWRW", {1055, 3047, 3078, 3153, 3053}},
    {"Elise", {11, 4}, "QWEQQRQWQWRWWEERE", {1102, 3020, 4645, 3157, 3089}},
    {"Yasuo", {4, 14}, "QEWQQRQEQEREEWWRW", {1055, 3006, 3153, 3031, 3036}},
    {"Ezreal", {21, 4}, "QEWQQRQEQEREEWWRW", {1055, 3158, 3078, 3161, 3153}},
    {"Leona", {4, 14}, "QEWWWRWEWEREEQQRQ", {3865, 3111, 3190, 3109, 3050}},
    {"Jax", {12, 4}, "EQWWWRWQWQRQQEERE", {1054, 3047, 3078, 3053, 6610}},
    {"Nunu", {11, 6}, "QEWQQRQWQWRWWEERE", {1103, 3111, 3068, 3065, 6665}},
    {"Orianna", {4, 21}, "QWEQQRQWQWRWWEERE", {1056, 3020, 6655, 4645, 3157, 3089}},
    {"Kaisa", {7, 4}, "QEWQQRQEQEREEWWRW", {1055, 3006, 6672, 3031, 3072}},
    {"Lulu", {4, 3}, "EWQEEREWEWRWWQQRQ", {3865, 3158, 2065, 3504, 3107}},
};

// The shop: what an item costs and consists of
class Shop {
public:
    int price(int id) const { return timeline_number(item(id)["gold"]["total"]); }
    std::vector<int> parts(int id) const {
        std::vector<int> found;
        for (const Json& part : item(id)["from"].items()) found.push_back(timeline_number(part));
        return found;
    }

private:
    static int timeline_number(const Json& value) { return static_cast<int>(value.as_i64().value_or(0)); }
    const Json& item(int id) const { return items_["items"][std::to_string(id)]; }
    const Json items_ = read_json(source_folder() / "resources" / "sources" / "items.json").value();
};

struct Player {
    int id = 0, index = 0;  // of his role
    bool is_blue = true;
    const Champion* champion = nullptr;
    std::int64_t champion_id = 0;

    double gold = 500, total_gold = 500, xp = 0, minions = 0, monsters = 0;
    int level = 0, learned = 0, kills = 0, deaths = 0, assists = 0, wards = 0;
    std::vector<int> items;
    std::size_t next_item = 1;
    double dead_until = 0, home_at = -100, last_home = 0;
    std::vector<std::pair<double, MapPoint>> known;  // where the story has him

    char role() const { return roles[static_cast<std::size_t>(index)]; }
};

struct Told {
    double at = 0;
    std::vector<std::string_view> words;
};

double seconds_of(std::string_view clock) {
    const auto parts = split(clock, ':');
    return 60 * parse_f64(parts.at(0)).value() + parse_f64(parts.at(1)).value();
}

Json point_json(MapPoint at) { return Json::object({{"x", static_cast<int>(at.x)}, {"y", static_cast<int>(at.y)}}); }

// Plays the story second by second: who earns what, when he goes home and what he buys.
class MatchMaker {
public:
    explicit MatchMaker(const MatchStory& story) : story_(story) {
        for (int n = 0; n < player_count; ++n) {
            const auto* champion = std::ranges::find(champions, std::string_view(story.champions[n]), &Champion::name);
            players_.push_back({.id = n + 1,
                                .index = n % 5,
                                .is_blue = n < 5,
                                .champion = champion,
                                .champion_id = champion_id_by_name(champion->name).value()});
            if (story.is_on_abyss()) {
                players_.back().gold = players_.back().total_gold = 1400;
                players_.back().xp = 660;  // level 3
            }
        }
        for (std::string_view line : split(story.events, '\n')) {
            const auto words = split(line, ' ');
            if (words.size() < 2) continue;
            told_.push_back({seconds_of(words[0]), {words.begin() + 1, words.end()}});
            for (std::string_view word : told_.back().words)
                if (Player* player = find(word))
                    player->known.emplace_back(told_.back().at, place_of(told_.back().words));
        }
    }

    MadeUpMatch make() {
        const double end = told_.back().at;
        add_frame(0);
        auto next = told_.begin();
        for (int second = 1; second <= end; ++second) {
            for (; next != told_.end() && next->at <= second; ++next) happen(*next);
            for (Player& player : players_) live(player, second);
            if (second % 60 == 0) add_frame(second);
        }
        add_event(end, "GAME_END", {{"winningTeam", story_.blue_wins ? 100 : 200}, {"gameId", story_.game_id}});
        add_frame(end);
        return {
            detail(end),
            Json::object({{"frameInterval", minute_ms}, {"gameId", story_.game_id}, {"frames", std::move(frames_)}})};
    }

private:
    Player* find(std::string_view word) {
        if (word.starts_with('+')) word.remove_prefix(1);
        if (word.size() != 2 || !roles.contains(word[0]) || (word[1] != '1' && word[1] != '2')) return nullptr;
        return &players_[roles.find(word[0]) + (word[1] == '2' ? 5 : 0)];
    }

    static MapPoint turret_point(std::string_view team, std::string_view lane, std::string_view tier) {
        for (const StructurePoint& each : team_lane_structure_points())
            if (each.team == (team == "blue" ? "ORDER" : "CHAOS") && ascii_lower(each.lane) == lane &&
                each.tier == tier)
                return each.at;
        throw std::runtime_error(fmt::format("there is no {} {} {}", team, lane, tier));
    }

    static MapPoint place_of(const std::vector<std::string_view>& words) {
        if (words.back().starts_with('@')) return place_named(words.back().substr(1));
        if (words[0] == "dragon") return place_named("dragon_pit");
        if (one_of(words[0], {"grubs", "herald", "baron"})) return place_named("baron_pit");
        if (words[0] == "tower") return turret_point(words.at(2), words.at(3), words.at(4));
        if (words[0] == "inhibitor") return turret_point(words.at(2), words.at(3), "inhib");
        if (words[0] == "plate") return turret_point(words.at(2), words.at(3), "outer");
        return {};
    }

    void add_event(double at, std::string_view type, std::initializer_list<Json::Field> members) {
        Json event = Json::object(members);
        event.set("type", type);
        event.set("timestamp", static_cast<std::int64_t>(at * 1000) + 137);
        events_.push(std::move(event));
    }

    void happen(const Told& told) {
        const std::string_view what = told.words[0];
        if (what == "at" || what == "end") return;
        Player* actor = find(told.words.at(1));
        Json helpers = Json::array();
        for (std::string_view word : told.words)
            if (word.starts_with('+')) {
                Player& helper = *find(word);
                must_live(helper, told);
                helpers.push(helper.id);
                if (what == "kill") ++helper.assists, earn(helper, 110), helper.xp += 60;
            }
        if (actor) must_live(*actor, told);
        const int actor_id = actor ? actor->id : 0;
        const MapPoint at = place_of(told.words);
        if (what == "kill") {
            Player& victim = *find(told.words.at(2));
            must_live(victim, told);
            ++victim.deaths;
            const auto lasts =
                respawn_formula_seconds({static_cast<std::uint64_t>(victim.level), told.at}, "16.15.1", 420);
            victim.dead_until = told.at + *lasts;
            if (actor) ++actor->kills, earn(*actor, 300), actor->xp += 42.0 * victim.level + 50;
            add_event(told.at, "CHAMPION_KILL",
                      {{"killerId", actor_id},
                       {"victimId", victim.id},
                       {"assistingParticipantIds", std::move(helpers)},
                       {"position", point_json(at)},
                       {"bounty", 300},
                       {"shutdownBounty", 0},
                       {"killStreakLength", 0}});
            return;
        }
        const int team = actor && !actor->is_blue ? 200 : 100;
        if (one_of(what, {"dragon", "grubs", "herald", "baron"})) {
            const char* type = what == "dragon"   ? "DRAGON"
                               : what == "grubs"  ? "HORDE"
                               : what == "herald" ? "RIFTHERALD"
                                                  : "BARON_NASHOR";
            for (Player& player : players_)
                if (player.is_blue == (team == 100)) earn(player, what == "baron" ? 300 : 25);
            add_event(told.at, "ELITE_MONSTER_KILL",
                      {{"killerId", actor_id},
                       {"killerTeamId", team},
                       {"assistingParticipantIds", std::move(helpers)},
                       {"monsterType", type},
                       {"position", point_json(at)},
                       {"bounty", 0}});
            if (what == "dragon")
                events_.items().back().set("monsterSubType", fmt::format("{}_DRAGON", ascii_upper(told.words.back())));
            return;
        }
        const int owner = told.words.at(2) == "blue" ? 100 : 200;
        const std::string lane = ascii_upper(told.words.at(3)) + "_LANE";
        if (actor) earn(*actor, what == "plate" ? 125 : 250);
        if (what == "plate")
            return add_event(
                told.at, "TURRET_PLATE_DESTROYED",
                {{"killerId", actor_id}, {"teamId", owner}, {"laneType", lane}, {"position", point_json(at)}});
        const bool is_tower = what == "tower";
        add_event(told.at, "BUILDING_KILL",
                  {{"killerId", actor_id},
                   {"teamId", owner},
                   {"laneType", lane},
                   {"buildingType", is_tower ? "TOWER_BUILDING" : "INHIBITOR_BUILDING"},
                   {"towerType", is_tower ? ascii_upper(told.words.at(4)) + "_TURRET" : ""},
                   {"assistingParticipantIds", std::move(helpers)},
                   {"bounty", 0},
                   {"position", point_json(at)}});
    }

    void must_live(const Player& player, const Told& told) const {
        if (player.dead_until > told.at)
            throw std::runtime_error(fmt::format("{}: at {} {}{} is dead until {}", story_.name, told.at, player.role(),
                                                 player.is_blue ? 1 : 2, player.dead_until));
    }

    static void earn(Player& player, double gold) {
        player.gold += gold;
        player.total_gold += gold;
    }

    void live(Player& player, int second) {
        constexpr double per_minute[][3] = {
            {7.2, 0.2, 21}, {0.4, 5.9, 27}, {7.6, 0.4, 21}, {7.9, 0.3, 21}, {1.1, 0.1, 60}};
        constexpr double learns[] = {1.0, 0.93, 1.0, 0.8, 0.68};
        const auto role = static_cast<std::size_t>(player.index);
        if (second == 12) buy_first(player, second);
        if (second > 65) earn(player, 2.04);
        const bool plays = second >= minions_meet && player.dead_until <= second && second > player.home_at + 22;
        if (plays) {
            const auto& [minions, monsters, worth] = per_minute[role];
            player.minions += minions / 55;
            player.monsters += monsters / 55;
            earn(player, (minions + monsters) * worth / 55);
            const double xp = second < 180 ? 360 : second < 480 ? 470 : second < 900 ? 610 : 730;
            player.xp += xp / 55 * learns[role];
        }
        grow(player, second);
        const int every = player.role() == 'S' ? 48 : 125;
        if (!story_.is_on_abyss() && plays && second % every == 7 * player.id % every) {
            ++player.wards;
            add_event(second, "WARD_PLACED",
                      {{"creatorId", player.id},
                       {"wardType", player.role() == 'S' && second % 2 ? "CONTROL_WARD" : "YELLOW_TRINKET"}});
        }
        const bool has_returned = player.dead_until > 0 && std::floor(player.dead_until) + 1 == second;
        if (has_returned || (!story_.is_on_abyss() && plays && wants_home(player, second))) go_home(player, second);
    }

    void grow(Player& player, int second) {
        constexpr int needed[] = {0,    280,  660,  1140, 1720,  2400,  3180,  4060,  5040,
                                  6120, 7300, 8580, 9960, 11440, 13020, 14700, 16480, 18360};
        while (player.level < 18 && player.xp >= needed[player.level]) {
            ++player.level;
            if (player.level > 1)
                add_event(second, "LEVEL_UP", {{"participantId", player.id}, {"level", player.level}});
            if (static_cast<std::size_t>(player.level) > player.champion->abilities.size()) continue;
            const std::size_t slot =
                std::string_view("QWER").find(player.champion->abilities[static_cast<std::size_t>(player.level - 1)]);
            add_event(std::max(second, 12), "SKILL_LEVEL_UP",
                      {{"participantId", player.id}, {"skillSlot", slot + 1}, {"levelUpType", "NORMAL"}});
        }
    }

    // With enough gold, and while the story doesn't need him
    bool wants_home(const Player& player, int second) const {
        const double enough = (second < 840 ? 1050 : 1300) * (player.role() == 'S' ? 0.65 : 1);
        return player.gold >= enough && second > player.last_home + 150 &&
               std::ranges::none_of(player.known, [&](const auto& known) {
                   return known.first > second - 12 && known.first < second + 62;
               });
    }

    void buy_first(Player& player, int second) {
        constexpr int guardians[] = {2051, 3184, 3112, 3177, 3112};  // by what his role does
        if (story_.is_on_abyss()) return take(player, guardians[player.index], second);
        take(player, player.champion->items[0], second);
        take(player, 3340, second);
        if (player.champion->items[0] != 1055 || player.gold >= 50) take(player, 2003, second);
    }

    void go_home(Player& player, int second) {
        player.home_at = player.last_home = second;
        if (!story_.is_on_abyss() && player.role() == 'S' && player.gold >= 75 &&
            std::ranges::count(player.items, 2055) == 0)
            take(player, 2055, second);
        while (player.next_item < player.champion->items.size() &&
               buy(player, player.champion->items[player.next_item], second)) {
            if (std::ranges::find(player.items, player.champion->items[player.next_item]) != player.items.end())
                ++player.next_item;
        }
    }

    int rest_of_price(const Player& player, int item, std::vector<int>& used) const {
        int price = shop_.price(item);
        std::vector<int> free = player.items;
        for (const int part : used) free.erase(std::ranges::find(free, part));
        for (const int part : shop_.parts(item)) {
            if (const auto owned = std::ranges::find(free, part); owned != free.end()) {
                free.erase(owned);
                used.push_back(part);
                price -= shop_.price(part);
            } else {
                std::vector<int> deeper = used;
                const int rest = rest_of_price(player, part, deeper);
                price -= shop_.price(part) - rest;
                for (std::size_t i = used.size(); i < deeper.size(); ++i)
                    if (const auto found = std::ranges::find(free, deeper[i]); found != free.end()) free.erase(found);
                used = deeper;
            }
        }
        return price;
    }

    // The item itself, else a part of it that he can pay. False when there is none.
    bool buy(Player& player, int item, int second) {
        std::vector<int> used;
        if (const int price = rest_of_price(player, item, used); player.gold >= price) {
            for (const int part : used) {
                player.items.erase(std::ranges::find(player.items, part));
                add_event(second, "ITEM_DESTROYED", {{"participantId", player.id}, {"itemId", part}});
            }
            player.gold -= price;
            player.items.push_back(item);
            add_event(second, "ITEM_PURCHASED", {{"participantId", player.id}, {"itemId", item}});
            return true;
        }
        std::vector<int> owned = player.items;
        for (const int part : shop_.parts(item)) {
            if (const auto found = std::ranges::find(owned, part); found != owned.end())
                owned.erase(found);
            else if (buy(player, part, second))
                return true;
        }
        return false;
    }

    void take(Player& player, int item, int second) {
        player.items.push_back(item);
        player.gold -= shop_.price(item);
        add_event(second, "ITEM_PURCHASED", {{"participantId", player.id}, {"itemId", item}});
    }

    MapPoint place_at(const Player& player, double second) const {
        const MapPoint home = team_fountain(player.is_blue ? "ORDER" : "CHAOS");
        if (second < 20 || player.dead_until > second || second < player.home_at + 6) return home;
        for (const auto& [at, place] : player.known)
            if (std::abs(at - second) < 14) return place;
        const auto step = static_cast<std::size_t>(second / 60);
        // The wave goes back and forth, and both opponents with it.
        constexpr std::string_view lanes[] = {"top", "", "mid", "bot", "bot"},
                                   late_lanes[] = {"bot", "", "top", "mid", "mid"};
        constexpr double lanes_end = 870;
        const auto role = static_cast<std::size_t>(player.index);
        if (player.role() == 'J' && !story_.is_on_abyss()) {
            const auto& camps = player.is_blue ? blue_camps : red_camps;
            return camps[(step + (player.is_blue ? 5 : 4)) % std::size(camps)];
        }
        const std::string lane(story_.is_on_abyss() ? "mid" : second < lanes_end ? lanes[role] : late_lanes[role]);
        const char* wave[] = {"_lane", "_blue", "_lane", "_red"};
        const std::size_t wave_of_lane = lanes[role] == "bot" ? 3 : role;  // both who play there stand by the same one
        MapPoint at = place_named(lane + wave[(step + wave_of_lane) % 4]);
        const double apart = player.role() == 'S' ? 260 : 330;
        at.x += player.is_blue ? -apart : apart;
        at.y += player.is_blue ? -apart * 0.6 : apart * 0.6;
        return at;
    }

    void add_frame(double second) {
        Json all = Json::object();
        for (const Player& player : players_)
            all.set(std::to_string(player.id), Json::object({{"participantId", player.id},
                                                             {"currentGold", static_cast<int>(player.gold)},
                                                             {"totalGold", static_cast<int>(player.total_gold)},
                                                             {"level", std::max(1, player.level)},
                                                             {"xp", static_cast<int>(player.xp)},
                                                             {"minionsKilled", static_cast<int>(player.minions)},
                                                             {"jungleMinionsKilled", static_cast<int>(player.monsters)},
                                                             {"position", point_json(place_at(player, second))}}));
        frames_.push(Json::object({{"timestamp", static_cast<std::int64_t>(second * 1000) + (second > 0 ? 21 : 0)},
                                   {"participantFrames", std::move(all)},
                                   {"events", std::exchange(events_, Json::array())}}));
    }

    int spell_of(const Player& player, std::size_t slot) const {
        constexpr int smite = 11, teleport = 12, mark = 32;
        const int spell = player.champion->spells[slot];
        return story_.is_on_abyss() && (spell == smite || spell == teleport) ? mark : spell;
    }

    Json detail(double end) const {
        constexpr std::string_view positions[] = {"TOP", "JUNGLE", "MIDDLE", "BOTTOM", "UTILITY"},
                                   lanes[] = {"TOP", "JUNGLE", "MIDDLE", "BOTTOM", "BOTTOM"},
                                   duties[] = {"SOLO", "NONE", "SOLO", "DUO_CARRY", "DUO_SUPPORT"};
        Json match = Json::object({{"gameId", story_.game_id},
                                   {"queueId", story_.mode == "KIWI"  ? 2400
                                               : story_.is_on_abyss() ? 450
                                                                      : 420},
                                   {"mapId", story_.is_on_abyss() ? 12 : 11},
                                   {"gameMode", story_.mode},
                                   {"gameType", "MATCHED_GAME"},
                                   {"gameVersion", "16.15.703.1120"},
                                   {"gameCreation", 1'750'000'000'000 + story_.game_id * 3'600'000LL},
                                   {"gameDuration", static_cast<int>(end)},
                                   {"endOfGameResult", "GameComplete"}});
        for (const Player& player : players_) {
            const auto role = static_cast<std::size_t>(player.index);
            const std::string name = fmt::format("{}{}", player.role(), player.is_blue ? 1 : 2);
            Json stats =
                Json::object({{"participantId", player.id},
                              {"win", player.is_blue == story_.blue_wins},
                              {"kills", player.kills},
                              {"deaths", player.deaths},
                              {"assists", player.assists},
                              {"champLevel", player.level},
                              {"goldEarned", static_cast<int>(player.total_gold)},
                              {"totalMinionsKilled", static_cast<int>(player.minions)},
                              {"neutralMinionsKilled", static_cast<int>(player.monsters)},
                              {"wardsPlaced", player.wards},
                              {"visionScore", player.wards},
                              {"totalDamageDealtToChampions", 5000 + 1900 * player.kills + 500 * player.assists},
                              {"teamPosition", story_.is_on_abyss() ? "" : positions[role]},
                              {"gameEndedInEarlySurrender", false}});
            match.member("participants")
                .push(
                    Json::object({{"participantId", player.id},
                                  {"championId", player.champion_id},
                                  {"teamId", player.is_blue ? 100 : 200},
                                  {"spell1Id", spell_of(player, 0)},
                                  {"spell2Id", spell_of(player, 1)},
                                  {"stats", std::move(stats)},
                                  {"timeline", story_.is_on_abyss()
                                                   ? Json::object({{"lane", "MID"}, {"role", "SUPPORT"}})
                                                   : Json::object({{"lane", lanes[role]}, {"role", duties[role]}})}}));
            match.member("participantIdentities")
                .push(Json::object(
                    {{"participantId", player.id},
                     {"player", Json::object({{"puuid", "player-" + name}, {"gameName", name}, {"tagLine", "EUW"}})}}));
        }
        return match;
    }

    const MatchStory& story_;
    const Shop shop_;
    std::vector<Player> players_;
    std::vector<Told> told_;
    Json frames_ = Json::array(), events_ = Json::array();
};

}

MadeUpMatch made_up_match(std::string_view name) {
    const auto* story = std::ranges::find(match_stories, name, &MatchStory::name);
    if (story == std::end(match_stories)) throw std::runtime_error(fmt::format("no match is called {}", name));
    return made_up_match(*story);
}

MadeUpMatch made_up_match(const MatchStory& story) { return MatchMaker(story).make(); }

std::span<const std::string_view> made_up_match_names() {
    static constexpr std::string_view names[] = {match_stories[0].name, match_stories[1].name, match_stories[2].name,
                                                 match_stories[3].name};
    return names;
}

}
