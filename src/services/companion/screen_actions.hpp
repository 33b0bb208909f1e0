#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"
#include "services/companion/record_change.hpp"

namespace tarnivel::companion {

// Something that the page which streams the screen is to do
struct ScreenAction {
    enum class Kind : std::uint8_t {
        unknown,
        configure_source,
        start,
        mark_streaming,
        stop,
        gate_update,
        offer_retry,
        reconnect,
        keyframe_request,
        source_ended,
        restart,
        signal_up,    // an offer goes out
        signal_down,  // an answer or a candidate has come in
    };
    enum class Status : std::uint8_t { queued, running, completed, failed, cancelled };

    std::uint64_t sequence = 0;
    Kind kind = Kind::unknown;
    Status status = Status::queued;
    std::string reason;
    std::uint64_t queued_at_ms = 0;
    std::optional<std::uint64_t> started_at_ms, finished_at_ms;
    std::string error;

    std::string id() const { return fmt::format("main-screen-action-{}", sequence); }
    Json to_json() const;
};
std::string_view to_text(ScreenAction::Kind kind);
ScreenAction::Kind parse_main_screen_action_kind(std::string_view text);
bool needs_open_gates(ScreenAction::Kind kind);  // pointless while the companion may not look

// The page takes one after the other. At most 12 wait, and as many that are done are remembered: the newest.
class ScreenActions {
public:
    void queue(ScreenAction::Kind kind, Change change);  // which has a reason
    void claim(Change change);                           // the next one, unless the last isn't done yet
    void complete(std::string_view id, bool succeeded, std::string_view error,
                  Change change);  // an empty id: whatever runs

    void cancel_all(std::string_view error, Change change);
    void cancel_live(Change change);  // those that need open gates

    void add_to(Json& stream) const;

private:
    template <class F>
    void cancel_if(F matches, std::string_view error, Change change);
    void note(const ScreenAction& action);
    void finish(ScreenAction action, ScreenAction::Status status, std::string_view error, Change change);

    std::uint64_t sequence_ = 0;
    std::vector<ScreenAction> pending_, completed_;
    std::optional<ScreenAction> active_;
    std::optional<ScreenAction> last_;  // that has changed
    std::string last_error_;            // of it, or of a page that was wrong about it
};

}
