#pragma once
#include "services/companion/main_screen_stream.hpp"

namespace tarnivel::companion {

// One other window that the user has chosen, of which the companion gets some pictures at a time: a part of its record.
// Times are Unix milliseconds.
class SecondWindowCapture {
public:
    struct Region {  // in fractions of the window's content
        float x = 0, y = 0, width = 1, height = 1;
    };
    struct Target {  // texts that are empty leave what was there, but for the title
        std::string window_id, native_handle, title;
        std::uint32_t process_id = 0;  // the handle may be another's later
        std::optional<Region> region;
        std::string prompt;
    };
    struct Pace {  // 0: as before
        std::uint64_t capture_ms = 0, flush_ms = 0, most_images = 0;
    };

    // One that takes another's place goes on with the next generation.
    explicit SecondWindowCapture(std::uint64_t now_ms, std::uint64_t generation = 0)
        : generation_(generation), updated_at_ms_(now_ms) {}

    void configure(const Target& target, const Pace& pace, std::uint64_t now_ms);
    void set_running(bool wanted, std::uint64_t now_ms);
    void suspend(ScreenLoss loss, std::string_view why, std::uint64_t now_ms);  // the companion may not look
    void resume(std::uint64_t now_ms);                                          // it may again

    // What comes of a picture that was asked for counts only while its generation is still the current one.
    bool is_due(std::uint64_t now_ms) const;
    void begin(std::uint64_t now_ms);  // nobody else takes the same one
    std::uint64_t generation() const { return generation_; }
    void accept(JpegPicture picture, std::uint64_t now_ms);
    void lose(ScreenLoss loss, std::string_view error, std::uint64_t now_ms);
    void note_stale(std::string_view why, std::uint64_t now_ms);

    struct Frame {
        std::uint64_t number = 0;
        JpegPicture picture;
        std::string id() const { return fmt::format("second-window:{}:{}", picture.taken_at_ms, number); }
        Json to_json() const;  // without the picture itself
    };
    struct Batch {
        std::uint64_t number = 0, drained_at_ms = 0;
        std::string window_id, native_handle, prompt;
        std::vector<Frame> frames;  // of one size
        Json to_json() const;       // with the pictures, which takes a moment
    };
    std::optional<Batch> drain(std::string_view reason, std::uint64_t now_ms);  // nothing when there are no pictures

    bool is_running() const { return running_; }
    bool awaits_choice() const { return awaits_choice_; }  // the window has gone
    bool has_target() const { return !window_id_.empty() || !native_handle_.empty(); }
    // Nobody wants anything of it, as after the user who did has left.
    bool is_unused() const { return !running_ && !is_suspended() && !has_target(); }
    const std::string& native_handle() const { return native_handle_; }
    std::uint32_t process_id() const { return process_id_; }
    const Region& region() const { return region_; }
    int jpeg_quality() const { return 80; }
    ScreenLoss last_loss() const { return last_loss_; }
    std::optional<std::uint64_t> next_capture_at_ms() const { return next_capture_at_ms_; }
    const std::string& last_error() const { return last_error_; }
    std::string_view status_name() const;
    bool is_suspended() const { return status_ == Status::suspended; }
    Json to_json() const;

private:
    enum class Status : std::uint8_t { idle, armed, sampling, ready_to_flush, degraded, suspended };
    using Time = std::optional<std::uint64_t>;

    void forget_frames();
    void drop_frames();  // and counts them
    void lose_window(ScreenLoss loss, std::string_view error, std::uint64_t now_ms);
    void note(std::string_view event, std::uint64_t now_ms);
    void settle(std::string_view event, std::uint64_t now_ms);  // the same, and tells anew how it stands
    void forget_losses();

    bool running_ = false;
    Status status_ = Status::idle;
    std::string window_id_, native_handle_, title_;
    std::uint32_t process_id_ = 0;
    std::uint64_t capture_ms_ = 5000, flush_ms_ = 15'000, most_images_ = 6;
    Region region_;
    std::string prompt_ = "Use the selected window crop as supporting visual context.";

    std::vector<Frame> frames_;
    std::uint64_t accepted_ = 0, dropped_ = 0, flushes_ = 0, generation_, stale_ = 0;
    Time stale_at_ms_;
    std::string stale_reason_;
    Time last_capture_at_ms_, last_flush_at_ms_, next_capture_at_ms_, next_flush_at_ms_;
    ScreenLoss last_loss_ = ScreenLoss::none;
    std::uint64_t losses_in_a_row_ = 0, recoveries_tried_ = 0;
    Time last_loss_at_ms_, recovered_at_ms_, next_recovery_at_ms_;
    bool recovering_ = false, awaits_choice_ = false;
    std::string_view lifecycle_ = "idle", last_event_ = "initialized";
    std::uint64_t events_ = 0;
    std::string last_error_;
    std::uint64_t updated_at_ms_;
};

// Cut to what lies within the window. What isn't a number gives an empty region.
SecondWindowCapture::Region clamp_unit_roi(const SecondWindowCapture::Region& region);

}
