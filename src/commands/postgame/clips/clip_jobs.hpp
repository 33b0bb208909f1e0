#pragma once
#include <deque>
#include <stop_token>
#include "base/core/async.hpp"
#include "base/core/json.hpp"

namespace tarnivel::commands {

// The clips that are being filmed, or were lately. Pages ask how far theirs has come.
class ClipJobs {
public:
    explicit ClipJobs(const Clock& clock) : clock_(clock) {}

    // The game plays one replay at a time: fails with "replay_clip_job_busy" until the job before has ended.
    Result<Json> add(Json record, std::stop_source cancel);

    // Nothing counts any more once somebody has cancelled the job, but its end; and nothing at all after that.
    void report(std::string_view id, std::string_view status, double progress);
    void complete(std::string_view id, Json clip);
    void fail_with(std::string_view id, std::string_view error);  // "replay_clip_cancelled" is its own kind of end

    // These fail with "invalid_replay_clip_job" or "replay_clip_job_not_found".
    Result<Json> get(std::string_view id) const;
    Result<Json> cancel(std::string_view id);  // one that has ended stays as it is

    void show(const Json& clip);  // wherever it stands, as it is now

private:
    struct Job {
        Json record;
        std::stop_source cancel;
    };
    static Result<Job*> find(std::deque<Job>& jobs, std::string_view id);
    void end(std::string_view id, std::string_view status, Json error, Json clip);

    const Clock& clock_;
    Guarded<std::deque<Job>> jobs_;  // the newest last
};

}
