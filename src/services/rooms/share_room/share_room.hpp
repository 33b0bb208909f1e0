#pragma once
#include <atomic>
#include <cstdint>
#include <string>
#include <string_view>
#include "base/core/async.hpp"
#include "services/bridge/service_context.hpp"
#include "services/rooms/room_record.hpp"
#include "services/rooms/share_room/room_requests.hpp"

namespace tarnivel::rooms {

struct ShareRoomState {
    RoomKey key;
    std::string share_code, share_url, room_name, scout_visibility;
    std::string status = "idle", last_error, last_push_reason;
    std::string fingerprint;  // of what friends see now
    std::uint64_t viewer_count = 0, push_count = 0;
    std::uint64_t created_at = 0, updated_at = 0, last_pushed_at = 0;
    std::uint64_t expires_at = 0;  // in seconds or milliseconds; 0: never
    bool access_required = false;
    bool is_over = false;  // ended or expired: whatever fails afterwards, it doesn't come back
    std::uint64_t generation = 0;

    bool is_expired(std::uint64_t now_ms) const;
    bool is_active(std::uint64_t now_ms) const;
    Json told() const;  // as pages know it
};

// Lets friends follow the player's draft, while he has such a room open. One managed object.
class ShareRoom {
public:
    ShareRoom(const bridge::ServiceContext& context, backend::Service& service);

    Json state() const { return state_.lock()->told(); }
    Json create(const Scope& scope, const Json& options);
    Json stop(const Scope& scope);
    Json push(const Scope& scope, std::string_view reason);

    // Another user has signed in, or nobody: his predecessor's room is closed in his name.
    void leave_with_user();
    void renew_token(std::string_view token) { state_.renew_token(token); }  // the same user's

private:
    void run(const Scope& scope, std::uint64_t generation);
    void apply_answer(ShareRoomState& room, const Json& answer) const;
    Json refused(const std::string& text);
    void watch_players(bool on) const;
    std::uint64_t now_ms() const { return context_.tasks.clock().unix_ms_u64(); }

    void tell() const;

    const bridge::ServiceContext context_;
    backend::Service& service_;
    ShareRoomRequests requests_;
    RoomRecord<ShareRoomState> state_{[this] { tell(); }};
    Semaphore one_request_{1};             // none overtakes another
    std::atomic<std::uint64_t> user_ = 0;  // grows with every change of the user
    Guarded<Task> worker_;
};

}
