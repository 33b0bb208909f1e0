/*
 * Builds a finished recording on disk by filling a RecordingSession and passing it to the
 * recorder's own document writers. The constructor already writes a manifest for a recording
 * without video; scenes are added next, and one of the finishing calls then writes the documents
 * again. Samples and other records are appended line by line to files in the same folder, stamped
 * with the session's owner and id.
 */
#pragma once
#include <string>
#include <string_view>
#include "base/core/atomic_file.hpp"
#include "base/core/hashing.hpp"
#include "base/core/text.hpp"
#include "platform/recorder/messages.hpp"
#include "platform/recorder/mp4_validation.hpp"
#include "services/recording/documents/compact_sample.hpp"
#include "services/recording/documents/session_documents.hpp"
#include "support/net/match_story.hpp"

namespace tarnivel::test {

// A finished recording of a match, as the recorder leaves it: whose it is, and what it holds
class WrittenRecording {
public:
    struct Owner {
        std::string account, user_scope;
    };
    // The name as in "game_7001_telemetry_5"
    WrittenRecording(const fs::path& root, std::string_view name, std::int64_t game, Owner owner,
                     std::uint64_t started_at_ms = 1000)
        : folder(root / fmt::format("{}{}", name, recording::session_suffix)) {
        // The id is the whole folder name with its suffix, so records and folder agree.
        session_.id = folder.filename().string();
        session_.folder = folder;
        session_.identity = {std::move(owner.user_scope), std::move(owner.account), game};
        session_.started_at_ms = started_at_ms;
        session_.video = recording::planned_playback_video(folder, "720p30");
        // Until a finishing call says otherwise, the recording counts as one that never had a
        // video.
        recording::set_video_unavailable(session_.video, "telemetry_only", started_at_ms);
        // The folder must be there before finish(), which writes into it.
        fs::create_directories(folder);
        finish();
    }

    // A moment that the recorder has marked: "kill", "death" and the like. Comes before the recording is finished.
    void add_scene(std::string_view kind, double game_time) {
        // A scene reaches 20 seconds to either side: one at 100 runs from 80 to 120. Its id is
        // taken from the count before it is added, so the first is "scene_1".
        constexpr double around = 20;
        session_.scenes.scenes.push_back({.id = fmt::format("scene_{}", session_.scenes.scenes.size() + 1),
                                          .kind = std::string(kind),
                                          .title = std::string(kind),
                                          .game_time = game_time,
                                          .start = game_time - around,
                                          .end = game_time + around});
    }

    // With the video that lies in its place, or why there is none. The first picture shows that second of the match.
    void finish_with_video(double game_time) {
        recording::PlaybackVideoState& video = session_.video;
        // The file must already lie at the planned path, as its frame count, length and hash are
        // taken from it.
        const auto found = recorder::validate_playback_mp4(video.path).value();
        session_.mode = recording::CollectionMode::video_and_telemetry;
        video.status = "ready";
        video.reason = "ok";
        video.capture_backend = recorder::capture_backend_name(recorder::CaptureRouteMode::own_pictures);
        video.frame_count = found.video_sample_count;
        video.sha256 = file_sha256_hex(video.path).value();
        // Ties the video to the match every two seconds. With a video of 5 seconds and a game time
        // of 60, the anchors lie at 0, 2 and 4 seconds of the video, which are 60000, 62000 and
        // 64000 ms of the match.
        for (double at = 0; at <= found.duration_seconds; at += 2) {
            const auto ms = static_cast<std::uint64_t>(at * 1000);
            const recording::ClockAnchor anchor{static_cast<std::uint64_t>(game_time * 1000) + ms, at, 1000 + ms, 120,
                                                0};
            // Each span joins two neighbouring anchors, so there is one fewer of them: three
            // anchors give two spans, and a video shorter than two seconds gives none.
            if (!video.clock.anchors.empty()) {
                const recording::ClockAnchor& before = video.clock.anchors.back();
                video.clock.calibrated.push_back({before.game_time_ms, anchor.game_time_ms, before.media_time_sec,
                                                  anchor.media_time_sec, anchor.uncertainty_ms, 0});
            }
            video.clock.anchors.push_back(anchor);
        }
        finish();
    }
    // The status stays as the constructor set it; the mode says that a video was wanted, and the
    // reason why it is missing.
    void finish_without_video(std::string_view reason) {
        session_.mode = recording::CollectionMode::video_and_telemetry;
        session_.video.reason = reason;
        finish();
    }

    // For a test that has changed `manifest`. Such changes are lost when a finishing call comes
    // later, as that reads the manifest anew from what it wrote.
    void write_manifest() const { replace_json(folder / recording::session_files::manifest, manifest).value(); }

    // Making a sample counts it, even if the caller never stores it. The first has number 1; at
    // 12.5 seconds it gets 12500 ms and a capture time of 1800000012500. The manifest on disk
    // isn't rewritten by this.
    Json sample(double game_time) {
        const auto ms = static_cast<std::int64_t>(game_time * 1000);
        ++session_.sample_count;
        return own(Json::object(
            {{"schemaVersion", "tarnivel_live_client_sample_v1"},
             {"sampleIndex", session_.sample_count},
             {"sequenceNo", session_.sample_count},
             {"sampleBundleId", fmt::format("{}:sample:{}", session_.id, session_.sample_count)},
             {"capturedAtUnixMs", 1'800'000'000'000 + ms},
             {"gameTime", game_time},
             {"gameTimeMs", ms},
             {"timeV2", Json::object({{"gameTimeMs", ms}, {"segmentId", recording::segment_id(session_.id, 1)}})},
             {"allGameData", story_at(game_time)}}));
    }
    // telemetry_only() is asked at this call, so the form of the stored sample goes by what the
    // session is now, not by how it is finished later.
    void add_sample(double game_time) {
        append(recording::session_files::samples,
               recording::store_recording_sample(sample(game_time), session_.telemetry_only()).value().to_text());
    }
    void add(std::string_view file, Json record) { append(file, own(std::move(record)).to_text()); }

    const fs::path folder;
    Json manifest;

private:
    // The manifest is read back after writing, so that the public copy is what a reader finds on
    // disk. A scene index is written only if there are scenes.
    void finish() {
        const recording::DocumentMoment end{.status = "finished",
                                            .phase = GamePhase::end_of_game,
                                            .stop_reason = "phase-exit",
                                            .now_ms = session_.started_at_ms};
        recording::write_session_manifest(session_, end).value();
        if (!session_.scenes.scenes.empty()) recording::write_scene_index(session_, end).value();
        manifest = read_json(folder / recording::session_files::manifest).value();
    }
    // Sets these three fields last, so they replace what the record brought along.
    Json own(Json record) const {
        record.set("gameId", session_.identity.game_id);
        record.set("accountKey", session_.identity.account);
        record.set("sessionId", session_.id);
        return record;
    }
    void append(std::string_view file, std::string_view line) const {
        LineFile::open(folder / file).value().append(line).value();
    }

    recording::RecordingSession session_;
};

}
