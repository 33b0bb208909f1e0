#include "services/companion/second_window_capture.hpp"
#include <array>
#include "base/core/codecs.hpp"
#include "base/core/numbers.hpp"
#include "base/core/text.hpp"

namespace tarnivel::companion {

namespace {
constexpr std::uint64_t longest_pause_ms = 30'000;  // after failures

// Pages may ask for any interval.
std::uint64_t later_by(std::uint64_t at_ms, std::uint64_t interval_ms) {
    return at_ms + std::min(interval_ms, std::numeric_limits<std::uint64_t>::max() - at_ms);
}

}

SecondWindowCapture::Region clamp_unit_roi(const SecondWindowCapture::Region& region) {
    const auto unit = [](float value) { return value > 0 ? std::min(value, 1.0F) : 0.0F; };
    const float left = unit(region.x), top = unit(region.y);
    const float right = unit(region.x + region.width), bottom = unit(region.y + region.height);
    return {left, top, std::max(right - left, 0.0F), std::max(bottom - top, 0.0F)};
}

void SecondWindowCapture::forget_frames() {
    frames_.clear();
    last_capture_at_ms_.reset();
    last_flush_at_ms_.reset();
}

void SecondWindowCapture::drop_frames() {
    dropped_ += frames_.size();
    forget_frames();
}

void SecondWindowCapture::note(std::string_view event, std::uint64_t now_ms) {
    last_event_ = event;
    events_ += 1;
    updated_at_ms_ = now_ms;
}

void SecondWindowCapture::settle(std::string_view event, std::uint64_t now_ms) {
    lifecycle_ = awaits_choice_                 ? "auto_disabled"
                 : status_ == Status::suspended ? "suspended"
                 : recovering_                  ? "recovering"
                 : running_                     ? "running"
                 : has_target()                 ? "armed"
                                                : "idle";
    note(event, now_ms);
}

void SecondWindowCapture::forget_losses() {
    last_loss_ = ScreenLoss::none;
    losses_in_a_row_ = 0;
    next_recovery_at_ms_.reset();
    recovering_ = false;
    last_error_.clear();
}

void SecondWindowCapture::configure(const Target& target, const Pace& pace, std::uint64_t now_ms) {
    generation_ += 1;
    if (!target.window_id.empty()) window_id_ = target.window_id;
    if (!target.native_handle.empty()) {
        native_handle_ = target.native_handle;
        process_id_ = target.process_id;
    }
    title_ = target.title;
    if (target.region) region_ = clamp_unit_roi(*target.region);
    if (!trim(target.prompt).empty()) prompt_ = target.prompt;
    if (pace.capture_ms != 0) capture_ms_ = std::max<std::uint64_t>(pace.capture_ms, 1000);
    if (pace.flush_ms != 0) flush_ms_ = std::max(pace.flush_ms, capture_ms_);
    if (pace.most_images != 0) most_images_ = std::min<std::uint64_t>(pace.most_images, 12);

    forget_frames();
    awaits_choice_ = false;
    next_capture_at_ms_ = running_ ? Time(now_ms) : std::nullopt;
    next_flush_at_ms_ = running_ ? Time(later_by(now_ms, flush_ms_)) : std::nullopt;
    status_ = running_ ? Status::sampling : Status::armed;
    settle("target_configured", now_ms);
    forget_losses();
}

void SecondWindowCapture::set_running(bool wanted, std::uint64_t now_ms) {
    const bool runs = wanted && !awaits_choice_;
    if (std::exchange(running_, runs) != runs) generation_ += 1;
    if (running_) {
        status_ = has_target() ? Status::sampling : Status::degraded;
        next_capture_at_ms_ = now_ms;
        next_flush_at_ms_ = later_by(now_ms, flush_ms_);
    } else {
        status_ = wanted ? Status::degraded : has_target() ? Status::armed : Status::idle;
        next_flush_at_ms_.reset();
        drop_frames();
    }
    settle(wanted ? "running_requested" : "running_stopped", now_ms);
}

void SecondWindowCapture::suspend(ScreenLoss loss, std::string_view why, std::uint64_t now_ms) {
    drop_frames();
    generation_ += 1;
    running_ = recovering_ = awaits_choice_ = false;
    status_ = Status::suspended;
    last_loss_ = loss;
    last_error_ = why;
    next_capture_at_ms_.reset();
    next_flush_at_ms_.reset();
    next_recovery_at_ms_.reset();
    settle("gate_suspended", now_ms);
}

void SecondWindowCapture::resume(std::uint64_t now_ms) {
    if (awaits_choice_ || !has_target()) return;
    set_running(true, now_ms);
    forget_losses();
    note("gate_resumed", now_ms);
}

bool SecondWindowCapture::is_due(std::uint64_t now_ms) const {
    return running_ && has_target() && !awaits_choice_ &&
           !(next_capture_at_ms_ && pause_lasts(*next_capture_at_ms_, now_ms, std::max(capture_ms_, longest_pause_ms)));
}

void SecondWindowCapture::begin(std::uint64_t now_ms) { next_capture_at_ms_ = later_by(now_ms, capture_ms_); }

void SecondWindowCapture::accept(JpegPicture picture, std::uint64_t now_ms) {
    if (picture.is_empty()) return lose(ScreenLoss::empty_frame, "empty captured frame", now_ms);
    if (!frames_.empty() && std::pair(picture.width, picture.height) !=
                                std::pair(frames_.back().picture.width, frames_.back().picture.height)) {
        dropped_ += 1;
        return lose(ScreenLoss::capture_failed, "frame_size_changed_before_flush", now_ms);
    }
    const std::uint64_t taken_at_ms = picture.taken_at_ms;
    frames_.push_back({++accepted_, std::move(picture)});
    if (frames_.size() > most_images_) {
        const auto surplus = frames_.size() - most_images_;
        frames_.erase(frames_.begin(), frames_.begin() + static_cast<std::ptrdiff_t>(surplus));
        dropped_ += surplus;
    }
    last_capture_at_ms_ = taken_at_ms;
    next_capture_at_ms_ = later_by(taken_at_ms, capture_ms_);
    if (!next_flush_at_ms_) next_flush_at_ms_ = later_by(taken_at_ms, flush_ms_);
    status_ = pause_lasts(*next_flush_at_ms_, taken_at_ms, flush_ms_) && frames_.size() < most_images_
                  ? Status::sampling
                  : Status::ready_to_flush;
    if (losses_in_a_row_ != 0 || recovering_) recovered_at_ms_ = taken_at_ms;
    forget_losses();
    settle("frame_accepted", now_ms);
}

void SecondWindowCapture::note_stale(std::string_view why, std::uint64_t now_ms) {
    stale_ += 1;
    stale_at_ms_ = now_ms;
    stale_reason_ = why;
    note("stale_capture_result_ignored", now_ms);
}

void SecondWindowCapture::lose_window(ScreenLoss loss, std::string_view error, std::uint64_t now_ms) {
    drop_frames();
    generation_ += 1;
    running_ = recovering_ = false;
    status_ = Status::degraded;
    last_loss_ = loss;
    last_error_ = error;
    losses_in_a_row_ += 1;
    last_loss_at_ms_ = now_ms;
    next_recovery_at_ms_.reset();
    next_capture_at_ms_.reset();
    next_flush_at_ms_.reset();
    awaits_choice_ = true;
    settle("target_unavailable_auto_disabled", now_ms);
}

void SecondWindowCapture::lose(ScreenLoss loss, std::string_view error, std::uint64_t now_ms) {
    if (loss == ScreenLoss::window_lost || loss == ScreenLoss::window_minimized)
        return lose_window(loss, error, now_ms);
    status_ = Status::degraded;
    last_loss_ = loss;
    last_error_ = error;
    losses_in_a_row_ += 1;
    recoveries_tried_ += 1;
    last_loss_at_ms_ = now_ms;
    recovering_ = running_ && has_target();
    next_recovery_at_ms_.reset();
    if (recovering_) {
        // Longer each time, yet never shorter than the usual pause, which may be longer than the longest of these.
        const std::uint64_t doublings = std::min<std::uint64_t>(losses_in_a_row_ - 1, 3);
        const std::uint64_t pause = std::max(capture_ms_, std::min(capture_ms_ << doublings, longest_pause_ms));
        next_recovery_at_ms_ = later_by(now_ms, pause);
    }
    next_capture_at_ms_ = next_recovery_at_ms_;
    settle("capture_loss", now_ms);
}

std::optional<SecondWindowCapture::Batch> SecondWindowCapture::drain(std::string_view reason, std::uint64_t now_ms) {
    if (!running_) drop_frames();
    if (frames_.empty()) return {};
    last_flush_at_ms_ = now_ms;
    next_flush_at_ms_ = later_by(now_ms, flush_ms_);
    status_ = Status::sampling;
    last_error_ = trim(reason);
    note("batch_drained", now_ms);
    return Batch{++flushes_, now_ms, window_id_, native_handle_, prompt_, std::exchange(frames_, {})};
}

Json SecondWindowCapture::Batch::to_json() const {
    Json images = Json::array(), references = Json::array();
    for (const Frame& frame : frames) {
        images.push(to_base64(*frame.picture.jpeg));
        references.push("memory://" + frame.id());
    }
    return Json::object({{"schemaVersion", "tarnivel_companion_second_window_batch_v1"},
                         {"route", "second_window_batch"},
                         {"batchId", fmt::format("second-window-batch:{}:{}", drained_at_ms, number)},
                         {"windowId", window_id},
                         {"nativeHandle", native_handle},
                         {"prompt", prompt},
                         {"images", std::move(images)},
                         {"imageRefs", std::move(references)},
                         {"width", frames.front().picture.width},
                         {"height", frames.front().picture.height},
                         {"ts", drained_at_ms}});
}

std::string_view SecondWindowCapture::status_name() const {
    constexpr std::array<std::string_view, 6> texts{"idle",           "armed",    "sampling",
                                                    "ready_to_flush", "degraded", "suspended"};
    return texts[static_cast<std::size_t>(status_)];
}

Json SecondWindowCapture::Frame::to_json() const {
    Json frame = picture.to_json(id());
    frame.set("frameId", id());
    return frame;
}

Json SecondWindowCapture::to_json() const {
    Json frames = Json::array();
    for (const Frame& frame : frames_) frames.push(frame.to_json());
    const auto of_last = [&](auto side) { return frames_.empty() ? Json() : Json(frames_.back().picture.*side); };
    return Json::object({
        {"schemaVersion", "tarnivel_companion_second_window_capture_v1"},
        {"enabled", true},
        {"running", running_},
        {"status", status_name()},
        {"windowKey", window_id_.empty() ? "second_window" : window_id_},
        {"windowId", window_id_},
        {"nativeHandle", native_handle_},
        {"targetTitle", title_},
        {"config",
         Json::object(
             {{"captureIntervalMs", capture_ms_},
              {"flushIntervalMs", flush_ms_},
              {"batchIntervalMs", flush_ms_},
              {"maxImagesPerBatch", most_images_},
              {"includePrompt", true},
              {"jpegQuality", jpeg_quality()},
              {"roi", Json::object(
                          {{"x", region_.x}, {"y", region_.y}, {"width", region_.width}, {"height", region_.height}})},
              {"prompt", prompt_}})},
        {"pendingImageCount", frames.size()},
        {"bufferedFrames", std::move(frames)},
        {"lastFrameWidth", of_last(&JpegPicture::width)},
        {"lastFrameHeight", of_last(&JpegPicture::height)},
        {"acceptedFrameCount", accepted_},
        {"droppedFrameCount", dropped_},
        {"flushCount", flushes_},
        {"captureGeneration", generation_},
        {"staleCaptureResultCount", stale_},
        {"lastStaleCaptureAtMs", stale_at_ms_},
        {"lastStaleCaptureReason", stale_reason_},
        {"lastCaptureAtMs", last_capture_at_ms_},
        {"lastFlushAtMs", last_flush_at_ms_},
        {"nextCaptureDueAtMs", next_capture_at_ms_},
        {"nextFlushDueAtMs", next_flush_at_ms_},
        {"lastLossReason", to_text(last_loss_)},
        {"consecutiveLossCount", losses_in_a_row_},
        {"recoveryAttemptCount", recoveries_tried_},
        {"lastLossAtMs", last_loss_at_ms_},
        {"lastRecoveryAtMs", recovered_at_ms_},
        {"nextRecoveryCheckAtMs", next_recovery_at_ms_},
        {"recoveryPending", recovering_},
        {"lifecycleState", lifecycle_},
        {"autoDisabled", awaits_choice_},
        {"requiresReselection", awaits_choice_},
        {"lastLifecycleEvent", last_event_},
        {"lifecycleEventCount", events_},
        {"lastError", last_error_},
        {"lastBatchRoute", "second_window_batch"},
        {"updatedAtMs", updated_at_ms_},
    });
}

}
