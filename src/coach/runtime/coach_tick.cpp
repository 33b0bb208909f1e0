/*
 * Runs one tick of the coach: it decides from sign-in, session and game phase whether there is a
 * match to work on, then reads the game and passes one view of it through a fixed row of stages. A
 * CoachTick lives for a single tick and holds the snapshot, the client context and the chosen
 * player; what must outlast the tick sits in the coach's live state, which is locked in short
 * steps. Ended matches are noticed by comparing the session's counter with the last one seen.
 * Early returns are a normal way out, and the later stages then simply do not run.
 */
#include "coach/runtime/coach_tick.hpp"
#include "base/core/log.hpp"
#include "base/game/live_snapshot.hpp"
#include "coach/backend/sidecar_observation.hpp"
#include "coach/context/lcu_cycle.hpp"
#include "coach/context/quest_state.hpp"
#include "coach/context/runtime_features.hpp"
#include "coach/facts/item_price_refresh.hpp"
#include "coach/quests/quest_status.hpp"
#include "coach/runtime/advice/mainline_stage.hpp"
#include "coach/runtime/advice/plan_key.hpp"
#include "coach/runtime/advice/strategy_stage.hpp"
#include "coach/runtime/advice/teamfight_taskbar_stage.hpp"
#include "coach/runtime/advisor_events_runtime.hpp"
#include "coach/runtime/coach_notices_runtime.hpp"
#include "coach/runtime/companion_voice_runtime.hpp"
#include "coach/runtime/lineup_cues_runtime.hpp"
#include "coach/runtime/match_end.hpp"
#include "coach/runtime/opening.hpp"
#include "coach/runtime/quests/quest_stage.hpp"
#include "coach/runtime/reminder_phases.hpp"
#include "coach/runtime/request_upkeep.hpp"
#include "coach/runtime/sighting_pass.hpp"
#include "coach/runtime/status/status_runtime.hpp"
#include "coach/runtime/tip_requests.hpp"
#include "coach/voice/voice_tick.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/lost_match.hpp"
#include "services/bridge/ws_messages.hpp"
#include "services/draft/draft_runtimes.hpp"
#include "services/draft/selected_player.hpp"
#include "services/settings/runtime_auth.hpp"
#include "services/settings/runtime_load_policy.hpp"
#include "services/sidecar/sidecar_manager.hpp"
#include "services/telemetry/calibration/status_calibration.hpp"
#include "services/telemetry/growth/growth_sync.hpp"
#include "services/voice/voice_input.hpp"

namespace tarnivel::coach {

namespace {

constexpr log::Target target{"tarnivel_app_lib::realtime_coach"};
using Session = bridge::LiveGameSessionView;

class CoachTick {
public:
    CoachTick(CoachRuntime& coach, const TickScope& scope)
        : coach_(coach),
          services_(coach.services),
          bridge_(coach.services.bridge),
          scope_(scope),
          calibration_(coach.services.application.managed().find<telemetry::StatusCalibration>()) {}

    // The gates stand in order: sign-in, newly ended match, pending session, lost session, ended
    // session, phase. A later gate may rely on the earlier ones having passed.
    void run() {
        scope_.mark_stage("phase_gate");
        const GamePhase phase = bridge::current_gameflow_phase(bridge_);
        const auto auth = settings::runtime_auth_mode(services_.settings);
        // Having a token and being authenticated are tested apart: without a token the price key
        // is cleared, even in a tick that goes on as authenticated.
        if (!auth.has_token) item_price_runtime().clear_item_price_catalog_key();
        if (!auth.authenticated) return run_signed_out(phase, auth);

        const Session session = bridge::current_live_game_session(bridge_);
        // Has to come before the state gates, which return early and would leave the ended match
        // without its clean-up.
        observe_session_generation(session);
        if (session.state == Session::State::pending) return confirm_match();
        if (bridge::is_lost(session)) return;  // all that is known of the match waits with it
        // An ended session stops the tick, except at game_start, where a game is loading and the
        // pregame pass below may still run. A phase that still says playing is not passed on to
        // the reminders, as the session is already over.
        if (session.state == Session::State::ended && phase != GamePhase::game_start) {
            if (!is_playing(phase)) handle_reminder_phase_change(services_, coach_.live, phase);
            return;
        }
        // From here the method goes by the phase that session and gameflow give together, no
        // longer by the raw one.
        const GamePhase effective = session_effective_phase(session, phase);
        handle_reminder_phase_change(services_, coach_.live, effective);
        if (effective == GamePhase::game_start) {
            // Nothing has been read from the game in this tick, so the window is judged with an
            // empty game time.
            if (pregame_window_open(effective, {})) run_pregame_teaching_pass(coach_);
        } else if (!is_playing(effective)) {
            // Sign-in skips and phase skips have a log gate each, so one kind does not silence the
            // other.
            log_skip(auth, effective, "gameflow_not_in_progress", log::Level::debug, coach_.phase_skips);
        } else {
            run_match(effective);
        }
    }

private:
    // Looks up the sign-in anew, because it can change while the tick waits for the game to
    // answer.
    bool is_signed_in() const { return settings::is_runtime_authenticated(services_.settings); }

    void run_signed_out(GamePhase phase, const settings::RuntimeAuthStatus& auth) {
        const Session session = bridge::current_live_game_session(bridge_);
        {
            const auto state = coach_.live.lock();
            // Matches that ended while signed out count as seen, so the first tick after sign-in
            // does not end them again. The maximum keeps the mark from going back: with 5 seen and
            // a count of 4 it stays 5.
            state->tick.seen_session_generation = std::max(state->tick.seen_session_generation, session.ended_count);
        }
        handle_reminder_phase_change(services_, coach_.live, phase);
        // Runs in every signed-out tick, whether or not a match was on, so end_match has to bear
        // being repeated.
        end_match(coach_);
        tell_to_sign_in();
        log_skip(auth, phase, "auth_required", log::Level::info, coach_.sign_in_skips);
    }

    // Once: whoever comes later finds it in the shared state.
    void tell_to_sign_in() {
        constexpr std::string_view reason = "auth_required";
        SharedJson state = bridge_.area<SharedQuestState>().lock()->quest_state;
        const bool is_told = state["unavailable"]["reason"].as_text() == reason;
        if (!is_told) state = quest_planner_status("UNKNOWN", 0, reason, {}, coach_.now_ms());
        // The coach's own memory gets the state each time; caching and emitting follow only when
        // the shared state did not yet carry this reason.
        coach_.live.lock()->quests.last_quest_state = state;
        if (is_told) return;
        cache_quest_state(services_, state);
        emit_quest_state(services_, state);
    }

    void log_skip(const settings::RuntimeAuthStatus& auth, GamePhase phase, std::string_view reason, log::Level level,
                  MinuteLogGate& gate) const {
        // An empty answer means silence. Otherwise the gate gives the number of lines it held
        // back, which is logged along with this one.
        const auto suppressed = gate.pass(scope_.scope().clock().now());
        if (!suppressed) return;
        log::write(level, target, "realtime coach tick skipped",
                   {{"reason", reason},
                    {"phase", game_phase_label(phase)},
                    {"auth_authenticated", auth.authenticated},
                    {"auth_has_token", auth.has_token},
                    {"auth_dev_bypass", auth.dev_bypass},
                    {"auth_source", auth.source},
                    {"smart_coach_enabled", true},
                    {"suppressed", *suppressed}});
    }

    // True when a match has ended since the last look.
    bool observe_session_generation(const Session& session) {
        {
            // The lock ends with this block, since the calls below are handed the live state
            // themselves.
            const auto state = coach_.live.lock();
            // With 2 seen and a count of 3, the mark becomes 3 and the clean-up runs; the next
            // look finds 3 against 3 and returns false. Comparing and marking share one lock, so
            // the same ending is not taken twice.
            if (session.ended_count <= state->tick.seen_session_generation) return false;
            state->tick.seen_session_generation = session.ended_count;
        }
        if (session.state == Session::State::ended) {
            // An unknown end phase, or one that still means playing, cannot tell the reminders
            // that the match is over, so they get none instead.
            const bool says_nothing = session.end_phase == GamePhase::unknown || is_playing(session.end_phase);
            handle_reminder_phase_change(services_, coach_.live, says_nothing ? GamePhase::none : session.end_phase);
        }
        // Also runs when the counter has risen but the session already shows another state, such
        // as the next match pending. No closing phase is sent in that case.
        end_match(coach_);
        return true;
    }

    // The game's own word decides which match it is; reading it is all that can be done.
    void confirm_match() {
        drain_mainline_memory(coach_);
        // The reading itself is dropped. What counts is what the session says afterwards, which is
        // why it is looked up again below.
        static_cast<void>(services_.live_client.fetch_live_client_snapshot(scope_.scope()));
        // The fetch may have taken a while, so the sign-in is asked again; if it is gone, the
        // match is ended without looking at the counter.
        if (is_signed_in())
            observe_session_generation(bridge::current_live_game_session(bridge_));
        else
            end_match(coach_);
    }

    bool pregame_window_open(GamePhase phase, std::optional<double> game_time) {
        const auto game_id = bridge::current_game_id(bridge_);
        // A missing id counts as 0, and an id below 1 names no game, so the clock is left
        // untouched.
        if (game_id.value_or(0) < 1) return false;
        const auto state = coach_.live.lock();
        // This question also changes state: the clock is fed first, so that a time read in this
        // tick already counts in the answer.
        observe_game_clock(state->game_clock, game_id, game_time);
        return game_still_loading(state->game_clock, phase, game_id);
    }

    // Reads the game and then checks again what run had checked, because the world may have
    // changed during the fetch. Only a reading that passes these checks reaches the stages.
    void run_match(GamePhase phase) {
        scope_.mark_stage("heartbeat");
        heartbeat(phase);
        scope_.mark_stage("live_client_fetch");
        // Noted before the fetch, so that publish_selected_player can tell whether the choice
        // changed while the game was being read.
        selected_player_ = draft::selected_player_context(services_);
        if (calibration_) calibrated_ = calibration_->session_of_tick();
        // A reading of the tick before is a little less than a second old, and says nothing new.
        const auto fetched = services_.live_client.fetch_live_client_snapshot(scope_.scope(), 800ms);
        // A fresh look after the fetch: the session that run saw may have ended or been replaced
        // in the meantime.
        const Session session = bridge::current_live_game_session(bridge_);
        // Stands before the returns below, so the display does not keep old values when the game
        // gave no reading.
        if (!fetched) reset_match_value_display(services_, coach_.match_value);
        if (session.state == Session::State::pending) return drain_mainline_memory(coach_);
        // The counter must be looked at first, as that call does the clean-up. A newly ended match
        // stops this tick even if the next one is already running; the next tick then starts on
        // it.
        if (observe_session_generation(session) || session.state == Session::State::ended) return;
        if (fetched && !is_signed_in()) return end_match(coach_);

        const auto game_time = fetched ? snapshot_game_time((*fetched)->document) : std::nullopt;
        // The game can answer while it is still loading. Such a reading serves the teaching pass
        // and does not reach the stages.
        if (pregame_window_open(phase, game_time)) return run_pregame_teaching_pass(coach_);
        if (fetched) {
            snapshot_ = live_client::document_of(*fetched);
            snapshot_at_ms_ = (*fetched)->received_at_ms;
            return run_stages(read_live_match(snapshot_));
        }
        // Without a reading the match is not ended: only the request state is kept up and the
        // player is told the reason.
        sync_mainline_request_state(coach_);
        display_status_reason(coach_, "live_client_unavailable");
    }

    void heartbeat(GamePhase phase) {
        constexpr std::uint64_t period_ms = 60'000;
        const std::uint64_t now = coach_.now_ms();
        bool backs_off = false, watches_jungler = false;
        std::string counts;
        {
            const auto state = coach_.live.lock();
            TickMemory& memory = state->tick;
            // Zero means that nothing was logged yet, so the first call logs at once. After a line
            // at 100000 ms, 159999 is still too soon and 160000 is not. If the clock is set back,
            // the unsigned difference becomes huge and the line goes out too.
            if (memory.heartbeat_at_ms != 0 && now - memory.heartbeat_at_ms < period_ms) return;
            memory.heartbeat_at_ms = now;
            backs_off = memory.tips.backs_off(now);
            watches_jungler = memory.watches_enemy_jungler;
            // Taken under the lock and only after the period check, because taking the counts also
            // sets them to zero. The log line is written once the lock is gone.
            counts = take_sighting_counts(*state);
        }
        log::info(target, "realtime coach heartbeat",
                  {{"phase", game_phase_label(phase)},
                   {"in_game", true},
                   {"smart_coach_enabled", true},
                   {"backend_circuit_open", backs_off},
                   {"watching_jungler", watches_jungler},
                   {"sighting_counts", counts}});
    }

    // Since the last heartbeat
    static std::string take_sighting_counts(CoachLiveState& state) {
        // The positions in the array must stay in step with the labels in the text below; a new
        // count needs its place in both.
        const auto seen = std::exchange(state.status.input_counts, {});
        return fmt::format(
            "Counts {{ suspended: {}, stale: {}, no_roster_match: {}, dead: {}, no_map: {}, no_enemy_marker: {}, "
            "rejected_marker: {}, measured: {}, full_waves: {}, supplemental_waves: {} }}",
            seen[0], seen[1], seen[2], seen[3], seen[4], seen[5], seen[6], seen[7],
            std::exchange(state.forwarding.evidence_updates, 0), std::exchange(state.forwarding.minimap_updates, 0));
    }

    void run_stages(LiveMatch match) {
        coach_.live.lock()->tick.in_game_session_active = true;
        const Json& snapshot = *snapshot_;
        // An unknown time becomes 0, which the later stages see as the very start:
        // plan_strategies, for one, does nothing before 30 seconds.
        const double game_time = match.game_time.value_or(0);
        watch_match(snapshot);
        if (auto* load = services_.application.managed().find<settings::RuntimeLoadPolicy>())
            load->evaluate_smooth_mode(game_time);
        scope_.mark_stage("live_client_snapshot_ready", match);
        scope_.mark_stage("lcu_context_build", match);
        // The match is moved in and comes back inside the result, so from here on it is read
        // through the tick view and no longer through the parameter.
        LcuCycleResult cycle = run_lcu_cycle(services_, std::move(match));
        // Held by a shared pointer, because the published sighting context keeps it beyond this
        // tick.
        client_context_ = std::make_shared<const Json>(std::move(cycle.context));
        const std::string game_key = bridge::current_game_id_text(bridge_);
        const TickView tick{std::move(cycle.match), *client_context_, cycle.role, game_time, coach_.now_ms(), game_key};
        publish_selected_player(tick);
        draft::build_plan_runtime_tick(services_, snapshot, tick.client_context);
        telemetry::update_growth_observations(services_, snapshot);
        run_match_value_display(services_, coach_.match_value, coach_.live, tick);
        // calibrated_ is filled only where calibration_ was found, so this one test covers the
        // pointer as well.
        if (calibrated_) calibration_->observe_frame(*calibrated_, snapshot_, match_role_label(tick.role));

        mark("economy_overlay_emit", tick);
        emit_economy_overlay(coach_, tick);
        observe_growth(tick);
        mark("mainline_phase_emit", tick);
        // The phase found here is used again by the mainline update further down.
        const std::string_view phase = emit_mainline_phase(coach_, tick);
        emit_teaching_signal(coach_, tick);
        // Comes before guide, which asks the mainline requests whether they have a live context.
        sync_mainline_request_context(coach_, tick);
        mark("ai_feature_policy_refresh", tick);
        coach_.feature_policy.refresh_ai_feature_policy();
        mark("status_guidance", tick);
        tell_voice(tick);  // before the first line of a new match asks for the voice
        guide(tick);
        mark("quest_runtime_emit", tick);
        // The quest stage gets services and live state but not the coach, so the refresh of the
        // plan key reaches it as a callback.
        run_quest_stage(services_, coach_.live, tick, [&coach = coach_] { refresh_plan_key_context(coach); });
        run_short_reminder_stage(coach_, tick);
        mark("mainline_update", tick);
        run_mainline_update_stage(coach_, tick, phase);
        mark("teamfight_profile", tick);
        run_teamfight_profile_stage(services_, coach_.live, tick);
        run_teamfight_taskbar_stage(services_, coach_.live, tick);
        // Stands last, since its many early returns then cut off nothing else.
        plan_strategies(tick);
    }

    void mark(std::string_view stage, const TickView& tick) const { scope_.mark_stage(stage, tick.match); }

    void watch_match(const Json& snapshot) {
        const bool in_game = is_playing(bridge::current_gameflow_phase(bridge_));
        const auto queue_id = sidecar::queue_id_of(bridge::current_gameflow_session(bridge_));
        // Outside a game the id goes out as 0. Within one, a missing id or a negative one such as
        // -5 becomes 0 as well.
        services_.sidecar.update_match(
            snapshot, snapshot_at_ms_,
            {.in_game = in_game,
             .game_id = in_game ? std::max<std::int64_t>(bridge::current_game_id(bridge_).value_or(0), 0) : 0,
             .queue_id = queue_id});
    }

    // Only for the player who was chosen before the game was read, too.
    void publish_selected_player(const TickView& tick) const {
        if (!selected_player_ || selected_player_ != draft::selected_player_context(services_)) return;
        const Json summoner = bridge::current_summoner(bridge_);
        // Built before the area is locked, so that the lock covers little more than the
        // assignment.
        Json context = draft::build_selected_context(tick.client_context, summoner);
        *bridge_.area<draft::SelectedPlayerAdvice>().lock() = {*selected_player_, bridge_.clock().now(),
                                                               std::move(context)};
    }

    void observe_growth(const TickView& tick) const {
        // Asked first, so that no observation is built for a snapshot that is not wanted.
        if (!telemetry::growth_wants_snapshot(services_, tick.snapshot)) return;
        const std::string_view champion = tick.match.own_champion();
        // In smooth mode the work of the observation is spared, and the events go out with an
        // empty frame.
        const SharedJson frame = settings::smooth_mode_enabled(services_.settings)
                                     ? SharedJson()
                                     : observation_of_tick(services_, tick, champion);
        telemetry::sync_growth_events(services_, {tick.snapshot, champion, frame});
    }

    // What the player is shown and told. The order decides who may speak first.
    void guide(const TickView& tick) {
        GuardedLiveState& live = coach_.live;
        run_rune_reference_runtime(services_, live, tick);
        run_advisor_notices_tick(services_, live, tick);
        run_companion_voice_runtime(services_, live, tick);
        publish_sighting_context(tick);
        update_panel_sightings(services_, live, tick);
        // The inputs are gathered before the reminder notices run and are used up by the status
        // pipeline after them. They come after the sighting context and the panel sightings, which
        // have been brought up to this tick by then.
        auto inputs = prepare_status_inputs(services_, live, tick);
        run_coach_notices_tick(services_, live, tick);
        // Kept as a plain value, so that the lock on the requests is released before the pipeline
        // starts to work with the live state.
        const bool requests_are_ready = coach_.mainline_requests.lock()->has_live_request_context();
        run_status_pipeline(services_, live, tick, std::move(inputs), requests_are_ready);
        run_lineup_cues_runtime(services_, live, tick);
    }

    void tell_voice(const TickView& tick) const {
        std::optional<MayhemIdentity> mayhem;
        const MayhemVoice voice = voice_permission_for_game(services_, coach_.live, tick.game_key);
        // Both are needed: a permission that applies but has no generation leaves the identity
        // empty, and the voice tick is published without it.
        if (voice.applies && voice.generation) mayhem = {match_role_label(tick.role), *voice.generation};
        publish_coach_voice_tick(VoiceWindows::of(services_.application), tick, game_window_in_foreground(bridge_),
                                 mayhem);
        if (auto* const input = services_.application.managed().find<voice::VoiceInput>())
            input->prewarm.schedule_asr_prewarm();
    }

    void publish_sighting_context(const TickView& tick) {
        // Made complete before the lock is taken. It outlives the tick, hence its own copies of
        // match and key and a shared hold on the client context.
        auto context = std::make_shared<const SightingContext>(SightingContext{.match = tick.match,
                                                                               .client_context = client_context_,
                                                                               .taken_at_ms = tick.now_ms,
                                                                               .game_time = tick.game_time,
                                                                               .game_key = std::string(tick.game_key),
                                                                               .role = tick.role});
        const auto state = coach_.live.lock();
        SightingForwarding& forwarding = state->forwarding;
        // What is pending belongs to one game and one role. When either has changed it is dropped,
        // so that it is not used with the new context.
        if (forwarding.pending &&
            (forwarding.pending->game_key != tick.game_key || forwarding.pending->role != tick.role))
            forwarding.pending.reset();
        // The counts start anew only for another game; a change of role within the same game keeps
        // them.
        if (!forwarding.context || forwarding.context->game_key != tick.game_key) {
            state->status.input_counts = {};
            forwarding.evidence_updates = forwarding.minimap_updates = 0;
        }
        std::swap(forwarding.context, context);  // the old one is freed after the lock
        state->voice_plan.role = match_role_label(tick.role);
    }

    void plan_strategies(const TickView& tick) {
        constexpr double first_tip = 30;  // seconds
        // At 29.9 seconds nothing is planned, at 30 it may be. The switch for the player's role is
        // asked as well.
        if (tick.game_time < first_tip || !role_feature_enabled(services_.settings, tick.role, "liveBubbles")) return;
        {
            const auto state = coach_.live.lock();
            // Nothing new is chosen while a tip is in flight or the backend is being given a rest
            // after trouble.
            if (state->tick.tips.backs_off(coach_.now_ms()) || state->tick.tips.in_flight) return;
        }
        mark("trigger_selection", tick);
        // A live trigger takes the tick for itself; the strategic tip gets its turn only when none
        // was selected.
        if (select_live_trigger(coach_, tick)) return;
        // Only a certain death holds the tip back. When it is not known whether the player is
        // dead, the tip goes on.
        if (tick.match.own_dead() == true) return;
        mark("strategic_tip_gate", tick);
        run_strategic_tip_stage(coach_, tick);
    }

    CoachRuntime& coach_;
    const CoachServices& services_;
    bridge::BridgeState& bridge_;
    const TickScope& scope_;
    telemetry::StatusCalibration* const calibration_;
    std::optional<telemetry::CalibrationSession> calibrated_;
    std::optional<std::string> selected_player_;
    std::shared_ptr<const Json> snapshot_, client_context_;  // also for those who look between two ticks
    std::uint64_t snapshot_at_ms_ = 0;
};

}

// Reports success whichever gate ended the tick, so trouble can leave here only as an exception.
Result<> run_coach_tick(CoachRuntime& coach, const TickScope& scope) {
    CoachTick(coach, scope).run();
    return {};
}

}
