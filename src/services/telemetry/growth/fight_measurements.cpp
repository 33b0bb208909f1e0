/*
 * Measures fights and farm by the player's role: top and mid by the class of their champion, adc
 * by damage and by kills shared with the support, support by how the adc's farm compares. Other
 * roles add nothing here. Each helper adds a measurement only when its figures are known, so a
 * missing one means unknown and not zero.
 */
#include "base/game/champion_identity.hpp"
#include "base/game/combat_values.hpp"
#include "base/game/match_fields.hpp"
#include "services/telemetry/growth/measuring.hpp"

// The player's part in what his team did
namespace tarnivel::telemetry {

namespace {

using enum MatchRole;

// What a champion is there for. Only for the versions that this was compared with.
std::string champion_class(const MatchFacts& match) {
    constexpr GamePatch first{16, 21}, last{16, 23};
    constexpr std::int64_t kayle = 10;  // listed as a fighter, and played from afar
    const auto champion = json_integer(match.own["championId"]);
    // Both ends of the range count. Outside it, or without a patch, the class is empty, and
    // `measure_fights` adds nothing for top and mid.
    if (!champion || !match.patch || *match.patch < first || *match.patch > last) return {};
    if (champion == kayle) return "Marksman";
    const auto key = champion_key_by_id(*champion);
    // Where a champion has several tags, the first one decides.
    return key ? std::string(text_of(champion_tags_and_resource(ascii_lower(*key))["tags"][0])) : std::string();
}

double damage_of(const Json& entry) {
    // A total that is given is used even if it is 0; otherwise the three kinds are added up, a
    // missing one as 0.
    if (const auto whole = entry["damage"].as_f64()) return *whole;
    double sum = 0;
    for (const char* kind : {"physicalDamage", "magicDamage", "trueDamage"}) sum += entry[kind].as_f64().value_or(0);
    return sum;
}

// The player's part of the damage his team did to the victim: 300 of his own beside 700 from
// others gives 0.3. No damage of his own gives nothing, not a share of 0.
std::optional<double> damage_share(const MatchFacts& match, const MatchEvent& kill) {
    double own = 0, team = 0;
    for (const Json& entry : first_present_key(kill.told, {"victimDamageReceived", "victimDamageBy"}).items()) {
        const auto id = json_integer(entry["participantId"]);
        const double damage = damage_of(entry);
        // Written as a negation so that a damage that isn't a number is skipped too.
        if (!id || match.who.team_of(*id) != match.own_team || !(damage > 0)) continue;
        team += damage;
        if (id == match.own_id) own += damage;
    }
    return own > 0 && team > 0 ? std::optional(own / team) : std::nullopt;
}

// The mean of the shares, each kill weighing the same: 0.2 and 0.6 give 0.4 over 2 kills, however
// much damage each took. Kills without a known share are left out of the count as well.
void measure_damage(const MatchFacts& match, Measurements& out) {
    double shares = 0;
    std::size_t kills = 0;
    for (const MatchEvent& kill : match.kills) {
        const auto share = match.took_part(kill) ? damage_share(match, kill) : std::nullopt;
        if (!share) continue;
        shares += *share;
        ++kills;
    }
    if (kills) out.add("kill_damage", shares / static_cast<double>(kills), kills);
}

void measure_damage_taken(const MatchFacts& match, Measurements& out) {
    // `damageTaken` is only a fallback for where `totalDamageTaken` isn't there.
    const auto taken = match.stats["totalDamageTaken"].as_f64();
    if (const auto known = taken ? taken : match.stats["damageTaken"].as_f64()) out.add("tank_damage", *known);
}

// Of the kills the player took part in, how many had the support among the killers: 3 of 4 give
// 0.75. Without any such kill nothing is added, which also avoids dividing by zero.
void measure_kills_with_support(const MatchFacts& match, Measurements& out) {
    const auto partner = match.who.participant_with(match.own_team, support);
    if (!partner) return;
    std::size_t own = 0, shared = 0;
    for (const MatchEvent& kill : match.kills) {
        if (!match.took_part(kill)) continue;
        ++own;
        shared += kill.killers().contains(*partner);
    }
    if (own) out.add("duo_kill_share", static_cast<double>(shared) / static_cast<double>(own), own);
}

// Compares the minions of both adcs in one frame: 80 against 70 gives 80 / 150, about 0.53. Both
// counts must be known, and 0 against 0 adds nothing.
void measure_partners_farm(const MatchFacts& match, Measurements& out) {
    const Json& frame = match.frame_at(600'000);
    const auto own = match.who.participant_with(match.own_team, adc),
               other = match.who.participant_with(match.other_team, adc);
    const auto ours = own ? minions_in(frame, *own) : std::nullopt,
               theirs = other ? minions_in(frame, *other) : std::nullopt;
    if (ours && theirs && *ours + *theirs > 0)
        out.add("adc_share", static_cast<double>(*ours) / static_cast<double>(*ours + *theirs));
}

}

void measure_fights(const MatchFacts& match, Measurements& out) {
    // A class outside both lists, or an empty one, leaves top and mid without a measurement.
    if (match.role == top || match.role == mid) {
        const std::string own_class = champion_class(match);
        if (one_of(own_class, {"Mage", "Fighter", "Assassin", "Marksman"})) measure_damage(match, out);
        if (own_class == "Tank") measure_damage_taken(match, out);
    }
    if (match.role == adc) {
        measure_damage(match, out);
        measure_kills_with_support(match, out);
    }
    if (match.role == support) measure_partners_farm(match, out);
}

}
