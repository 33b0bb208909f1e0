/*
 * Turns what the program knows of a draft into the one JSON record that friends are shown.
 * `build_share_visible_draft` gathers picks, bans, lanes and phase from the client's session, and
 * the helpers before it settle single questions such as who banned what. Lanes come from the pick
 * actions where the summary has seen some, and from `matchContext` otherwise. Nothing is kept
 * between calls, and the time is passed in.
 */
#include "services/rooms/share_room/visible_draft.hpp"
#include <algorithm>
#include "base/game/game_phase.hpp"
#include "services/draft/analysis_key.hpp"
#include "services/draft/public_draft_view.hpp"
#include "services/lcu/champ_select.hpp"
#include "services/rooms/share_room/draft_lanes.hpp"
#include "services/rooms/share_room/public_values.hpp"

namespace tarnivel::rooms {

namespace {

struct Bans {
    Json allies = Json::array(), enemies = Json::array();
};

// The player's team may have either half of the cells. Who bans without a place counts for both.
Bans draft_bans(const Json& session) {
    constexpr std::int64_t second_half = 5;
    const lcu::DraftCells cells = lcu::draft_cells(session);
    const auto add = [](Json& bans, const std::string& champion) {
        // Two actions may name the same champion; a list holds it once, at its first place.
        if (std::ranges::find(bans.items(), Json(champion)) == bans.items().end()) bans.push(champion);
    };
    Bans bans;
    for (const auto& [action, turn] : lcu::draft_actions(session)) {
        const auto champion = positive(json_i64_or_text(first_present_key(action, lcu::action_champion_ids)));
        // A ban counts unless `completed` is expressly false, so an action without that field is
        // kept. An id that isn't positive drops the action.
        if (lcu::draft_action_type(action) != "BAN" || action["completed"].as_bool() == false || !champion) continue;
        const std::string_view side = lcu::draft_action_side(action, cells);
        const auto cell = json_i64_or_text(action["actorCellId"]);
        const bool is_unknown = side == "UNKNOWN";
        // An unknown side is settled by the cell: 3 goes to the allies, 7 to the enemies. With no
        // cell the two defaults differ, 0 here and 5 below, so both tests hold.
        if (side == "ALLY" || (is_unknown && cell.value_or(0) < second_half))
            add(bans.allies, std::to_string(*champion));
        if (side == "ENEMY" || (is_unknown && cell.value_or(second_half) >= second_half))
            add(bans.enemies, std::to_string(*champion));
    }
    return bans;
}

// Here `completed` must be expressly true, unlike for bans. The own cell is tested first because
// two missing cells would compare as equal, and an action without an actor would then pass for the
// player's.
bool has_locked_his_pick(const Json& session) {
    const auto own_cell = json_i64_or_text(session["localPlayerCellId"]);
    return own_cell && std::ranges::any_of(lcu::draft_actions(session), [&](const lcu::DraftAction& each) {
               return lcu::draft_action_type(each.action) == "PICK" && each.action["completed"].as_bool() == true &&
                      json_i64_or_text(each.action["actorCellId"]) == own_cell;
           });
}

// Falls back on `enemyTeam` only when `theirTeam` is empty and the other isn't; with both empty
// the result is `theirTeam`. It's a reference into the session, which must outlive it.
const Json& enemy_team_of(const Json& session) {
    return session["theirTeam"].empty() && !session["enemyTeam"].empty() ? session["enemyTeam"] : session["theirTeam"];
}

std::string analysis_revision(const KnownDraft& draft) {
    // A role of blanks counts as none chosen, just like an empty one.
    const bool has_role = !trim(draft.focus_role).empty();
    const draft::DraftQuestion question{.session = draft.client,
                                        .chosen_role = has_role ? std::optional(draft.focus_role) : std::nullopt,
                                        .style = draft.style,
                                        .lane_correction = draft.lane_correction,
                                        .knows_history = draft.knows_history};
    // Where there is no hash the revision is an empty text.
    return draft::public_draft_revision_hash(
               draft::strategy_request_fingerprint(question, draft::MatchupPreview::left_out))
        .value_or("");
}

std::string text_or(std::string text, std::string_view otherwise) {
    return text.empty() ? std::string(otherwise) : text;
}

}

Json build_share_visible_draft(const KnownDraft& draft, std::uint64_t now_ms) {
    const Json &session = draft.client, &context = session["matchContext"];
    const DraftSide allies{"ally", "myLaneAssignments", session["myTeam"]};
    const DraftSide enemies{"enemy", "enemyLaneAssignments", enemy_team_of(session)};
    const lcu::DraftPicksSummary picks = lcu::champ_select_draft_summary(session);
    const Json ally_lanes = picks.pick_actions_seen ? draft_lanes_by_cell(allies.team, picks.ally_picks_by_cell)
                                                    : draft_lanes(context, allies);
    const Json enemy_lanes = picks.pick_actions_seen ? draft_lanes_by_cell(enemies.team, picks.enemy_picks_by_cell)
                                                     : draft_lanes(context, enemies);
    const std::string_view own_role = draft_role(context["focus"]["role"]), viewed_role = draft_role(draft.focus_role);
    // The player's detected role goes first and the viewed one is the fallback. For the enemies
    // this gives whoever stands in that same lane.
    const auto hero = [&](const Json& lanes) { return text_of(first_present_key(lanes, {own_role, viewed_role})); };
    const std::string phase = lenient_text(session["gamePhase"]);
    Bans bans = draft_bans(session);

    // `all_locked` needs ten picks over both teams: 5 and 4 make 9, which isn't above 9, while 5
    // and 5 are enough. The bans are moved out here, so `bans` is spent afterwards.
    Json view = Json::object({
        {"all_locked", picks.ally_picks.size() + picks.enemy_picks.size() > 9},
        {"ally_bans", std::move(bans.allies)},
        {"ally_picks", picks.ally_picks},
        {"ally_visible_count", picks.ally_picks.size()},
        {"analysis_revision", analysis_revision(draft)},
        {"detected_user_role", own_role},
        {"draft_context", draft::build_public_draft_view(session)},
        {"draft_events", draft::public_draft_actions(session)},
        {"enemy_bans", std::move(bans.enemies)},
        {"enemy_hero", hero(enemy_lanes)},
        {"enemy_lane_assignments", enemy_lanes},
        {"enemy_picks", picks.enemy_picks},
        {"enemy_visible_count", picks.enemy_picks.size()},
        {"game_phase", text_or(phase, "None")},
        {"map_side", text_or(to_lower(lenient_text(session["mapSide"])), "unknown")},
        {"my_hero", hero(ally_lanes)},
        {"my_hero_locked", has_locked_his_pick(session)},
        {"my_lane_assignments", ally_lanes},
        {"queue_id", draft.queue},
        {"updated_at", now_ms},
        {"viewing_role", viewed_role},
        {"visible_lineup", {}},
    });
    set_present(view, "ally_role_options", draft_role_options(context, allies, picks.ally_picks));
    set_present(view, "enemy_role_options", draft_role_options(context, enemies, picks.enemy_picks));
    // Outside champion select `visible_lineup` keeps the empty value set above. The player's lane
    // correction goes into this lineup, while the lane assignments at the top level are made
    // without it.
    if (game_phase_named(phase) == GamePhase::champ_select) {
        VisibleLineup ours = visible_lineup(context, allies, draft.lane_correction);
        VisibleLineup theirs = visible_lineup(context, enemies, draft.lane_correction);
        view.set("visible_lineup", Json::object({{"source", "visible_draft"},
                                                 {"ally_picks", std::move(ours.picks)},
                                                 {"enemy_picks", std::move(theirs.picks)},
                                                 {"my_lane_assignments", std::move(ours.lanes)},
                                                 {"enemy_lane_assignments", std::move(theirs.lanes)}}));
    }
    return view;
}

}
