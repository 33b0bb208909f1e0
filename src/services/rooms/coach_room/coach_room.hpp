#pragma once
#include <atomic>
#include <cstdint>
#include <string>
#include <string_view>
#include "base/core/async.hpp"
#include "services/bridge/service_context.hpp"
#include "services/rooms/coach_room/content.hpp"
#include "services/rooms/coach_room/room_requests.hpp"
#include "services/rooms/room_record.hpp"

namespace tarnivel::rooms {

struct CoachRoomState {
    RoomKey key;  // empties itself of its secrets when the room has ended
    std::string share_url;
    std::string status = "idle";
    std::string last_error;
    std::uint64_t created_at = 0, last_synced_at = 0;
    std::uint64_t last_pushed_revision = 0, push_count = 0;
    std::uint64_t generation = 0;  // of a room; what belongs to an earlier one changes nothing any more
    bool worker_running = false;

    bool is_live(std::uint64_t of_generation) const;
};

// Mirrors plan, quests and tips to the player's phone, while he has such a room open. One managed object.
class CoachRoomManager {
public:
    CoachRoomManager(const bridge::ServiceContext& context, backend::Service& service);

    // Called with every event for all windows, before they get it.
    void forward_event(std::string_view channel, const Json& value);
    // Another user has signed in, or nobody: his predecessor's room shows nothing more, and is closed in his name.
    void leave_with_user();
    void renew_token(std::string_view token) { state_.renew_token(token); }  // the same user's

    // Whether the service is there and knows rooms, of whatever kind.
    bool is_offered(const Scope& scope) const;
    Json state() const;  // as pages know it
    Json create(const Scope& scope, const Json& wanted);
    Json stop(const Scope& scope);
    Result<Json> push_now(const Scope& scope);

private:
    // Whether what the service has now is the last of a match.
    Result<bool> push(const Scope& scope);
    void run(const Scope& scope, std::uint64_t generation);
    bool push_until_sent(const Scope& scope, std::uint64_t generation);  // true: go on
    Result<> wait_for_turn(const Scope& scope) const;
    void start_worker(std::uint64_t generation);

    Json refused(std::string text, bool is_offered = true);
    Json answer(Json fields) const;
    void refresh();
    void tell() const;

    const bridge::ServiceContext context_;
    backend::Service& service_;
    CoachRoomRequests requests_;
    RoomRecord<CoachRoomState> state_{[this] { tell(); }};
    Guarded<CoachRoomContent> content_;
    Latest<std::uint64_t> revision_;
    Semaphore one_operation_{1}, one_push_{1};  // an operation may push; a push never waits for an operation
    std::atomic<std::uint64_t> user_ = 0;       // grows with every change of the user
    Guarded<Task> worker_;
};

}
