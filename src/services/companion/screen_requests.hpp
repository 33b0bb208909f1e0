#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/async.hpp"
#include "base/core/json.hpp"
#include "base/core/result.hpp"

// What the companion's small windows ask for about the screen. Only the main window can do it, so their requests wait
// here until it takes them.
namespace tarnivel::companion {

inline constexpr std::string_view screen_request_schema = "tarnivel_companion_screen_control_request_v1";

// Its name as all know it; nothing for one that doesn't exist.
std::optional<std::string_view> parse_screen_action(std::string_view text);
bool may_ask_for(std::string_view window, std::string_view action);

// What the main window needs to know for the action; fails with the code of the first detail that is wrong.
Result<Json> normalize_screen_details(std::string_view action, const Json& details);

class ScreenRequests {
public:
    explicit ScreenRequests(Clock& clock) : clock_(clock) {}

    // What the main window is told; fails with "screen_control_pending_capacity" while it works on too many.
    Result<Json> add(std::string_view action, std::string_view source_window, Json details);

    Result<Json> claim(std::string_view id);  // fails with a code, as does the next
    struct Outcome {
        std::string source_window;  // which hears it
        Json record;
    };
    Result<Outcome> complete(std::string_view id, bool success, std::string_view reason);

private:
    struct Request {
        std::string id, action, source_window;
        Json details;
        std::uint64_t requested_at_ms = 0;
        std::optional<std::uint64_t> claimed_at_ms;

        Json to_json() const;
    };
    struct Table {
        std::vector<Request> pending;  // the oldest first
        std::uint64_t sequence = 0;

        void drop_expired(std::uint64_t now_ms);
        std::vector<Request>::iterator find(std::string_view id);
    };

    Clock& clock_;
    Guarded<Table> table_;
};

}
