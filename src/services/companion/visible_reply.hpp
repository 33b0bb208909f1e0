#pragma once
#include <optional>
#include <string>
#include <string_view>
#include "base/core/async.hpp"
#include "base/core/json.hpp"

namespace tarnivel::companion {

struct SessionState;

// A reply that the player is to see
struct VisibleReply {
    std::string item_id;
    Json document;  // for pages

    Json shown_by(std::string_view surface) const;  // "reply_panel", or "anchor_fallback": the figure itself
};

// From what the service has sent, once the conversation knows of it. Nothing when that isn't to be seen, or isn't the
// reply that is being given.
std::optional<VisibleReply> build_visible_reply(const Json& document, const SessionState& session);

// Holds one until it is cleared, whether it has been shown or not.
class PendingReply {
public:
    void set(VisibleReply reply);
    bool exists() const;
    bool is(std::string_view item_id) const;
    std::optional<VisibleReply> to_display() const;  // until its page has drawn it
    bool acknowledge(std::string_view item_id);      // that it has
    bool clear(std::string_view item_id = {});       // any, without an id; true when there was one

private:
    struct Held {
        std::optional<VisibleReply> reply;
        bool acknowledged = false;

        bool is(std::string_view item_id) const;
    };
    Guarded<Held> held_;
};

}
