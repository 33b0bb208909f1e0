#pragma once
#include <filesystem>
#include <map>
#include "services/recording/replay/recorded_game.hpp"
#include "services/telemetry/consent/capabilities.hpp"
#include "services/telemetry/package/record_lines.hpp"
#include "services/telemetry/sending/telemetry_work.hpp"

namespace tarnivel::telemetry {

// Packs the matches that a player has recorded since he last chose, the newest first. Looks every minute, so it
// remembers what came of each recording until that changes.
class MatchPacker {
public:
    explicit MatchPacker(TelemetryWork& work) : work_(work) {}

    struct Outcome {
        int queued = 0, too_large = 0, failed = 0;
        bool operator==(const Outcome&) const = default;
    };
    // Fails with `unavailable` as soon as nothing may be packed any more, and with `storage_failed`. What was queued
    // before stays.
    Result<Outcome> pack_new_matches(const Scope& scope, const TelemetryScope& player, const Capabilities& service);

private:
    // By what a recording's papers look like from outside
    struct Papers {
        std::uintmax_t sizes[3] = {};
        std::filesystem::file_time_type written[3];
        static Papers of(const std::filesystem::path& folder);
        bool operator==(const Papers&) const = default;
    };
    struct Recording {
        Papers papers;
        bool is_to_be_packed = false;
        std::uint64_t started_at_ms = 0, game_id = 0;  // if it is
    };
    using Known = std::map<std::filesystem::path, Recording>;
    struct Round {
        const Capabilities& service;
        const TelemetryQueue& queue;
        const MayGoOn& may_go_on;
    };

    void look_at_recordings(std::uint64_t earliest_start_ms);
    std::vector<Known::value_type*> newest_first(std::uint64_t earliest_start_ms);
    Result<> pack(const Round& round, Known::value_type& recording, Outcome& outcome);
    Result<Result<std::string>> build(const Round& round, const recording::RecordedGameSources& match) const;

    TelemetryWork& work_;
    TelemetryScope player_;
    Known recordings_;  // of that player
};

}
