#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/async.hpp"
#include "base/core/json.hpp"

namespace tarnivel::coach {

// What has become of the lines that the player says or types to the coach. It belongs to one owner, the player in one
// match: another one sees none of it.
class InputCommandState {
public:
    // A line that a window is to bring elsewhere, since nobody here takes it; later it says whether that went well.
    std::uint64_t record_input_command(std::string_view owner, std::string_view text, std::uint64_t now_ms);
    bool accept_input_delivery(std::string_view owner, std::uint64_t request_id, std::string_view text,
                               std::uint64_t now_ms);

    void store_command_result(std::string_view owner, Json result, std::uint64_t now_ms);
    std::uint64_t next_request_id() const { return sequence_ + 1; }

    // The lesson is still to do what it was told; none when the request is another one.
    const Json* dispatched_command(std::string_view owner, std::uint64_t request_id) const;
    std::uint64_t last_result_at_ms() const { return last_result_at_ms_; }

    bool asks_question(std::string_view owner) const;  // about a reminder

    Json command_state_record(std::uint64_t now_ms) const;
    Json command_state_for(std::string_view owner, std::uint64_t now_ms) const;  // null once it is out of date

private:
    struct Pending {
        std::string owner;
        std::uint64_t request_id = 0, text_hash = 0, created_at_ms = 0;
    };
    std::optional<Pending> pending_;
    std::uint64_t request_count_ = 0;

    std::string result_owner_;
    Json last_result_;
    Json pending_preview_;  // a reminder about which the player is still asked
    std::uint64_t sequence_ = 0, last_result_at_ms_ = 0;
};

Guarded<InputCommandState>& input_command_state();

// What the player is told about a line that didn't arrive
Json input_delivery_result(std::string_view heard_text, std::string_view failure, std::uint64_t now_ms,
                           bool in_english);

}
