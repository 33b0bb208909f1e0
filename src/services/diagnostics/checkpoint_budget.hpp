#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::diagnostics {

// Whether a checkpoint may be written now: seldom, later after a slow or failed write, and while the player does
// something else only when something has changed. Times are milliseconds on a clock that never jumps.
class CheckpointBudget {
public:
    struct Moment {
        std::uint64_t now_ms = 0;
        bool is_wanted = false;  // during a match, or on request
    };
    using Refusal = std::optional<std::string_view>;  // why not

    Refusal precheck(const Moment& moment) const;                   // before anything is asked of anybody
    Refusal decide(const Moment& moment, const Json& fingerprint);  // nothing: the write begins now
    void record_success(std::uint64_t now_ms, std::uint64_t took_ms, Json fingerprint);
    void record_failure(std::uint64_t now_ms);

    Json snapshot(std::uint64_t now_ms) const;

private:
    std::optional<std::uint64_t> attempted_at_, compared_at_;
    std::optional<Json> written_fingerprint_;
    std::uint64_t allowed_from_ = 0;
    std::string_view backoff_reason_;
    std::uint32_t failures_ = 0;
};

// What counts as a change while the program is idle.
Json checkpoint_idle_fingerprint(const Json& checkpoint);

}
