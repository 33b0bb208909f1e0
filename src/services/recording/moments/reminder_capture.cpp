/*
 * Answers the overlay's requests about a reminder that is showing, by finding the live moment it
 * belongs to and adding a frame, a confirmation or sound to it. A request lives in one
 * ReminderCapture, which fixes the time, the key and the match's moments when it is made. The
 * moments have a lock of their own, held while a moment is looked up and changed but never while a
 * picture is taken. A frame therefore goes through two locked stretches, with all conditions
 * tested again in between. Unwanted requests get null.
 */
#include "services/recording/moments/reminder_capture.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/monotonic.hpp"
#include "base/core/numbers.hpp"
#include "base/core/text.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/game_window.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/recording/moments/moments_owner.hpp"
#include "services/recording/session/recorder.hpp"

namespace tarnivel::recording {

namespace {

// Limits both the wait for the picture and the time counted from the start of the request.
constexpr Duration longest_picture = 350ms;

bool is_game_in_front(const bridge::BridgeState& bridge) {
    const auto window = bridge::tracked_window(bridge);
    return window && window->kind == "game" && window->is_foreground && !window->is_minimized;
}

class WindowView : public OverlayView {
public:
    explicit WindowView(WebWindow window) : window_(std::move(window)) {}

    std::optional<OverlayPlace> place() const override {
        const auto position = window_.inner_position();
        const auto size = window_.inner_size();
        // A position or size that can't be had counts like a hidden window, so no picture is
        // placed by a guess.
        if (window_.is_visible() != true || window_.is_minimised() != false || !position || !size) return {};
        return OverlayPlace{*position, *size};
    }

    // Turns the window's callback into a wait that ends with the scope. The callback holds only
    // the queue, so it needs neither this view nor the caller once the wait is over.
    Result<std::string> take_picture(const Scope& scope, const PageArea& area) const override {
        const auto taken = std::make_shared<Queue<Result<std::string>>>();  // it may come after the wait has ended
        TRY(window_.take_picture([taken](Result<std::string> png) { taken->offer(std::move(png)); }, area));
        return TRY(taken->pop(scope));
    }

private:
    WebWindow window_;
};

class ReminderCapture {
public:
    ReminderCapture(const Recorder& recorder, const OverlayView& overlay, const Json& payload, const Scope& scope)
        : recorder_(recorder), overlay_(overlay), payload_(payload), scope_(scope) {}

    Json run() {
        if (!key_ || !moments_) return {};
        const std::string_view action = text_of(payload_["action"]);
        // Goes before the lock, because take_frame locks for itself and has to let go while the
        // picture is taken.
        if (action == "frame") return take_frame();
        const auto moments = moments_->lock();
        LiveMoment* moment = moments->taking(*key_, now_);
        // The action is compared before its method is called, so an unknown one changes nothing
        // and gets null. A "check" only tells whether the moment is still being taken.
        const bool taken =
            moment && (action == "check" || (action == "confirm" && moments->confirm_frame(*moment, payload_, now_)) ||
                       (action == "audio" && moments->add_audio(*moment, payload_, now_)));
        return taken ? Json(true) : Json();
    }

private:
    SharedLiveMoments find_moments() const {
        // An id that can't be read becomes 0, which live_moments_of_game refuses.
        return live_moments_of_game(recorder_, parse_i64(text_of(payload_["gameId"])).value_or(0));
    }

    Json take_frame() const {
        const auto place = overlay_.place();
        const auto game = bridge::tracked_window(recorder_.context.bridge);
        const auto sampled = payload_["sampled"].as_u64();
        const auto wanted = place && game ? capture_overlay_screenshot(payload_, *place, game->bounds) : std::nullopt;
        if (!wanted || !sampled) return {};
        {
            const auto moments = moments_->lock();
            LiveMoment* moment = moments->taking(*key_, now_);
            if (!moment || !takes_frame(*moment, now_)) return {};
            // A frame that can be used again is kept at once and spares the overlay another
            // picture.
            if (auto repeated = repeated_frame(*moment, wanted->rect, *sampled, now_))
                return keep(*moment, std::move(*repeated));
        }
        // The block above has ended by now, and with it the lock. The pointer to the moment must
        // not be used past that point, so take_picture looks the moment up again.
        return take_picture(*wanted, *place);
    }

    // Nothing is locked meanwhile, so all may have changed by the time the picture is there.
    Json take_picture(const OverlayScreenshot& wanted, const OverlayPlace& place) const {
        const auto png = overlay_.take_picture(scope_.within(longest_picture), wanted.area);
        auto image = png ? decode_overlay_screenshot(*png) : std::nullopt;
        const std::uint64_t took = ms_since(now_, monotonic_ms(recorder_.clock()));
        // A hidden overlay has no place and so differs from the earlier one, as does a moved or
        // resized one. Asking for the moments again repeats the tests of consent, foreground and
        // session; a different holder means that the picture belongs to something that has ended.
        if (!image || took > static_cast<std::uint64_t>(longest_picture / 1ms) || overlay_.place() != place ||
            find_moments() != moments_)
            return {};
        // The picture was taken at some point during the wait, so its middle is used: a request at
        // 10,000 ms that took 120 ms counts as 10,060.
        const std::uint64_t time = now_ + took / 2;
        const auto moments = moments_->lock();
        LiveMoment* moment = moments->taking(*key_, now_);
        if (!moment) return {};
        return keep(*moment, {std::make_shared<const std::string>(std::move(*image)), time, wanted.rect, time});
    }

    static Json keep(LiveMoment& moment, LiveFrame frame) {
        Json answer = Json::object({{"tick", frame.time_ms}, {"sampled", frame.sampled}});
        // A moment has one pending frame, so a newer one replaces it. The answer tells the overlay
        // the times of the frame now pending.
        moment.pending = std::move(frame);
        return answer;
    }

    const Recorder& recorder_;
    const OverlayView& overlay_;
    const Json& payload_;
    const Scope& scope_;
    // Members are set in the order they stand here: the clock, the key and find_moments use the
    // references above, which therefore have to come first.
    const std::uint64_t now_ = monotonic_ms(recorder_.clock());
    const std::optional<LiveMomentKey> key_ = live_moment_key(payload_);
    const SharedLiveMoments moments_ = find_moments();
};

}

// Settings, consent and the foreground window are read before the recorder's state is locked,
// which keeps that lock short. Under it, the session has to be the one asked for, be recording, be
// covered by the consent from its start, and belong to the same owner as the settings. The result
// is empty if any of this fails, so callers must test it.
SharedLiveMoments live_moments_of_game(const Recorder& recorder, std::int64_t game_id) {
    const settings::Settings& settings = recorder.context.settings;
    if (game_id <= 0 || !is_playing(recorder.phase())) return {};
    const auto owner = moments_owner_key(settings);
    const MomentsConsent consent = owner ? moments_consent_since(settings, *owner) : MomentsConsent();
    if (!consent.enabled || !is_game_in_front(recorder.context.bridge)) return {};

    const auto state = recorder.state.lock();
    const auto& session = state->session;
    if (!session || session->identity.game_id != game_id || state->status != "recording" ||
        !consent.covers_session(session->started_at_ms) ||
        moments_owner_digest(session->identity.account, session->identity.user_scope) != owner)
        return {};
    return session->live_moments;
}

Json handle_reminder_capture(const Recorder& recorder, const OverlayView& overlay, const Json& payload,
                             const Scope& scope) {
    return ReminderCapture(recorder, overlay, payload, scope).run();
}

Json handle_reminder_capture(const Recorder& recorder, std::string_view window, const Json& payload,
                             const Scope& scope) {
    const auto overlay = window == "overlay-main" ? recorder.context.application.window(window) : std::nullopt;
    // The temporary view lasts until the call returns, which is enough because ReminderCapture
    // keeps only a reference and doesn't outlive the call.
    return overlay ? handle_reminder_capture(recorder, WindowView(*overlay), payload, scope) : Json();
}

}
