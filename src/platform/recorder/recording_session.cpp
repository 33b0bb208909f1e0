/*
 * Makes one recording in a loop that waits for commands until the next picture is due and then
 * looks at the source. set_up() opens the encoder, the first capture route that starts and the
 * sound, in this order; look() hands each answer of the source to the code for its kind, and
 * record() gives pictures to the sink. Setting `ended_` leaves the loop for finish(), which closes
 * the file and sends `Stopped`. An error skips finish() and goes to the caller instead.
 */
#include "platform/recorder/recording_session.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/monotonic.hpp"
#include "base/core/text.hpp"
#include "platform/recorder/encoder_preflight.hpp"
#include "platform/recorder/frame_source.hpp"
#include "platform/recorder/game_audio.hpp"
#include "platform/recorder/linux/graphics_card.hpp"
#include "platform/recorder/snapshots.hpp"

namespace tarnivel::recorder {

namespace {

constexpr Duration progress_every = 100ms;
constexpr Duration after_wrong_size = 20ms, after_interruption = 30ms;

std::unexpected<Error> fatal(std::string code, std::string detail) {
    return std::unexpected(Error(std::move(detail)).in(std::move(code)));
}

// Clears the lowest bit, so 1081 becomes 1080, and gives at least 16. The encoder takes NV12
// pictures, which hold colour at half the width and height and so need even sides.
std::uint32_t side(std::uint32_t asked) { return asked < 17 ? 16 : asked & ~1U; }

template <class... F>
struct Cases : F... {
    using F::operator()...;
};

class Session {
public:
    Session(const StartRequest& request, Queue<HostCommand>& commands, const EventSender& send)
        : request_(request), settings_(normalised(request)), commands_(commands), send_(send) {}

    // The wait for a command is also the clock for pictures: it ends at `next_look_`, or has no
    // time limit during a pause. Of the commands only `Resume` moves `next_look_`, so the others
    // don't put off the picture that is due.
    Result<> run() {
        TRY(set_up());
        while (!ended_) {
            report_snapshots();
            const auto command = commands_.pop(Scope().until(paused_at_ ? Scope::never : next_look_));
            if (command)
                std::visit([this](const auto& content) { handle(content); }, *command);
            else if (command.error().cause() != timed_out)
                ended_ = {"host_disconnected"};
            else
                TRY(look());
        }
        return finish();
    }

private:
    struct End {
        // A view, so it must be set from a literal or from other text that lives until finish()
        // has copied it.
        std::string_view reason;
        bool source_closed = false;
    };

    Result<> set_up() {
        auto ready = run_cached_preflight({request_.output_path, settings_.width, settings_.height, settings_.fps,
                                           settings_.bitrate_bps,
                                           request_.audio_preference == AudioCapturePreference::game_audio});
        if (!ready) {
            const std::string detail = ready.error().text();
            // A detail that starts with "hardware_encoder_" serves as its own code:
            // "hardware_encoder_unavailable" is sent as both code and detail.
            return fatal(detail.starts_with("video_preflight_failed:") ? "video_preflight_failed"
                         : detail.starts_with("hardware_encoder_")     ? detail
                                                                       : "video_encoder_start_failed",
                         detail);
        }
        sink_ = std::move(ready->sink);
        known_encoder_ = std::move(ready->cache);

        // Each route that can't be started leaves its reason here. If a later one starts, the last
        // reason is reported with `Started`; if none does, all of them make up the detail of the
        // failure.
        std::vector<std::string> rejections;
        while (route_ < settings_.routes.size() && !start_route(&rejections)) ++route_;
        if (!source_) {
            remove_file();
            return fatal("capture_all_routes_failed", join(rejections, " | "));
        }
        if (!rejections.empty()) fallback_reason_ = rejections.back();

        const auto card = find_graphics_card();
        audio_ = GameAudio::start(request_, *sink_);
        send_(Started{.capture_backend = std::string(capture_backend_name(route())),
                      .route = route(),
                      .encoder_name = sink_->encoder_name(),
                      .adapter_name = card ? card->name() : "",
                      .audio_backend = audio_->backend(),
                      .audio_warning = audio_->warning(),
                      .width = settings_.width,
                      .height = settings_.height,
                      .fps = settings_.fps,
                      .bitrate_bps = request_.bitrate_bps,
                      .fallback_reason = fallback_reason_});
        // The time allowed for the first picture begins here, so that opening the encoder and the
        // sound doesn't use it up.
        route_started_ = next_look_ = now();
        return {};
    }

    // The next recording tries the encoder anew.
    std::unexpected<Error> encoder_failed(std::string code, const Error& error) const {
        if (known_encoder_) known_encoder_->forget();
        return fatal(std::move(code), error.text());
    }

    static TimePoint now() { return system_clock().now(); }
    static std::uint64_t wall_clock() { return system_clock().unix_ms_u64(); }
    CaptureRouteMode route() const { return settings_.routes[route_]; }

    // `source_` is replaced only on success. change_route() relies on this when it goes back to
    // the old route, whose source is then still in place.
    bool start_route(std::vector<std::string>* rejections = nullptr) {
        auto source = start_capture_route(route(), request_.target_hwnd);
        if (source)
            source_ = std::move(*source);
        else if (rejections)
            rejections->push_back(std::string(route_display_name(route())) + "_rejected:" + source.error().text());
        return source.has_value();
    }

    // Goes on with a later route; the file and its time line stay. Without one the recording stays on this route.
    enum class Later { next_alone, all };
    bool change_route(std::string reason, Later later = Later::all) {
        // Routes before this one aren't tried again. From route 0 of three, `all` tries 1 and then
        // 2, `next_alone` only 1. When none starts, `route_` must return to the old index, since
        // it has to name the route that `source_` belongs to.
        const std::size_t before = route_;
        while (++route_ < settings_.routes.size()) {
            if (start_route()) {
                // The new route gets the whole time for a first picture, and is looked at without
                // waiting for the next frame.
                route_started_ = next_look_ = now();
                fallback_reason_ = std::move(reason);
                send_(RouteChanged{std::string(capture_backend_name(route())), route(), *fallback_reason_});
                return true;
            }
            if (later == Later::next_alone) break;
        }
        route_ = before;
        return false;
    }

    void handle(const Pause& pause) {
        // A second `Pause` keeps the first time, so that `Resume` makes up for the whole pause.
        if (!paused_at_) paused_at_ = now();
        audio_->pause();
        snapshots_.cancel();
        wanted_snapshot_.reset();
        send_(Paused{pause.ack_id});
    }
    // A route started at 0 s and paused from 1 s to 6 s counts as started at 5 s afterwards: it
    // has still used one second. A `Resume` without a pause shifts nothing, but is acknowledged
    // too.
    void handle(const Resume& resume) {
        audio_->resume();
        // A pause doesn't use up the time that a route has for its first picture.
        if (paused_at_) route_started_ += now() - *paused_at_;
        paused_at_.reset();
        next_look_ = now();
        send_(Resumed{resume.ack_id});
    }
    // The request waits for the next picture that record() gets, and a newer request takes the
    // place of one that still waits.
    void handle(const RequestSnapshot& wanted) {
        if (paused_at_)
            send_(SnapshotSkipped{wanted.request_id, "identity_paused"});
        else
            wanted_snapshot_ = wanted;
    }
    void handle(const Stop&) { ended_ = {"ok"}; }
    // std::visit needs an overload for each kind of command. A start or a probe in the middle of a
    // recording changes nothing.
    void handle(const StartRequest&) {}
    void handle(const ProbeRequest&) {}

    void report_snapshots() {
        for (const WorkerEvent& event : snapshots_.finished()) send_(event);
    }

    // Takes a picture, or learns why there is none.
    Result<> look() {
        // `frame_count_` grows only with pictures the sink has accepted, so ones it turned away
        // don't stop this clock. If another route starts, it is looked at right below. If none
        // does, the recording ends through finish(), with `Stopped` and not with an error.
        if (frame_count_ == 0 && now() - route_started_ >= settings_.first_frame_timeout &&
            !change_route("first_frame_timeout_route_fallback")) {
            ended_ = {"capture_first_frame_timeout"};
            return {};
        }
        const TimePoint due = next_look_;
        const SourceAnswer answer = source_->next();
        return std::visit(Cases{[&](const DisplayPicture& picture) { return record(picture, due); },
                                [&](const NoPicture&) -> Result<> {
                                    // The game is minimised, perhaps for long. More looks than one a frame would only
                                    // cost time: the first picture after it has come back is no later for them.
                                    next_look_ = frame_after(due, now());
                                    return {};
                                },
                                [&](const SourceInterrupted& why) { return interrupt(why); },
                                [&](const SourceClosed&) { return source_closed(); },
                                [&](const Error& error) { return source_failed(error.text()); }},
                          answer);
    }

    // Counted from when this one was due: else each picture would come a little later than the one before.
    TimePoint frame_after(TimePoint due, TimePoint taken) const {
        const Duration interval = Duration(1s) / settings_.fps;
        // At 50 pictures a second the interval is 20 ms. One due at 0 ms and taken at 5 ms is
        // followed by 20 ms; taken at 45 ms, by 60 ms, as 45 / 20 gives 2 and one is added. Slots
        // that were missed are skipped, not made up for in a burst.
        return due + interval * ((taken - due) / interval + 1);
    }

    Result<> look_again(Duration after) {
        next_look_ = now() + after;
        return {};
    }

    Result<> interrupt(const SourceInterrupted& why) {
        // Only the first interruption in a row is sent; the flag stays set until record() gets a
        // picture and sends `Recovered`. Until then the source is looked at again every 20 or 30
        // ms, whatever the frame rate.
        if (!std::exchange(interrupted_, true)) {
            const auto size = why.by_size ? std::optional<std::uint32_t>(0) : std::nullopt;
            send_(Interruption{why.by_size ? "video_geometry_interrupted" : "video_source_interrupted", wall_clock(),
                               size, size, std::string(why.reason)});
        }
        return look_again(why.by_size ? after_wrong_size : after_interruption);
    }

    Result<> source_closed() {
        // With pictures in the file the recording ends and keeps them. Before the first one, a
        // route other than `part_of_screen` may hand over to the one right after it, but not to
        // those further on.
        if (frame_count_ > 0)
            ended_ = {"partial_source_interrupted", true};
        else if (route() == CaptureRouteMode::part_of_screen ||
                 !change_route("wgc_closed_before_first_frame", Later::next_alone))
            ended_ = {"capture_closed_unexpectedly", true};
        return {};
    }

    Result<> source_failed(const std::string& why) {
        // Other routes end the recording with an error at once. `part_of_screen` may still be
        // replaced, by any later route that starts, as long as no picture was accepted.
        if (route() != CaptureRouteMode::part_of_screen) return fatal("wgc_capture_failed", why);
        if (frame_count_ > 0 || !change_route("dda_failed_before_first_frame:" + why))
            return fatal("dda_capture_failed", why);
        return {};
    }

    Result<> record(const DisplayPicture& picture, TimePoint due) {
        const TimePoint taken = now();
        const std::int64_t time = monotonic_100ns(taken);
        const auto width = static_cast<std::uint32_t>(picture.width),
                   height = static_cast<std::uint32_t>(picture.height);
        next_look_ = frame_after(due, taken);

        if (std::exchange(interrupted_, false)) send_(Recovered{wall_clock(), width, height});
        // This stands before the question whether the sink has room, so a still can be taken from
        // a picture that the video drops.
        if (wanted_snapshot_) {
            if (auto refused = snapshots_.take(*wanted_snapshot_, picture, time); !refused)
                send_(SnapshotSkipped{wanted_snapshot_->request_id, refused.error().text()});
            wanted_snapshot_.reset();
        }
        if (!sink_->can_accept_video_frame()) {
            ++dropped_frames_;
            return {};
        }
        // The time line begins with the first picture that finds room in the sink, not with the
        // first one captured. The sound is begun at the same point, before that picture is
        // written.
        if (!first_time_) {
            first_time_ = time;
            audio_->begin();
            send_(FirstFrame{wall_clock(), time, width, height});
        }
        // Times count in 100 ns: a first picture at 50'000'000 and this one at 50'333'333 give
        // 333'333, a thirtieth of a second. `first_time_` isn't moved by a pause or a new route,
        // so such a gap keeps its length here.
        const std::int64_t media_time = std::max<std::int64_t>(time - *first_time_, 0);
        const auto accepted = sink_->write_video_frame(picture, media_time);
        if (!accepted) return encoder_failed("video_encoder_frame_failed", accepted.error());
        // The answer has two layers: an error ends the recording, while a plain false only counts
        // as a dropped picture.
        if (*accepted) {
            ++frame_count_;
            last_time_ = time;
            last_media_time_ = media_time;
        } else {
            ++dropped_frames_;
        }
        if (taken - last_progress_ >= progress_every) {
            last_progress_ = taken;
            send_progress(width, height);
        }
        return {};
    }

    void send_progress(std::uint32_t width, std::uint32_t height) const {
        send_(Progress{.frame_count = frame_count_,
                       .dropped_frames = dropped_frames_,
                       .last_media_sec = static_cast<double>(last_media_time_) / 10'000'000,
                       .last_qpc_100ns = last_time_,
                       .source_width = width,
                       .source_height = height,
                       .audio_packets = audio_->packets(),
                       .audio_backend = audio_->backend(),
                       .audio_warning = audio_->warning(),
                       .capture_backend = std::string(capture_backend_name(route())),
                       .route = route(),
                       .fallback_reason = fallback_reason_});
    }

    Result<> finish() {
        // The order matters. The sound was given the sink and must stop before the sink is
        // finalized or let go. Stills that weren't reported yet are removed, since nothing reports
        // them after this.
        source_.reset();
        snapshots_.cancel();
        audio_->stop();
        if (frame_count_ == 0)
            remove_file();
        else if (auto finalized = sink_->finalize(); !finalized)
            return encoder_failed("video_encoder_finalize_failed", finalized.error());
        send_(Stopped{.frame_count = frame_count_,
                      .dropped_frames = dropped_frames_,
                      .audio_packets = audio_->packets(),
                      .has_audio = audio_->was_captured() && audio_->packets() > 0,
                      .audio_warning = audio_->warning(),
                      .reason = std::string(ended_->reason),
                      .source_closed_unexpectedly = ended_->source_closed});
        return {};
    }

    void remove_file() {
        // The sink is let go before its file is removed. A file that isn't there is no failure,
        // for the error is ignored.
        sink_.reset();
        std::error_code ignored;
        std::filesystem::remove(request_.output_path, ignored);
    }

    const StartRequest& request_;
    const SessionSettings settings_;
    Queue<HostCommand>& commands_;
    const EventSender& send_;

    // Members are destroyed from the last to the first, so `audio_` goes before the sink it was
    // given. Keep this order: after an error finish() hasn't run, and nothing else stops the sound
    // first.
    std::unique_ptr<Mp4Sink> sink_;
    std::optional<PreflightCache> known_encoder_;
    std::unique_ptr<GameAudio> audio_;
    std::unique_ptr<FrameSource> source_;
    std::size_t route_ = 0;
    std::optional<std::string> fallback_reason_;
    Snapshots snapshots_;
    std::optional<RequestSnapshot> wanted_snapshot_;

    TimePoint next_look_, route_started_, last_progress_;
    std::optional<TimePoint> paused_at_;
    std::optional<End> ended_;
    bool interrupted_ = false;
    std::uint64_t frame_count_ = 0, dropped_frames_ = 0;
    std::optional<std::int64_t> first_time_;
    std::int64_t last_time_ = 0, last_media_time_ = 0;
};

}

SessionSettings normalised(const StartRequest& request) {
    using std::chrono::milliseconds;
    // A wait of 500 ms becomes 3 seconds and one of a minute 20 seconds; 144 pictures a second
    // become 60. The lower limit of 15 also keeps frame_after() from dividing by zero, and the
    // default route gives `settings_.routes[route_]` something to name.
    const auto patience = std::clamp<std::uint64_t>(request.first_frame_timeout_ms, 3'000, 20'000);
    return {.width = side(request.output_width),
            .height = side(request.output_height),
            .fps = std::clamp<std::uint32_t>(request.fps, 15, 60),
            .bitrate_bps = std::max<std::uint32_t>(request.bitrate_bps, 500'000),
            .first_frame_timeout = milliseconds(patience),
            .routes = request.preferred_routes.empty() ? std::vector{CaptureRouteMode::visible_pictures}
                                                       : request.preferred_routes};
}

Result<> run_recording_session(const StartRequest& request, Queue<HostCommand>& commands, const EventSender& send) {
    return Session(request, commands, send).run();
}

}
