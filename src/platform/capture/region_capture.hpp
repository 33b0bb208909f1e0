#pragma once
#include "platform/capture/capture_diagnostics.hpp"
#include "platform/capture/capture_ways.hpp"
#include "platform/capture/retry.hpp"

namespace tarnivel {

// Finds a way to a picture that works, and leaves those alone for a while that fail.
class RegionCapture {
public:
    RegionCapture(CaptureWays& ways, Clock& clock) : ways_(ways), clock_(clock) {}

    // The report says how it went, whatever the outcome.
    Captured<CaptureSuccess> capture(const CaptureTarget& target, const std::optional<ClientRegion>& region,
                                     CaptureBackend backend, CaptureReport& report);
    void reset();
    CaptureDiagnostics diagnostics() const { return diagnostics_.copy(); }

private:
    struct Call;  // one capture: its window, region and report

    Captured<CaptureSuccess> capture_best(Call& call);
    Captured<CaptureSuccess> compatibility_capture(Call& call, CaptureBackend backend, bool allow_print_window);
    Captured<CaptureSuccess> attempt(Call& call, std::string_view way);
    Captured<CaptureSuccess> attempt_client_dc(Call& call, RetryCooldown::Black black);
    CaptureRoute choose_route();

    CaptureWays& ways_;
    Clock& clock_;
    RetryCooldown own_{clock_}, own_fallback_{clock_}, compatible_{clock_};
    Guarded<CaptureDiagnostics> diagnostics_;
};

// The part of the region that lies within the window's content; all of it without a region.
Captured<ClientRegion> prepare_client_region(const CaptureTarget& target, const std::optional<ClientRegion>& region);

// What the caller prefers, else the environment.
CaptureBackend resolve_capture_backend(std::string_view text);

}
