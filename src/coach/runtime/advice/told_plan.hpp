#pragma once
#include "base/core/json.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::coach {

// What has become of the match's plan, for all pages and local clients. It is kept for pages that are loaded later.
void tell_opening_brief(const bridge::ServiceContext& services, const Json& brief);

// What the player's tasks are about, for all pages.
void tell_quest_brief(const bridge::ServiceContext& services, const Json& brief);

// Both as a page needs them that begins to listen later; null where there is nothing, or nothing new.
struct ToldBriefs {
    Json plan, tasks;
};
ToldBriefs told_briefs(const bridge::ServiceContext& services);

}
