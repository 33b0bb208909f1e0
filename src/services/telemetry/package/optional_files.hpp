#pragma once
#include "services/telemetry/package/package_archive.hpp"
#include "services/telemetry/package/record_lines.hpp"

// Files of a recording that a package has only where the service takes them, and the recording has them.
namespace tarnivel::telemetry {

struct RecordingTimes {
    std::uint64_t began_ms = 0, ended_ms = 0;
};
struct RecordingFolder {
    const std::filesystem::path& path;
    std::uint64_t game_id = 0;
    RecordingTimes times;
    const MayGoOn& may_go_on;
};

// Each fails with a code of its own in front of the reason. Of the last two, what doesn't fit their form is left out.
Result<> add_minimap_candidates(PackageArchive& archive, const RecordingFolder& recording);
Result<> add_minimap_track(PackageArchive& archive, const RecordingFolder& recording);
Result<> add_review_starts(PackageArchive& archive, const RecordingFolder& recording);

}
