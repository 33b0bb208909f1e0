/*
 * Keeps the newest 16 jobs, each a JSON record with the stop source that cancels its work, behind
 * one lock. A job enters by add, is moved on by report and gets its final status from end, which
 * complete and fail_with share. cancel only marks the record and asks the work to stop; the job
 * counts as running until its end is told.
 */
#include "commands/postgame/clips/clip_jobs.hpp"
#include <algorithm>
#include "base/game/match_fields.hpp"

namespace tarnivel::commands {

namespace {

constexpr std::string_view cancelling = "cancelling", cancelled_error = "replay_clip_cancelled";

bool has_ended(const Json& record) { return one_of(record["status"], {"completed", "failed", "cancelled"}); }

std::string_view id_of_clip(const Json& clip) {
    return json_trimmed_string(first_present_key(clip, {"clipId", "clip_id"}));
}

// The status must be set before "cancellable", which has_ended reads back from the record. The
// error is cleared here, so end sets its own afterwards.
void set_progress(Json& record, std::string_view status, double progress, const Clock& clock) {
    record.set("status", status);
    record.set("progress", std::clamp(progress, 0.0, 1.0));
    record.set("updatedAt", clock.unix_ms());
    record.set("cancellable", status != cancelling && !has_ended(record));
    record.set("errorCode", nullptr);
}

}

Result<Json> ClipJobs::add(Json record, std::stop_source cancel) {
    constexpr std::size_t most = 16;
    const auto jobs = jobs_.lock();
    // Looking at the last job is enough: none is added behind a running one, so the earlier ones
    // have ended, and pop_front drops one of those.
    if (!jobs->empty() && !has_ended(jobs->back().record)) return fail("replay_clip_job_busy");
    jobs->push_back({record, std::move(cancel)});
    if (jobs->size() > most) jobs->pop_front();
    return record;
}

// The pointer leads into the deque that was passed in, so it holds only while that is locked or,
// as in get, while the copy lives.
Result<ClipJobs::Job*> ClipJobs::find(std::deque<Job>& jobs, std::string_view id) {
    id = trim(id);
    if (id.empty()) return fail("invalid_replay_clip_job");
    const auto job = std::ranges::find_if(jobs, [&](const Job& each) { return each.record["jobId"].as_text() == id; });
    if (job == jobs.end()) return fail("replay_clip_job_not_found");
    return &*job;
}

void ClipJobs::report(std::string_view id, std::string_view status, double progress) {
    const auto jobs = jobs_.lock();
    const auto job = find(*jobs, id);
    if (!job || has_ended((*job)->record) || std::as_const((*job)->record)["status"].as_text() == cancelling) return;
    set_progress((*job)->record, status, progress, clock_);
}

void ClipJobs::end(std::string_view id, std::string_view status, Json error, Json clip) {
    const auto jobs = jobs_.lock();
    const auto job = find(*jobs, id);
    // The first end wins. A job that is "cancelling" may still end as completed if its work was
    // done before the stop reached it.
    if (!job || has_ended((*job)->record)) return;
    Json& record = (*job)->record;
    set_progress(record, status, 1, clock_);
    record.set("errorCode", std::move(error));
    record.set("clip", std::move(clip));
}

void ClipJobs::complete(std::string_view id, Json clip) { end(id, "completed", nullptr, std::move(clip)); }

void ClipJobs::fail_with(std::string_view id, std::string_view error) {
    end(id, error == cancelled_error ? "cancelled" : "failed", error, nullptr);
}

Result<Json> ClipJobs::get(std::string_view id) const {
    auto jobs = jobs_.copy();
    return TRY(find(jobs, id))
    ->record;
}

Result<Json> ClipJobs::cancel(std::string_view id) {
    Job now;
    {
        const auto jobs = jobs_.lock();
        Job& job = *TRY(find(*jobs, id));
        if (!has_ended(job.record)) set_progress(job.record, cancelling, 0.99, clock_);
        now = job;
    }
    // Whoever waits is woken on this thread.
    if (!has_ended(now.record)) now.cancel.request_stop();
    return now.record;
}

void ClipJobs::show(const Json& clip) {
    const std::string_view id = id_of_clip(clip);
    if (id.empty()) return;
    for (const auto jobs = jobs_.lock(); Job & job : *jobs)
        if (id_of_clip(std::as_const(job.record)["clip"]) == id) {
            job.record.set("clip", clip);
            job.record.set("updatedAt", clock_.unix_ms());
        }
}

}
