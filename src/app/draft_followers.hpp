#pragma once
#include "services/bridge/service_context.hpp"
#include "services/draft/draft_outlook.hpp"
#include "services/draft/pool_refresh.hpp"

namespace tarnivel {

// The coach tells of the finished draft, and asks the player about his training challenge.
draft::DraftFollowers draft_followers(const bridge::ServiceContext& context);

// The window in which the champion pool stands beside the League client
draft::PoolPanel pool_panel(const bridge::ServiceContext& context);

}
