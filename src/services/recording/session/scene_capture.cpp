/*
 * Keeps a short ring of recent stills for the session, at most one per interval. Each call first
 * collects a still from the running video recorder or asks it for one, then checks the map, the
 * interval and the window. The recorder's still is moved into the ring if it can be used; the
 * window is captured when no answer is to be expected. The outcome goes into the session's scene
 * state, which the next call reads to decide what is due.
 */
#include <chrono>
#include "base/core/log.hpp"
#include "base/core/numbers.hpp"
#include "base/game/live_snapshot.hpp"
#include "platform/capture/capture.hpp"
#include "platform/capture/frame_file.hpp"
#include "services/bridge/game_window.hpp"
#include "services/recording/documents/json_documents.hpp"
#include "services/recording/files/safe_files.hpp"
#include "services/recording/session/recorder.hpp"
#include "services/recording/session/session_video.hpp"
#include "services/recording/video/clock_anchors.hpp"

// Stills of the game, of which each scene gets the one nearest to its moment. The video's recorder takes them on the
// side; where it doesn't, the window is captured for them alone.
namespace tarnivel::recording {

namespace {

constexpr log::Target performance{"tarnivel_performance"};
// The first interval spaces both requests and kept frames. The second limits the age of a still as
// well as the patience with a recorder that hasn't answered.
constexpr std::uint64_t capture_every_ms = 3000, oldest_answer_ms = 5000, ring_ms = 40'000;

void remove_file(const fs::path& file) {
    std::error_code ignored;
    fs::remove(file, ignored);
}

// Made for a single step: it holds references to the recorder, session and snapshot, and one time
// that all its checks share.
class SceneCapture {
public:
    SceneCapture(Recorder& recorder, RecordingSession& session, const Json& snapshot, std::uint64_t now_ms)
        : recorder_(recorder), session_(session), scenes_(session.scenes), snapshot_(snapshot), now_ms_(now_ms) {}

    // The exchange comes first, so a still is fetched even if the map or the interval then rules
    // out a frame. What is left of it is deleted at the end; if it became a frame it has been
    // renamed, and the delete finds nothing.
    void run() {
        const SceneAnswer answer = exchange();
        // The result is true on success, so this branch handles the error. The time of the last
        // capture stays as it was, so the next call tries again without waiting out the interval.
        if (const auto failed = capture(answer); !failed) {
            scenes_.last_error = failed.error().text();
            scenes_.status = "degraded";
            scenes_.reason = *scenes_.last_error;
        }
        // One that wasn't needed after all
        if (answer.snapshot) remove_file(answer.snapshot->file);
    }

private:
    bool is_due(const std::optional<std::uint64_t>& last) const {
        return !last || has_passed(*last, now_ms_, capture_every_ms);
    }

    // Takes what the recorder has, and asks for the next one.
    SceneAnswer exchange() {
        const auto video = recorder_.video.running();
        if (!video) return {};
        SceneAnswer answer = video->take_scene();
        // A still more than 5 s old would be filed under the wrong moment, so it is deleted, and a
        // new one may be asked for in the same call.
        if (answer.snapshot && ms_since(answer.snapshot->captured_at_ms, now_ms_) > oldest_answer_ms) {
            remove_file(answer.snapshot->file);
            answer.snapshot.reset();
        }
        if (!answer.snapshot && is_due(scenes_.last_request_at_ms)) {
            // Noted before the request, so a recorder that gives no answer is still asked at most
            // once in 3 s.
            scenes_.last_request_at_ms = now_ms_;
            video->request_scene(session_.file(session_files::scene_frames) /
                                 fmt::format(".worker_snap_{}.png", now_ms_));
            // Read again, so that the checks below go by the recorder's answer as it stands after
            // the request.
            answer = video->take_scene();
        }
        return answer;
    }

    Result<> capture(const SceneAnswer& answer) {
        const auto map = snapshot_map_id(snapshot_);
        // An unknown map leaves scenes enabled, as the id may still come; only a known other map
        // turns them off.
        scenes_.enabled = !map || *map == summoners_rift;
        // An empty id differs from the wanted one too, and means waiting. A known other map, say
        // 12, gives "skipped" and "unsupported_map_12". Neither is an error.
        if (map != summoners_rift) {
            scenes_.status = map ? "skipped" : "waiting";
            scenes_.reason = map ? fmt::format("unsupported_map_{}", *map) : "waiting_for_map_id";
            return {};
        }
        if (!is_due(scenes_.last_capture_at_ms)) return {};
        const auto window = bridge::tracked_window(recorder_.context.bridge);
        // The window is needed even if the recorder's still will be used, as its handle goes into
        // the frame. It is dereferenced below, so a missing window must count as an obstacle here.
        if (std::string obstacle = obstacle_to_capture(window); !obstacle.empty()) return fail(std::move(obstacle));

        // With 4 frames kept and a time of 123456 the id is "frame_000005_123456". The count rises
        // only when a frame is kept, so after a failure the number is used again with another
        // time.
        FrameRingEntry frame{.id = fmt::format("frame_{:06}_{}", scenes_.frame_count + 1, now_ms_),
                             .observed_at_ms = now_ms_,
                             .window_handle = window->handle};
        frame.file = session_.file(session_files::scene_frames) / (frame.id + ".png");
        if (!take_over(answer, frame)) {
            // Waiting is no failure. Once a frame has been kept the status stays as it is, and the
            // capture remains due for the next call.
            if (recorder_will_answer(answer)) {
                if (scenes_.frame_count == 0) {
                    scenes_.status = "waiting";
                    scenes_.reason = "waiting_for_video_frame";
                }
                return {};
            }
            TRY(capture_window(frame));
        }
        keep(std::move(frame));
        return {};
    }

    // The recorder's own still becomes the frame.
    static bool take_over(const SceneAnswer& answer, FrameRingEntry& frame) {
        // A still without a size or a usable file is refused and left for run() to delete.
        if (!answer.snapshot || !answer.snapshot->width || !answer.snapshot->height ||
            !is_usable_file(answer.snapshot->file))
            return false;
        std::error_code error;
        // Both names lie in the scene frames folder, so this is a rename in place. If it fails,
        // the frame is untouched and the window is captured instead.
        fs::rename(answer.snapshot->file, frame.file, error);
        if (error) return false;
        frame.width = answer.snapshot->width;
        frame.height = answer.snapshot->height;
        frame.captured_monotonic_ms = answer.snapshot->monotonic_ms;
        log_stages(frame, 0, 0, "recorder_worker_shared_png");
        return true;
    }

    // A still that is here but couldn't be taken over means there is no use in waiting. Otherwise
    // a starting or recording video gets about 5 s: asked at 10000, it is waited for at 14000 but
    // not at 16000. If it is recording and no request is noted, it is waited for too. In any other
    // state the window is captured.
    bool recorder_will_answer(const SceneAnswer& answer) const {
        const PlaybackVideoState& video = session_.video;
        if (answer.snapshot) return false;
        if (video.status == "starting") return !has_passed(video.started_at_ms.value_or(0), now_ms_, oldest_answer_ms);
        return video.status == "recording" &&
               !(answer.asked_at_ms && has_passed(*answer.asked_at_ms, now_ms_, oldest_answer_ms));
    }

    // Empty and black pictures are refused before the file is written, so they leave nothing on
    // the disk. The frame gets its size only after the write has succeeded.
    Result<> capture_window(FrameRingEntry& frame) const {
        const TimePoint start = recorder_.clock().now();
        const auto captured = capture_window_region(frame.window_handle);
        if (!captured)
            return fail(fmt::format("native_frame_capture_failed:{}", capture_status_text(captured.error().status)));
        const BgrFrame& picture = captured->frame;
        if (picture.width <= 0 || picture.height <= 0 || picture.pixels.empty())
            return fail("native_frame_capture_empty");
        if (is_black_frame(picture)) return fail("native_frame_capture_black");
        const TimePoint taken = recorder_.clock().now();
        TRY(in("write png pixels", write_png(picture, frame.file)));
        frame.width = static_cast<std::uint32_t>(picture.width);
        frame.height = static_cast<std::uint32_t>(picture.height);
        // Without a frame time from the capture the monotonic time stays unset; it isn't replaced
        // by the time of the call.
        if (captured->report.frame_time_100ns)
            frame.captured_monotonic_ms = qpc_100ns_to_ms(*captured->report.frame_time_100ns);
        using Milliseconds = std::chrono::duration<double, std::milli>;
        log_stages(frame, Milliseconds(taken - start).count(), Milliseconds(recorder_.clock().now() - taken).count(),
                   "mayhem_capture_fallback");
        return {};
    }

    static void log_stages(const FrameRingEntry& frame, double capture_ms, double write_ms, std::string_view source) {
        log::debug(performance, "recording_frame_stages",
                   {{"capture_ms", capture_ms},
                    {"png_write_ms", write_ms},
                    {"width", frame.width},
                    {"height", frame.height},
                    {"source", source}});
    }

    // The one place where a frame counts as captured: it moves the interval on and clears the last
    // error.
    void keep(FrameRingEntry frame) {
        ++scenes_.frame_count;
        scenes_.last_capture_at_ms = now_ms_;
        scenes_.status = "recording";
        scenes_.reason = "ok";
        scenes_.last_error.reset();
        scenes_.ring.push_back(std::move(frame));
        // Dropping an entry deletes its file as well, so the ring owns the files it names. At one
        // frame in 3 s and 40 s of keeping, it holds about 14. Old ones go only when a new one is
        // kept.
        std::erase_if(scenes_.ring, [&](const FrameRingEntry& old) {
            const bool is_old = has_passed(old.observed_at_ms, now_ms_, ring_ms);
            if (is_old) remove_file(old.file);
            return is_old;
        });
    }

    Recorder& recorder_;
    RecordingSession& session_;
    // Part of the session itself, so what is written here outlasts this object.
    SceneState& scenes_;
    const Json& snapshot_;
    const std::uint64_t now_ms_;
};

}

void capture_scene_frame(Recorder& recorder, RecordingSession& session, const Json& snapshot, std::uint64_t now_ms) {
    SceneCapture(recorder, session, snapshot, now_ms).run();
}

}
