#pragma once
#include <filesystem>
#include <functional>
#include <set>
#include <string>
#include "base/core/async.hpp"

namespace tarnivel::recording {

struct Recorder;
struct BackfillSearch;

// While the player is away, the sidecar's program looks through the videos of earlier matches, one at a time. It ends
// at once when he comes back.
class MinimapBackfill {
public:
    // What this depends on beyond the recorder; a test has its own.
    struct Surroundings {
        std::function<bool()> is_allowed;  // asked often while a worker runs
        std::function<std::string()> user_scope;
        std::function<BackfillSearch(std::string user_scope)> search;  // without a worker where there is none
    };
    static Surroundings surroundings_of(const Recorder& recorder);

    explicit MinimapBackfill(Surroundings surroundings) : around_(std::move(surroundings)) {}

    void run(const Scope& scope);  // to the end of the program
    void work_once(const Scope& scope);

private:
    bool may_go_on() const { return around_.is_allowed() && around_.user_scope() == user_scope_; }
    void supervise(const Scope& scope, const std::filesystem::path& worker, std::int64_t game_id,
                   const std::filesystem::path& job);

    Surroundings around_;
    std::string user_scope_;  // of the last time
    std::set<std::filesystem::path> skipped_;
    Duration pause_{};         // since the worker couldn't be started; longer each time
    TimePoint resting_until_;  // until it has passed
};

bool minimap_backfill_allowed(const Recorder& recorder);

}
