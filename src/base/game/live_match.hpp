#pragma once
#include <array>
#include <bitset>
#include <memory>
#include <optional>
#include <ranges>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"
#include "base/game/combat_stats.hpp"
#include "base/game/roles.hpp"
#include "base/game/structures.hpp"
#include "base/game/summoner_spells.hpp"
#include "base/game/teams.hpp"

// A running match as the game tells it, read once from each of its answers. Whoever judges a match asks this record and
// never the document: `if (opponent->dead == true) …`.
//
// What the game didn't tell is absent, never a default: `dead` is true, false or nothing, and nothing means that nobody
// knows. Older recordings lack members, and mark others as not observed; that is settled in read_live_match() alone.
//
// Players are told apart by their place among all players, which stays the same for a whole match. A pointer to one
// lasts as long as the match it comes from. Copies share the document that the texts lie in, so that they cost little.
namespace tarnivel {

struct LiveItem {
    std::uint64_t id = 0;
    std::uint64_t count = 1;
    std::optional<std::uint64_t> slot;  // from 0, as keys use it
    std::optional<double> price;        // by the tag that the game puts on it, of one
    std::optional<bool> is_consumable;  // used up, as a potion
    std::string_view name;              // as the game writes it for the player
};

// Who says which role a player has
enum class RoleSource : std::uint8_t {
    nobody,
    game,
    draft,  // and he may have swapped since
    user,
    contradictions
};

struct LivePlayer {
    std::size_t place = 0;  // among all players
    Team team = Team::unknown;
    MatchRole role = MatchRole::unknown;  // also by the user's corrections and the draft: see take_lanes()
    RoleSource role_source = RoleSource::nobody;

    // In the form in which champions are compared ("monkeyking"); empty when he isn't known. What is read off the
    // screen may have the name that players see instead ("wukong"), so is_champion() takes both.
    std::string champion, shown_champion;
    std::string_view champion_name;           // as the game writes it for the player: "孙悟空"
    std::optional<std::int64_t> champion_id;  // in the catalogue of champions
    bool is_champion(std::string_view key) const { return !key.empty() && (key == champion || key == shown_champion); }

    std::string id;  // tells him from others, from one answer to the next: "name#tag"; or empty
    std::string_view riot_id, summoner_name;  // as the game writes them; empty where it doesn't
    std::string_view name() const { return summoner_name.empty() ? riot_id : summoner_name; }
    bool is_bot = false;

    std::optional<bool> dead;
    std::optional<double> respawns_in;  // seconds; 0 for the living
    std::optional<std::uint64_t> level;

    std::optional<std::vector<LiveItem>> items;  // none as well when one of them can't be told
    struct {
        std::optional<std::uint64_t> keystone, primary_tree, secondary_tree;
    } runes;
    std::array<SummonerSpell, 2> spells{};
    std::optional<bool> has_spell(SummonerSpell spell) const;  // nothing while one of them isn't known

    struct {
        std::optional<std::uint64_t> kills, deaths, assists, creeps;
        std::optional<double> wards;
    } scores;

    const Json* record = nullptr;  // as the game tells him, for documents that quote him
};

// What the game tells of the local player alone
struct OwnState {
    std::optional<double> health, max_health, resource, max_resource;
    std::string_view resource_type;  // "MANA", "ENERGY", …; empty where the game doesn't tell
    std::optional<double> gold;

    // As they are at this moment
    std::optional<double> attack_damage, ability_power, armor, magic_resist, attack_speed, crit_chance, lethality;
    std::optional<double> move_speed, attack_range, ability_haste;
    std::optional<Penetration> armor_penetration, magic_penetration;

    std::array<std::optional<std::uint64_t>, 4> ranks;   // of Q, W, E and R
    std::string_view q_id;                               // "ApheliosCalibrumQ" tells his weapon
    std::optional<std::vector<std::uint64_t>> rune_ids;  // all that he has chosen, keystone and shards included
    bool has_rune(std::uint64_t id) const;               // for sure
    std::optional<std::uint64_t> rank(std::string_view slot) const;  // "Q" … "R"

    std::optional<double> health_share() const;    // from 0 to 1
    std::optional<double> resource_share() const;  // the same; nothing for who has no resource
    double steady_speed() const;                   // that he can count on: map units a second
};

struct LiveEvent {
    enum class Kind : std::uint8_t {
        other,
        champion_kill,
        turret_killed,
        inhibitor_killed,
        inhibitor_respawned,
        dragon_killed,  // an elder dragon as well
        baron_killed,
        herald_killed,
        grub_killed,
        atakhan_killed,
        first_blood,
        multikill,
        ace,
        game_end,
        minions_spawning,  // the first wave
    };
    Kind kind = Kind::other;
    double time = 0;                  // game seconds
    std::optional<std::uint64_t> id;  // the game counts its events

    // Players by their places; nobody for a minion or a turret, and for a name that fits two
    std::optional<std::size_t> killer, victim;
    std::bitset<16> assisters;
    bool has_part(std::size_t place) const { return killer == place || (place < 16 && assisters[place]); }
    std::string_view killer_name, victim_name;  // as the event has them, for who shows them
    bool is_by_nobody() const;                  // the killer is no player for sure

    std::optional<bool> is_elder;       // of a dragon; nothing where the game doesn't say which one
    std::optional<Structure> building;  // that has fallen or stands again; none when its name doesn't tell its place
    Team owner = Team::unknown;         // of the building

    const Json* record = nullptr;  // as the game tells it, for what is rarely asked
};
bool is_great_monster(LiveEvent::Kind kind);  // from the dragon to Atakhan

enum class GameMap : std::uint8_t { rift, abyss, other };
enum class GameMode : std::uint8_t { classic, practice_tool, aram, other };

struct LiveMatch {
    std::optional<double> game_time;  // seconds
    std::optional<GameMap> map;
    std::optional<GameMode> mode;
    std::string version;  // of the game: "16.15.1"; mostly empty, and then the League client knows it

    std::vector<LivePlayer> players;  // both teams
    OwnState own;
    Team own_team = Team::unknown;
    std::optional<std::size_t> own_place;  // the local player's

    std::vector<LiveEvent> events;  // each once, in the order of their times
    bool tells_events = false;      // all of them: else what isn't among them may have happened

    // Who is who. Nothing is guessed: two candidates are none.
    const LivePlayer* me() const { return at(own_place); }
    const LivePlayer* at(std::optional<std::size_t> place) const {
        return place && *place < players.size() ? &players[*place] : nullptr;
    }
    std::optional<bool> own_dead() const { return me() ? me()->dead : std::nullopt; }
    std::string_view own_champion() const { return me() ? std::string_view(me()->champion) : std::string_view(); }
    const LivePlayer* lane_opponent() const { return enemy_in(me() ? me()->role : MatchRole::unknown); }
    const LivePlayer* in_role(Team team, MatchRole role) const;
    const LivePlayer* ally_in(MatchRole role) const { return in_role(own_team, role); }
    const LivePlayer* enemy_in(MatchRole role) const { return in_role(other_team(own_team), role); }
    const LivePlayer* jungler(Team team) const;  // who has Smite, else whose role it is
    const LivePlayer* player(std::string_view champion) const;
    const LivePlayer* player(Team team, std::string_view champion) const;
    const LivePlayer* named(std::string_view name) const;  // in one of the game's events, with or without the tag
    // The same where nobody's name is told, and events have champions as the game writes them
    const LivePlayer* playing(std::string_view champion) const;

    // The local player is one of his allies. Who has no team is neither.
    bool is_ally(const LivePlayer& player) const { return own_team != Team::unknown && player.team == own_team; }
    bool is_enemy(const LivePlayer& player) const {
        return own_team != Team::unknown && player.team == other_team(own_team);
    }
    auto of(Team team) const {
        return players | std::views::filter(
                             [team](const LivePlayer& player) { return team != Team::unknown && player.team == team; });
    }
    auto allies() const { return of(own_team); }
    auto enemies() const { return of(other_team(own_team)); }

    bool is_classic() const { return map == GameMap::rift && mode == GameMode::classic; }  // and sure of both
    bool may_be_coached() const;    // on the map that the coach knows, by all that is told
    bool is_practice_like() const;  // one of those without ten players

    std::shared_ptr<const Json> document;
    const Json& told() const;  // the document, for those who store, send or show it
};

// From the game's answer, as it comes or as a recording has kept it: every part of the program that looks at a match,
// running or stored, reads it here. For the coach, run_lcu_cycle() adds whose lane is whose.
LiveMatch read_live_match(std::shared_ptr<const Json> document);
LiveMatch read_live_match(const Json& document);  // which must outlast the match and its copies

}
