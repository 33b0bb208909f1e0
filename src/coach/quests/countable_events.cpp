#include "coach/quests/countable_events.hpp"
#include <algorithm>
#include "coach/facts/domain_events.hpp"
#include "coach/facts/event_evidence.hpp"

namespace tarnivel::coach {

namespace {

bool is_countable(const Json& event) {
    const std::string_view type = domain_event_type(event);
    if (type == "tower_taken") return is_own_tower(event);
    // A kill that was only inferred tells that the list of deaths can't be relied on.
    return type != "champion_kill_participated" || is_kill_with_player(event) || is_inferred_kill(event);
}

}

const DomainEvents& CountableEvents::of(const DomainEvents& all) {
    if (all_ == all) return countable_;
    auto countable = std::make_shared<std::vector<Json>>();
    std::ranges::copy_if(*all, std::back_inserter(*countable), is_countable);
    all_ = all;
    countable_ = std::move(countable);
    return countable_;
}

}
