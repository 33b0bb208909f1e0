#pragma once
#include <optional>
#include "services/telemetry/package/package_archive.hpp"
#include "services/telemetry/package/record_lines.hpp"
#include "services/telemetry/redaction/redaction.hpp"

// What a recording has of the running game every few seconds, as a package takes it: read once to learn what its
// manifest must say, and once more to write it.
namespace tarnivel::telemetry {

struct SampleSurvey {
    std::uint64_t rows = 0;
    bool is_irregular = false;  // not every sample has its time and all ten players
    std::string role;           // of the recorded player; empty when the samples don't agree
    IdentityMap players;
};
Result<SampleSurvey> survey_samples(const std::filesystem::path& recording, std::uint64_t game_id,
                                    double match_duration_sec, const MayGoOn& may_go_on);

// How many there were
Result<std::uint64_t> write_samples(const std::filesystem::path& recording, std::uint64_t game_id, Redaction& redaction,
                                    PackageArchive& archive, const MayGoOn& may_go_on);

}
