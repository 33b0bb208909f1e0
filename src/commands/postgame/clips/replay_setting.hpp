#pragma once
#include <atomic>
#include "services/lcu/client_link.hpp"

// Whether the game lets others steer its replays: a setting of its own, which it reads when it starts.
namespace tarnivel::commands {

class ReplaySetting {
public:
    explicit ReplaySetting(const bridge::ServiceContext& context) : context_(context) {}

    // All that filming a replay depends on, and in one word what is missing. What can't be found out counts as no.
    Json capabilities(const Scope& scope);

    // Only what the player has agreed to. The game's old settings stay beside the new ones.
    Result<Json> enable(const Scope& scope, const Json& payload);

    // The game answers, or will once it plays a replay.
    static bool is_enabled(const bridge::LcuConnection& connection);

private:
    const bridge::ServiceContext context_;
    std::atomic<bool> waits_for_restart_ = false;  // an open game doesn't know the new setting yet
};

}
