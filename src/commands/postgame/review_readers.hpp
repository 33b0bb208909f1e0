#pragma once
#include <functional>
#include "base/core/async.hpp"
#include "commands/postgame/review_access.hpp"

namespace tarnivel::commands {

// Reads recordings for reviews. Each goes through whole ones, so two read at a time, and others wait for half a minute.
class ReviewReaders {
public:
    using Authorize = std::function<Result<ReviewScope>()>;
    using Read = std::function<Result<Json>(const ReviewScope& player)>;

    // Who authorises is asked before and after each wait: what was read for one player is nothing for the next.
    Result<Json> run(const Scope& scope, const Authorize& authorize, const Read& read);

private:
    Semaphore permits_{2};
};

}
