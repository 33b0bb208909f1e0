#pragma once
#include <functional>
#include <set>
#include <string>
#include <string_view>
#include "base/core/async.hpp"
#include "base/core/json.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::coach {

// When the review of a match has come, the main window may speak one line of it, once. Managed by those who make the
// reviews.
class PostgameVoice {
public:
    // Whether the player still looks at what came of this match.
    using IsCurrent = std::function<bool(std::string_view account_key, std::int64_t game_id)>;

    PostgameVoice(const bridge::ServiceContext& context, IsCurrent is_current)
        : context_(context), is_current_(std::move(is_current)) {}

    void announce_postgame_voice(std::string_view account_key, const Json& review);
    // The line on offer; null when there is none.
    Json postgame_voice_snapshot() const { return state_.lock()->payload; }
    // A line that has begun can be renewed, not claimed again.
    bool postgame_voice_claimable(const Json& line, bool is_renewal) const;
    void mark_postgame_voice_consumed(const Json& line);

private:
    struct PostgameVoiceState {
        std::set<std::string> announced_keys;  // matches of accounts
        std::string account_key;
        Json payload;
        bool consumed = false;
    };

    const bridge::ServiceContext context_;
    const IsCurrent is_current_;
    Guarded<PostgameVoiceState> state_;
};

}
