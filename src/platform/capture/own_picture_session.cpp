/*
 * Takes a window's own pictures through a source that stays open from one capture to the next.
 * `capture` holds the state's lock for the whole call, so captures, resets and the idle check take
 * turns, while `take` works on the state already locked. A kept source that is no longer ready is
 * replaced once within the same call. The times that `take` adds to a `Pass` reach the report
 * whether or not a frame came. A background task closes the source after `idle_limit` without a
 * capture.
 */
#include "platform/capture/own_picture_session.hpp"
#include "base/core/monotonic.hpp"

namespace tarnivel {

namespace {

constexpr Duration idle_limit = 5s;  // longer than regular captures are apart

double ms_between(TimePoint from, TimePoint to) { return std::chrono::duration<double, std::milli>(to - from).count(); }

}

// What the records tell of one capture
struct OwnPictureSession::Pass {
    // Counted before a source is opened, so a failed opening counts too; 0 means that the kept one
    // served.
    int contexts = 0;
    // Sums, because one capture can go through `take` twice.
    double resolve_ms = 0, acquire_ms = 0, process_ms = 0;
    std::optional<std::int64_t> taken_at_100ns;
};

bool OwnPictureSession::set_identity(std::uint64_t identity) {
    const auto state = state_.lock();
    // Stores the new identity and compares the old one in a single step under the lock. The same
    // identity again leaves the open source alone.
    if (std::exchange(state->identity, identity) == identity) return false;
    state->open.reset();
    return true;
}

bool OwnPictureSession::fits(const Open& open, const CaptureTarget& target) {
    // The position is left out, so a window that was only moved keeps its source. The process
    // counts because a handle can be given to another window later.
    return open.target.hwnd == target.hwnd && open.target.pid == target.pid &&
           open.target.window.width == target.window.width && open.target.window.height == target.window.height;
}

Captured<BgrFrame> OwnPictureSession::capture(const CaptureTarget& target, const ClientRegion& region,
                                              CaptureReport& report) {
    Clock& clock = tasks_.clock();
    // Read before the lock is taken, so that the wait for another capture shows up as
    // `captureLockWait`.
    const TimePoint start = clock.now();
    const auto state = state_.lock();
    const TimePoint locked = clock.now();
    // Has to be settled before `take`, which replaces a source that doesn't fit.
    const bool reused = state->open && fits(*state->open, target);
    Pass pass;
    auto frame = take(*state, target, region, pass);
    // What was kept can have come to its end with a window of the same handle.
    const bool renewed = !frame && reused && frame.error().status == CaptureStatus::capture_not_ready;
    if (renewed) {
        // The target still fits, so without this `take` would pick the same ended source again. A
        // source opened in this very call gets no second try.
        state->open.reset();
        frame = take(*state, target, region, pass);
    }
    // Failed captures count as use too and put off the idle closing.
    const TimePoint end = state->last_used = clock.now();
    // Nothing is open here when opening failed, and the report then gets no session entry.
    if (state->open) {
        report.own_picture_session = Json::object({{"generation", state->open->generation},
                                                   {"action", renewed  ? "recreated"
                                                              : reused ? "reused"
                                                                       : "created"},
                                                   {"invalidated", renewed},
                                                   {"contextAgeMs", ms_between(state->open->created_at, end)}});
        if (renewed) report.own_picture_session.set("invalidateReason", "session_closed_object");
        if (!std::exchange(state->watched, true))
            tasks_.start("idle window pictures", [this](Scope& scope) { close_when_idle(scope); });
    }
    // What no step accounts for goes to `other`: a total of 20 ms with 2 waited, 5 resolving, 8
    // acquiring and 1 processing leaves 4. The time of a failed opening lands there as well, since
    // `take` returns before adding it.
    const double total = ms_between(start, end), waited = ms_between(start, locked);
    report.own_picture_call =
        Json::object({{"contextAttempts", pass.contexts},
                      {"total", total},
                      {"contextResolve", pass.resolve_ms},
                      {"captureLockWait", waited},
                      {"frameAcquire", pass.acquire_ms},
                      {"frameProcess", pass.process_ms},
                      {"other", std::max(total - waited - pass.resolve_ms - pass.acquire_ms - pass.process_ms, 0.0)}});
    if (frame) report.frame_time_100ns = pass.taken_at_100ns;
    return frame;
}

Captured<BgrFrame> OwnPictureSession::take(State& state, const CaptureTarget& target, const ClientRegion& region,
                                           Pass& pass) {
    const auto refuse = [](CaptureStatus status, std::string message) {
        return std::unexpected(CaptureFailure{.status = status, .message = std::move(message)});
    };
    Clock& clock = tasks_.clock();
    const TimePoint start = clock.now();
    if (!state.open || !fits(*state.open, target)) {
        // Lets the old source go before the next is opened, so two don't run side by side and a
        // failure leaves none.
        state.open.reset();
        ++pass.contexts;
        auto pictures = own_pictures_of(target.hwnd);
        if (!pictures) return refuse(CaptureStatus::own_picture_failed, pictures.error().text());
        // The generation rises with successful openings, and the age counts from before the
        // opening began.
        state.open = Open{*std::move(pictures), target, ++state.generation, start};
    }
    const TimePoint resolved = clock.now();
    pass.resolve_ms += ms_between(start, resolved);
    const auto picture = state.open->pictures->take(region);
    const TimePoint acquired = clock.now();
    pass.acquire_ms += ms_between(resolved, acquired);
    if (!picture)
        return refuse(picture.error().cause() == nothing_shown ? CaptureStatus::capture_not_ready
                                                               : CaptureStatus::own_picture_failed,
                      "Windows Graphics Capture frame unavailable: " + picture.error().text());
    pass.taken_at_100ns = monotonic_100ns(acquired);
    BgrFrame frame = frame_of(*picture);
    const bool black = is_black_frame(frame);
    pass.process_ms += ms_between(acquired, clock.now());
    // The source stays open after a black frame, and the next capture that fits uses it again.
    if (black) return refuse(CaptureStatus::black_frame, "WGC returned an empty or black frame");
    return frame;
}

void OwnPictureSession::close_when_idle(const Scope& scope) {
    for (;;) {
        // Lives outside the block below so that the lock is released before the sleep; captures
        // would wait behind it otherwise.
        Duration left{};
        {
            const auto state = state_.lock();
            // With the last use at 12 s and the clock at 15 s, 2 s are left. A capture during that
            // sleep moves `last_used`, and the next round waits again.
            left = state->last_used + idle_limit - scope.clock().now();
            if (left <= Duration::zero() || !state->open) {
                state->open.reset();
                // Cleared under the same lock that closes the source, so the next capture that
                // opens one starts a new task.
                state->watched = false;
                return;
            }
        }
        if (!scope.sleep(left)) return;
    }
}

}
