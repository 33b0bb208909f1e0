/*
 * Fills a Snapshots object with named sections, each backed by a callback that asks one recorder
 * for its present state. Recorders kept as bridge areas are locked and copied out, input sources
 * are looked up among the managed objects and compacted, and the capture section is put together
 * from several places and then sanitized. The callbacks hold references to the bridge and the
 * managed objects, so both must outlive the sections. The recording log is different: it is a
 * task, started as soon as the recorders are added.
 */
#include "app/diagnostic_recorders.hpp"
#include "platform/capture/capture.hpp"
#include "services/diagnostics/capture_summary.hpp"
#include "services/diagnostics/input_capture.hpp"
#include "services/diagnostics/mayhem_delivery.hpp"
#include "services/diagnostics/postgame_failures.hpp"
#include "services/diagnostics/recording_events.hpp"
#include "services/diagnostics/text_reading.hpp"
#include "services/diagnostics/webview_failures.hpp"
#include "services/input/input_hook.hpp"
#include "services/mayhem/ocr_summary.hpp"
#include "services/mayhem/recognition/live_client_gate.hpp"
#include "services/mayhem/session_generation.hpp"
#include "services/overlays/pointer/passive_pointer.hpp"
#include "services/overlays/windows/window_factory.hpp"
#include "services/sidecar/sidecar_manager.hpp"

namespace tarnivel::app {

namespace {

using diagnostics::Snapshots;

template <class Recorder>
void add_recorder(Snapshots& snapshots, std::string_view area, const bridge::BridgeState& bridge) {
    // The lock is a temporary, so it is held until the snapshot has been made and is released
    // before the section is handed on.
    snapshots.add(area, [&bridge] { return bridge.area<Recorder>().lock()->snapshot(); });
}

// Input that isn't followed here, such as the mouse's own packets, has no source and stays null.
template <class Source>
void add_input(Snapshots& snapshots, std::string_view section, const ManagedObjects& managed,
               Json (Source::*ask)() const) {
    // The lookup stands inside the callback, so a source that comes under management after this
    // registration is still found. The section name is captured as a view and must outlive the
    // callback; the calls below pass literals.
    snapshots.add(section, [section, &managed, ask] {
        const auto* source = managed.find<Source>();
        return source ? diagnostics::compact_input_capture_section(section, (source->*ask)()) : Json();
    });
}

// Reads one of its parts through the managed Snapshots, which connect_diagnostic_sources hands
// over only as its last step. Taking this section before that would find no such object.
Json capture_state(const bridge::ServiceContext& context) {
    const ManagedObjects& managed = context.application.managed();
    return diagnostics::sanitize_capture_diagnostics(
        Json::object({{"capture", capture_diagnostics_snapshot().to_json()},
                      {"captureMinutes", capture_statistics().minutes()},
                      {"overlayVisibilityMinutes", managed.get<Snapshots>().take("overlayVisibilityMinutes")},
                      {"liveClientGate", mayhem::live_client_gate_snapshot(context.bridge)},
                      {"overlayNativeCalls",
                       managed.get<overlays::WindowFactory>().native_calls().overlay_native_calls_snapshot()}}));
}

}

void add_diagnostic_recorders(Snapshots& snapshots, const bridge::ServiceContext& context) {
    const bridge::BridgeState& bridge = context.bridge;
    const ManagedObjects& managed = context.application.managed();
    context.tasks.start("recording-diagnostic-log", [](const Scope& scope) {
        diagnostics::recording_events().run_recording_diagnostic_log(scope);
    });
    add_recorder<diagnostics::RendererDiagnosticLimiter>(snapshots, "rendererDiagnosticLimiter", bridge);
    add_recorder<diagnostics::PostgameFailures>(snapshots, "postgameGenerationTimeline", bridge);
    add_recorder<diagnostics::MayhemDelivery>(snapshots, "mayhemDeliveryTimeline", bridge);
    add_recorder<diagnostics::TextReading>(snapshots, "mayhemOcrTimeline", bridge);
    // The names of cards that nobody knows, for support alone
    snapshots.add("mayhemOcrTimelineWithTitles",
                  [&bridge] { return bridge.area<diagnostics::TextReading>().lock()->snapshot(true); });
    snapshots.add("mayhemOcrSummary",
                  [&bridge] { return mayhem::summarize_mayhem_ocr(mayhem::current_mayhem_ocr_panel(bridge)); });
    // Holds a copy of the context, not a reference to the caller's object.
    snapshots.add("mayhemCaptureDiagnostics", [context] { return capture_state(context); });
    snapshots.add("webviewProcessFailures",
                  [&managed] { return managed.get<diagnostics::WebviewFailures>().snapshot(); });
    // The member pointer alone decides which type is looked up: Source is deduced from it, here
    // PassivePointer.
    add_input(snapshots, "passiveMouseHook", managed, &overlays::PassivePointer::passive_mouse_hook_diagnostic);
    add_input(snapshots, "keyboardHook", managed, &input::InputHook::keyboard_hook_snapshot);
    add_input(snapshots, "hpCapture", managed, &sidecar::SidecarManager::diagnostics_snapshot);
}

}
