#pragma once
#include <functional>
#include "base/core/async.hpp"

namespace tarnivel::updates {

// An update never disturbs a match, from champion select to its end.
inline constexpr std::string_view during_match = "update_deferred_during_match";

// Work that ends when a match begins. The look for one is repeated every half second, whatever the work waits for.
class UntilMatch {
public:
    // Why the work mustn't go on, if so
    using Test = std::function<Result<>()>;
    UntilMatch(const Scope& scope, TaskPool& tasks, Test may_go_on);
    ~UntilMatch();

    const Scope& scope() const { return work_.scope(); }

    // Why the work was ended, or has to end by now
    Result<> check() const;

private:
    const Test may_go_on_;
    Guarded<Result<>> ended_;
    Cancellable work_;
    Task watch_;
};

}
