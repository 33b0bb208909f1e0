#pragma once
#include <string>
#include <string_view>
#include "base/core/atomic_file.hpp"
#include "services/recording/documents/compact_sample.hpp"
#include "services/recording/session/recording_session.hpp"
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
        : folder(root / fmt::format("{}{}", name, recording::session_suffix)), game_(game), owner_(std::move(owner)) {
        fs::create_directories(folder);
        manifest = Json::object({{"gameId", game_},
                                 {"accountKey", owner_.account},
                                 {"userScopeKey", owner_.user_scope},
                                 {"sessionMode", "telemetry_only"},
                                 {"startedAtUnixMs", started_at_ms},
                                 {"status", "finished"},
                                 {"lifecycleStatus", "finished"},
                                 {"runtimeDecisionEventCount", 0}});
        write_manifest();
    }

    void write_manifest() const { replace_json(folder / recording::session_files::manifest, manifest).value(); }

    Json sample(double game_time) {
        const auto ms = static_cast<std::int64_t>(game_time * 1000);
        ++samples_;
        return own(
            Json::object({{"schemaVersion", "tarnivel_live_client_sample_v1"},
                          {"sampleIndex", samples_},
                          {"sequenceNo", samples_},
                          {"sampleBundleId", fmt::format("{}:{}", folder.filename().string(), samples_)},
                          {"capturedAtUnixMs", 1'800'000'000'000 + ms},
                          {"gameTime", game_time},
                          {"gameTimeMs", ms},
                          {"timeV2", Json::object({{"gameTimeMs", ms}, {"segmentId", folder.filename().string()}})},
                          {"allGameData", story_at(game_time)}}));
    }
    void add_sample(double game_time) {
        append(recording::session_files::samples,
               recording::store_recording_sample(sample(game_time), false).value().to_text());
    }
    void add(std::string_view file, Json record) { append(file, own(std::move(record)).to_text()); }

    const fs::path folder;
    Json manifest;

private:
    Json own(Json record) const {
        record.set("gameId", game_);
        record.set("accountKey", owner_.account);
        return record;
    }
    void append(std::string_view file, std::string_view line) const {
        LineFile::open(folder / file).value().append(line).value();
    }

    const std::int64_t game_;
    const Owner owner_;
    int samples_ = 0;
};

}
