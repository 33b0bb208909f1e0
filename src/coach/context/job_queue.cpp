/*
 * Runs the queued jobs one after another in a single pool task until the queue yields no more.
 */
#include "coach/context/job_queue.hpp"
#include "base/core/failures.hpp"

namespace tarnivel::coach {

CoachJobQueue::CoachJobQueue(TaskPool& tasks) {
    tasks.start("coach jobs", [this](Scope& scope) {
        while (auto job = jobs_.pop(scope)) try {
                (*job)(scope);
            } catch (...) {
                report_current_failure("coach job");
            }
    });
}

}
