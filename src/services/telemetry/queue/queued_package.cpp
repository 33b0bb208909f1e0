#include "services/telemetry/queue/queued_package.hpp"
#include <algorithm>
#include <limits>
#include "base/core/codecs.hpp"
#include "base/core/json.hpp"
#include "base/core/patterns.hpp"
#include "base/core/record_reader.hpp"

namespace tarnivel::telemetry {

namespace {

constexpr std::uint64_t minute_ms = 60'000, hour_ms = 60 * minute_ms, day_ms = 24 * hour_ms;
constexpr std::uint64_t latest = std::numeric_limits<std::uint64_t>::max();
constexpr std::size_t digest_length = 64;
constexpr int bad_request = 400, conflict = 409, payload_too_large = 413, unprocessable = 422, too_many_requests = 429;

bool is_one_of(int status, std::initializer_list<int> known) { return std::ranges::find(known, status) != known.end(); }

bool is_report_id(std::string_view text) {
    constexpr std::string_view prefix = "GT-";
    return text.starts_with(prefix) && is_lower_hex(text.substr(prefix.size()), 24);
}

// Doubles up to an hour
std::uint64_t pause_after(std::uint32_t attempts) {
    constexpr std::uint32_t most_doublings = 6;
    return std::min(minute_ms << std::min(attempts - 1, most_doublings), hour_ms);
}

}

std::uint64_t queue_max_age_ms(std::string_view channel) { return (channel == "beta" ? 30 : 7) * day_ms; }

bool is_request_id(std::string_view text) {
    static const Pattern uuid("[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}");
    return uuid.matches(text);
}

Result<QueuedPackage> QueuedPackage::read(const Json& record) {
    RecordReader read(record);
    QueuedPackage package;
    package.game_id = read.u64("gameId");
    package.request_id = read.text("requestId");
    package.sha256 = read.text("sha256");
    package.size_bytes = read.u64("sizeBytes");
    package.created_at_ms = read.u64("createdAtMs");
    package.attempts = read.u32("attempts");
    package.next_retry_at_ms = read.u64("nextRetryAtMs");
    package.report_id = read.find_text("reportId");
    package.blocked = read.boolean("blocked");
    if (const auto status = read.find_u64("blockedStatus")) {
        if (*status > std::numeric_limits<std::uint16_t>::max()) read.refuse("blockedStatus");
        package.blocked_status = static_cast<std::uint16_t>(*status);
    }
    TRY(read.result());
    if (!package.is_valid()) return fail("queue_metadata_invalid");
    return package;
}

std::string QueuedPackage::to_text() const {
    return JsonWriter()
        .object()
        .member("gameId", game_id)
        .member("requestId", request_id)
        .member("sha256", sha256)
        .member("sizeBytes", size_bytes)
        .member("createdAtMs", created_at_ms)
        .member("attempts", attempts)
        .member("nextRetryAtMs", next_retry_at_ms)
        .member("reportId", report_id)
        .member("blocked", blocked)
        .member("blockedStatus", blocked_status)
        .end()
        .text();
}

bool QueuedPackage::is_valid() const {
    return game_id != 0 && created_at_ms != 0 && size_bytes >= 1 && size_bytes <= most_package_bytes &&
           is_lower_hex(sha256, digest_length) && is_request_id(request_id) && (!report_id || is_report_id(*report_id));
}

bool QueuedPackage::may_still_be_sent() const {
    if (report_id) return false;
    return !blocked || (blocked_status && is_one_of(*blocked_status, {bad_request, payload_too_large, unprocessable}));
}

bool QueuedPackage::is_younger_than(std::uint64_t age_ms, std::uint64_t now_ms) const {
    return now_ms >= created_at_ms && now_ms - created_at_ms < age_ms;
}

bool QueuedPackage::is_due(std::uint64_t now_ms, std::uint64_t max_age_ms) const {
    return may_still_be_sent() && now_ms >= next_retry_at_ms && is_younger_than(max_age_ms, now_ms);
}

void QueuedPackage::record_failure(std::optional<int> status, std::uint64_t now_ms) {
    if (report_id) return;
    if (attempts != std::numeric_limits<std::uint32_t>::max()) ++attempts;
    blocked = status && is_one_of(*status, {bad_request, conflict, payload_too_large, unprocessable});
    blocked_status = blocked ? std::optional(static_cast<std::uint16_t>(*status)) : std::nullopt;
    // What the service counts by the day can go on with the next one.
    const std::uint64_t pause = status == too_many_requests ? day_ms - now_ms % day_ms : pause_after(attempts);
    next_retry_at_ms = pause > latest - now_ms ? latest : now_ms + pause;
}

bool QueuedPackage::attach_receipt(const Receipt& receipt) {
    if (!is_report_id(receipt.report_id) || receipt.sha256 != sha256 || receipt.size_bytes != size_bytes ||
        (report_id && report_id != receipt.report_id))
        return false;
    report_id = receipt.report_id;
    return true;
}

bool is_admitted(const QueuedPackage& package, std::span<const QueuedPackage> others, std::uint64_t now_ms,
                 std::uint64_t max_age_ms) {
    const auto is_waiting = [&](const QueuedPackage& other) {
        return other.is_pending() && other.is_younger_than(max_age_ms, now_ms);
    };
    const auto is_same = [&](const QueuedPackage& other) {
        return other.game_id == package.game_id || other.request_id == package.request_id;
    };
    return package.is_valid() && is_waiting(package) && std::ranges::none_of(others, is_same) &&
           std::ranges::count_if(others, is_waiting) < static_cast<std::ptrdiff_t>(most_pending);
}

}
