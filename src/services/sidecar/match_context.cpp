/*
 * Keeps the match context that the sidecar should know, and decides when it is sent and in which
 * form. Candidates come in through update_sidecar_match_context, which carries on the current
 * context or opens one with a new id. next_match_context_document then hands out what is due: an
 * active context again and again, an ended one until acknowledge_match_context sees it confirmed.
 * What a document may contain depends on the capabilities recorded for the sidecar's current
 * generation. All of this works on one SidecarMatchContextState, where a last_sent_ms of 0 means
 * that the next document needn't wait.
 */
#include "services/sidecar/match_context.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/game/live_snapshot.hpp"
#include "services/sidecar/recording_token.hpp"

namespace tarnivel::sidecar {

namespace {

constexpr std::uint64_t active_for_ms = 5000, clocks_differ_ms = 250;
constexpr std::uint64_t protocol_retry_ms = 5000, send_again_ms = 900;

bool is_active(const Json& context) { return context["active"].as_bool() == true; }

bool agree(const Json& a, const Json& b, Keys keys) {
    return std::ranges::all_of(keys, [&](std::string_view key) { return a[key] == b[key]; });
}

// Names the context that ended and leaves out players, health and game time.
Json inactive_form(const Json& context, const Json& observed_at_ms) {
    return Json::object({{"schemaVersion", "hp_match_context_v1"},
                         {"active", false},
                         {"contextId", context["contextId"]},
                         {"gameId", context["gameId"]},
                         {"observedAtMs", observed_at_ms}});
}

// As the sidecar understands it
Json outgoing_form(const SidecarMatchContextState& state, Json context, bool candidates_enabled) {
    const SidecarCapabilities& can = state.capabilities;
    // A sidecar that can't handle a partial roster is told that the context is inactive, although
    // the state here stays active. Once all keys are known, the same context goes out in full.
    const bool is_complete = has_full_champion_roster(context);
    if (is_active(context) && !is_complete && !can.partial_roster)
        return inactive_form(context, context["observedAtMs"]);

    // Asked for before the fields below are erased, so the token is worked out from the whole
    // context.
    if (const std::string token = minimap_recording_token_for(state, context); !token.empty())
        context.set("minimapRecordingToken", token);
    context.erase("levelRoster");
    if (!can.minimap_ally_deaths) context.erase("deadAllyChampionKeys");
    if (!is_active(context)) return context;
    if (can.partial_roster) context.set("allowPartialRoster", true);
    // Diagnostics are switched off for a partial roster even if the candidate asked for them.
    if (!is_complete)
        context.set("minimapDiagnosticsEnabled", false);
    else if (candidates_enabled)
        context.set("minimapCandidatesEnabled", true);
    return context;
}

}

bool has_full_champion_roster(const Json& context) {
    const auto champions = context["champions"].items();
    return champions.size() == 2 * team_size &&
           std::ranges::all_of(champions, [](const Json& entry) { return !text_of(entry["championKey"]).empty(); });
}

void update_sidecar_match_context(SidecarMatchContextState& state, Json candidate, std::uint64_t now_ms) {
    if (candidate.is_null()) return deactivate_sidecar_match_context(state, now_ms);
    // Any confirmation belonged to what was current until now.
    state.acknowledged = false;

    const Json& last = state.last_candidate;
    const auto time = candidate["gameTime"].as_f64(), time_before = last["gameTime"].as_f64();
    // The same match goes on if the time didn't run backwards: from 600 to 601.5 the context is
    // kept, from 600 to 598 a new one is opened.
    const bool goes_on = time && time_before && *time >= *time_before &&
                         agree(candidate, last, {"gameId", "champions", "selfChampionKey"});
    const bool stands_still = goes_on && *time == *time_before;
    if (goes_on && is_active(state.current)) {
        // While the game's clock stands, the old observation time is kept along with the values
        // read then. The context therefore ages and stops counting in
        // sidecar_match_context_active, however often the same moment is read.
        if (stands_still)
            for (std::string_view key : {"observedAtMs", "selfHealthRatio", "levelRoster", "deadAllyChampionKeys"})
                candidate.set(key, last[key]);
        candidate.set("contextId", last["contextId"]);
        // A change in these two can't wait for the usual interval.
        if (!agree(candidate, last, {"minimapDiagnosticsEnabled", "deadAllyChampionKeys"})) state.last_sent_ms = 0;
    } else if (stands_still) {
        return;  // it stays off until it goes on
    } else {
        // Reached for another match, for a clock that ran back, and for a match that goes on after
        // its context was ended. The counter keeps ids apart within one epoch.
        candidate.set("contextId", fmt::format("hp-match-{}-{}", state.id_epoch_ms, ++state.context_counter));
        state.last_sent_ms = 0;
    }
    state.last_candidate = candidate;
    state.current = std::move(candidate);
}

void deactivate_sidecar_match_context(SidecarMatchContextState& state, std::uint64_t now_ms) {
    // Dropped even if the context is already over. The early return below keeps a repeated call
    // from undoing a confirmation; last_candidate stays, so that a standing clock can still be
    // recognized.
    state.level_roster.reset();
    if (!is_active(state.current)) return;
    state.current = inactive_form(state.current, now_ms);
    state.acknowledged = false;
    state.last_sent_ms = 0;
}

Json sidecar_match_context_active(const SidecarMatchContextState& state, std::uint64_t now_ms) {
    const auto observed = state.current["observedAtMs"].as_u64();
    // With now_ms at 10000, a context observed at 4999 is too old and one observed at 10251 lies
    // too far ahead.
    const bool counts = is_active(state.current) && observed && ms_since(*observed, now_ms) <= active_for_ms &&
                        *observed <= now_ms + clocks_differ_ms;
    return counts ? state.current : Json();
}

Json refresh_match_context_for_coach(const Json& context, const MatchReading& reading) {
    Json newer = build_match_context_candidate(reading);
    const auto time = context["gameTime"].as_f64(), newer_time = newer["gameTime"].as_f64();
    const auto observed = context["observedAtMs"].as_u64();
    // A reading that gives no candidate has no game time either, so it ends here with null, as
    // does one from another match.
    if (!time || !newer_time || !observed || !agree(context, newer, {"gameId", "champions", "selfChampionKey"}))
        return {};
    // Both clocks have to have moved on; otherwise the context given is at least as good as the
    // reading.
    if (*time >= *newer_time || *observed >= reading.taken_at_ms) return context;
    newer.set("contextId", context["contextId"]);
    return newer;
}

bool should_refresh_sidecar_protocol(SidecarMatchContextState& state, std::uint64_t generation, std::uint64_t now_ms) {
    // Set by record_sidecar_capabilities, so the question is settled until the generation changes.
    if (state.protocol_generation == generation) return false;
    const auto& checked = state.last_protocol_check_ms;
    // Another generation may be able to do other things, so nothing learned from the last one
    // holds. It is asked at once, without the retry interval.
    if (state.seen_generation != generation) {
        state.protocol_generation.reset();
        state.capabilities = {};
        state.last_candidates_flag.reset();
        state.last_sent_ms = 0;
    } else if (checked && !has_passed(*checked, now_ms, protocol_retry_ms)) {
        return false;
    }
    state.seen_generation = generation;
    state.last_protocol_check_ms = now_ms;
    return true;
}

void record_sidecar_capabilities(SidecarMatchContextState& state, std::uint64_t generation, const Json& protocol) {
    // An answer that arrives after the generation has changed is dropped, or the new sidecar would
    // get the old one's capabilities.
    if (!protocol.is_object() || state.seen_generation != generation) return;
    // The version has to be exactly 1; a 2 counts as not supported.
    const auto can = [&](std::string_view version) { return protocol[version].as_i64() == 1; };
    const bool match_context = can("matchContextVersion");
    state.protocol_generation = generation;
    state.capabilities = {.match_context = match_context,
                          .partial_roster = match_context && can("partialMatchRosterVersion"),
                          .minimap_diagnostics = can("minimapDiagnosticVersion"),
                          .minimap_candidates = can("minimapCandidateVersion"),
                          .minimap_recording = can("minimapRecordingVersion"),
                          .minimap_ally_deaths = can("minimapAllyDeathsVersion")};
    state.last_candidates_flag.reset();
    // A context that is already over counts as confirmed, so this generation isn't sent its end.
    // An active one goes out with the next document.
    state.acknowledged = !state.current.is_null() && !is_active(state.current);
    state.last_sent_ms = 0;
}

Json next_match_context_document(SidecarMatchContextState& state, bool candidates_enabled, std::uint64_t now_ms) {
    const bool is_over = !state.current.is_null() && !is_active(state.current);
    if (is_over && state.acknowledged) return {};
    // The end may be repeated for a long time, so its time is renewed instead of growing old.
    if (is_over) state.current.set("observedAtMs", now_ms);
    if (state.current.is_null() || (state.last_sent_ms != 0 && !has_passed(state.last_sent_ms, now_ms, send_again_ms)))
        return {};
    state.last_candidates_flag = candidates_enabled;
    // Noted when the document is handed out, not when it arrives: one that gets lost is simply
    // followed by another after the interval.
    state.last_sent_ms = now_ms;
    return outgoing_form(state, state.current, candidates_enabled);
}

void acknowledge_match_context(SidecarMatchContextState& state, const Json& sent) {
    // Both have to be inactive and share the id. The confirmation of an active document, or of an
    // earlier context's end, must not stop the sending of this end.
    if (sent["active"].as_bool() == false && state.current["active"].as_bool() == false &&
        state.current["contextId"] == sent["contextId"])
        state.acknowledged = true;
}

}
