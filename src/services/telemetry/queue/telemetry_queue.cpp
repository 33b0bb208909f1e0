#include "services/telemetry/queue/telemetry_queue.hpp"
#include <algorithm>
#include <mutex>
#include <tuple>
#include "base/core/atomic_file.hpp"
#include "base/core/data_folder.hpp"
#include "base/core/hashing.hpp"
#include "platform/system/runtime_env.hpp"
#include "services/recording/files/safe_files.hpp"
#include "services/settings/account_identity.hpp"
#include "services/telemetry/consent/preference_store.hpp"

namespace tarnivel::telemetry {

namespace {

constexpr std::string_view record_end = ".json", archive_end = ".zip";

std::mutex& queue_lock() {
    static std::mutex lock;
    return lock;
}

// A missing file is fine.
Result<> remove_file(const fs::path& file) {
    std::error_code error;
    fs::remove(file, error);
    if (error) return fail(error.message());
    return {};
}

Result<QueuedPackage> read_record(const fs::path& file) {
    constexpr std::size_t longest_record = 4096;
    if (!recording::is_plain_file(file)) return fail("queue_file_invalid");
    QueuedPackage package = TRY(QueuedPackage::read(TRY(parse_json(TRY(read_file(file, longest_record))))));
    if (file.stem() != package.request_id) return fail("queue_metadata_invalid");
    return package;
}

Result<> make_real_folder(const fs::path& folder) {
    if (recording::is_link(folder)) return fail("queue_link_invalid");
    return make_private(folder);
}

}

struct TelemetryQueue::Content {
    std::vector<QueuedPackage> packages;
    std::vector<fs::path> strays;  // files that are neither a readable record nor the archive of one
};

Result<fs::path> collected_data_folder() {
    fs::path folder = TRY(app_data_dir())
    / "data";
    std::error_code error;
    fs::create_directories(folder, error);
    if (error) return fail(error.message());
    return folder;
}

Result<TelemetryQueue> TelemetryQueue::open(const fs::path& data_folder, std::string_view user,
                                            std::string_view channel) {
    if (!is_telemetry_user(user)) return fail("queue_scope_invalid");
    const fs::path queues = data_folder / "game-telemetry-queue";
    fs::path folder = queues / user.substr(settings::signed_in_scope.size());
    TRY(make_real_folder(queues));
    TRY(make_real_folder(folder));
    return TelemetryQueue(std::move(folder), queue_max_age_ms(channel));
}

fs::path TelemetryQueue::record_of(std::string_view request_id) const {
    return folder_ / fmt::format("{}{}", request_id, record_end);
}
fs::path TelemetryQueue::archive_of(std::string_view request_id) const {
    return folder_ / fmt::format("{}{}", request_id, archive_end);
}

Result<TelemetryQueue::Content> TelemetryQueue::look() const {
    if (recording::is_link(folder_)) return fail("queue_link_invalid");
    Content content;
    std::error_code error;
    for (fs::directory_iterator entry(folder_, error), end; !error && entry != end; entry.increment(error)) {
        const fs::path& file = entry->path();
        auto package = file.extension() == record_end ? read_record(file) : fail("no record");
        if (package)
            content.packages.push_back(*std::move(package));
        else if (!entry->is_directory() || entry->is_symlink())
            content.strays.push_back(file);
    }
    if (error) return fail(error.message());
    std::ranges::sort(content.packages, {},
                      [](const QueuedPackage& one) { return std::tuple(one.created_at_ms, one.game_id); });
    std::erase_if(content.strays, [&](const fs::path& file) {
        return file.extension() == archive_end &&
               std::ranges::find(content.packages, file.stem().string(), &QueuedPackage::request_id) !=
                   content.packages.end();
    });
    return content;
}

Result<std::vector<QueuedPackage>> TelemetryQueue::packages() const {
    return TRY(look())
    .packages;
}

Result<std::vector<QueuedPackage>> TelemetryQueue::list() const {
    const std::lock_guard lock(queue_lock());
    return packages();
}

// The record comes last: a package without one counts for nothing and is cleaned up.
Result<QueuedPackage> TelemetryQueue::enqueue(std::uint64_t game_id, std::string_view content,
                                              std::uint64_t now_ms) const {
    QueuedPackage package{.game_id = game_id,
                          .request_id = random_uuid(),
                          .sha256 = sha256_hex(content),
                          .size_bytes = content.size(),
                          .created_at_ms = now_ms,
                          .next_retry_at_ms = now_ms};
    const std::lock_guard lock(queue_lock());
    if (!is_admitted(package, TRY(packages()), now_ms, max_age_ms_)) return fail("queue_admission_denied");
    const WriteOptions options{.only_owner = true};
    TRY(create_file(archive_of(package.request_id), content, options));
    if (const auto written = create_file(record_of(package.request_id), package.to_text(), options); !written) {
        static_cast<void>(remove_file(archive_of(package.request_id)));
        return std::unexpected(written.error());
    }
    return package;
}

Result<std::optional<TelemetryQueue::Due>> TelemetryQueue::next_due(std::uint64_t now_ms) const {
    const std::lock_guard lock(queue_lock());
    for (QueuedPackage& package : TRY(packages())) {
        if (!package.is_due(now_ms, max_age_ms_)) continue;
        const fs::path archive = archive_of(package.request_id);
        auto content =
            recording::is_plain_file(archive) ? read_file(archive, package.size_bytes) : fail("queue_package_invalid");
        if (content && content->size() == package.size_bytes && sha256_hex(*content) == package.sha256)
            return Due{std::move(package), *std::move(content)};
        // Its match will be packed again.
        TRY(remove(package.request_id));
    }
    return std::nullopt;
}

Result<> TelemetryQueue::change(std::string_view request_id,
                                const std::function<Result<>(QueuedPackage&)>& change) const {
    const std::lock_guard lock(queue_lock());
    auto package = read_record(record_of(request_id));
    if (!package) return fail("queue_not_found");
    TRY(change(*package));
    return replace_file(record_of(request_id), package->to_text(), {.only_owner = true, .make_folders = false});
}

Result<> TelemetryQueue::record_failure(std::string_view request_id, std::optional<int> status,
                                        std::uint64_t now_ms) const {
    return change(request_id, [&](QueuedPackage& package) -> Result<> {
        package.record_failure(status, now_ms);
        return {};
    });
}

Result<> TelemetryQueue::record_receipt(std::string_view request_id, const Receipt& receipt) const {
    return change(request_id, [&](QueuedPackage& package) -> Result<> {
        if (!package.attach_receipt(receipt)) return fail("queue_receipt_invalid");
        return {};
    });
}

// The archive goes first: without it, its record still says that the match needn't be packed again.
Result<> TelemetryQueue::remove(std::string_view request_id) const {
    TRY(remove_file(archive_of(request_id)));
    return remove_file(record_of(request_id));
}

Result<> TelemetryQueue::prune(std::uint64_t now_ms) const {
    constexpr std::uint64_t week_ms = 604'800'000;
    const std::lock_guard lock(queue_lock());
    const Content content = TRY(look());
    for (const fs::path& stray : content.strays) TRY(remove_file(stray));
    for (const QueuedPackage& package : content.packages) {
        if (now_ms < package.created_at_ms) continue;
        const bool is_week_old = !package.is_younger_than(week_ms, now_ms);
        const bool is_refused = package.blocked && package.may_still_be_sent();
        if (!package.is_younger_than(max_age_ms_, now_ms) || (is_refused && is_week_old))
            TRY(remove(package.request_id));
        else if (is_week_old && !package.may_still_be_sent())
            TRY(remove_file(archive_of(package.request_id)));
    }
    return {};
}

Result<> TelemetryQueue::clear() const {
    const std::lock_guard lock(queue_lock());
    const Content content = TRY(look());
    for (const fs::path& stray : content.strays) TRY(remove_file(stray));
    for (const QueuedPackage& package : content.packages) TRY(remove(package.request_id));
    return {};
}

}
