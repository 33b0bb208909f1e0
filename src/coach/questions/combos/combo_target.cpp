/*
 * Ties a combo plan to an enemy across questions. remember_combo_target stores team and champion
 * in the plan while its targetRef is valid, and plan_with_combo_target later turns them back into
 * a targetRef for the list of that moment. Both leave a plan without an `_assassinIntent` object
 * as it is.
 */
#include "coach/questions/combos/combo_target.hpp"
#include "base/core/json_fields.hpp"
#include "coach/combo/assassins/assassins.hpp"
#include "coach/combo/written_combos.hpp"
#include "coach/questions/match_facts.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::string_view identity_key = "targetIdentity";

}

const LivePlayer* planned_enemy(const Json& plan, const LiveMatch& match) {
    const LivePlayer* player = player_with_id(match, text_of(plan["targetRef"]));
    return player && match.is_enemy(*player) ? player : nullptr;
}

void remember_combo_target(Json& plan, const LiveMatch& match) {
    if (!std::as_const(plan)["_assassinIntent"].is_object() || !std::as_const(plan)["targetEvidence"].is_null()) return;
    const LivePlayer* target = planned_enemy(plan, match);
    // Team and champion must lead back to this very player. If the lookup finds another one, say
    // with the same champion twice in a team, nothing is stored, as the next question would be
    // about the wrong enemy.
    if (!target || match.player(target->team, target->champion) != target) return;
    plan.member("_assassinIntent")
        .set(identity_key, Json::object({{"team", team_label(target->team)}, {"champion", target->champion}}));
}

Json plan_with_combo_target(Json plan, const LiveMatch& match) {
    const Json& intent = std::as_const(plan)["_assassinIntent"];
    if (!intent.is_object()) return plan;
    const Json& identity = intent[identity_key];
    // intent and identity refer into the plan, so the player is looked up before set changes it. A
    // target kept as "p7" may come back as "p9"; if nobody fits, targetRef becomes null and the
    // old place isn't used again.
    const LivePlayer* target = match.player(team_named(text_of(identity["team"])), text_of(identity["champion"]));
    plan.set("targetRef", target ? Json(player_id(*target)) : Json());
    return plan;
}

bool can_reckon_combos(const LivePlayer& player) {
    return is_assassin(player.champion) || has_reference_combo(player.champion);
}

}
