/*
 * Answers pages with two views of the running game: what is seen, and how well the sources work.
 * Both draw on the coach's sidecar, when a coach runtime is there, and on the OCR panel for
 * Mayhem. The first also compares the game's presence before and after gathering, so the order of
 * steps matters there.
 */
#include "commands/companion/evidence_commands.hpp"
#include "coach/backend/sidecar_observation.hpp"
#include "coach/context/lcu_cycle.hpp"
#include "coach/runtime/coach_runtime.hpp"
#include "services/companion/mayhem_evidence.hpp"
#include "services/companion/runtime_store.hpp"
#include "services/companion/visual_evidence.hpp"
#include "services/mayhem/session_generation.hpp"

namespace tarnivel::commands {

namespace {

Json seen_by_sidecar(const coach::CoachServices& services) {
    // The observation takes the lineup as input, so the LCU cycle has to run first.
    const Json lineup = coach::run_lcu_cycle(services.bridge, {}).context;
    return coach::fetch_ostrel_observation(services, {}, lineup);
}

Json what_is_seen(const bridge::ServiceContext& context, const companion::RuntimeStore& store) {
    const auto presence = [&] {
        return store.read([](const companion::RuntimeRecord& record) {
            // Both values come from one read, so the time belongs to the presence beside it.
            return std::pair(companion::game_in_view(record.presence), record.presence.updatedAtMs);
        });
    };
    // Gathering sources takes time in which the game can come or go. Presence is read on both
    // sides of it, and the snapshot gets both answers.
    const auto before = presence();
    const std::uint64_t now_ms = store.now_ms();
    Json::Items sources;
    if (const auto* coach = context.application.managed().find<coach::CoachRuntime>())
        sources.push_back(seen_by_sidecar(coach->services));
    if (const Json panel = mayhem::current_mayhem_ocr_panel(context.bridge); !panel.is_null())
        sources.push_back(companion::mayhem_ocr_visual_evidence(panel, now_ms));
    // Only the second reading gives the update time; that of the first is dropped.
    const auto [after, updated_at_ms] = presence();
    return companion::build_visual_evidence_snapshot(now_ms, {before.first, after, updated_at_ms}, std::move(sources));
}

Json how_well_is_seen(const bridge::ServiceContext& context, std::uint64_t now_ms) {
    Json::Items sources;
    if (const auto* coach = context.application.managed().find<coach::CoachRuntime>())
        sources.push_back(coach::ostrel_payload_block(coach->services));
    // Unlike the snapshot, health reports on the panel even when it is null, so a silent source
    // still has its entry.
    sources.push_back(companion::mayhem_ocr_source_health(mayhem::current_mayhem_ocr_panel(context.bridge), now_ms));
    return companion::build_visual_evidence_health_snapshot(now_ms, sources);
}

}

void add_evidence_commands(CommandRegistry& registry, const bridge::ServiceContext& context) {
    const companion::RuntimeStore& store = companion::companion_runtime_store(context.bridge);
    registry.add("companion_visual_evidence_get_snapshot",
                 [context, &store](CommandCall&) { return what_is_seen(context, store); });
    registry.add("companion_visual_evidence_get_health_snapshot",
                 [context, &store](CommandCall&) { return how_well_is_seen(context, store.now_ms()); });
}

}
