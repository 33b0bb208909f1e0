/*
 * Keeps the stored result and the message about it in step: both writers hold `publishing_` around
 * store_and_tell, which doesn't lock it itself.
 */
#include "services/draft/draft_results.hpp"
#include "services/bridge/draft_choices.hpp"
#include "services/bridge/ws_messages.hpp"

namespace tarnivel::draft {

void DraftResults::store_and_tell(Json result) {
    context_.bridge.area<bridge::DraftChoices>().lock()->algo_result = result;
    bridge::tell_everyone(context_, "algo-result", result);
}

void DraftResults::publish(Json result) {
    std::lock_guard lock(publishing_);
    store_and_tell(std::move(result));
}

// One lock spans reading, making and storing, so no other change gets lost between. `make` must
// not call publish or change, which would lock again.
void DraftResults::change(const std::function<std::optional<Json>(Json)>& make) {
    std::lock_guard lock(publishing_);
    if (auto changed = make(current())) store_and_tell(*std::move(changed));
}

Json DraftResults::current() const { return context_.bridge.area<bridge::DraftChoices>().lock()->algo_result; }

}
