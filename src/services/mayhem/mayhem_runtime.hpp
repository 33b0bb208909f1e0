#pragma once
#include "base/game/game_phase.hpp"
#include "services/mayhem/augment_advice.hpp"
#include "services/mayhem/draft_heroes.hpp"

namespace tarnivel::mayhem {

// Follows a Mayhem match from champion select to its end, and forgets it whole when another one begins.
class MayhemRuntime {
public:
    MayhemRuntime(const bridge::ServiceContext& context, backend::Service& service);

    void run(const Scope& scope);
    bool pass();  // false when there is no Mayhem match

private:
    std::size_t forget();  // returns how many answers were known
    bool forgets_old_data();

    const bridge::ServiceContext context_;
    MayhemDraft draft_;
    AugmentAdvice augments_;
    std::uint64_t generation_ = 0, data_revision_ = 0;
    std::optional<TimePoint> refreshed_at_;
    GamePhase phase_{};  // of the last pass
    bool was_signed_in_ = false;
};

}
