/*
 * Takes each new sidecar observation between ticks and updates the memory of the enemy jungler
 * with it. The last tick's context stands in for a fresh one, as long as it is recent. Visual
 * evidence is tried first, and the minimap is used when that teaches nothing. Whatever is worth a
 * closer look is left as pending for the sighting pass, where a newer sighting replaces an older
 * one.
 */
#include "coach/runtime/sighting_forwarder.hpp"
#include "coach/runtime/live_state.hpp"
#include "coach/runtime/status/status_inputs.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/evidence/minimap_binding.hpp"
#include "services/evidence/visual_evidence.hpp"
#include "services/sidecar/sidecar_manager.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::uint64_t context_holds_ms = 2500;

// The limit itself still counts: a context taken at 10000 ms holds up to and including 12500. A
// context without players is of no use for telling who was seen.
std::shared_ptr<const SightingContext> active_context(const CoachLiveState& state, std::uint64_t now_ms) {
    const auto& context = state.forwarding.context;
    const bool is_active =
        context && !context->match.players.empty() && now_ms <= context->taken_at_ms + context_holds_ms;
    return is_active ? context : nullptr;
}

// What the sidecar sees on the minimap alone; null when that can't be used.
Json minimap_evidence(const CoachServices& services, const TickView& tick, const StatusInputs& inputs) {
    Json sightings = services.sidecar.panel_sightings();
    if (!sightings.is_null())
        evidence::build_map_position_evidence(sightings, tick.client_context, inputs.lane_assignments, tick.match);
    return sightings;
}

// A refused sighting was readable but taught the memory nothing new; no_receipt means that there
// was nothing fresh to judge.
enum class Merge { accepted, refused, no_receipt };
Merge sightings_from_fresh_minimap(SightingsMemory& memory, const TickView& tick, const Json& evidence,
                                   std::uint64_t now_ms) {
    const auto seen = fresh_minimap_sightings(memory, tick.game_key, tick.match, evidence, now_ms);
    if (!seen) return Merge::no_receipt;
    return note_jungler_seen(memory, *seen, evidence::evidence_span_ms(evidence)) ? Merge::accepted : Merge::refused;
}

}

bool forward_sidecar_sightings(const CoachServices& services, GuardedLiveState& live) {
    auto now = [&] { return services.bridge.clock().unix_ms_u64(); };
    // The shared pointer keeps the context alive after the lock is gone, even if a tick puts
    // another in its place.
    const auto context = active_context(*live.lock(), now());
    if (!context) return false;
    const TickView seen_since{context->match, *context->client_context, context->role, context->game_time,
                              now(),          context->game_key};
    auto inputs = build_status_inputs(services, seen_since);
    if (!inputs) return false;
    Json minimap = minimap_evidence(services, seen_since, *inputs);

    // Gathering the inputs took time without the lock, so both the clock and the context are read
    // again. A newer context will do if game and role are the same.
    const std::uint64_t now_ms = now();
    const auto state = live.lock();
    const auto current = active_context(*state, now_ms);
    if (!current || current->game_key != context->game_key || current->role != context->role) return false;

    SightingForwarding& forwarding = state->forwarding;
    PendingSighting seen{.game_key = context->game_key, .role = context->role};
    // Freshness comes first, so that old evidence never reaches the memory.
    if (evidence::evidence_hp_ratio_fresh(inputs->visual_evidence, now_ms) &&
        look_for_enemy_jungler(state->sightings, context->game_key, seen_since.match, inputs->visual_evidence,
                               now_ms)) {
        ++forwarding.evidence_updates;
        // Moved only after the search above has read it.
        seen.evidence = std::move(inputs->visual_evidence);
        forwarding.pending = std::move(seen);
        return true;
    }
    if (minimap.is_null()) return false;
    const Merge merge = sightings_from_fresh_minimap(state->sightings, seen_since, minimap, now_ms);
    // What is known already is worth a pass only when none has come yet.
    if (merge == Merge::no_receipt || (merge == Merge::refused && forwarding.pending)) return false;
    if (merge == Merge::accepted) ++forwarding.minimap_updates;
    seen.evidence = std::move(minimap);
    seen.from_minimap = true;
    // A refused sighting gets here when nothing was pending. It is then left for the pass, yet the
    // result is false, since nothing was learned.
    forwarding.pending = std::move(seen);
    return merge == Merge::accepted;
}

}
