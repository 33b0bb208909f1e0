#include "services/companion/main_screen_stream.hpp"
#include <array>
#include "base/core/numbers.hpp"
#include "base/core/text.hpp"

namespace tarnivel::companion {

namespace {

using Kind = ScreenAction::Kind;

constexpr std::uint64_t offer_timeout_ms = 10'000, most_offers = 5;

constexpr std::array<std::string_view, 7> source_texts{
    "unknown", "display", "primary_display", "native_display", "window", "foreground_window", "game_foreground"};

constexpr std::pair<std::string_view, ScreenSourceType> other_sources[] = {
    {"screen", ScreenSourceType::display},
    {"monitor", ScreenSourceType::display},
    {"primary-display", ScreenSourceType::primary_display},
    {"primary_screen", ScreenSourceType::primary_display},
    {"primary-screen", ScreenSourceType::primary_display},
    {"desktop_primary", ScreenSourceType::primary_display},
    {"screen:0:0", ScreenSourceType::primary_display},
    {"native-display", ScreenSourceType::native_display},
    {"physical_display", ScreenSourceType::native_display},
    {"physical-display", ScreenSourceType::native_display},
    {"native_window", ScreenSourceType::window},
    {"foreground-window", ScreenSourceType::foreground_window},
    {"foreground", ScreenSourceType::foreground_window},
    {"active_window", ScreenSourceType::foreground_window},
    {"active-window", ScreenSourceType::foreground_window},
    {"foreground_game", ScreenSourceType::game_foreground},
    {"game", ScreenSourceType::game_foreground},
    {"lol", ScreenSourceType::game_foreground}};

Change or_else(Change change, std::string_view reason) { return {trim_or(change.reason, reason), change.now_ms}; }

}

std::string_view to_text(ScreenSourceType type) { return source_texts[static_cast<std::size_t>(type)]; }

ScreenSourceType parse_main_screen_source_type(std::string_view text) {
    const std::string wanted = ascii_lower(trim(text));
    for (const auto& [name, type] : other_sources)
        if (wanted == name) return type;
    const auto* const found = std::ranges::find(source_texts, wanted);
    return found == source_texts.end() ? ScreenSourceType::unknown
                                       : static_cast<ScreenSourceType>(found - source_texts.begin());
}

void MainScreenStream::end_sampling(SampleStatus status) {
    sampling_ = false;
    next_sample_at_ms_.reset();
    sample_status_ = status;
    waiting_.reset();
}

void MainScreenStream::configure(ScreenSource source, const Quality& quality, Change change) {
    change = or_else(change, "main_screen_configure_source");
    actions_.cancel_all("main_screen_source_reconfigured", change);
    actions_.queue(Kind::configure_source, change);
    source_ = std::move(source);
    source_active_ = !source_.id.empty();
    source_ended_ = streaming_ = false;
    end_sampling(source_active_ ? SampleStatus::armed : SampleStatus::idle);
    status_ = source_active_ ? Status::armed : Status::idle;
    last_sample_ = {};
    last_loss_ = ScreenLoss::none;
    sample_error_.clear();
    followed_handle_.clear();
    followed_count_ = 0;
    followed_at_ms_.reset();
    offers_ = {};
    last_error_ = {};

    if (quality.height != 0) height_ = std::clamp<std::uint64_t>(quality.height, 240, 1080);
    if (quality.fps != 0) fps_ = std::min<std::uint64_t>(quality.fps, 30);
    if (quality.bits_per_second != 0)
        bits_per_second_ = std::clamp<std::uint64_t>(quality.bits_per_second, 128'000, 4'000'000);
    sample_interval_ms_ = std::max<std::uint64_t>(1000 / fps_, 250);
    note(change);
}

void MainScreenStream::request_start(Change change) {
    actions_.queue(Kind::start, or_else(change, "main_screen_request_start"));
    streaming_ = false;
    last_error_ = {};
    if (!source_active_ && !source_ended_) {
        end_sampling(SampleStatus::degraded);
        status_ = Status::failed;
        last_error_ = "main_screen_source_missing";
    } else if (source_ended_) {
        end_sampling(sample_status_);
        status_ = Status::source_ended;
    } else if (is_gated()) {
        end_sampling(SampleStatus::suspended);
        status_ = Status::suspended;
    } else {
        set_sampling(true, change);
        status_ = Status::starting;
        start_at_ms_ = change.now_ms;
    }
    note(change);
}

void MainScreenStream::mark_streaming(Change change) {
    if (is_gated()) return defer_start(change);
    actions_.queue(Kind::mark_streaming, or_else(change, "main_screen_mark_streaming"));
    streaming_ = true;
    status_ = Status::streaming;
    last_error_ = {};
    note(change);
}

void MainScreenStream::defer_start(Change change) {
    streaming_ = false;
    end_sampling(SampleStatus::suspended);
    status_ = Status::suspended;
    note(or_else(change, "main_screen_start_deferred"));
}

void MainScreenStream::restart(Change change) {
    actions_.queue(Kind::restart, or_else(change, "main_screen_restart"));
    streaming_ = source_ended_ = false;
    restart_count_ += 1;
    restart_reason_ = trim(change.reason);
    offers_ = {};
    status_ = is_gated() ? Status::suspended : source_active_ ? Status::starting : Status::failed;
    note(change);
}

void MainScreenStream::defer_restart(Change change) {
    restart_count_ += 1;
    restart_reason_ = trim_or(change.reason, "main_screen_restart_deferred");
    source_ended_ = false;
    offers_ = {};
    defer_start(change);
}

void MainScreenStream::stop(Change change) {
    actions_.queue(Kind::stop, or_else(change, "main_screen_stop"));
    streaming_ = false;
    end_sampling(source_active_ ? SampleStatus::armed : SampleStatus::idle);
    status_ = source_active_ ? Status::armed : Status::idle;
    stop_at_ms_ = change.now_ms;
    note(change);
}

void MainScreenStream::end_source(std::string_view fallback, Change change) {
    actions_.queue(Kind::source_ended, or_else(change, "main_screen_source_ended"));
    streaming_ = source_active_ = false;
    end_sampling(SampleStatus::degraded);
    status_ = Status::source_ended;
    source_ended_ = true;
    fallback_source_ = trim(fallback);
    note(change);
}

void MainScreenStream::set_gates(const Gates& gates, std::uint64_t now_ms) {
    if (gates == gates_) return;
    actions_.queue(Kind::gate_update, {"main_screen_gate_update", now_ms});
    gates_ = gates;
    if (is_gated() && streaming_) {
        streaming_ = false;
        status_ = Status::suspended;
    }
    last_change_.at_ms = now_ms;
}

void MainScreenStream::suspend(const Gates& gates, Change change) {
    const bool was_active = is_active();
    actions_.cancel_live(change);
    set_gates(gates, change.now_ms);
    change = or_else(change, "main_screen_gate_suspend");
    if (was_active) actions_.queue(Kind::stop, change);
    streaming_ = false;
    end_sampling(SampleStatus::suspended);
    status_ = Status::suspended;
    stop_at_ms_ = change.now_ms;
    note(change);
}

void MainScreenStream::give_up_offers(std::uint64_t now_ms) {
    offers_.next_at_ms.reset();
    offers_.is_due = false;
    offers_.is_exhausted = true;
    offers_.last_reason = "offer_retry_limit_reached";
    if (!std::exchange(offers_.reconnects, true)) {
        actions_.queue(Kind::reconnect, {offers_.last_reason, now_ms});
        reconnect_count_ += 1;
        reconnect_at_ms_ = now_ms;
    }
    status_ = Status::failed;
    streaming_ = false;
}

void MainScreenStream::note_offer(Change change) {
    const Change said = or_else(change, "main_screen_offer_sent");
    actions_.queue(Kind::signal_up, said);
    offer_at_ms_ = change.now_ms;
    offers_.count = std::min(most_offers, offers_.count + 1);
    offers_.is_due = false;
    offers_.last_reason = said.reason;
    if (offers_.count < most_offers) {
        offers_.next_at_ms = change.now_ms + offer_timeout_ms;
        offers_.is_exhausted = offers_.reconnects = false;
    } else {
        give_up_offers(change.now_ms);
    }
    note(change);
}

void MainScreenStream::note_answer(Change change) {
    actions_.queue(Kind::signal_down, or_else(change, "main_screen_answer_received"));
    answer_at_ms_ = signal_at_ms_ = change.now_ms;
    signal_type_ = "answer";
    offers_ = {};
    candidate_count_ = 0;
    note(change);
}

void MainScreenStream::note_candidate(Change change) {
    actions_.queue(Kind::signal_down, or_else(change, "main_screen_remote_candidate_received"));
    candidate_at_ms_ = signal_at_ms_ = change.now_ms;
    signal_type_ = "candidate";
    candidate_count_ += 1;
    note(change);
}

void MainScreenStream::evaluate_offer_retry(Change change) {
    offers_.is_due = false;
    if (!offer_at_ms_) {
        offers_.last_reason = "offer_retry_no_offer_observed";
    } else if (is_gated()) {
        status_ = Status::suspended;
        offers_.last_reason = "offer_retry_paused_by_gate";
    } else if (!has_source()) {
        status_ = source_ended_ ? Status::source_ended : Status::failed;
        offers_.last_reason = "offer_retry_source_unavailable";
    } else if (offers_.is_exhausted || offers_.count >= most_offers) {
        give_up_offers(change.now_ms);
    } else if (!offers_.next_at_ms || pause_lasts(*offers_.next_at_ms, change.now_ms, offer_timeout_ms)) {
        offers_.last_reason = "offer_retry_waiting";
    } else {
        offers_.last_reason = "offer_retry_due";
        actions_.queue(Kind::offer_retry, {offers_.last_reason, change.now_ms});
        offers_.is_due = true;
        offers_.due_at_ms = change.now_ms;
        status_ = Status::starting;
    }
    note(or_else(change, "main_screen_offer_retry_evaluate"));
}

void MainScreenStream::request_keyframe(Change change) {
    actions_.queue(Kind::keyframe_request, or_else(change, "main_screen_keyframe_request"));
    keyframe_at_ms_ = change.now_ms;
    note(change);
}

void MainScreenStream::queue_action(Kind kind, Change change) {
    actions_.queue(kind, change);
    last_change_.at_ms = change.now_ms;
}

void MainScreenStream::refuse_action(std::uint64_t now_ms) { note({"rail_governor_blocked_live_action", now_ms}); }

void MainScreenStream::claim_action(Change change) {
    actions_.claim(change);
    last_change_.at_ms = change.now_ms;
}

void MainScreenStream::complete_action(std::string_view id, bool succeeded, std::string_view error, Change change) {
    actions_.complete(id, succeeded, error, change);
    last_change_.at_ms = change.now_ms;
}

void MainScreenStream::cancel_live_actions(Change change) { actions_.cancel_live(change); }

void MainScreenStream::set_sampling_pace(std::uint64_t interval_ms, std::uint64_t jpeg_quality, std::uint64_t now_ms) {
    if (interval_ms != 0) sample_interval_ms_ = std::clamp<std::uint64_t>(interval_ms, 250, 30'000);
    if (jpeg_quality != 0) jpeg_quality_ = std::min<std::uint64_t>(jpeg_quality, 100);
    last_change_.at_ms = now_ms;
}

void MainScreenStream::set_sampling(bool on, Change change) {
    if (on) {
        sampling_ = true;
        next_sample_at_ms_ = change.now_ms;
        sample_status_ = has_source() ? SampleStatus::sampling : SampleStatus::degraded;
        sample_error_.clear();
        last_loss_ = ScreenLoss::none;
    } else {
        end_sampling(source_active_ ? SampleStatus::armed : SampleStatus::idle);
    }
    note(or_else(change, "main_screen_visual_sample_running"));
}

bool MainScreenStream::is_sample_due(std::uint64_t now_ms) const {
    return sampling_ && has_source() && !is_gated() &&
           !(next_sample_at_ms_ && pause_lasts(*next_sample_at_ms_, now_ms, sample_interval_ms_));
}

void MainScreenStream::accept_sample(JpegPicture picture, std::string_view native_handle, std::uint64_t now_ms) {
    if (picture.is_empty()) return lose_sample(ScreenLoss::empty_frame, "empty captured frame", now_ms);
    last_sample_at_ms_ = picture.taken_at_ms;
    next_sample_at_ms_ = picture.taken_at_ms + sample_interval_ms_;
    waiting_ = std::make_shared<const ScreenSample>(ScreenSample{.sequence = ++sample_count_,
                                                                 .source_id = source_.id,
                                                                 .source_type = source_.type,
                                                                 .native_handle = std::string(trim(native_handle)),
                                                                 .picture = std::move(picture)});
    last_sample_ = waiting_->to_json();
    sample_status_ = SampleStatus::ready;
    last_loss_ = ScreenLoss::none;
    losses_in_a_row_ = 0;
    sample_error_.clear();
    last_change_.at_ms = now_ms;
}

void MainScreenStream::lose_sample(ScreenLoss loss, std::string_view error, std::uint64_t now_ms) {
    using enum ScreenLoss;
    const bool by_gate = loss == disabled || loss == queue_suspended || loss == maintenance_suspended;
    sample_status_ = by_gate               ? SampleStatus::suspended
                     : loss == not_running ? SampleStatus::armed
                                           : SampleStatus::degraded;
    lost_count_ += 1;
    losses_in_a_row_ += 1;
    last_loss_ = loss;
    sample_error_ = trim(error);
    next_sample_at_ms_ = now_ms + sample_interval_ms_;
    last_change_.at_ms = now_ms;
}

bool MainScreenStream::look_again(Change change) {
    using enum ScreenSourceType;
    if ((source_.type != display && source_.type != primary_display) || !sampling_ || is_gated()) return false;
    next_sample_at_ms_ = change.now_ms;
    sample_status_ = SampleStatus::sampling;
    waiting_.reset();  // it shows what was there before
    note(or_else(change, "main_screen_desktop_window_activity_changed"));
    return true;
}

bool MainScreenStream::follow_window(std::string_view native_handle, Change change) {
    if (source_.type != ScreenSourceType::foreground_window || ascii_equal(native_handle, followed_handle_))
        return false;
    followed_handle_ = native_handle;
    followed_count_ += 1;
    followed_at_ms_ = change.now_ms;
    waiting_.reset();
    if (sampling_ && !followed_handle_.empty() && !is_gated()) {
        next_sample_at_ms_ = change.now_ms;
        sample_status_ = SampleStatus::sampling;
    }
    note(or_else(change, "main_screen_foreground_target_changed"));
    return true;
}

Json JpegPicture::to_json(std::string_view id) const {
    return Json::object({{"width", width},
                         {"height", height},
                         {"byteLen", jpeg->size()},
                         {"mimeType", "image/jpeg"},
                         {"imageDataRef", fmt::format("memory://{}", id)},
                         {"capturedAtMs", taken_at_ms}});
}

Json ScreenSample::to_json() const {
    Json sample = picture.to_json(id());
    sample.set("sampleId", id());
    sample.set("sourceId", source_id);
    sample.set("sourceType", to_text(source_type));
    sample.set("nativeHandle", native_handle);
    return sample;
}

std::string_view MainScreenStream::status_name() const {
    constexpr std::array<std::string_view, 7> texts{"idle",      "armed",       "starting", "streaming",
                                                    "suspended", "sourceended", "failed"};
    return texts[static_cast<std::size_t>(status_)];
}

Json MainScreenStream::to_json() const {
    constexpr std::array<std::string_view, 6> sample_texts{"idle",  "armed",    "sampling",
                                                           "ready", "degraded", "suspended"};
    Json json = Json::object({
        {"schemaVersion", "tarnivel_companion_main_screen_stream_v2"},
        {"enabled", true},
        {"streaming", streaming_},
        {"status", status_ == Status::source_ended ? "source_ended" : status_name()},
        {"sourceId", source_.id},
        {"sourceType", to_text(source_.type)},
        {"sourceTitle", source_.title},
        {"sourceActive", source_active_},
        {"sourceEnded", source_ended_},
        {"queueSuspended", gates_.queue},
        {"muteSuspended", gates_.mute},
        {"firstSayBlocked", gates_.first_say},
        {"targetHeight", height_},
        {"targetFps", fps_},
        {"maxBitrateBps", bits_per_second_},
        {"visualSampleRunning", sampling_},
        {"visualSampleStatus", sample_texts[static_cast<std::size_t>(sample_status_)]},
        {"visualSampleIntervalMs", sample_interval_ms_},
        {"visualSampleJpegQuality", jpeg_quality_},
        {"visualSampleSequence", sample_count_},
        {"lastVisualSample", last_sample_},
        {"acceptedVisualSampleCount", sample_count_},
        {"droppedVisualSampleCount", lost_count_},
        {"lastVisualSampleAtMs", last_sample_at_ms_},
        {"nextVisualSampleDueAtMs", next_sample_at_ms_},
        {"foregroundTargetHandle", followed_handle_},
        {"foregroundTargetSequence", followed_count_},
        {"lastForegroundTargetChangeAtMs", followed_at_ms_},
        {"lastVisualSampleLossReason", to_text(last_loss_)},
        {"consecutiveVisualSampleLossCount", losses_in_a_row_},
        {"lastVisualSampleError", sample_error_},
        {"offerRetryTimeoutMs", offer_timeout_ms},
        {"maxOfferRetries", most_offers},
        {"offerRetryCount", offers_.count},
        {"nextOfferRetryAtMs", offers_.next_at_ms},
        {"offerRetryDue", offers_.is_due},
        {"lastOfferRetryDueAtMs", offers_.due_at_ms},
        {"offerRetryExhausted", offers_.is_exhausted},
        {"lastOfferRetryReason", offers_.last_reason},
        {"reconnectPending", offers_.reconnects},
        {"reconnectRequestCount", reconnect_count_},
        {"lastReconnectRequestedAtMs", reconnect_at_ms_},
        {"restartCount", restart_count_},
        {"restartReason", restart_reason_},
        {"fallbackSourceId", fallback_source_},
        {"lastOfferAtMs", offer_at_ms_},
        {"lastAnswerAtMs", answer_at_ms_},
        {"lastRemoteCandidateAtMs", candidate_at_ms_},
        {"lastSignalDownAtMs", signal_at_ms_},
        {"lastSignalDownType", signal_type_},
        {"pendingRemoteCandidateCount", candidate_count_},
        {"lastKeyframeRequestAtMs", keyframe_at_ms_},
        {"lastStartAtMs", start_at_ms_},
        {"lastStopAtMs", stop_at_ms_},
        {"lastError", last_error_},
        {"lastTransitionReason", last_change_.reason},
        {"updatedAtMs", last_change_.at_ms},
    });
    actions_.add_to(json);
    return json;
}

}
