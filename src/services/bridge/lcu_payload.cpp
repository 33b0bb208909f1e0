#include "services/bridge/lcu_payload.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/game_phase.hpp"
#include "base/game/match_context.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/champ_select.hpp"

namespace tarnivel::bridge {

namespace {

constexpr std::int64_t second_team_cells = 5;  // the client numbers the cells of both teams from 0 to 9

const ChampionEntry* catalogued(const BridgeInner& inner, std::int64_t champion_id) {
    if (champion_id <= 0) return nullptr;
    const auto found = inner.champion_catalog.find(static_cast<std::uint64_t>(champion_id));
    return found == inner.champion_catalog.end() ? nullptr : &found->second;
}

Json transport_members(const BridgeInner& inner) {
    return Json::object({{"lcuTransportAvailable", inner.lcu_transport_available},
                         {"lcuTransportEverReady", inner.lcu_transport_ever_ready},
                         {"lcuTransportGeneration", inner.lcu_transport_generation}});
}

void add_context(Json& payload, Json context, std::string_view authority, std::string_view reason) {
    payload.set("matchContext", std::move(context));
    payload.set("laneAuthority", authority);
    payload.set("laneAuthorityReason", reason);
}

void add_enemies(Json& payload, Json enemies) {
    payload.set("theirTeam", enemies);
    payload.set("enemyTeam", std::move(enemies));
}

// During a game

Json game_members(const BridgeInner& inner, const Json& team, std::int64_t first_cell) {
    Json members = Json::array();
    for (const Json& entry : team.items()) {
        const std::int64_t champion_id = lenient_i64(entry["championId"]);
        const std::string_view role = entry["role"].as_text().value_or("");
        Json member = Json::object({{"cellId", first_cell + static_cast<std::int64_t>(members.size())},
                                    {"championId", champion_id},
                                    {"summonerName", entry["summonerName"]},
                                    {"puuid", entry["puuid"]},
                                    {"selectedPosition", role},
                                    {"role", role}});
        if (const auto key = entry["championKey"].as_text().value_or(""); !key.empty()) {
            member.set("championKey", key);
            member.set("championName", key);
        } else if (const ChampionEntry* champion = catalogued(inner, champion_id)) {
            member.set("championKey", champion->key);
            member.set("championName", champion->name);
        }
        members.push(std::move(member));
    }
    return members;
}

std::int64_t place_in_team(const Json& slot) {  // "A3" is the third
    std::string_view text = slot.as_text().value_or("");
    text.remove_prefix(std::min(text.find_first_not_of('A'), text.size()));
    return std::max<std::int64_t>(parse_i64(text).value_or(1), 1) - 1;
}

void add_game(Json& payload, const BridgeInner& inner) {
    Json context =
        build_live_match_context(inner.gameflow_session, inner.current_summoner["puuid"].as_text().value_or(""));
    const Json& focus = context["focus"];
    if (context.at_pointer("/quality/identityBound").as_bool() != true || focus.is_null())
        return add_context(payload, std::move(context), "unconfirmed", "gameflow_focus_identity_unbound");

    const bool on_team_two = context.at_pointer("/teams/ally/0/teamId").as_i64() == 200;
    const std::int64_t ally_cells = on_team_two ? second_team_cells : 0;
    Json allies = game_members(inner, context["teams"]["ally"], ally_cells);
    Json enemies = game_members(inner, context["teams"]["enemy"], second_team_cells - ally_cells);
    if (!allies.empty()) payload.set("myTeam", std::move(allies));
    if (!enemies.empty()) add_enemies(payload, std::move(enemies));
    payload.set("localPlayerCellId", ally_cells + place_in_team(focus["slot"]));
    add_context(payload, std::move(context), "official_in_game", "gameflow_selected_position");
}

// During a draft

// The client leaves names out or puts the champion's number there.
void fill_champion_names(const BridgeInner& inner, Json& team) {
    for (Json& member : team.items()) {
        const auto champion_id = json_i64_or_text(member["championId"]);
        const ChampionEntry* champion = catalogued(inner, champion_id.value_or(0));
        if (!champion) continue;
        for (const auto& [name, text] : {std::pair{"championKey", &champion->key}, {"championName", &champion->name}}) {
            const std::string_view present = trim(std::as_const(member)[name].as_text().value_or(""));
            if (present.empty() || present == std::to_string(*champion_id)) member.set(name, *text);
        }
    }
}

void add_draft_context(Json& payload, const Json& session) {
    add_context(payload, build_draft_match_context(session), "draft_assigned", "champ_select_assigned_position");
}

void add_draft_copies(Json& payload, const BridgeInner& inner, const Json& session) {
    const auto filled = [&](Json team) {
        fill_champion_names(inner, team);
        return team;
    };
    if (const Json* team = session.find("myTeam")) payload.set("myTeam", filled(*team));
    if (const Json* team = session.find("theirTeam")) add_enemies(payload, filled(*team));
    for (const char* name : {"actions", "localPlayerCellId", "timer", "bans", "isSpectating", "isCustomGame",
                             "hasSimultaneousBans", "hasSimultaneousPicks"})
        if (const Json* value = session.find(name)) payload.set(name, *value);
}

void add_teams(Json& payload, const BridgeInner& inner, GamePhase phase) {
    const Json& draft = current_champ_select(inner);
    const bool in_game = is_playing(phase);
    if (in_game && inner.gameflow_session.is_object()) return add_game(payload, inner);
    if (!is_filled_object(draft)) return;
    add_draft_context(payload, draft);
    if (!in_game) add_draft_copies(payload, inner, draft);
}

// Whatever the moment

Json runtime_summary(const BridgeInner& inner) {
    const Json& catalog = inner.lcu_runtime_catalog;
    const std::span<const Json> queues = catalog["queues"].items();
    const auto active = std::ranges::find_if(queues, [&](const Json& queue) {
        const Json* id = first_member(queue, {"id", "queueId"});
        return id && id->as_i64() == inner.queue_id;
    });
    return Json::object({{"schemaVersion", "lcu_runtime_summary_v1"},
                         {"updatedAtMs", catalog["updatedAtMs"]},
                         {"gameVersion", catalog["gameVersion"]},
                         {"queueCount", queues.size()},
                         {"activeQueue", active == queues.end() ? Json() : *active},
                         {"localChallengeSummary", catalog["localChallengeSummary"]},
                         {"availability", catalog["availability"]}});
}

Json build_payload(const BridgeInner& inner) {
    Json payload = transport_members(inner);
    if (const std::string phase = effective_phase_word(inner); !phase.empty()) {
        payload.set("gamePhase", phase);
        if (phase != inner.raw_gameflow_phase) payload.set("rawGamePhase", inner.raw_gameflow_phase);
    }
    add_teams(payload, inner, effective_phase(inner));
    if (!inner.current_summoner.is_null()) payload.set("currentSummoner", inner.current_summoner);
    if (inner.lcu_runtime_catalog.is_object()) payload.set("lcuRuntime", runtime_summary(inner));
    if (!inner.end_of_game_stats.is_null()) payload.set("endOfGameStats", inner.end_of_game_stats);
    if (!inner.mayhem_draft_context.is_null() && is_current_session_mayhem(inner)) {
        payload.set("isMayhem", true);
        payload.set("modeKind", "mayhem");
        payload.set("mayhem", inner.mayhem_draft_context);
        payload.set("queueId", inner.queue_id);
    }
    return payload;
}

}

Json build_lcu_update_payload(const BridgeState& state) { return build_payload(*state.inner.lock()); }

Json lcu_update_payload(const BridgeState& state) {
    auto inner = state.inner.lock();
    return inner->lcu_transport_available ? build_payload(*inner) : transport_members(*inner);
}

}
