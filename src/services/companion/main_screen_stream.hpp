#pragma once
#include <memory>
#include "services/companion/screen_actions.hpp"
#include "services/companion/screen_loss.hpp"

// The user's screen, as the companion may look at it: a live stream that a page carries, and single pictures beside it.
// A part of its record. Times are Unix milliseconds.
namespace tarnivel::companion {

enum class ScreenSourceType : std::uint8_t {
    unknown,
    display,
    primary_display,
    native_display,
    window,
    foreground_window,
    game_foreground,
};
std::string_view to_text(ScreenSourceType type);
ScreenSourceType parse_main_screen_source_type(std::string_view text);

struct ScreenSource {
    std::string id;
    ScreenSourceType type = ScreenSourceType::unknown;
    std::string title;
    std::uint32_t process_id = 0;  // of the window that was chosen: its handle may be another's later
};

// A picture as it was taken
struct JpegPicture {
    std::uint64_t taken_at_ms = 0;
    int width = 0, height = 0;
    std::shared_ptr<const std::string> jpeg;

    bool is_empty() const { return width <= 0 || height <= 0 || !jpeg || jpeg->empty(); }
    Json to_json(std::string_view id) const;  // without the picture itself
};

// One of the main screen, which waits until a page fetches it
struct ScreenSample {
    std::uint64_t sequence = 0;
    std::string source_id;
    ScreenSourceType source_type = ScreenSourceType::unknown;
    std::string native_handle;  // of the window; empty for a display
    JpegPicture picture;

    std::string id() const { return fmt::format("main-screen:{}:{}", picture.taken_at_ms, sequence); }
    Json to_json() const;  // without the picture itself
};

class MainScreenStream {
public:
    struct Gates {
        bool queue = false, mute = false, first_say = false;
        bool operator==(const Gates&) const = default;
    };
    struct Quality {  // 0: as before
        std::uint64_t height = 0, fps = 0, bits_per_second = 0;
    };

    explicit MainScreenStream(std::uint64_t now_ms) : last_change_{.at_ms = now_ms} {}

    void configure(ScreenSource source, const Quality& quality, Change change);
    void request_start(Change change);
    void mark_streaming(Change change);
    void defer_start(Change change);  // until the companion may look
    void restart(Change change);
    void defer_restart(Change change);
    void stop(Change change);
    void end_source(std::string_view fallback, Change change);  // it isn't there any more

    void set_gates(const Gates& gates, std::uint64_t now_ms);
    void suspend(const Gates& gates, Change change);
    void note(Change change) { last_change_ = last_change_by(change); }

    void note_offer(Change change);
    void note_answer(Change change);
    void note_candidate(Change change);
    void evaluate_offer_retry(Change change);
    void request_keyframe(Change change);

    // What its page is to do
    void queue_action(ScreenAction::Kind kind, Change change);
    void refuse_action(std::uint64_t now_ms);  // it would have needed open gates
    void claim_action(Change change);
    void complete_action(std::string_view id, bool succeeded, std::string_view error, Change change);
    void cancel_live_actions(Change change);

    // Single pictures
    void set_sampling_pace(std::uint64_t interval_ms, std::uint64_t jpeg_quality,
                           std::uint64_t now_ms);  // 0: as before
    void set_sampling(bool on, Change change);
    bool is_sample_due(std::uint64_t now_ms) const;
    void accept_sample(JpegPicture picture, std::string_view native_handle, std::uint64_t now_ms);
    void lose_sample(ScreenLoss loss, std::string_view error, std::uint64_t now_ms);
    bool look_again(Change change);                                     // the desktop has changed; true when it will
    bool follow_window(std::string_view native_handle, Change change);  // the one in front; true when it is another

    const ScreenSource& source() const { return source_; }
    bool has_source() const { return source_active_ && !source_ended_; }
    bool has_lost_source() const { return source_ended_; }
    bool is_streaming() const { return streaming_; }
    bool is_sampling() const { return sampling_; }
    bool is_active() const { return streaming_ || sampling_ || status_ == Status::starting; }
    ScreenLoss last_loss() const { return last_loss_; }
    int jpeg_quality() const { return static_cast<int>(jpeg_quality_); }

    // The newest one, until somebody takes it or it may not be shown any more
    const std::shared_ptr<const ScreenSample>& waiting_sample() const { return waiting_; }
    std::shared_ptr<const ScreenSample> take_sample() { return std::exchange(waiting_, {}); }

    std::string_view status_name() const;  // without a mark between its words
    Json to_json() const;

private:
    enum class Status : std::uint8_t { idle, armed, starting, streaming, suspended, source_ended, failed };
    enum class SampleStatus : std::uint8_t { idle, armed, sampling, ready, degraded, suspended };
    using Time = std::optional<std::uint64_t>;
    struct Offers {
        std::uint64_t count = 0;
        Time next_at_ms, due_at_ms;
        bool is_due = false, is_exhausted = false, reconnects = false;
        std::string last_reason;
    };

    bool is_gated() const { return gates_ != Gates(); }
    void end_sampling(SampleStatus status);
    void give_up_offers(std::uint64_t now_ms);

    bool streaming_ = false;
    Status status_ = Status::idle;
    ScreenSource source_;
    bool source_active_ = false, source_ended_ = false;
    Gates gates_;
    std::uint64_t height_ = 720, fps_ = 30, bits_per_second_ = 1'800'000;

    bool sampling_ = false;
    SampleStatus sample_status_ = SampleStatus::idle;
    std::uint64_t sample_interval_ms_ = 5000, jpeg_quality_ = 78;
    std::uint64_t sample_count_ = 0, lost_count_ = 0, losses_in_a_row_ = 0;
    Json last_sample_;
    std::shared_ptr<const ScreenSample> waiting_;
    Time last_sample_at_ms_, next_sample_at_ms_;
    std::string followed_handle_;
    std::uint64_t followed_count_ = 0;
    Time followed_at_ms_;
    ScreenLoss last_loss_ = ScreenLoss::none;
    std::string sample_error_;

    Offers offers_;
    std::uint64_t reconnect_count_ = 0;
    Time reconnect_at_ms_;
    ScreenActions actions_;
    std::uint64_t restart_count_ = 0;
    std::string restart_reason_, fallback_source_;
    Time offer_at_ms_, answer_at_ms_, candidate_at_ms_, signal_at_ms_;
    std::string_view signal_type_;
    std::uint64_t candidate_count_ = 0;
    Time keyframe_at_ms_, start_at_ms_, stop_at_ms_;
    std::string_view last_error_;
    LastChange last_change_;
};

}
