#include "commands/settings/visual_effects.hpp"
#include "coach/runtime/companion_voice_runtime.hpp"
#include "coach/runtime/realtime_coach.hpp"
#include "platform/capture/capture.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/runtime_evidence.hpp"
#include "services/recording/recording.hpp"
#include "services/sidecar/sidecar_manager.hpp"

namespace tarnivel::commands {

namespace {

void apply_smooth_mode(const bridge::ServiceContext& context, settings::RuntimeLoadPolicy& load_policy, bool enabled,
                       std::string_view source) {
    load_policy.bump_smooth_mode_generation();
    load_policy.record_smooth_mode_change(enabled, source);
    bridge::clear_runtime_evidence(context.bridge);
    if (enabled) {
        auto& managed = context.application.managed();
        if (auto* sidecar = managed.find<sidecar::SidecarManager>()) sidecar->pause_for_smooth_mode();
        if (auto* recording = managed.find<recording::RecordingRuntime>()) recording->apply_smooth_mode();
        coach::reset_live_state(context, "smooth_mode");
    }
    bridge::emit_to_all(context.application, "smooth-mode-changed",
                        Json::object({{"enabled", enabled}, {"source", source}}));
}

}

void apply_visual_change(const bridge::ServiceContext& context, settings::RuntimeLoadPolicy& load_policy,
                         const settings::VisualChange& change) {
    if (change.rift_companion_voice) coach::drop_companion_voice_lines(context, coach::CompanionVoice::rift);
    if (change.mayhem_companion_voice) coach::drop_companion_voice_lines(context, coach::CompanionVoice::mayhem);
    if (change.smooth_mode) apply_smooth_mode(context, load_policy, *change.smooth_mode, change.source);
    if (change.mayhem_capture_engine) reset_region_capture_state();
    if (auto* sidecar = context.application.managed().find<sidecar::SidecarManager>())
        sidecar->refresh("visuals_update");

    // Who changes the settings on a page tells the pages himself.
    if (change.source == "shortcut") bridge::emit_to_all(context.application, "update-visuals", change.config);
}

}
