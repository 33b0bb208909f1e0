#pragma once
#include <cstdint>
#include <filesystem>
#include <functional>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include "base/core/async.hpp"
#include "base/core/observers.hpp"
#include "services/recording/lookup/recorded_sessions.hpp"

namespace tarnivel {
class Application;
}

// How a match went in the words of its maker: detail and timeline. A recording keeps both, since nobody serves them for
// ever. Its receipt says what is there and when to ask again.
namespace tarnivel::recording {

using OfficialDocument = match_store::CanonicalRecord;

class OfficialArchive {
public:
    struct Sources {
        using Fetch = std::function<Result<OfficialDocument>(const Scope& scope, std::int64_t game_id)>;
        Fetch detail, timeline;
    };

    OfficialArchive(Sources sources, TaskPool& tasks) : sources_(std::move(sources)), tasks_(tasks) {}

    // How the match of a recording ended is known from now on; with its folder and its receipt.
    Observers<const std::filesystem::path&, const Json&> detail_arrived;

    // For a recording that has ended. Nothing happens when it is somebody else's by now, or when that is going on
    // already.
    void schedule_official_archive_fetch(const std::filesystem::path& folder, const RecordedMatch& match);

    // Of recordings that still lack something and whose time has come. Looks at most twice a minute, and never waits.
    void retry_pending_official_archives();

private:
    Result<> run_official_archive_fetch(const Scope& scope, const std::filesystem::path& folder,
                                        const RecordedMatch& match) const;
    void look_for_pending(const Scope& scope);
    std::optional<RecordedMatch> due_match(const std::filesystem::path& folder, std::uint64_t now_ms);

    const Sources sources_;
    TaskPool& tasks_;
    Guarded<std::optional<TimePoint>> last_sweep_;
    Guarded<std::set<std::filesystem::path>> complete_;  // recordings that need no second look
};

// The League client, the match history service, and what is stored of both
OfficialArchive::Sources official_match_sources(Application& application);

bool official_archive_fetch_in_flight(const std::filesystem::path& folder);

// The "detail" or "timeline" that a receipt holds of this match, and nobody else's
std::optional<OfficialDocument> read_official_archive_entry(const Json& receipt, const RecordedMatch& match,
                                                            std::string_view kind);

}
