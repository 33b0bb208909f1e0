#pragma once
#include "commands/postgame/clips/clip_jobs.hpp"
#include "commands/postgame/clips/clip_request.hpp"
#include "commands/postgame/clips/replay_game.hpp"

namespace tarnivel::commands {

// Films one clip, from the download of the replay to the stored video. The game may play the replay already; else it is
// opened. Whatever happens, the replay is left as it was found, and a clip that didn't come about leaves no files.
class ClipCapture {
public:
    ClipCapture(ClipJobs& jobs, std::string job_id, ClipRequest request)
        : jobs_(jobs), job_id_(std::move(job_id)), request_(std::move(request)) {}

    // Ends with the job, whose end is always told. The scope is that of the program: it doesn't end before the replay
    // has been restored.
    void run(const Scope& program, std::stop_source cancel);

private:
    Result<Json> capture(const Scope& scope, const ReplayGame& game);
    Result<ReplayState> open_replay(const Scope& scope, const ReplayGame& game);
    Result<> wait_for_download(const Scope& scope, Json state);
    Result<ReplayState> launch(const Scope& scope, const ReplayGame& game);
    Result<Json> film(const Scope& scope, const ReplayGame& game);
    Result<> clean_up(const Scope& scope, const ReplayGame& game) const;
    void report(std::string_view status, double progress) { jobs_.report(job_id_, status, progress); }

    ClipJobs& jobs_;
    const std::string job_id_;
    ClipRequest request_;
    bool launched_ = false;
    std::optional<ReplayState> before_;  // what is to be restored
};

}
