#include "services/updates/pending_update.hpp"
#include "base/core/atomic_file.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "platform/system/runtime_env.hpp"
#include "services/updates/desktop_update_delta.hpp"

namespace tarnivel::updates {

namespace {

constexpr log::Target target{"tarnivel_app_lib::commands::app"};

void remove_file(const fs::path& path) {
    std::error_code failed;
    fs::remove(path, failed);
    if (failed)
        log::debug(target, "pending update cleanup failed", {{"path", path.string()}, {"err", failed.message()}});
}

}

Result<> PendingUpdate::stage(std::string_view installer, const OfferedUpdate& update,
                              const UpdaterConfig& config) const {
    // Until the new record stands there, no installer has one.
    remove_file(record_file());
    const WriteOptions options{.only_owner = true, .temporary_name = "Tarnivel-Update-Setup.exe.tmp"};
    if (auto written = replace_file(this->installer(), installer, options); !written) {
        const auto left = available_disk_space(folder_);
        if (!left || *left >= installer.size()) return written;
        for (const char* name : {"installer.json", "installer.exe", "installer.json.tmp"}) remove_file(base_ / name);
        TRY(replace_file(this->installer(), installer, options));
    }

    Json record = update.summary();
    record.set("schemaVersion", "pending_desktop_update_v1");
    record.set("channel", config.channel);
    record.set("source", config.source);
    record.set("packageFile", this->installer().filename().string());
    record.set("packageBytes", installer.size());
    record.set("preparedAtMs", system_clock().unix_ms_u64());
    record.set("update", update.summary());
    return replace_json(record_file(), record, {.temporary_name = "latest.json.tmp"});
}

std::optional<PendingUpdate::Record> PendingUpdate::read() const {
    auto document = read_json(record_file());
    if (!document) return {};
    const Json& named = document->contains("version") ? (*document)["version"] : (*document)["update"]["version"];
    Record record{.version = std::string(trim(text_of(named)))};
    record.document = *std::move(document);
    return record;
}

bool PendingUpdate::is_whole(const Record& record) const {
    std::error_code failed;
    if (fs::symlink_status(installer(), failed).type() != fs::file_type::regular) return false;
    const std::uint64_t size = fs::file_size(installer(), failed);
    const Json* expected = record.document.find("packageBytes");
    return !failed && size > 0 && (!expected || expected->as_u64() == size);
}

std::optional<PendingUpdate::Record> PendingUpdate::find() const {
    auto record = read();
    if (!record || !is_newer_version(program_version, record->version) || !is_whole(*record)) return {};
    return record;
}

void PendingUpdate::tidy() const {
    if (find()) return;
    if (const auto record = read(); record && record->version == program_version && is_whole(*record))
        if (auto kept = store_update_base(base_, installer(), record->document, program_version); !kept)
            log::debug(target, "previous client installer base was not retained", {{"error", kept.error().text()}});
    clear();
}

void PendingUpdate::clear() const {
    remove_file(record_file());
    remove_file(installer());
}

}
