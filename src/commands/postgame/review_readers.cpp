/*
 * Runs one read between checks of who is asking: authorise, wait for a permit, check again, read,
 * check once more. The answer leaves only if the same scope came back each time.
 */
#include "commands/postgame/review_readers.hpp"

namespace tarnivel::commands {

Result<Json> ReviewReaders::run(const Scope& scope, const Authorize& authorize, const Read& read) {
    const ReviewScope player = TRY(authorize());
    // Held until the function returns, whichever way it ends, so a failed read frees its place
    // too.
    const auto permit = permits_.acquire(scope.within(30s));
    if (!permit)
        return fail(permit.error().cause() == timed_out ? "review_local_worker_busy"
                                                        : "review_local_worker_unavailable");
    const auto is_still_there = [&]() -> Result<> {
        if (TRY(authorize()) != player) return fail("review_user_binding_changed");
        return {};
    };
    TRY(is_still_there());
    Json answer = TRY(read(player));
    TRY(is_still_there());
    return answer;
}

}
