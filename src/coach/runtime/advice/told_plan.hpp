#pragma once
#include "base/core/json.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::coach {

// What has become of the match's plan, for all pages and local clients.
void tell_opening_brief(const bridge::ServiceContext& services, const Json& brief);

// What the player's tasks are about, for all pages.
void tell_quest_brief(const bridge::ServiceContext& services, const Json& brief);

// Both once more for the main overlay's page, which may begin to listen when they are there already.
void repeat_briefs(const bridge::ServiceContext& services);

}
