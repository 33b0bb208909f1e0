/*
 * Turns one tick of the match into the quest state shown to the player. It notes what the game
 * leaves untold, builds a state from the current plan or a status that says why there is none, and
 * adds the game id and the training progress. Then it stores the result and queues its telling as
 * a job. The order matters, since the last recorded state is needed as input until publishing
 * replaces it. The live lock is taken anew for each short stretch, and helpers that lock for
 * themselves are called in between.
 */
#include "coach/runtime/quests/quest_stage.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/core/spellings.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/laning.hpp"
#include "base/game/record_labels.hpp"
#include "base/game/training_policy.hpp"
#include "coach/advice/fight_requests.hpp"
#include "coach/backend/sidecar_observation.hpp"
#include "coach/context/game_key.hpp"
#include "coach/context/job_queue.hpp"
#include "coach/context/quest_state.hpp"
#include "coach/context/runtime_features.hpp"
#include "coach/facts/event_evidence.hpp"
#include "coach/guidance/decision_records.hpp"
#include "coach/quests/progress_toasts.hpp"
#include "coach/quests/quest_plan.hpp"
#include "coach/quests/quest_runtime_state.hpp"
#include "coach/quests/quest_status.hpp"
#include "coach/quests/task_events.hpp"
#include "coach/runtime/live_state.hpp"
#include "coach/runtime/quests/phase_ratings.hpp"
#include "coach/runtime/quests/quest_capture_runtime.hpp"
#include "services/backend/service.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/ws_messages.hpp"
#include "services/settings/client_locale.hpp"

namespace tarnivel::coach {

namespace {

class QuestStage {
public:
    // A game time equal to laning_ends already belongs to the post-laning plan, since just smaller
    // times give the early one.
    QuestStage(const CoachServices& services, GuardedLiveState& live, const TickView& tick, const PlanSettled& settled)
        : services_(services),
          live_(live),
          tick_(tick),
          settled_(settled),
          phase_(tick.game_time < laning_ends ? early_plan : post_laning_plan) {}

    void run() {
        observe_events();
        // With an unknown role no plan is requested and no phase is rated; the state is then a
        // mere status, but it is still named and published.
        Json state = tick_.role != MatchRole::unknown ? state_of_plan() : unavailable("unsupported_role");
        name_game(state);
        Json toast = train(state);
        publish(std::move(state), std::move(toast));
    }

private:
    // Some things happen that the game doesn't tell.
    void observe_events() {
        screen_ = observation_of_tick(services_, tick_, tick_.match.own_champion());
        // Tells players of the same game apart: game key "77" and player id 3 give "77:3". An
        // empty game key stays empty, without an id.
        std::string capture_key(tick_.game_key);
        if (!capture_key.empty() && tick_.match.me()) capture_key += fmt::format(":{}", tick_.match.me()->id);
        const auto state = live_.lock();
        update_synthetic_kills(state->quests.synthetic_kills, tick_.match);
        track_turret_plates(state->quests.turret_plates, tick_.match, screen_, capture_key, tick_.now_ms);
    }

    // Takes the lock itself. state_of_plan already holds it when it finds a reason, and so builds
    // the same status directly.
    Json unavailable(std::string_view code) const {
        return quest_planner_status(match_role_label(tick_.role), tick_.game_time, code,
                                    live_.lock()->quests.current_quest_plan, tick_.now_ms);
    }

    Json state_of_plan() {
        // Must come before publish, which overwrites the last quest state. On the first tick after
        // laning that is still the early state, the one to be rated.
        if (phase_ == post_laning_plan) rate_early_phase(services_, live_);
        request_plan_if_due(services_, live_, tick_, phase_, settled_);
        SharedJson plan, previous;
        DomainEvents events;
        {
            // Plan, previous state and events are read under one lock so that they fit together;
            // the state is built from them after its release.
            const auto state = live_.lock();
            QuestsState& quests = state->quests;
            if (const std::string code = why_unavailable(quests); !code.empty())
                return quest_planner_status(match_role_label(tick_.role), tick_.game_time, code,
                                            quests.current_quest_plan, tick_.now_ms);
            plan = quests.current_quest_plan;
            previous = quests.last_quest_state;
            events = quests.countable_events.of(quests.domain_events.read(tick_.match, quests.observed_events()));
        }
        const bool is_jungler = tick_.role == MatchRole::jungle;
        // Locks for itself, so it is called outside the block above. For other roles both parts
        // stay null.
        const auto jungle = is_jungler ? quest_jungle_context(live_, tick_) : QuestJungleContext();
        const Json pressure = current_ostrel_lane_priority(services_);
        return build_quest_runtime_state({.match = tick_.match,
                                          .domain_events = *events,
                                          .game_time = tick_.game_time,
                                          .now_ms = tick_.now_ms,
                                          .plan = plan,
                                          .previous_state = previous,
                                          .jungle_state = jungle.state,
                                          .jungle_status = jungle.status,
                                          .lane_pressure = pressure,
                                          .client_context = tick_.client_context,
                                          .screen = screen_});
    }

    // Empty when the plan is for this player at this time.
    std::string why_unavailable(const QuestsState& quests) const {
        const Json& plan = quests.current_quest_plan;
        const bool is_usable = is_usable_quest_plan(plan);
        const std::string_view phase = quest_plan_phase_id(plan);
        // A usable plan is checked for its phase first. An early plan after laning gives
        // "phase_expired"; a post-laning plan during laning gives "insufficient_runtime_data".
        if (is_usable && phase != phase_)
            return phase_ == post_laning_plan && phase == early_plan ? "phase_expired" : "insufficient_runtime_data";
        if (is_usable && quest_plan_role(plan) == match_role_label(tick_.role)) return {};
        // Reached by an unusable plan or one for another role. The plan's own reason wins, then an
        // endpoint that isn't offered, then a failed request; "missing_fact_pack" is what remains.
        const std::string_view reason = trim(text_of(plan["unavailable"]["reason"]));
        if (!reason.empty()) return std::string(reason);
        if (services_.backend.lacks(backend::endpoint::quest_plan)) return std::string(backend::not_offered);
        return quests.last_plan_request_failed ? "backend_unavailable" : "missing_fact_pack";
    }

    void name_game(Json& state) const {
        const auto game_id = bridge::current_game_id(services_.bridge);
        if (!game_id) return;
        // Both spellings are filled, each just where it holds a placeholder, so a real id isn't
        // replaced. The const view makes the check a plain read.
        for (const char* key : {"gameId", "game_id"})
            if (is_placeholder_value(std::as_const(state)[key])) state.set(key, *game_id);
    }

    // What the player trains in this match, if he has taken it on; the toast when he has got further
    Json train(Json& state) {
        if (!training_challenges_offered()) return {};
        const TrainingChallenge* accepted = accepted_training(services_.bridge, match_role_label(tick_.role));
        // The exchange marks the training as begun and yields the old value, so later ticks skip
        // this while the flag stands. Without an accepted challenge the flag isn't touched, and
        // one accepted later in the match can still begin. The lock ends with the condition, so
        // the beginning itself runs without it.
        if (accepted && !std::exchange(live_.lock()->quests.training_begun, true)) {
            auto training = begin_training_match(services_.bridge, *accepted);
            live_.lock()->quests.training = std::move(training);
        }
        const auto live = live_.lock();
        QuestsState& quests = live->quests;
        if (!quests.training) return {};
        const auto events = quests.domain_events.read(tick_.match, quests.observed_events());
        // Returns a pointer into the live state, valid just while the lock above is held, so the
        // judging has to happen under it. A light of exactly 12,000 ms still counts; an older or
        // missing one gives null.
        auto recent = [&](const std::optional<StatusLightEntry>& light) {
            constexpr std::uint64_t recent_ms = 12'000;
            return light && ms_since(light->taken_at_ms, tick_.now_ms) <= recent_ms ? &*light : nullptr;
        };
        auto [view, toast] =
            quests.training->judge({.events = *events,
                                    .game_time = tick_.game_time,
                                    .now_ms = tick_.now_ms,
                                    .tells_every_death = deaths_accounted_by_events(*events, tick_.match),
                                    .resource_light = recent(live->shown.last_light),
                                    .gank_light = recent(live->status.last_gank_light)});
        set_both(state, "trainingChallenge", "training_challenge", std::move(view));
        // A structured binding isn't moved implicitly on return, so the move is spelled out.
        return std::move(toast);
    }

    void publish(const SharedJson& state, Json training_toast) {
        bool is_due = false;
        std::vector<Json> toasts;
        {
            const auto live = live_.lock();
            QuestsState& quests = live->quests;
            is_due = is_emission_due(quests, state);
            // Replaced on every tick, even when nothing is emitted, because the next tick builds
            // on it as the previous state.
            quests.last_quest_state = state;
            toasts = take_progress_toasts(state, quests.toasted_progress_keys);
        }
        cache_quest_state(services_, state);
        // Needs the lock to be free, and the new state to be recorded already, since it reads the
        // last quest state from there.
        capture_quest_tick(services_, live_, tick_);
        if (!is_due) return;
        // After the tick: late in a match this is a large document, and each reader gets it as text.
        services_.jobs.add([services = services_, state, profile = role_profile(state), toasts = std::move(toasts),
                            training_toast = std::move(training_toast)](const Scope&) mutable {
            // A copy, because the live state and the cache share the original; translation and
            // profile must not show up there. The job uses its captured values and not the stage,
            // which is gone once run() has returned.
            Json told = *state;
            if (settings::client_locale_from_settings(services.settings) == "en-US") {
                for (const char* challenge : {"trainingChallenge", "training_challenge"})
                    if (told.contains(challenge)) localize_lane_labels(told.member(challenge));
                localize_lane_labels(training_toast);
            }
            // Added just to the told copy, so the profile plays no part in the comparison that
            // decides whether a state is due.
            if (!profile.is_null()) told.set("teamfightRoleProfile", profile);
            emit_quest_state(services, told_quest_state(std::move(told)));
            // Toasts follow the state, so listeners are sent the progress before the message about
            // it.
            for (const Json& toast : toasts) bridge::tell_everyone(services, "quest-progress-toast", toast);
            if (!training_toast.is_null()) bridge::tell_everyone(services, "training-challenge-toast", training_toast);
        });
    }

    bool is_emission_due(QuestsState& quests, const SharedJson& state) const {
        constexpr std::uint64_t repeated_after_ms = 2500;  // for pages that have just loaded
        // Zero stands for nothing emitted yet. After an emission at 10,000 ms, an unchanged state
        // at 11,000 is held back and at 13,000 it is repeated; a changed one goes out at once.
        const bool is_fresh = quests.last_state_emit_at_ms != 0 &&
                              !has_passed(quests.last_state_emit_at_ms, tick_.now_ms, repeated_after_ms);
        if (is_fresh && is_same_quest_state(state, quests.last_emitted_state)) return false;
        // Recorded as emitted here, before the job has run, so this may be asked just once per
        // tick and under the lock.
        quests.last_emitted_state = state;
        quests.last_state_emit_at_ms = tick_.now_ms;
        return true;
    }

    // What the player is there for in fights, if that was said of this match and role
    Json role_profile(const Json& state) const {
        if (!role_feature_enabled(services_.settings, tick_.role, "liveBubbles")) return {};
        const auto live = live_.lock();
        const Json& profile = live->quests.teamfight_role_profile;
        auto game_of = [](const Json& record) { return first_meaningful_text({record["gameId"], record["game_id"]}); };
        const std::string game = game_of(state);
        // The state's id was filled in by name_game beforehand. The game must be named as well as
        // equal, because two missing ids would also compare equal.
        if (is_usable_teamfight_profile(profile) && names_a_game(game) && game == game_of(profile) &&
            tick_.role != MatchRole::unknown && json_first_string(profile, {"role"}) == match_role_label(tick_.role))
            return profile;
        return {};
    }

    // These references are borrowed from the caller, so a stage must not be kept beyond its tick.
    const CoachServices& services_;
    GuardedLiveState& live_;
    const TickView& tick_;
    const PlanSettled& settled_;
    std::string_view phase_;  // of the plan that the match needs now
    SharedJson screen_;       // what is seen of the match
};

}

void run_quest_stage(const CoachServices& services, GuardedLiveState& live, const TickView& tick,
                     const PlanSettled& settled) {
    QuestStage(services, live, tick, settled).run();
}

// State and time are replaced together under the area's lock, so a reader who locks it finds a
// matching pair. The time is the bridge clock's, not the tick's.
void cache_quest_state(const CoachServices& services, const SharedJson& quest_state) {
    *services.bridge.area<SharedQuestState>().lock() = {quest_state, services.bridge.clock().unix_ms_u64()};
}

// Listeners and the decision record get the same document, so the record shows what was told.
void emit_quest_state(const CoachServices& services, const Json& quest_state) {
    bridge::tell_everyone(services, "quest-runtime-state-update", quest_state);
    record_runtime_decision_event(services, build_quest_runtime_state_event(quest_state));
}

}
