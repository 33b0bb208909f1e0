#pragma once
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include "base/core/result.hpp"

namespace tarnivel {
class Json;
}

// A package that waits to be sent, or has been: until it is forgotten, its match isn't packed again.
namespace tarnivel::telemetry {

inline constexpr std::uint64_t most_package_bytes = 128 << 20;
std::uint64_t queue_max_age_ms(std::string_view channel);  // 30 days in the beta, else a week

bool is_request_id(std::string_view text);  // a random UUID as this program writes it

// The service's word that it has a package
struct Receipt {
    std::string report_id, sha256;
    std::uint64_t size_bytes = 0;
};

struct QueuedPackage {
    std::uint64_t game_id = 0;
    std::string request_id;  // names its files, and the package to the service
    std::string sha256;
    std::uint64_t size_bytes = 0, created_at_ms = 0;
    std::uint32_t attempts = 0;  // that failed
    std::uint64_t next_retry_at_ms = 0;
    std::optional<std::string> report_id;  // once the service has it
    bool blocked = false;                  // the service refused it
    std::optional<std::uint16_t> blocked_status;

    static Result<QueuedPackage> read(const Json& record);
    std::string to_text() const;
    bool is_valid() const;

    bool is_pending() const { return !report_id && !blocked; }
    bool may_still_be_sent() const;  // also after a refusal that needn't be the last word
    bool is_younger_than(std::uint64_t age_ms, std::uint64_t now_ms) const;
    bool is_due(std::uint64_t now_ms, std::uint64_t max_age_ms) const;

    void record_failure(std::optional<int> status, std::uint64_t now_ms);
    bool attach_receipt(const Receipt& receipt);  // false when it is for something else
};

// Whether a new one may join the others: three wait at most, and each match has one.
inline constexpr std::size_t most_pending = 3;
bool is_admitted(const QueuedPackage& package, std::span<const QueuedPackage> others, std::uint64_t now_ms,
                 std::uint64_t max_age_ms);

}
