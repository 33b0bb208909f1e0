#pragma once
#include "services/bridge/service_context.hpp"
#include "services/draft/draft_outlook.hpp"

namespace tarnivel {

// The coach tells of the finished draft, and asks the player about his training challenge.
draft::DraftFollowers draft_followers(const bridge::ServiceContext& context);

}
