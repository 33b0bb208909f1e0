#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/atomic_file.hpp"
#include "services/telemetry/consent/gates.hpp"

namespace tarnivel::telemetry {

// The finished matches of one player that the service hasn't taken note of yet: a small file for each.
class MatchReports {
public:
    static Result<MatchReports> of(const TelemetryScope& player);

    Result<> keep(std::int64_t game_id) const;  // once
    void forget(std::int64_t game_id) const;
    std::vector<std::int64_t> list() const;  // in ascending order

    std::string key() const { return folder_.string(); }  // this player's, and nobody else's

private:
    MatchReports(fs::path folder, std::string user, std::string_view puuid)
        : folder_(std::move(folder)), user_(std::move(user)), puuid_(puuid) {}
    fs::path file(std::int64_t game_id) const { return folder_ / fmt::format("{}.json", game_id); }

    fs::path folder_;
    std::string user_, puuid_;
};

}
