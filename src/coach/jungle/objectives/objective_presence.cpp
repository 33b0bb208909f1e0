/*
 * Judges from the match roster and a fresh minimap frame who is at a monster's pit and whether the
 * player may approach it. evaluate_objective_presence settles the player's own readiness first,
 * then PitWatch fills in the roster, the allies and the enemies, and name_gaps turns whatever
 * falls short into codes. Positions and readiness have three values, where null means unknown. An
 * enemy who can't be placed is counted as possibly present, while an ally who can't be placed or
 * judged isn't counted, so gaps in the evidence make the approach harder to allow.
 */
#include "coach/jungle/objectives/objective_presence.hpp"
#include <algorithm>
#include <set>
#include "base/core/json_fields.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/player_champion.hpp"
#include "coach/context/runtime_mechanics.hpp"
#include "coach/facts/presence_readers.hpp"
#include "coach/lanes/map_threats.hpp"
#include "coach/lanes/player_condition.hpp"
#include "coach/lanes/side_by_side.hpp"
#include "coach/lanes/teammates.hpp"
#include "services/evidence/minimap_evidence.hpp"
#include "services/evidence/surely_seen.hpp"

namespace tarnivel::coach {

namespace {

// Compared with the distance plus the icon's position error, and reported as radiusMapUnits, so a
// change here shows in the JSON too.
constexpr double near_radius = 2200;

std::optional<bool> known(Answer answer) {
    return answer == Answer::unknown ? std::nullopt : std::optional(answer == Answer::yes);
}

// Takes a ratio from 0 to 1 as it is; a reading of 85 gives null and isn't scaled to 0.85.
std::optional<double> share(JsonValues values) {
    const auto part = json_first_number(values);
    return part && *part >= 0 && *part <= 1 ? part : std::nullopt;
}

// Null while health is missing or the player isn't known to be alive, so a dead player comes out
// as unknown, not as unready. Low health gives false whatever the resource; with enough health the
// resource decides and may itself be unknown.
std::optional<bool> is_ready(const LiveMatch& match) {
    const SelfReadiness self = own_readiness(match);
    if (!self.hp_ratio || !match.me() || match.me()->dead != false) return {};
    return *self.hp_ratio >= enough_health && *self.hp_ratio <= 1 ? known(self.resource) : false;
}

class PitWatch {
public:
    PitWatch(const ObjectiveView& view, const evidence::EvidenceFrame& frame, MapPoint pit)
        : view_(view), frame_(frame), pit_(pit) {}

    // add_ally takes the player's own readiness from presence.self_ready, so that must be set
    // before this runs.
    void fill(ObjectivePresence& presence) {
        read_roster(presence);
        for (const LivePlayer& player : match_.allies()) add_ally(presence, player);
        for (const LivePlayer& player : match_.enemies()) add_enemy(presence, player);
    }

private:
    void read_roster(ObjectivePresence& presence) const {
        std::set<std::string_view> enemies;
        std::size_t enemy_count = 0, dead = 0;
        for (const LivePlayer& player : match_.enemies()) {
            ++enemy_count;
            dead += player.dead == true;
            enemies.insert(player.champion);
        }
        // The set exposes duplicates: two enemies with one champion leave it one name short of
        // team_size, and the roster counts as incomplete. A blank champion name has the same
        // effect.
        presence.roster_complete =
            match_.me() && enemy_count == team_size && enemies.size() == team_size && !enemies.contains("");
        presence.enemy_aced = presence.roster_complete && dead == team_size;
    }

    // Null unless a single icon of the expected side can be bound to a map point. The position
    // error is added to the distance: 2000 with an error of 150 is near (2150), with an error of
    // 300 it isn't (2300).
    std::optional<bool> is_near(const LivePlayer& player, std::string_view side) const {
        const Json* icon = only_icon_of(player, positions_);
        if (!icon || (*icon)["team"].as_text() != side) return {};
        const auto at = evidence::official_roster_binding(*icon, view_.visual_evidence);
        return at ? std::optional(distance(*at, pit_) + estimated_position_radius(*icon) <= near_radius) : std::nullopt;
    }

    void add_enemy(ObjectivePresence& presence, const LivePlayer& player) const {
        if (player.dead == true) return;
        const auto near = is_near(player, "enemy");
        // An unknown position passes this test, so on the next line a value means near and null
        // means unlocated.
        if (near == false) return;
        (near ? presence.nearby_enemies : presence.unlocated_enemies).push_back(player.champion);
    }

    void add_ally(ObjectivePresence& presence, const LivePlayer& player) const {
        const auto near = is_near(player, "ally");
        const bool is_me = &player == match_.me();
        if (is_me) presence.self_near = near;
        // A teammate whose death is merely unknown is left out here, whereas add_enemy keeps such
        // an enemy in the count. The player's readiness comes from the match, a teammate's from
        // the portrait.
        if (near == true && player.dead == false && (is_me ? presence.self_ready : readiness(player)) == true)
            presence.ready_allies.push_back(player.champion);
    }

    // What the screen shows of a teammate; null when nothing does.
    const Json& portrait_of(const LivePlayer& player) const {
        static const Json none;
        const Json* told = view_.champions["ally"].find(match_role_label(player.role));
        if (!told) return none;
        const Json* portrait = first_member(*told, {"visualHud", "visual_hud"});
        const Json& record = portrait ? *portrait : *told;
        // A record that names a champion must name this player's, or another teammate's health
        // would be read. One without a name falls back to the HUD portraits by role, which needs a
        // non-null me() and this player to be the one holding that role.
        if (!player_champion_name(record).empty()) return player.is_champion(icon_champion_key(record)) ? record : none;
        const TeamPortraits portraits{view_.visual_evidence, frame_, match_.me()->role, view_.now_ms};
        return match_.ally_in(player.role) == &player ? teammate_hud_champion_state(player, portraits) : none;
    }

    bool is_trusted(const Json& portrait) const {
        // A portrait may lack its frame id or time, but where it has them they must equal those of
        // the visual evidence, which keeps out health read from another frame.
        const auto agrees = [&](std::string_view key) {
            const Json* own = portrait.find(key);
            const Json* seen = view_.visual_evidence.find(key);
            return !own || (seen && *own == *seen);
        };
        return agrees("sourceFrameId") && agrees("observedAtMs") &&
               portrait["source"].as_text() == "ostrel_teammate_hud" &&
               portrait["confidence"].as_f64().value_or(0) >= evidence::surely_seen;
    }

    std::optional<bool> readiness(const LivePlayer& player) const {
        const bool is_known = match_.me() && match_.me()->role != MatchRole::unknown;
        // Also guards portrait_of, which dereferences me() without a check.
        if (!is_known || player.role == MatchRole::unknown) return {};
        const Json& portrait = portrait_of(player);
        const auto health = share({portrait["healthPct"], portrait["health_pct"], portrait["hp_ratio"]});
        const auto resource_type = champion_resource_type(player.champion);
        if (!is_trusted(portrait) || !health || !resource_type) return {};
        // Without mana, health alone decides. For a mana user an unread mana bar gives null, even
        // at full health.
        if (*resource_type != "MANA") return *health >= enough_health;
        const auto mana = share({portrait["resourcePct"], portrait["resource_pct"], portrait["resource_ratio"]});
        return mana ? std::optional(*health >= enough_health && *mana >= enough_resource) : std::nullopt;
    }

    const ObjectiveView& view_;
    const evidence::EvidenceFrame& frame_;
    MapPoint pit_;
    const LiveMatch& match_ = view_.match;
    const Json& positions_ = frame_positions(view_.visual_evidence);
};

// These conditions mirror is_clear, so the list ends up empty exactly when the approach is
// allowed. A self_near of false and one of null get different codes, because the wording differs
// between too far and not located.
void name_gaps(ObjectivePresence& presence) {
    const auto add = [&](bool is_missing, const char* code) {
        if (is_missing) presence.missing.emplace_back(code);
    };
    add(!presence.roster_complete, "objective_roster_incomplete");
    add(presence.self_near == false, "objective_self_not_near");
    add(!presence.self_near, "objective_self_position_unknown");
    add(presence.self_ready != true, "objective_self_combat_state_unconfirmed");
    add(!presence.has_help(), "objective_nearby_ready_ally_missing");
    add(!presence.covers_enemies(), "objective_local_numbers_not_covered");
}

}

ObjectivePresence evaluate_objective_presence(const ObjectiveView& view) {
    ObjectivePresence presence;
    presence.self_ready = is_ready(view.match);
    const auto frame = evidence::fresh_evidence_frame(view.visual_evidence, view.now_ms);
    const auto pit = objective_pit(view.key);
    // The enemy bound stays 0 on this path, but roster_complete stays false as well, so is_clear
    // can't pass on the empty lists. self_ready is already set and still gets reported.
    if (!frame || !pit) {
        presence.missing.emplace_back(frame ? "objective_position_unknown" : "objective_local_positions_unavailable");
        return presence;
    }
    PitWatch(view, *frame, *pit).fill(presence);
    name_gaps(presence);
    return presence;
}

Json objective_presence_json(const ObjectivePresence& presence) {
    return Json::object(
        {{"schemaVersion", "objective_presence_v1"},
         {"radiusMapUnits", static_cast<std::int64_t>(near_radius)},
         {"selfNear", presence.self_near},
         {"selfReady", presence.self_ready},
         {"readyAllies", presence.ready_allies},
         {"nearbyEnemies", presence.nearby_enemies},
         {"unlocatedEnemies", presence.unlocated_enemies},
         {"enemyCountUpperBound", presence.most_enemies()},
         {"enemyAced", presence.enemy_aced},
         {"rosterComplete", presence.roster_complete},
         {"approachAllowed", presence.is_clear()},
         {"missingEvidence", presence.missing},
         {"policy", "unknown_enemies_are_count_bound_not_invented_positions;approach_only_no_start_or_eta"}});
}

}
