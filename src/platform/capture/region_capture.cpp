/*
 * Turns a request for part of a window into attempts by one way after another until one gives a
 * frame. `capture` cuts the region to the window's content, then goes to `capture_best` or
 * straight to `compatibility_capture`; both reach the ways through `attempt`, which logs each try
 * in the report. Three cooldowns keep separate count of the own picture, its fallback and the
 * compatible ways, so a failing one doesn't block the others. The cooldowns wrap the attempts, and
 * the status that comes back decides whether a failure counts against them.
 */
#include "platform/capture/region_capture.hpp"
#include <algorithm>
#include "base/core/env_flags.hpp"
#include "base/core/text.hpp"

namespace tarnivel {

namespace {

std::optional<std::string> env_or_old_name(const char* name, const char* old_name) {
    auto value = env(name);
    // The old name is read when the new one gives no value; where both are set, the new one wins.
    return value ? value : env(old_name);
}

bool allows_print_window() {
    const auto value =
        env_or_old_name("TARNIVEL_MAYHEM_CAPTURE_ALLOW_PRINTWINDOW", "DOVRANE_MAYHEM_CAPTURE_ALLOW_PRINTWINDOW");
    return value && one_of(ascii_lower(trim(*value)), {"1", "on", "true"});
}

int clamped_end(int start, int length, int limit) {
    // Added in 64 bits, as the sum can exceed an int: a start of 2147483000 and a length of 1000
    // still end at a limit of 1920.
    return static_cast<int>(std::clamp<std::int64_t>(std::int64_t{start} + length, 0, limit));
}

}

CaptureBackend resolve_capture_backend(std::string_view text) {
    // Any name that parses settles it, "auto" included; the environment is asked when the text is
    // empty or unknown.
    if (const auto wanted = parse_capture_backend(text)) return *wanted;
    const auto configured =
        env_or_old_name("TARNIVEL_MAYHEM_CAPTURE_BACKEND", "DOVRANE_MAYHEM_CAPTURE_BACKEND").value_or("");
    return parse_capture_backend(configured).value_or(CaptureBackend::any);
}

// Cuts the region to the content by its edges, not by its size. In a content of 1920x1080, a
// region at (-10, 1000) of 100x200 has its edges at 0, 1000, 90 and 1080, and becomes 90x80 at (0,
// 1000).
Captured<ClientRegion> prepare_client_region(const CaptureTarget& target, const std::optional<ClientRegion>& region) {
    const auto refuse = [&](std::string message) {
        return std::unexpected(CaptureFailure{
            .status = CaptureStatus::client_rect_empty, .message = std::move(message), .target = target});
    };
    const int width = std::max(target.client.width, 0), height = std::max(target.client.height, 0);
    const ClientRegion wanted = region.value_or(ClientRegion{0, 0, width, height});
    if (wanted.width <= 0 || wanted.height <= 0) return refuse("requested client region is empty");
    const int left = std::clamp(wanted.x, 0, width), top = std::clamp(wanted.y, 0, height);
    const int right = clamped_end(wanted.x, wanted.width, width), bottom = clamped_end(wanted.y, wanted.height, height);
    // A region wholly beside the content collapses here: with x at 2000 and a width of 1920, both
    // edges are 1920.
    if (right <= left || bottom <= top) return refuse("requested client region is outside the client bounds");
    return ClientRegion{left, top, right - left, bottom - top};
}

struct RegionCapture::Call {
    // References to the arguments of `capture`, so a `Call` must not outlive it.
    const CaptureTarget& target;
    const ClientRegion region;
    CaptureReport& report;
};

Captured<CaptureSuccess> RegionCapture::capture(const CaptureTarget& target, const std::optional<ClientRegion>& region,
                                                CaptureBackend backend, CaptureReport& report) {
    report.requested_backend = capture_backend_text(backend);
    const auto part = prepare_client_region(target, region);
    // Returns before any cooldown is involved, so a bad region doesn't count as a failure of some
    // way.
    if (!part) return std::unexpected(part.error());
    Call call{target, *part, report};
    if (backend == CaptureBackend::any || backend == CaptureBackend::own_picture) return capture_best(call);
    // The requested name is part of the cooldown's key, so a change of backend starts the count
    // anew.
    return compatible_.run(target, report.requested_backend,
                           [&] { return compatibility_capture(call, backend, allows_print_window()); });
}

void RegionCapture::reset() {
    for (RetryCooldown* cooldown : {&own_, &own_fallback_, &compatible_}) cooldown->reset();
}

// Asks afresh at each call and leaves the answer for `diagnostics`.
CaptureRoute RegionCapture::choose_route() {
    const bool own = ways_.has_own_pictures();
    const CaptureRoute route = own ? CaptureRoute::own_picture : CaptureRoute::visible_picture;
    *diagnostics_.lock() = {own, route, own ? "wgc_supported" : "dda_unavailable"};
    return route;
}

Captured<CaptureSuccess> RegionCapture::capture_best(Call& call) {
    if (choose_route() == CaptureRoute::own_picture) {
        auto own = own_.run(call.target, "wgc_borderless", [&] { return attempt(call, ways::own_picture); });
        if (own) return own;
        const CaptureStatus failure = own.error().status;
        // A soft failure goes back to the caller as it is, without a try by another way. The
        // cooldown's refusal is soft too, but there nothing was tried, so it goes on to the
        // fallback.
        if (is_soft_status(failure) && failure != CaptureStatus::capture_retry_cooldown) return own;
        // After a hard failure the route is asked again, because own pictures can have become
        // unavailable meanwhile; the compatible ways below take over then.
        if (failure == CaptureStatus::capture_retry_cooldown || choose_route() == CaptureRoute::own_picture) {
            auto fallback =
                own_fallback_.run(call.target, "wgc_client_dc", [&] { return attempt(call, ways::visible_picture); });
            // When both fail, the caller learns of the first failure; the fallback's own is seen
            // in the report's attempts if it was tried.
            return fallback ? std::move(fallback) : std::move(own);
        }
    }
    constexpr CaptureBackend compatible = CaptureBackend::visible_picture;
    // The name must be that of `visible_picture`, since `black_frames_of` looks for a key with it.
    return compatible_.run(call.target, capture_backend_text(compatible),
                           [&] { return compatibility_capture(call, compatible, false); });
}

Captured<CaptureSuccess> RegionCapture::attempt(Call& call, std::string_view way) {
    const TimePoint start = clock_.now();
    auto frame = ways_.capture(way, call.target, call.region, call.report);
    const double elapsed = std::chrono::duration<double, std::milli>(clock_.now() - start).count();
    // Failures are logged as well, in the order of the tries, which `last_successful_backend` and
    // `used_fallback` build on.
    call.report.attempts.push_back({way, elapsed, frame ? std::nullopt : std::optional(frame.error().status)});
    if (!frame) return std::unexpected(std::move(frame).error());
    // The report inside stays empty here; the details go into the one that the caller passed by
    // reference.
    return CaptureSuccess{*std::move(frame), way, {}};
}

Captured<CaptureSuccess> RegionCapture::attempt_client_dc(Call& call, RetryCooldown::Black black) {
    auto captured = attempt(call, ways::visible_picture);
    // `unknown` means that black frames aren't counted for this call. Otherwise each result is
    // noted, and a success or a failure of another kind ends the row of black ones.
    if (black != RetryCooldown::Black::unknown)
        compatible_.note_black_frame(call.target, !captured && captured.error().status == CaptureStatus::black_frame);
    return captured;
}

Captured<CaptureSuccess> RegionCapture::compatibility_capture(Call& call, CaptureBackend backend,
                                                              bool allow_print_window) {
    using Black = RetryCooldown::Black;
    // Kept for the message at the end, where all that failed is told together.
    std::optional<CaptureFailure> own, bitblt, printed;  // the last failure of each kind
    // Works because `run` has set the cooldown's key before it calls this, and holds no lock
    // meanwhile.
    const Black black =
        backend == CaptureBackend::visible_picture ? compatible_.black_frames_of(call.target) : Black::unknown;
    // While black frames cool down, the window's own surface is passed over and the part of the
    // screen comes first.
    if (backend != CaptureBackend::print_window && black != Black::cooling) {
        auto captured = attempt_client_dc(call, black);
        if (captured) return captured;
        bitblt = std::move(captured).error();
    }
    if (backend == CaptureBackend::visible_picture_first) {
        auto captured = attempt(call, ways::own_picture);
        // A picture that isn't ready yet ends the search here, before `print_window` is tried.
        if (captured || captured.error().status == CaptureStatus::capture_not_ready) return captured;
        own = std::move(captured).error();
    }
    if (backend == CaptureBackend::visible_picture) {
        auto screen = attempt(call, ways::part_of_screen);
        if (screen) return screen;
        if (black == Black::cooling) {
            // Last resort when the screen failed too. A frame ends the cooling at once, another
            // black one renews it.
            auto captured = attempt_client_dc(call, black);
            if (captured) return captured;
        }
        // Handed on unchanged so that the cooldown sees a soft status; the summary below carries a
        // hard one.
        if (is_soft_status(screen.error().status)) return screen;
        // Takes the place of an earlier failure by the client's surface, so "BitBlt" in the
        // message then tells of the screen.
        bitblt = std::move(screen).error();
    } else if (allow_print_window) {
        // Reached for `print_window` and `visible_picture_first`. If the first is asked for but
        // not allowed, nothing is tried and the general text below is used.
        auto captured = attempt(call, ways::print_window);
        if (captured) return captured;
        printed = std::move(captured).error();
    }

    std::vector<std::string> failures;
    // The order in the message is fixed and needn't be that of the tries.
    for (const auto& [name, failure] : {std::pair("WGC", &own), {"BitBlt", &bitblt}, {"PrintWindow", &printed}})
        if (*failure)
            failures.push_back(
                fmt::format("{} {}/{}", name, capture_status_text((*failure)->status), (*failure)->message));
    const std::string summary = failures.empty() ? "capture backends returned no usable frame" : join(failures, "; ");
    const std::string_view advice =
        allow_print_window
            ? ". This usually indicates exclusive fullscreen, protected capture, or a black frame."
            : ". PrintWindow fallback is disabled for normal roi_gdi runtime because it can stall the target window. "
              "Enable TARNIVEL_MAYHEM_CAPTURE_ALLOW_PRINTWINDOW=1 only for diagnostics. "
              "DOVRANE_MAYHEM_CAPTURE_ALLOW_PRINTWINDOW remains a legacy alias.";
    return std::unexpected(CaptureFailure{.status = CaptureStatus::fullscreen_or_protected_capture,
                                          .message = summary + std::string(advice),
                                          .target = call.target});
}

}
