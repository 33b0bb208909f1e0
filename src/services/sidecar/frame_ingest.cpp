/*
 * Takes a frame from the sidecar through binding, identification and filing into the shared state,
 * then tells others about it. A frame without a usable match is refused and clears the stable
 * frame. The rest is prepared without the state's lock, then filed under it by Filing, which asks
 * the freshness tracker whether the frame is new and keeps it as stable or degraded. What is to be
 * logged or emitted is gathered in News and leaves only after the lock is released. Each run
 * carries its generation, and a frame of an earlier one changes nothing in the state.
 */
#include "services/sidecar/frame_ingest.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "base/core/numbers.hpp"
#include "services/sidecar/level_identity.hpp"
#include "services/sidecar/observation_values.hpp"
#include "services/sidecar/screen_wave_contact.hpp"
#include "services/sidecar/sightings.hpp"

namespace tarnivel::sidecar {

namespace {

constexpr log::Target target{"tarnivel_app_lib::ostrel"};

// Gives null when the key is missing. The member is gone from the document afterwards, so the
// frames kept later don't carry it.
Json take_member(Json& document, std::string_view key) {
    if (!document.contains(key)) return {};
    Json taken = std::move(document.member(key));
    document.erase(key);
    return taken;
}

void refuse_frame(SidecarCore& core, const std::string& reason, const SidecarRun& run) {
    {
        const auto state = core.state.lock();
        // An answer that comes late, from an earlier run, must not clear the stable frame of the
        // present one.
        if (state->freshness.generation() != run.generation) return;
        clear_stable_frame(*state);
        state->last_error = reason;
        // The gate holds back only the log line; the error and the cleared frame stand either way.
        // The braces end the lock before the line is written.
        if (!state->logs.unusable_context.pass(core.clock().now())) return;
    }
    log::warn(target, "ostrel frame has no usable match context", {{"reason", reason}});
}

// What only a match with others has is a mistake in the practice tool.
void strip_practice_frame(Json& document) {
    for (std::string_view key : {"minimap_champions", "minimap_positions", "minimap_positions_estimated",
                                 "teammate_hud", "self_identity_binding", "self_hero", "enemyNameplates"})
        document.erase(key);
}

void identify_heroes(SidecarCore& core, Json& document, const MatchContextBinding& binding) {
    const std::uint64_t now_ms = core.now_ms();
    // Taken out before the frame is filed, so the raw nameplates go to the reader and not into the
    // state.
    const Json nameplates = take_member(document, "enemyNameplates");
    // An identity that came with the frame is dropped, because hero_health_estimate may later copy
    // this member as the ground for a champion's name.
    for (Json& hero : document.member("heroes").items())
        if (hero.is_object()) hero.erase("nameplate_identity");
    // Levels come first, so that pending_enemy_nameplates gets heroes that are already stamped.
    stamp_hero_level_identities(document, binding.context, now_ms);
    Json pending = pending_enemy_nameplates(document, nameplates, now_ms);
    // A binding without a roster, as in practice or with a sidecar that knows no match contexts,
    // starts no reading.
    if (!pending.is_null() && binding.nameplate_roster)
        core.nameplates.start(core.context.tasks,
                              {nameplate_frame_key(document), std::move(pending), *binding.nameplate_roster});
}

// What is told once the state is free again
struct News {
    Json evidence, health;
    std::vector<std::function<void()>> logs;
    std::optional<MinimapTrackFrame> track;  // for the recording
};

// One frame's way into the state, whose lock is held meanwhile.
class Filing {
public:
    Filing(SidecarCore& core, SidecarRuntimeState& state, Json document, const MatchContextBinding& binding,
           const SidecarRun& run)
        : core_(core),
          state_(state),
          document_(std::move(document)),
          binding_(binding),
          run_(run),
          frame_id_(frame_id_text(document_)) {}

    News file() {
        // Both checks for recovery come before the tracker sees the frame, so a refused frame
        // neither becomes its last cursor nor teaches it an interval.
        if (state_.visual_source_unavailable && !is_newer_than(state_.invalidated_frame_cursor))
            return refuse_stale(state_.logs.stale_recovery, "stale_recovery_frame",
                                "ostrel stale recovery frame rejected", "invalidated_frame_id",
                                state_.invalidated_frame_cursor);
        // A degraded frame skips this check, since it wouldn't end the degraded state anyway.
        if (!degraded_ && state_.visual_quality_degraded && !is_newer_than(state_.degraded_frame_cursor))
            return refuse_stale(state_.logs.stale_quality_recovery, "stale_quality_recovery_frame",
                                "ostrel stale quality recovery frame rejected", "degraded_frame_id",
                                state_.degraded_frame_cursor);

        // Must be read before accept_observation, which replaces the last cursor. The comparison
        // below is then between the source before and after.
        const auto source_before = state_.freshness.last_source();
        switch (state_.freshness.accept_observation(document_, now_ms_, run_.generation)) {
            case FreshnessTracker::Acceptance::accepted:
                return accept(source_before != state_.freshness.last_source());
            case FreshnessTracker::Acceptance::same_frame:
                // The frame itself is already kept, but a repeat may bring another minimap
                // sighting or be marked degraded this time.
                if (keep_sighting()) core_.observed.raise();
                if (degraded_) mark_quality_degraded();
                break;
            case FreshnessTracker::Acceptance::rejected:
                // Even a degraded frame that was rejected takes the stable frame away. It sets the
                // reason for the bad quality instead of last_error.
                if (degraded_) {
                    mark_quality_degraded();
                } else {
                    clear_stable_frame(state_);
                    state_.last_error = "invalid_or_old_observation_cursor";
                }
        }
        // Reached by repeated and rejected frames. Either proves that the sidecar answers, so the
        // count of errors starts again, but a last_error set above stays.
        state_.status = "running";
        state_.consecutive_errors = 0;
        return tell();
    }

private:
    bool is_newer_than(const std::optional<ObservationCursor>& previous) const {
        // When the clock has gone back behind the previous capture, the order of the times means
        // nothing, and comparing would refuse good frames until the clock caught up.
        if (!previous || (previous->captured && clock_went_back(previous->captured->ended_ms, now_ms_))) return true;
        // A frame whose cursor can't be read isn't newer, so it can't end an outage.
        const auto cursor = parse_observation_cursor(document_);
        return cursor && cursor_is_newer(*cursor, *previous);
    }

    News refuse_stale(MinuteLogGate& gate, std::string_view error, std::string_view message,
                      std::string_view previous_key, const std::optional<ObservationCursor>& previous) {
        state_.status = "running";
        state_.last_error = error;
        const std::string previous_id = previous ? previous->frame_id : "";
        // The line runs after this object is gone, so it holds copies. The message and the key are
        // only views, which is fine as both callers pass literals; a temporary string would
        // dangle.
        note(gate, [=, id = frame_id_.value_or("")] {
            log::warn(target, message, {{"frame_id", id}, {previous_key, previous_id}});
        });
        return tell();
    }

    News accept(bool is_new_source) {
        // This is already the cursor of the present frame, because accept_observation has just
        // stored it.
        const auto& cursor = state_.freshness.last_cursor();
        const std::string source_key = cursor ? observation_cursor_key(*cursor) : "";
        // What was seen through another source must not be mixed into the history of this one.
        if (is_new_source) {
            reset_sidecar_observations(state_.observations);
            state_.lane_pressure = {};
        }
        // The rate that the frame names goes before the configured one.
        state_.fresh_for_ms = state_.freshness.fresh_for_ms(document_["sourceTargetFps"].as_f64().value_or(state_.fps));
        // exchange clears the flag and tells whether it was set, so the recovery is logged on the
        // change and not with each frame.
        if (std::exchange(state_.visual_source_unavailable, false)) {
            state_.invalidated_frame_cursor.reset();
            note(state_.logs.source_recovered, [id = frame_id_] {
                log::info(target, "ostrel visual source recovered", {{"frame_id", id}});
            });
        }
        // Runs before the copy below, so whatever it writes into the document reaches both the raw
        // and the stable frame. After a change of source it gets null instead of the other
        // source's frame.
        if (!degraded_) update_screen_mid_contact(document_, is_new_source ? Json() : state_.stable_frame);
        state_.raw_frame = document_;
        state_.raw_frame_at_ms = now_ms_;
        // Emptied first, so a frame without a sighting of its own doesn't keep the previous one's.
        state_.minimap_sighting = {};
        const bool has_sighting = keep_sighting();
        if (degraded_)
            keep_degraded(has_sighting);
        else
            keep_stable(source_key);

        state_.status = "running";
        state_.started_at_ms.reset();
        state_.consecutive_errors = 0;
        state_.last_error.clear();
        Json evidence;
        // Evidence goes out once per source key. For a key already published it stays null, and
        // ingest_bound_frame then emits only the health.
        if (state_.published_source_key != source_key) {
            state_.published_source_key = source_key;
            evidence = sidecar_visual_evidence(state_, now_ms_);
        }
        News news = tell(std::move(evidence));
        // Comes last because it reads the state that the steps above have filled.
        news.track = track_frame();
        return news;
    }

    std::optional<MinimapTrackFrame> track_frame() const {
        const WatchedMatch match{binding_.context, core_.recorded_game, now_ms_};
        // Practice frames and those of sidecars without match contexts never have summoners_rift
        // set, so they leave no track.
        if (match.game_id < 1 || !binding_.summoners_rift || !capture_target_readiness(state_).ready) return {};
        // Only a degraded frame needs its panel positions validated here; for a good one the panel
        // is null.
        const Json panel =
            degraded_ ? validated_panel_positions(degraded_frame_identity(state_), state_, match, Placed::allies)
                      : Json();
        // Reads the raw frame from the state, because keep_stable has moved document_ away by now.
        return minimap_track_frame(state_.raw_frame, match, panel);
    }

    void keep_degraded(bool has_sighting) {
        // Waiters are woken even though the quality is bad, since the minimap part of the frame
        // may still be of use.
        if (has_sighting || document_["minimapPositionReceipt"].is_object()) core_.observed.raise();
        if (!mark_quality_degraded()) return;
        note(state_.logs.quality_degraded, [id = frame_id_, reason = state_.visual_quality_reason] {
            log::warn(target, "ostrel visual quality degraded", {{"frame_id", id}, {"reason", reason}});
        });
    }

    void keep_stable(std::string_view source_key) {
        if (std::exchange(state_.visual_quality_degraded, false)) {
            state_.visual_quality_reason.clear();
            state_.degraded_frame_cursor.reset();
            note(state_.logs.quality_recovered, [id = frame_id_] {
                log::info(target, "ostrel visual quality recovered", {{"frame_id", id}});
            });
        }
        // Pressure and observations both read document_, so they must come before it is moved into
        // the stable frame. With the same time given twice, the age in the record is that of a
        // frame captured now.
        const Json pressure = sidecar_lane_pressure(document_, now_ms_, now_ms_);
        update_sidecar_observations(state_.observations, document_, source_key, now_ms_, state_.fresh_for_ms);
        state_.stable_frame = std::move(document_);
        state_.stable_frame_at_ms = now_ms_;
        core_.observed.raise();
        // Null means no minions were counted in any lane; such a frame adds no sample.
        if (!pressure.is_null()) record_lane_pressure_sample(state_.lane_pressure, now_ms_, source_key, pressure);
    }

    // The sighting is moved away, so this may be called once per frame.
    bool keep_sighting() { return accept_minimap_sighting(state_, std::move(sighting_), now_ms_); }

    // True when it was good before.
    bool mark_quality_degraded() {
        const bool was_degraded = std::exchange(state_.visual_quality_degraded, true);
        // Unreadable text is named as the reason when it is among the warnings, whatever its case
        // or the spaces around it. Everything else gets the general reason.
        const bool unreadable = std::ranges::any_of(document_["warnings"].items(), [](const Json& warning) {
            return ascii_equal(trim(text_of(warning)), "ocr_low_confidence");
        });
        state_.visual_quality_reason = unreadable ? "ocr_low_confidence" : "degraded_frame";
        // When the cursor can't be read the earlier one stays, so file() still has something to
        // measure a recovery against.
        if (auto cursor = parse_observation_cursor(document_)) state_.degraded_frame_cursor = std::move(cursor);
        clear_stable_frame(state_);
        return !was_degraded;
    }

    void note(MinuteLogGate& gate, std::function<void()> line) {
        // The gate is asked now, under the lock, but the line is only stored. ingest_bound_frame
        // runs it later.
        if (gate.pass(core_.clock().now())) logs_.push_back(std::move(line));
    }

    News tell(Json evidence = {}) {
        // The health is a picture of the state at this moment, so every change has to be made
        // before this call. The log lines are moved out, which allows one call per frame.
        return {std::move(evidence), sidecar_health_payload(state_, now_ms_), std::move(logs_), {}};
    }

    SidecarCore& core_;
    SidecarRuntimeState& state_;
    Json document_;
    const MatchContextBinding& binding_;
    const SidecarRun& run_;
    const std::optional<std::string> frame_id_;
    // One time for the whole filing, so that all stamps of a frame agree.
    const std::uint64_t now_ms_ = core_.now_ms();
    // A missing value, or one that isn't a boolean, counts as not degraded.
    const bool degraded_ = std::as_const(document_)["degraded"].as_bool() == true;
    // Members are set up in the order they are declared: document_ must stay above this line, and
    // the sighting is cut out of it before anything is filed.
    Json sighting_ = take_member(document_, "minimapSighting");
    std::vector<std::function<void()>> logs_;
};

}

void ingest_observation_frame(SidecarCore& core, Json document, const SidecarRun& run) {
    if (!document.is_object()) return refuse_frame(core, "invalid_observation", run);
    const std::int64_t game_id = core.game_id();
    // The match is locked for this statement only, so its lock is free again before either path
    // below takes the state's.
    const auto binding = bind_frame_match_context(*core.match.lock(), document, core.now_ms(), game_id);
    if (!binding) return refuse_frame(core, binding.error().cause(), run);
    ingest_bound_frame(core, std::move(document), *binding, run);
}

void ingest_bound_frame(SidecarCore& core, Json document, const MatchContextBinding& binding, const SidecarRun& run) {
    // Has to come before the heroes are identified, so that no nameplates are left to read.
    if (binding.practice) strip_practice_frame(document);
    identify_heroes(core, document, binding);
    News news;
    {
        const auto state = core.state.lock();
        if (state->freshness.generation() != run.generation) return;
        // After a pause, frames captured before the resume are dropped silently. The first later
        // one clears the mark, and from then on this test is skipped.
        if (state->resumed_at_ms && !captured_since(document, *state->resumed_at_ms)) return;
        state->resumed_at_ms.reset();
        // The lock ends with this block. Log lines and events follow outside it, so a slow
        // receiver doesn't hold up others who need the state.
        news = Filing(core, *state, std::move(document), binding, run).file();
    }
    if (news.track) core.minimap_track.offer(*std::move(news.track));
    for (const auto& line : news.logs) line();
    if (!news.evidence.is_null()) core.emit_sidecar_state(std::move(news.evidence));
    core.emit_sidecar_health(std::move(news.health));
}

}
