#pragma once
#include <filesystem>
#include <functional>
#include <string>
#include <string_view>
#include <vector>
#include "services/telemetry/queue/queued_package.hpp"

namespace tarnivel::telemetry {

// Where telemetry keeps what it has collected: always below the program's own folder, wherever recordings go, so that
// it is found again when the player wants it gone.
Result<std::filesystem::path> collected_data_folder();

// The packages of one player that wait to be sent: for each a ZIP and a record of it. Any number of these may be open
// at once; their operations follow one another. What somebody else has damaged or put there is never read, and goes.
class TelemetryQueue {
public:
    // Makes the folder. Fails where a link stands in its place.
    static Result<TelemetryQueue> open(const std::filesystem::path& data_folder, std::string_view user,
                                       std::string_view channel);

    Result<std::vector<QueuedPackage>> list() const;  // the oldest first
    Result<QueuedPackage> enqueue(std::uint64_t game_id, std::string_view content, std::uint64_t now_ms) const;

    struct Due {
        QueuedPackage package;
        std::string content;
    };
    Result<std::optional<Due>> next_due(std::uint64_t now_ms) const;
    Result<> record_failure(std::string_view request_id, std::optional<int> status, std::uint64_t now_ms) const;
    Result<> record_receipt(std::string_view request_id, const Receipt& receipt) const;

    Result<> prune(std::uint64_t now_ms) const;  // what is too old or belongs to nothing
    Result<> clear() const;

private:
    struct Content;

    TelemetryQueue(std::filesystem::path folder, std::uint64_t max_age_ms)
        : folder_(std::move(folder)), max_age_ms_(max_age_ms) {}
    Result<Content> look() const;
    Result<std::vector<QueuedPackage>> packages() const;
    std::filesystem::path record_of(std::string_view request_id) const;
    std::filesystem::path archive_of(std::string_view request_id) const;
    Result<> remove(std::string_view request_id) const;
    Result<> change(std::string_view request_id, const std::function<Result<>(QueuedPackage&)>& change) const;

    std::filesystem::path folder_;
    std::uint64_t max_age_ms_;
};

}
