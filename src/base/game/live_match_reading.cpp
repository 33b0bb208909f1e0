/*
 * Turns the game's JSON answer into a LiveMatch. read_live_match() stores the document first, then
 * reads the game's data, the players, the local player's place and state, and last the events,
 * because their names are looked up among the players already read. Numbers pass mostly through
 * amount() and count(), which give nothing for what is missing or malformed, and the callers hand
 * that on. Texts and record pointers in the result point into the document, which must therefore
 * live as long as the match.
 */
#include <algorithm>
#include <cmath>
#include <map>
#include "base/core/json_fields.hpp"
#include "base/game/champion_identity.hpp"
#include "base/game/live_match.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/patch_version.hpp"
#include "base/game/player_champion.hpp"
#include "base/game/player_lookup.hpp"

// The one place that knows the game's document by its keys, and what older recordings lack.
namespace tarnivel {

namespace {

using Kind = LiveEvent::Kind;

// Negative numbers count as not told, and so does NaN, which fails the comparison.
std::optional<double> amount(const Json& value) {
    const auto number = value.as_f64();
    return number && *number >= 0 ? number : std::nullopt;
}

// Only whole numbers pass: 3.0 gives 3, while 2.5 gives nothing rather than 2.
std::optional<std::uint64_t> count(const Json& value) {
    const auto number = amount(value);
    return number && *number == std::floor(*number) ? std::optional(static_cast<std::uint64_t>(*number)) : std::nullopt;
}

// Recordings that were completed from a match's official record mark what nobody observed at that moment.
const Json& observed_member(const Json& player, const char* field) {
    static const Json nothing;
    // Only an explicit false hides the member; without a mark the value is taken as it stands.
    return player["observed"][field].as_bool() == false ? nothing : player[field];
}

std::optional<LiveItem> read_item(const Json& item) {
    // An item is an object with its id under one of these names, or the bare id itself.
    const Json* given = first_member(item, {"itemID", "itemId", "id"});
    const auto id = json_i64_or_text(given ? *given : item);
    // A missing count means one, but a count that is there and unreadable makes the whole item
    // unreadable.
    const auto how_many = item.contains("count") ? count(item["count"]) : 1;
    if (!id || *id < 0 || !how_many) return {};
    return LiveItem{.id = static_cast<std::uint64_t>(*id),
                    .count = *how_many,
                    .slot = item["slot"].as_u64(),
                    .price = amount(item["price"]),
                    .is_consumable = item["consumable"].as_bool(),
                    .name = text_of(item["displayName"])};
}

std::optional<std::vector<LiveItem>> read_items(const Json& items) {
    if (!items.is_array()) return {};
    std::vector<LiveItem> found;
    found.reserve(items.size());
    for (const Json& each : items.items()) {
        const auto item = read_item(each);
        // One unreadable item discards the list, since a partial list would look like a complete
        // inventory.
        if (!item) return {};
        if (item->id > 0 && item->count > 0) found.push_back(*item);  // else the place is empty
    }
    return found;
}

std::array<SummonerSpell, 2> read_spells(const Json& spells) {
    std::array<SummonerSpell, 2> found{};
    std::size_t next = 0;
    // Called for the entries of a list and for the members of an object alike, so both forms are
    // read; whatever comes after the second spell is ignored.
    const auto take = [&](const Json& spell) {
        if (next < found.size()) found[next++] = summoner_spell_of(spell);
    };
    for (const Json& spell : spells.items()) take(spell);
    for (const auto& [slot, spell] : spells.members()) take(spell);
    return found;
}

void read_names(const Json& record, LivePlayer& player) {
    const auto told = [&](const char* field) {
        const std::string_view text = text_of(record[field]);
        return trim(text).empty() ? std::string_view() : text;
    };
    player.riot_id = told("riotId");
    player.summoner_name = told("summonerName");
    const std::string_view name = told("riotIdGameName"), tag = told("riotIdTagLine");
    // The full id is preferred, then name and tag joined, as "Fox" and "EUW" give "Fox#EUW", and
    // the summoner name only when one of the two is missing.
    if (!player.riot_id.empty())
        player.id = player.riot_id;
    else
        player.id = name.empty() || tag.empty() ? std::string(player.summoner_name) : fmt::format("{}#{}", name, tag);
    // Must follow the choice of the id: a bare name put here earlier would be taken for a full id,
    // without its tag.
    if (player.riot_id.empty()) player.riot_id = name;
}

// The place must be the record's index in the document's list, as LiveMatch::named() turns such an
// index back into a player. The record is kept by its address, so it must not be a temporary copy.
LivePlayer read_player(const Json& record, std::size_t place) {
    LivePlayer player{.place = place,
                      .team = team_named(text_of(record["team"])),
                      .role = match_role_named(text_of(record["position"])),
                      .champion_name = text_of(record["championName"]),
                      .is_bot = record["isBot"].as_bool() == true,
                      .dead = observed_member(record, "isDead").as_bool(),
                      .respawns_in = amount(observed_member(record, "respawnTimer")),
                      .level = count(observed_member(record, "level")),
                      .items = read_items(observed_member(record, "items")),
                      .spells = read_spells(record["summonerSpells"]),
                      .record = &record};
    read_names(record, player);
    const std::string_view champion = champion_name_of_player(record);
    player.champion = normalize_champion_key(champion);
    player.shown_champion = normalize_champion_key(player.champion_name);
    player.champion_id = champion_id_by_name(champion);
    // A told role wins over Smite, which only fills the gap; has_spell() can say yes even when the
    // other spell isn't known.
    if (player.role == MatchRole::unknown && player.has_spell(SummonerSpell::smite) == true)
        player.role = MatchRole::jungle;

    const PlayerRuneIds runes = player_rune_summary(record["runes"]);
    player.runes = {runes.keystone, runes.primary_tree, runes.secondary_tree};
    const Json& scores = record["scores"];
    player.scores = {count(scores["kills"]), count(scores["deaths"]), count(scores["assists"]),
                     count(scores["creepScore"]), amount(scores["wardScore"])};
    return player;
}

std::optional<std::vector<std::uint64_t>> read_runes(const Json& runes) {
    if (!runes["generalRunes"].is_array()) return {};
    std::vector<std::uint64_t> ids;
    for (const char* part : {"generalRunes", "statRunes"})
        for (const Json& rune : runes[part].items()) {
            const auto id = rune["id"].as_u64();
            // One rune without an id voids the list, so that whoever gets it can take it as
            // complete.
            if (!id) return {};
            ids.push_back(*id);
        }
    // The keystone is among them, but in some recordings.
    const auto keystone = runes["keystone"]["id"].as_u64();
    if (keystone && std::ranges::find(ids, *keystone) == ids.end()) ids.push_back(*keystone);
    return ids;
}

// The game tells the same flat penetration under one name or the other.
std::optional<Penetration> read_penetration(const Json& share, const Json& bonus_share, const Json& flat,
                                            const Json& lethality) {
    const auto left = amount(share), bonus_left = amount(bonus_share);
    // An amount is never negative, so -1 can mark a missing one: 0 and 18 give 18, a lone 7 gives
    // 7, and with both missing the -1 is refused below.
    const double larger = std::max(amount(flat).value_or(-1), amount(lethality).value_or(-1));
    // Both shares must lie above 0 and not above 1, so 0.7 passes, while 0 or 30 leaves the whole
    // penetration untold.
    const auto is_share = [](const std::optional<double>& part) { return part && *part > 0 && *part <= 1; };
    if (!is_share(left) || !is_share(bonus_left) || larger < 0) return {};
    return Penetration{*left, *bonus_left, larger};
}

// The game tells his abilities with him, and once more by themselves.
const Json& own_abilities(const Json& document) {
    const Json& alone = document["activePlayerAbilities"];
    return alone.is_object() && !alone.empty() ? alone : document["activePlayer"]["abilities"];
}

OwnState read_own_state(const Json& document) {
    const Json &player = document["activePlayer"], &stats = player["championStats"];
    // Armor and magic resist skip amount(), because they can fall below 0 in play; for the other
    // numbers a negative value counts as untold.
    OwnState own{
        .health = amount(stats["currentHealth"]),
        .max_health = amount(stats["maxHealth"]),
        .resource = amount(stats["resourceValue"]),
        .max_resource = amount(stats["resourceMax"]),
        .resource_type = text_of(stats["resourceType"]),
        .gold = amount(player["currentGold"]),
        .attack_damage = amount(stats["attackDamage"]),
        .ability_power = amount(stats["abilityPower"]),
        .armor = stats["armor"].as_f64(),
        .magic_resist = stats["magicResist"].as_f64(),
        .attack_speed = amount(stats["attackSpeed"]),
        .crit_chance = amount(stats["critChance"]),
        .lethality = amount(stats["physicalLethality"]),
        .move_speed = amount(stats["moveSpeed"]),
        .attack_range = amount(stats["attackRange"]),
        .ability_haste = amount(stats["abilityHaste"]),
        .armor_penetration = read_penetration(stats["armorPenetrationPercent"], stats["bonusArmorPenetrationPercent"],
                                              stats["armorPenetrationFlat"], stats["physicalLethality"]),
        .magic_penetration = read_penetration(stats["magicPenetrationPercent"], stats["bonusMagicPenetrationPercent"],
                                              stats["magicPenetrationFlat"], stats["magicLethality"]),
        .rune_ids = read_runes(player["fullRunes"])};
    // In the order of "QWER" in OwnState::rank(), which finds a rank by the same index.
    constexpr const char* slots[] = {"Q", "W", "E", "R"};
    const Json& abilities = own_abilities(document);
    own.q_id = text_of(abilities["Q"]["id"]);
    for (std::size_t i = 0; i < own.ranks.size(); ++i) own.ranks[i] = count(abilities[slots[i]]["abilityLevel"]);
    return own;
}

struct EventName {
    std::string_view text;
    Kind kind;
};
// Some kinds have more than one spelling here, so that later code can ask for the kind alone.
// read_building() still gets the text, as it can be the name of a member too.
constexpr EventName event_names[] = {
    {"ChampionKill", Kind::champion_kill},
    {"TurretKilled", Kind::turret_killed},
    {"InhibKilled", Kind::inhibitor_killed},
    {"InhibRespawned", Kind::inhibitor_respawned},
    {"DragonKill", Kind::dragon_killed},
    {"BaronKill", Kind::baron_killed},
    {"HeraldKill", Kind::herald_killed},
    {"HordeKill", Kind::grub_killed},
    {"AtakhanKill", Kind::atakhan_killed},
    {"FirstBlood", Kind::first_blood},
    {"Multikill", Kind::multikill},
    {"Ace", Kind::ace},
    {"GameEnd", Kind::game_end},
    {"MinionsSpawning", Kind::minions_spawning},
    {"TurretKill", Kind::turret_killed},
    {"InhibitorKill", Kind::inhibitor_killed},
    {"RiftHeraldKill", Kind::herald_killed},
    {"VoidgrubKill", Kind::grub_killed},
    {"VoidMonsterKill", Kind::grub_killed},
};

Kind kind_named(std::string_view name) {
    const auto* found = std::ranges::find(event_names, name, &EventName::text);
    return found == std::end(event_names) ? Kind::other : found->kind;
}

// Reads single events against a match whose document and players are already filled in. Places are
// remembered from one event to the next, so players mustn't be added or moved while a reading is
// in use.
class EventReading {
public:
    explicit EventReading(const LiveMatch& match) : match_(match) {}

    // Nothing for an event that doesn't say what happened when
    std::optional<LiveEvent> read(const Json& record) {
        const auto name = record["EventName"].as_text();
        const auto time = amount(record["EventTime"]);
        if (!name || !time) return {};
        LiveEvent event{.kind = kind_named(*name), .time = *time, .id = record["EventID"].as_u64(), .record = &record};
        // Such an event keeps its kind, time, id and record, and its names are not looked up.
        if (event.kind == Kind::other) return event;
        if (const Json* killer = first_member(record, {"KillerName", "Recipient"}))
            event.killer_name = text_of(*killer);
        event.killer = place_of(event.killer_name);
        // The set has 16 bits and set() throws beyond them, so a higher place is left out.
        for (const Json& assister : record["Assisters"].items())
            if (const auto place = place_of(text_of(assister)); place && *place < event.assisters.size())
                event.assisters.set(*place);
        if (event.kind == Kind::champion_kill) {
            event.victim_name = text_of(record["VictimName"]);
            event.victim = place_of(event.victim_name);
        } else if (event.kind == Kind::dragon_killed) {
            if (const std::string_view type = text_of(record["DragonType"]); !type.empty())
                event.is_elder = ascii_equal(type, "elder");
        } else if (event.kind <= Kind::inhibitor_respawned) {
            // The comparison above leans on the order of Kind: other and champion_kill were dealt
            // with before it, so only turrets and inhibitors come here, fallen or standing again.
            read_building(record, *name, event);
        }
        return event;
    }

private:
    static void read_building(const Json& record, std::string_view name, LiveEvent& event) {
        const bool is_turret = event.kind == Kind::turret_killed;
        // A turret's name is looked for under TurretKilled whatever the event is called; an
        // inhibitor's under the event's own name, such as InhibRespawned, or else under
        // InhibKilled.
        const Json* building =
            is_turret ? first_member(record, {"TurretKilled"}) : first_member(record, {name, "InhibKilled"});
        if (!building) return;
        event.building = parse_structure_name(text_of(*building), !is_turret);
        event.owner = team_named(structure_team(text_of(*building)));
    }

    // The same ten names come in hundreds of events.
    std::optional<std::size_t> place_of(std::string_view name) {
        if (name.empty()) return {};
        // Puts in an empty place for a new name, so that a name that fits nobody is remembered too
        // and not searched again.
        const auto [known, is_new] = places_.try_emplace(name);
        if (!is_new) return known->second;
        const LivePlayer* player = match_.named(name);
        if (!player) player = match_.playing(name);
        if (player) known->second = player->place;
        return known->second;
    }

    const LiveMatch& match_;
    std::map<std::string_view, std::optional<std::size_t>> places_;
};

void read_events(const Json& events, LiveMatch& match) {
    // Starts from whether there is a list at all; a single unreadable event below takes it back,
    // as the match then lacks something that happened.
    match.tells_events = events.is_array();
    match.events.reserve(events.size());
    EventReading reading(match);
    std::optional<std::uint64_t> last_id;
    for (const Json& record : events.items()) {
        auto event = reading.read(record);
        if (!event) {
            match.tells_events = false;
            continue;
        }
        // The events are searched only when an id isn't above the highest so far, which spares the
        // search while ids rise. After 0, 2 and 3, another 2 is found and dropped, while a late 1
        // is kept.
        const bool is_repeated = event->id && last_id && *event->id <= *last_id &&
                                 std::ranges::count(match.events, event->id, &LiveEvent::id);
        if (is_repeated) continue;
        if (event->id) last_id = std::max(last_id.value_or(0), *event->id);
        match.events.push_back(*std::move(event));
    }
    // Equal times keep the order in which the game told them, and a list already in order isn't
    // touched.
    if (!std::ranges::is_sorted(match.events, {}, &LiveEvent::time))
        std::ranges::stable_sort(match.events, {}, &LiveEvent::time);
}

std::optional<GameMap> map_of(const Json& number) {
    constexpr std::int64_t howling_abyss = 12;
    const auto map = number.as_i64();
    // An untold map stays absent, while a number that is neither of the two becomes other;
    // may_be_coached() treats these differently.
    if (!map) return {};
    return *map == summoners_rift ? GameMap::rift : *map == howling_abyss ? GameMap::abyss : GameMap::other;
}

std::optional<GameMode> mode_of(const Json& name) {
    const auto mode = name.as_text();
    if (!mode) return {};
    return *mode == "CLASSIC"        ? GameMode::classic
           : *mode == "PRACTICETOOL" ? GameMode::practice_tool
           : *mode == "ARAM"         ? GameMode::aram
                                     : GameMode::other;
}

}

LiveMatch read_live_match(const Json& document) {
    // Shares ownership with an empty pointer, so nothing is ever deleted through it; the result
    // merely points at the caller's document.
    return read_live_match(std::shared_ptr<const Json>(std::shared_ptr<void>(), &document));
}

LiveMatch read_live_match(std::shared_ptr<const Json> shared) {
    LiveMatch match;
    match.document = std::move(shared);
    // For a null pointer this is an empty document, so the reading below needs no check of its
    // own.
    const Json& document = match.told();
    const Json& game = document["gameData"];
    match.game_time = amount(game["gameTime"]);
    match.map = map_of(game["mapNumber"]);
    match.mode = mode_of(game["gameMode"]);
    match.version = extract_game_version(document, {}).value_or(std::nullopt).value_or("");

    const auto players = snapshot_all_players(document);
    match.players.reserve(players.size());
    for (const Json& player : players) match.players.push_back(read_player(player, match.players.size()));
    const Json& active = document["activePlayer"];
    // The difference is an index only because the entry found lies in this same list. Without an
    // active player nobody is looked for, and own_place stays empty.
    if (const Json* me = active.is_null() ? nullptr : find_player_entry(active, players))
        match.own_place = static_cast<std::size_t>(me - players.data());
    // Needs own_place to be settled, since me() reads it; the active player's own team is asked
    // only if he isn't found among the players.
    match.own_team = match.me() ? match.me()->team : team_named(text_of(active["team"]));
    match.own = read_own_state(document);
    read_events(document["events"]["Events"], match);
    return match;
}

}
