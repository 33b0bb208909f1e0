/*
 * Answers questions about a running match from the record that read_live_match() fills, and
 * changes nothing in it. Searches by role or champion go through only_one(), so two fitting
 * players give the same null as none; named() instead looks in the document and turns the index of
 * the entry into a place. Where something wasn't told, shares, ranks and spells stay absent, while
 * steady_speed() and may_be_coached() fall back on the usual case.
 */
#include "base/game/live_match.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/player_champion.hpp"
#include "base/game/player_names.hpp"

namespace tarnivel {

namespace {

template <class Players, class Test>
const LivePlayer* only_one(Players&& players, const Test& test) {
    const LivePlayer* found = nullptr;
    for (const LivePlayer& player : players) {
        if (!test(player)) continue;
        if (found) return nullptr;
        found = &player;
    }
    return found;
}

std::optional<double> share_of(std::optional<double> value, std::optional<double> most) {
    // Written as a negation so that a NaN maximum is refused along with 0 and less. 450 of 600
    // gives 0.75, and 620 of 600 is cut to 1.
    if (!value || !most || !(*most > 0)) return {};
    return std::clamp(*value / *most, 0.0, 1.0);
}

}

std::optional<bool> LivePlayer::has_spell(SummonerSpell spell) const {
    // One matching spell settles it, even when the other isn't known; a no needs both to be known.
    if (spells[0] == spell || spells[1] == spell) return true;
    const bool is_known = spells[0] != SummonerSpell::unknown && spells[1] != SummonerSpell::unknown;
    return is_known ? std::optional(false) : std::nullopt;
}

std::optional<double> OwnState::health_share() const { return share_of(health, max_health); }
std::optional<double> OwnState::resource_share() const { return share_of(resource, max_resource); }

double OwnState::steady_speed() const {
    constexpr double usual = 325;  // only 1 of 173 champions is slower, so hardly anybody is later than told
    constexpr double slowest = 100, fastest = 1500;
    // Who is faster won't be for long: after laning, 25 of 30 players of three matches were slower most of the time.
    constexpr double lasting = 450;
    // An untold speed compares as less than any number, so it ends at 325 like one out of range:
    // 480 gives 450, 50 gives 325.
    return move_speed >= slowest && move_speed <= fastest ? std::min(*move_speed, lasting) : usual;
}

bool OwnState::has_rune(std::uint64_t id) const {
    return rune_ids && std::ranges::find(*rune_ids, id) != rune_ids->end();
}

std::optional<std::uint64_t> OwnState::rank(std::string_view slot) const {
    // The length is checked first because find() would place an empty text at 0, and so take it
    // for Q.
    const std::size_t place = slot.size() == 1 ? std::string_view("QWER").find(slot) : std::string_view::npos;
    return place < ranks.size() ? ranks[place] : std::nullopt;
}

bool LiveEvent::is_by_nobody() const { return !killer && names_no_player(killer_name); }

bool is_great_monster(LiveEvent::Kind kind) {
    // Leans on the order of the enumerators: a kind put between these two counts as a great
    // monster.
    return kind >= LiveEvent::Kind::dragon_killed && kind <= LiveEvent::Kind::atakhan_killed;
}

const LivePlayer* LiveMatch::in_role(Team team, MatchRole role) const {
    // Else a lone player whose role isn't known would pass for the one asked for.
    if (role == MatchRole::unknown) return nullptr;
    return only_one(of(team), [&](const LivePlayer& player) { return player.role == role; });
}

const LivePlayer* LiveMatch::jungler(Team team) const {
    const LivePlayer* with_smite =
        only_one(of(team), [](const LivePlayer& player) { return player.has_spell(SummonerSpell::smite) == true; });
    return with_smite ? with_smite : in_role(team, MatchRole::jungle);
}

const LivePlayer* LiveMatch::player(std::string_view champion) const {
    return only_one(players, [&](const LivePlayer& player) { return player.is_champion(champion); });
}

const LivePlayer* LiveMatch::player(Team team, std::string_view champion) const {
    return only_one(of(team), [&](const LivePlayer& player) { return player.is_champion(champion); });
}

const LivePlayer* LiveMatch::named(std::string_view name) const {
    const auto all = snapshot_all_players(told());
    const Json* found = find_player_by_name(trim(name), all);
    // Holds because read_live_match() makes one player for each entry, in the same order.
    return found ? at(static_cast<std::size_t>(found - all.data())) : nullptr;
}

const LivePlayer* LiveMatch::playing(std::string_view champion) const {
    const std::string key = normalize_champion_key(champion);
    return only_one(players, [&](const LivePlayer& player) {
        return player.is_champion(key) || (!champion.empty() && player.champion_name == champion);
    });
}

const Json& LiveMatch::told() const {
    static const Json nothing;
    return document ? *document : nothing;
}

bool LiveMatch::may_be_coached() const {
    // Without a mode the map must be told to be the rift; with one, an untold map is taken for it.
    if (!mode) return map == GameMap::rift;
    return map.value_or(GameMap::rift) == GameMap::rift &&
           (mode == GameMode::classic || mode == GameMode::practice_tool);
}

bool LiveMatch::is_practice_like() const {
    return may_be_coached() &&
           (mode == GameMode::practice_tool || (!players.empty() && players.size() < 2 * team_size));
}

}
