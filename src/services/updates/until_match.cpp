#include "services/updates/until_match.hpp"

namespace tarnivel::updates {

UntilMatch::UntilMatch(const Scope& scope, TaskPool& tasks, Test may_go_on)
    : may_go_on_(std::move(may_go_on)), work_(scope) {
    watch_ = tasks.start("update beside a match", [this](const Scope& own) {
        while (own.sleep(500ms)) {
            Result<> reason = may_go_on_();
            if (reason) continue;
            *ended_.lock() = std::move(reason);
            return work_.cancel();
        }
    });
}

Result<> UntilMatch::check() const {
    TRY(ended_.copy());
    return may_go_on_();
}

UntilMatch::~UntilMatch() {
    watch_.request_stop();
    watch_.join();
}

}
