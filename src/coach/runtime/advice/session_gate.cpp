/*
 * Decides whether a plan may be asked for and under which session number. Phase, lane authority,
 * the player's setting and the identity are tested in that order; a refusal for lanes or setting
 * goes to the throttled log, the others end quietly. An identity that differs from the stored one
 * opens a new session: under the live lock the session memory is replaced and the number raised,
 * and afterwards the bridge's cached plan is cleared.
 */
#include "coach/runtime/advice/session_gate.hpp"
#include "base/core/log.hpp"
#include "base/core/numbers.hpp"
#include "coach/backend/mainline_session.hpp"
#include "coach/context/lane_authority.hpp"
#include "coach/context/mainline_phase.hpp"
#include "coach/context/runtime_features.hpp"
#include "coach/context/user_role.hpp"
#include "services/bridge/coach_documents.hpp"

namespace tarnivel::coach {

namespace {

constexpr log::Target target{"tarnivel_app_lib::realtime_coach"};

// Holds views of the caller's strings and is good for the length of the call only; what is
// remembered is the owned key.
struct Refusal {
    std::string_view phase, role, reason, feature;
    double game_time;
};

// The same refusal comes with every tick; it is logged once in a while.
void mainline_update_gate(CoachRuntime& coach, const Refusal& refusal, const LaneAuthorityCheck& lanes) {
    constexpr std::uint64_t period_ms = 15'000;
    // Game time is left out: it moves on between ticks and would make a repeated refusal look new.
    std::string key = fmt::format("mainline:{}:{}:{}:{}:{}:{}:{}:{}:{}", refusal.phase, refusal.role, refusal.reason,
                                  refusal.feature, lanes.lane_authority, lanes.schema, lanes.match_source,
                                  lanes.missing_own_roles, lanes.missing_enemy_roles);
    const std::uint64_t now = coach.now_ms();
    {
        const auto state = coach.live.lock();
        RefusedPlan& last = state->tick.refused_plan;
        // One slot is kept. The same key logged at 100,000 ms is silent at 110,000 ms; a different
        // key is logged at once and takes the slot, so two refusals in turn are both logged each
        // time.
        if (last.key == key && !has_passed(last.logged_at_ms, now, period_ms)) return;
        last = {std::move(key), now};
    }
    log::info(target, "mainline update blocked",
              {{"phase", refusal.phase},
               {"role", refusal.role},
               {"game_time", refusal.game_time},
               {"reason", refusal.reason},
               {"feature", refusal.feature},
               {"lane_authority", lanes.lane_authority},
               {"match_context_schema", lanes.schema},
               {"match_source", lanes.match_source},
               {"my_lane_assignments_ready", lanes.own_lanes_complete},
               {"enemy_lane_assignments_ready", lanes.enemy_lanes_complete},
               {"missing_my_lane_assignments", lanes.missing_own_roles},
               {"missing_enemy_lane_assignments", lanes.missing_enemy_roles}});
}

}

std::optional<MainlineSession> mainline_session_gate(CoachRuntime& coach, const Json& client_context,
                                                     std::string_view phase, double game_time) {
    const CoachServices& services = coach.services;
    if (phase != "opening" && phase != "mid" && phase != "late") return {};
    const MatchRole role = match_role_named(resolve_user_role(client_context, services.bridge).value_or(""));
    const LaneAuthorityCheck lanes = resolve_lane_authority(client_context);
    const std::string_view feature = mainline_feature_key(phase);
    if (lanes.reason || !role_feature_enabled(services.settings, role, feature)) {
        // Unknown lanes come before the setting: the feature is then left empty, as it did not
        // decide the refusal.
        const bool is_unknown = lanes.reason.has_value();
        mainline_update_gate(coach,
                             {.phase = phase,
                              .role = match_role_label(role),
                              .reason = is_unknown ? *lanes.reason : "feature_disabled",
                              .feature = is_unknown ? "" : feature,
                              .game_time = game_time},
                             lanes);
        return {};
    }
    auto identity = mainline_session_auth(services, client_context);
    if (!identity) return {};

    MainlineSession session{.role = role};
    bool is_new;
    {
        const auto state = coach.live.lock();
        MainlineMemory& mainline = state->tick.mainline;
        is_new = mainline.identity != *identity;
        if (is_new) {
            // The first one of a match may find that its tasks have been planned already.
            if (!mainline.identity.empty()) state->quests.current_quest_plan = {};
            // The new value is complete before it is assigned, so the old number and phase can
            // still be read here. Session 4 becomes 5, the phase is carried over, and members not
            // named fall back to their defaults.
            mainline = {.identity = std::move(*identity),
                        .session = mainline.session + 1,
                        .evidence_ready_at_ms = coach.now_ms(),
                        .phase = std::move(mainline.phase)};
            state->tick.apply({});
        }
        session.number = mainline.session;
    }
    if (is_new) bridge::clear_cached_coach_plan(services.bridge);
    return session;
}

}
