/*
 * Keeps the mainline requests in step with the match. A tick is condensed into a few text keys and
 * handed to the requests, which give back memory updates and two flags: the context was replaced,
 * or a follow-up is due. For context and plan changes these are collected under the requests' lock
 * and carried out after it: first the status display, then the tick's memory, then a queued job
 * that clears the live guidance.
 */
#include "coach/runtime/request_upkeep.hpp"
#include <cmath>
#include "base/core/text.hpp"
#include "coach/backend/sidecar_observation.hpp"
#include "coach/context/lane_authority.hpp"
#include "coach/facts/monster_kills.hpp"
#include "coach/facts/team_power.hpp"
#include "coach/guidance/live_guidance.hpp"
#include "coach/runtime/advice/plan_key.hpp"
#include "coach/runtime/status/status_delivery.hpp"
#include "coach/runtime/status_lights.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/settings/account_identity.hpp"

namespace tarnivel::coach {

namespace {

// In quarters, so that a scratch changes nothing
int health_quarter(const OwnState& own) { return static_cast<int>(std::floor(own.health_share().value_or(0) * 4)); }

// A missing time becomes a dash, which no number can equal: no dragon time and a baron time of
// 1210.5 give "-:1210.5" in the keys below.
std::string time_text(const std::optional<double>& seconds) { return seconds ? fmt::format("{}", *seconds) : "-"; }

// Without the League client, the lanes are known well enough only in a match that is surely this player's.
bool lane_authority_ready(const CoachServices& services, const Json& client_context) {
    if (bridge::lcu_transport_status(services.bridge).available) return true;
    // With the transport unavailable, the session must be active, no client connection may be
    // known, and the context must carry lane authority. A missing game id counts as 0 and fails.
    if (bridge::current_live_game_session(services.bridge).state != bridge::LiveGameSessionView::State::active ||
        bridge::current_lcu_connection(services.bridge) || bridge::current_game_id(services.bridge).value_or(0) <= 0 ||
        !has_lane_authority(client_context))
        return false;
    const Json summoner = bridge::current_summoner(services.bridge);
    // Last condition: the player's own puuid must be known. Blank text counts as missing.
    return !trim(summoner["puuid"].as_text().value_or("")).empty();
}

void clear_live_guidance(const CoachServices& services) {
    Json clear = Json::object({{"show", false},
                               {"alternatives", Json::array()},
                               {"updatedAt", services.bridge.clock().unix_ms_u64()},
                               {"trigger", "context_replaced"}});
    // Sent as explicit nulls, in both spellings where a field has two, so the payload names what
    // is to be emptied.
    for (const char* key : {"primaryTip", "text", "riskTip", "secondaryTip", "liveDecision", "live_decision",
                            "statusBubble", "status_bubble", "supportDecisionPilot"})
        clear.set(key, Json());
    show_live_guidance(services, clear);
}

RequestContext build_request_context(CoachRuntime& coach, const TickView& tick) {
    const CoachServices& services = coach.services;
    const LivingPlayers living = count_living_players(tick.match);
    const MonsterKills monsters = monster_kills(tick.match);
    const std::string last_kills = time_text(monsters.dragon) + ":" + time_text(monsters.baron);
    const Json sidecar = ostrel_payload_block(services);
    const auto transport = bridge::lcu_transport_status(services.bridge);
    const double power = team_power_diff(tick.match);
    // Values enter the keys coarsely, so small shifts leave them equal. Health shares of 0.9 and
    // 0.8 both give quarter 3, while 0.7 gives 2 and an unknown share gives 0. A power difference
    // of 3900 gives 1, and 4100 gives 2. An unknown death state counts as alive, and a player who
    // is not found leaves the champion part of the identity empty.
    return {
        .identity_key = fmt::format("{}:{}:{}:{}", settings::current_account_key(), tick.game_key, tick.role,
                                    tick.match.me() ? tick.match.me()->champion_name : ""),
        .plan_key = mainline_plan_key(coach.live),
        .transport_key = fmt::format("{}:{}", transport.available, transport.generation),
        .source_key = fmt::format("{}:{}:{}:{}", sidecar["availability"]["status"].to_text(),
                                  sidecar["availability"]["reason"].to_text(), sidecar["sourceInstanceId"].to_text(),
                                  sidecar["sourceGeneration"].to_text()),
        .state_key = fmt::format("{}:{}:{}:{}:{}", tick.match.own_dead() == true, health_quarter(tick.match.own),
                                 living.own, living.enemy, last_kills),
        .power_key = fmt::format("{}:{}:{}:{}:{}:{}", living.own, living.enemy, std::trunc(power / 2000), last_kills,
                                 monsters.heralds, monsters.grubs),
        .lane_authority_ready = lane_authority_ready(services, tick.client_context),
        .sidecar_ready = sidecar["availability"]["status"].as_text() == "ready",
        .present = true,
    };
}

// What a change of the requests' context leads to, once their lock is free again.
struct ContextChange {
    std::vector<MemoryUpdate> updates;
    bool is_replaced = false, follow_up_is_due = false;

    // The call that yields `settled` has run before this constructor does, so the flags read here
    // include what that call has raised. The requests must still be locked.
    ContextChange(MainlineRequests& requests, std::vector<MemoryUpdate> settled)
        : updates(std::move(settled)),
          is_replaced(requests.take_context_replaced()),
          follow_up_is_due(requests.take_follow_up_due()) {}
};

void carry_out(CoachRuntime& coach, const ContextChange& change, std::string_view role = {},
               std::optional<double> game_time = {}) {
    if (change.is_replaced) display_status_reason(coach, "context_replaced", role, game_time);
    apply_coach_memory_updates(coach, change.updates);
    // The job holds its own copy of the services, so it does not depend on this call still
    // running.
    if (change.follow_up_is_due)
        coach.services.jobs.add([services = coach.services](const Scope&) { clear_live_guidance(services); });
}

}

void sync_mainline_request_context(CoachRuntime& coach, const TickView& tick) {
    RequestContext context = build_request_context(coach, tick);
    // The lambda bounds the lock: it is released when the change is returned, before carry_out
    // locks the live state.
    const auto change = [&] {
        const auto requests = coach.mainline_requests.lock();
        return ContextChange(*requests, requests->update_mainline_request_context(std::move(context)));
    }();
    carry_out(coach, change, match_role_label(tick.role), tick.game_time);
}

// There is no tick to draw on here, so role and game time stay empty, and a status reset falls
// back on the last known time.
void sync_mainline_request_state(CoachRuntime& coach) {
    const auto change = [&] {
        const auto requests = coach.mainline_requests.lock();
        return ContextChange(*requests, requests->clear_request_context());
    }();
    carry_out(coach, change);
}

// Hands in the plan key alone, between ticks, without building the whole context. What it leads to
// is carried out as for a full update.
void update_plan_key_context(CoachRuntime& coach, std::string plan_key) {
    const auto change = [&] {
        const auto requests = coach.mainline_requests.lock();
        return ContextChange(*requests, requests->update_plan_key(std::move(plan_key)));
    }();
    carry_out(coach, change);
}

// Resets the match value display as well, and does not look at the two flags, so it neither shows
// a status reason nor queues the clearing of the guidance.
void drain_mainline_memory(CoachRuntime& coach) {
    reset_match_value_display(coach.services, coach.match_value);
    apply_coach_memory_updates(coach, coach.mainline_requests.lock()->cancel_request_tasks());
}

// Applies the updates in the order given, under one lock, so no reader sees half of them. An empty
// list takes no lock.
void apply_coach_memory_updates(CoachRuntime& coach, const std::vector<MemoryUpdate>& updates) {
    if (updates.empty()) return;
    const auto state = coach.live.lock();
    for (const MemoryUpdate& update : updates) state->tick.apply(update);
}

void display_status_reason(CoachRuntime& coach, std::string_view reason, std::string_view role,
                           std::optional<double> game_time) {
    const Json nothing;
    // Built before the fallback below, so an unknown time is 0 in this tick.
    const TickView tick{{}, nothing, match_role_named(role), game_time.value_or(0), coach.now_ms(), {}};
    StatusClear clear = [&] {
        const auto state = coach.live.lock();
        // Only fills a gap: a time given by the caller wins over that of the last forwarded
        // context. Without either, the clear carries no time.
        if (const auto& last = state->forwarding.context; last && !game_time) game_time = last->game_time;
        return update_status_display(*state, tick, reason);
    }();
    clear.role = role;
    clear.game_time = game_time;
    // Gets the live state itself, so the clear is queued only after the lock above has ended.
    queue_status_clear(coach.services, coach.live, std::move(clear));
}

}
