#pragma once
#include <optional>
#include <string>
#include <vector>
#include "base/game/game_phase.hpp"
#include "services/settings/account_identity.hpp"
#include "services/settings/account_scope.hpp"

// Which matches could have given material for the player's training, and which of them did
namespace tarnivel::telemetry {

// What the League client says at one moment
struct ClientMoment {
    std::optional<std::int64_t> game_id, map, queue;
    GamePhase phase, session_phase;  // they are told one after the other, so they may differ for a while
    std::optional<settings::AccountScope> player;
    bool is_connected = false, allows_telemetry = false;
};

struct CoveredMatch {
    // As they are stored
    struct Watch {
        bool started = false, live_seen = false, interrupted = false, saw_opt_out = false, unknown_config = false;
        std::optional<std::int64_t> map, queue;
        bool operator==(const Watch&) const = default;
        std::string_view eligibility() const;
    };
    enum class Stage : std::uint8_t { observing, context_pending, ready };

    settings::MatchKey key;
    std::string receipt;  // names the match to the service without telling which one it was
    std::uint64_t created_ms = 0;
    Stage stage = Stage::observing;
    Watch watch;
    std::uint64_t due_ms = 0;  // the next step
    std::string eligibility, context;
    bool sent = false;
    bool operator==(const CoveredMatch&) const = default;

    static Result<CoveredMatch> read(const Json& stored, std::uint64_t now_ms);
    Json to_json() const;
    void settle(std::string_view verdict, std::string_view found_context = "not_applicable");
};

class CoverageLedger {
public:
    // What was being watched when the program ended can't be known any more.
    static Result<CoverageLedger> read(const Json& stored, std::uint64_t now_ms);
    Json to_json() const;
    bool operator==(const CoverageLedger&) const = default;

    void observe(const ClientMoment& moment, std::uint64_t now_ms);
    void interrupt();  // nobody knows what happened meanwhile
    void prune(std::uint64_t now_ms);

    // The next match of this player for which something is to be done: first those whose context is unknown. Of what he
    // began before a certain time, the service isn't told.
    const CoveredMatch* next_due(const settings::AccountScope& player, bool may_send, std::uint64_t now_ms,
                                 std::uint64_t told_from_ms = 0) const;
    void note_context(std::string_view receipt, std::string_view context);
    void note_delivery(std::string_view receipt, bool delivered, std::uint64_t now_ms);

    const std::vector<CoveredMatch>& matches() const { return matches_; }

private:
    CoveredMatch* find(const settings::MatchKey& key);
    CoveredMatch* find_receipt(std::string_view receipt);
    CoveredMatch& add(const settings::MatchKey& key, std::uint64_t now_ms);
    void abandon();
    void observe_game(const ClientMoment& moment, const std::optional<settings::MatchKey>& told, std::uint64_t now_ms);
    void observe_end(const ClientMoment& moment, std::optional<settings::MatchKey> told, std::uint64_t now_ms);

    std::vector<CoveredMatch> matches_;
    std::optional<settings::MatchKey> current_;
    std::optional<settings::AccountScope> player_;
    bool was_interrupted_ = false;  // since the last time that no match was played
};

}
