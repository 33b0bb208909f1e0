#pragma once
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"

// What the program keeps of a signed-in player's word on telemetry. How it is stored: preference_store.hpp.
namespace tarnivel::telemetry {

// What pages and callers are told; the reasons stay here.
inline constexpr std::string_view unavailable = "game_telemetry_unavailable",
                                  storage_failed = "game_telemetry_storage_failed";

struct Consent {
    std::optional<bool> enabled;        // nothing until he chooses
    std::optional<std::string> source;  // where he chose: "settings" or "invite"
    std::optional<std::uint64_t> changed_at_ms;
    bool revocation_pending = false, deletion_pending = false;  // the service hasn't confirmed it yet

    // Who hasn't chosen takes part in the beta, and in nothing else.
    bool is_on(std::string_view channel) const { return enabled.value_or(channel == "beta"); }
    bool is_settled() const { return !revocation_pending && !deletion_pending; }
    bool allows_telemetry(std::string_view channel) const { return is_on(channel) && is_settled(); }

    // Reads only what stands here: for who asks often.
    static Result<Consent> read(const Json& record);
};

// A match whose package was larger than the service takes
struct OversizedGame {
    std::uint64_t game_id = 0, observed_at_ms = 0;
    std::optional<std::string> event_id;  // under which the service is told; not on all channels
    bool reported = false;
    std::optional<std::uint64_t> max_bytes;  // what it would have taken then

    bool is_recent(std::uint64_t now_ms) const;
};

struct ObservedGame {
    std::uint64_t game_id = 0, finished_at_ms = 0;
    std::optional<bool> won;
};

struct ObservedQuestion {
    std::uint64_t game_id = 0;
    std::string event_hash;
};

struct Invite {
    std::uint8_t shown_count = 0;
    std::optional<std::uint64_t> last_shown_at_ms;
    bool declined = false;
    std::optional<std::string> last_trigger;
};

// They only grow, also when the lists let go of old entries.
struct Counters {
    std::uint64_t finished_games = 0, live_questions = 0;
};

struct AccountPreference {
    Consent consent;
    std::uint64_t operation_generation = 0;          // of what the service is to confirm
    std::vector<std::string> uncertain_request_ids;  // sent, and nobody knows whether they arrived
    std::vector<OversizedGame> too_large;
    std::vector<ObservedGame> observed_games;  // the latest last
    std::vector<ObservedQuestion> observed_questions;
    Invite invite;
    Counters counters;

    static Result<AccountPreference> read(const Json& record);
    Json to_json() const;

    // Changes of the record. Those with a result may be refused, with `unavailable`.
    Result<> set_enabled(bool enabled, std::string_view source, std::uint64_t now_ms);
    void request_deletion(std::uint64_t now_ms);

    // The service has done it. Nothing changes if the player has asked for something else since that generation.
    enum class Operation { revocation, deletion };
    void acknowledge(Operation operation, std::uint64_t generation);

    // Three at most. Of a package that has left the queue nobody will ever learn more, so it makes room.
    Result<> add_uncertain_request(std::string_view id, std::span<const std::string> in_queue);
    void remove_uncertain_request(std::string_view id);

    Result<> add_oversized_game(std::uint64_t game_id, std::uint64_t max_bytes, std::string_view channel,
                                std::uint64_t now_ms);
    const OversizedGame* first_unreported_oversized_game() const;
    void mark_oversized_reported(std::string_view event_id);

    void add_observed_game(const ObservedGame& game);
    void add_observed_question(ObservedQuestion question);

private:
    void date_choice(std::uint64_t now_ms);
    void begin_operation();
};

}
