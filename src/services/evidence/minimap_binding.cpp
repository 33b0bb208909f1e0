/*
 * Ties minimap icons to players of the roster and rewrites them with team, role and the reason for
 * the outcome. build_map_position_evidence works on a copy of the first list it finds, lets one
 * Binder go over the icons, and writes the list and its diagnostics back under both spellings. The
 * Binder changes each icon in place and adds to its counts, which are complete only after the last
 * icon. Visual facts are added at the end, with or without icons.
 */
#include "services/evidence/minimap_binding.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/spellings.hpp"
#include "base/game/lane_roles.hpp"
#include "services/evidence/minimap_evidence.hpp"
#include "services/evidence/roster_index.hpp"
#include "services/evidence/visual_facts.hpp"

namespace tarnivel::evidence {

namespace {

// Both written and read by the Binder: an icon that carries it stays unbound when it is processed
// again.
constexpr std::string_view wrong_team = "existing_team_conflicts_with_roster";

// Each icon adds to total and to exactly one of bound, no_match, ambiguous and conflicts, so 10
// icons may split into 6, 2, 1 and 1. team_overrides and role_bound count within bound.
struct BindingCounts {
    int total = 0, bound = 0, team_overrides = 0, role_bound = 0, no_match = 0, ambiguous = 0, conflicts = 0;
};

// A value, and who said so
struct Sourced {
    std::string_view value = "unknown";
    std::string_view source = "unbound";
};

// An empty value means that the icon said nothing usable, and keeps the defaults "unknown" and
// "unbound".
Sourced reported(std::string_view value) { return value.empty() ? Sourced{} : Sourced{value, "ostrel_existing"}; }

// Returns literals and not a view of the local text, which is gone after the return. Texts other
// than the two teams give an empty view.
std::string_view reported_team(const Json& icon) {
    const std::string team = ascii_lower(trim(text_of(icon["team"])));
    return team == "ally" ? "ally" : team == "enemy" ? "enemy" : std::string_view();
}

class Binder {
public:
    // Holds only a reference, so the roster must outlive the Binder.
    explicit Binder(const RosterIndex& roster) : roster_(roster) {}

    void bind(Json& icon) {
        ++counts.total;
        // An earlier conflict has to be checked first. It left the team "unknown", so without this
        // mark a second run would see no contradiction and bind the icon to the very player it
        // conflicted with.
        const Json* before = first_member(icon, {"bindingAuthority", "binding_authority"});
        if (before && before->as_text() == wrong_team) {
            ++counts.conflicts;
            return forget_player(icon);
        }
        const NamedChampion champion = champion_field_text(icon);
        // An icon with a doubtful identity never reaches the roster, even if its champion would
        // match one player.
        if (champion.conflict || visual_identity_ambiguous(icon)) {
            ++counts.ambiguous;
            forget_player(icon);
            // Also makes visual_identity_ambiguous true for this icon from now on, so
            // minimap_entry_confident turns it down.
            if (champion.conflict) icon.set("identityAmbiguous", true);
            return set_authority(
                icon, champion.conflict ? "unbound_conflicting_champion_fields" : "unbound_ambiguous_appearance");
        }
        bind_named(icon, champion.key);
    }

    BindingCounts counts;

private:
    // Clears team and role only; the champion fields and the recorded sources stay.
    static void forget_player(Json& icon) {
        icon.set("team", "unknown");
        icon.set("role", "unknown");
    }

    static void set_authority(Json& icon, std::string_view authority) {
        set_both(icon, "bindingAuthority", "binding_authority", authority);
    }

    // The champion may be empty. In the end the icon gets team, role, both sources and an
    // authority, whichever branch was taken.
    void bind_named(Json& icon, const std::string& champion) {
        Sourced team = reported(reported_team(icon));
        Sourced role = reported(normalize_role_text(first_nonempty_text(icon, {"role", "position"})).value_or(""));
        // Chosen in advance as the reason for finding nobody; the other branches replace it.
        std::string_view authority = champion.empty() ? "unbound_no_champion_token" : "unbound_no_roster_match";
        const auto& [match, claim] = roster_.find(champion);
        if (match == RosterIndex::Match::none) {
            // What the icon reported is kept here in its normalised form: a team " Ally " is
            // written back as "ally", with the icon as its source.
            ++counts.no_match;
        } else if (match == RosterIndex::Match::both_teams) {
            ++counts.ambiguous;
            authority = "unbound_ambiguous_roster_token";
        } else if (team.value != "unknown" && team.value != claim.team) {
            ++counts.conflicts;
            authority = wrong_team;
            // Neither claim is preferred: team and role are both dropped, since the role may
            // belong to the wrong player too.
            team = role = {"unknown", "conflict_unbound"};
        } else {
            ++counts.bound;
            authority = "official_roster_unique_token";
            icon.set("champion", champion);
            // A different known team has gone to the branch above, so an unconfirmed one is
            // "unknown" here. An override thus means that the roster filled a gap, not that it
            // overruled the icon.
            const bool is_confirmed = team.value == claim.team;
            counts.team_overrides += !is_confirmed;
            team = {claim.team, is_confirmed ? "ostrel_existing+official_roster" : claim.source};
            counts.role_bound += !claim.role.empty();
            // The roster's role replaces the reported one. If the roster has none, the reported
            // role stays with its own source.
            if (!claim.role.empty()) role = {claim.role, claim.source};
        }
        icon.set("team", team.value);
        icon.set("role", role.value);
        set_both(icon, "teamSource", "team_source", team.source);
        set_both(icon, "roleSource", "role_source", role.source);
        set_authority(icon, authority);
    }

    const RosterIndex& roster_;
};

// The first array wins, even an empty one, and the lists aren't compared with each other, unlike
// in minimap_positions_array.
const Json* icons_in(const Json& observation) {
    for (const Json* list : {&observation["minimap_positions"], &observation["map_position_evidence"]["positions"],
                             &observation["mapPositionEvidence"]["positions"], &observation["minimap_champions"]})
        if (list->is_array()) return list;
    return nullptr;
}

Json diagnostics_of(const BindingCounts& counts) {
    Json record = Json::object({{"total", counts.total},
                                {"bound", counts.bound},
                                {"ambiguous", counts.ambiguous},
                                {"conflicts", counts.conflicts}});
    set_both(record, "schemaVersion", "schema_version", "minimap_roster_binding_diagnostics_v1");
    set_both(record, "teamOverrides", "team_overrides", counts.team_overrides);
    set_both(record, "roleBound", "role_bound", counts.role_bound);
    set_both(record, "noMatch", "no_match", counts.no_match);
    return record;
}

// Whatever is neither ally nor enemy counts as unknown: 10 icons with 5 allies and 4 enemies leave
// 1. An icon adds to at most one of the two, so the subtraction can't go below zero.
Json counts_by_team(const Json& icons) {
    std::size_t allies = 0, enemies = 0;
    for (const Json& icon : icons.items()) {
        allies += icon["team"].as_text() == "ally";
        enemies += icon["team"].as_text() == "enemy";
    }
    return Json::object({{"ally", allies}, {"enemy", enemies}, {"unknown", icons.size() - allies - enemies}});
}

}

void build_map_position_evidence(Json& observation, const Json& client_context, const Json& lane_assignments,
                                 const LiveMatch& match) {
    const Json* seen = icons_in(observation);
    if (seen && observation.is_object()) {
        // A copy is needed because seen points into the observation, which is overwritten below.
        Json icons = *seen;
        const RosterIndex roster(client_context, lane_assignments, match);
        Binder binder(roster);
        for (Json& icon : icons.items()) binder.bind(icon);
        // Both have to wait for the loop, as they read the finished counts and the teams it has
        // written.
        const Json diagnostics = diagnostics_of(binder.counts), by_team = counts_by_team(icons);
        for (std::string_view key : {"map_position_evidence", "mapPositionEvidence"}) {
            Json& block = observation.member(key);
            block.set("positions", icons);
            block.set("champions", icons);
            block.set("champion_count", icons.size());
            block.set("counts_by_team", by_team);
            set_both(block, "bindingDiagnostics", "binding_diagnostics", diagnostics);
        }
        set_both(observation, "minimapBindingDiagnostics", "minimap_binding_diagnostics", diagnostics);
        // Comes last because it gives the list away. All places now hold equal lists, so
        // minimap_positions_array finds no differing copies.
        set_both(observation, "minimap_positions", "minimap_champions", std::move(icons));
    }
    // Stands outside the condition, so it also runs for an observation in which no list was found.
    add_visual_facts(observation);
}

}
