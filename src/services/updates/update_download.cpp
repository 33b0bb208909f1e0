#include "services/updates/update_download.hpp"
#include "base/core/log.hpp"
#include "base/core/text.hpp"
#include "platform/system/runtime_env.hpp"
#include "services/updates/desktop_update_delta.hpp"

namespace tarnivel::updates {

namespace {

constexpr log::Target target{"tarnivel_app_lib::commands::app"}, startup{"commands/app/startup"};
constexpr Duration unlimited = std::chrono::days(7);
constexpr int most_redirects = 5, attempts = 3;

Json downloading(const OfferedUpdate& update, const UpdaterConfig& config) {
    return Json::object({{"type", "downloading"},
                         {"message", "Downloading update"},
                         {"currentVersion", program_version},
                         {"version", update.version},
                         {"channel", config.channel},
                         {"source", config.source}});
}

}

// Told for the first piece, and then for every 512 KiB.
struct UpdateDownload::Progress {
    UpdateHost& host;
    UpdateHost::Progress shown;
    Json status;
    std::uint64_t last_told = 0;

    void add(std::size_t bytes) {
        constexpr std::uint64_t step = 512 << 10;
        shown.downloaded += bytes;
        if (last_told > 0 && shown.downloaded - last_told < step) return;
        last_told = shown.downloaded;
        host.show(shown);
        status.set("downloaded", shown.downloaded);
        status.set("contentLength", shown.content_length);
        host.tell_pages(status);
    }
};

Result<std::string> UpdateDownload::run(const Scope& scope, const OfferedUpdate& update,
                                        const UpdaterConfig& config) const {
    using enum UpdateJournal::Stage;
    const UntilMatch work(scope, parts_.tasks, [this]() -> Result<> {
        if (parts_.host.is_match_running()) return fail(std::string(during_match));
        return parts_.host.is_leaving() ? fail("launcher_exit_requested") : Result<>();
    });
    const auto fetched = [&]() -> Result<std::string> {
        TRY(work.check());
        auto installer = fetch(work.scope(), update, config);
        TRY(work.check());
        return installer;
    }();
    if (!fetched) {
        const bool is_deferred = fetched.error().cause() == during_match;
        parts_.journal.record(download, is_deferred ? during_match : "updater_download_failed", update.version);
        return fetched;
    }
    if (auto staged = parts_.pending.stage(*fetched, update, config); !staged) {
        parts_.journal.record(download, not_prepared, update.version);
        return std::unexpected(std::move(staged).error().in(std::string(not_prepared)));
    }
    log::info(target, "runtime updater staged verified installer",
              {{"version", update.version}, {"package_path", parts_.pending.installer().string()}});
    parts_.journal.record(download, "ok", update.version);
    return fetched;
}

Result<std::string> UpdateDownload::fetch(const Scope& scope, const OfferedUpdate& update,
                                          const UpdaterConfig& config) const {
    parts_.host.tell_pages(downloading(update, config));
    auto patched = fetch_by_patch(scope, update, config);
    if (patched && *patched) return **std::move(patched);
    if (!patched) {
        TRY(scope.check());
        log::warn(target, "runtime updater delta failed; downloading full installer",
                  {{"error", patched.error().text()}});
    }
    return fetch_whole(scope, update, config);
}

Result<std::optional<std::string>> UpdateDownload::fetch_by_patch(const Scope& scope, const OfferedUpdate& update,
                                                                  const UpdaterConfig& config) const {
    const DeltaUpdateContext context{.manifest = update.manifest,
                                     .channel = config.channel,
                                     .current_version = std::string(program_version),
                                     .target_version = update.version,
                                     .installer_url = update.installer,
                                     .installer_signature = update.signature,
                                     .public_key = config.public_key,
                                     .update_base_dir = parts_.pending.base_folder()};
    const auto delta = TRY(parse_delta_manifest(context));
    if (!delta) return std::nullopt;
    const auto base = TRY(load_update_base(context, *delta));
    if (!base) return std::nullopt;

    Progress progress{
        .host = parts_.host,
        .shown = {.step = UpdateHost::Step::delta, .version = update.version, .content_length = delta->patch_size},
        .status = downloading(update, config)};
    HttpRequest request{.url = delta->patch_url};
    request.limits = {.connect = 15s, .total = 300s};
    request.answered = [&](const HttpResponse& answer) -> Result<> {
        if (answer.status != 200) return fail("delta server did not return a complete patch");
        const auto length = answer.header("Content-Length");
        if (length && parse_u64(*length) != delta->patch_size) return fail("delta content length mismatch");
        return {};
    };
    const std::string patch = TRY(receive(scope, std::move(request), delta->patch_size, progress));
    return TRY(rebuild_delta_installer(context, *delta, *base, patch));
}

Result<std::string> UpdateDownload::fetch_whole(const Scope& scope, const OfferedUpdate& update,
                                                const UpdaterConfig& config) const {
    Progress progress{.host = parts_.host,
                      .shown = {.step = UpdateHost::Step::full, .version = update.version},
                      .status = downloading(update, config)};
    parts_.host.show(progress.shown);

    HttpRequest request{.url = update.installer.text(), .headers = {{"Accept", "application/octet-stream"}}};
    request.limits = {.connect = config.timeout, .total = unlimited, .idle = config.timeout};
    request.redirects = most_redirects;
    request.allow = check_update_address;
    request.answered = [&](const HttpResponse& answer) -> Result<> {
        if (!answer.ok()) return fail(fmt::format("Download request failed with status: {}", answer.status));
        if (const auto length = answer.header("Content-Length")) progress.shown.content_length = parse_u64(*length);
        return {};
    };
    auto installer = receive(scope, std::move(request), largest_installer, progress);
    if (!installer && installer.error().cause() == http_failure::timeout) {
        TRY(scope.check());
        return fail("update_download_idle_timeout");
    }
    if (!installer) return installer;
    log::info(target, "runtime updater full download finished", {{"bytes", installer->size()}});
    TRY(verify_installer(*installer, update.signature, config.public_key, update.version));
    return installer;
}

Result<std::string> UpdateDownload::receive(const Scope& scope, HttpRequest request, std::uint64_t most_bytes,
                                            Progress& progress) const {
    std::string body;
    request.decoded = false;
    request.limits.body = most_bytes;
    request.receive = [&](std::string_view piece) -> Result<> {
        if (piece.size() > most_bytes - body.size()) return fail("update download exceeds its size");
        progress.add(piece.size());
        body += piece;
        return {};
    };
    TRY(parts_.http.send(scope, std::move(request)));
    return body;
}

Result<std::string> UpdateDownload::run_with_attempts(const Scope& scope, const OfferedUpdate& update,
                                                      const UpdaterConfig& config) const {
    for (;;) {
        std::string_view reason = "network";
        for (int attempt = 0; attempt < attempts; ++attempt) {
            auto installer = run(scope, update, config);
            if (installer || installer.error().cause() == during_match || parts_.host.is_leaving()) return installer;
            TRY(scope.check());
            const std::string error = installer.error().text();
            if (error.starts_with(not_prepared) || ascii_lower(error).contains("signature")) reason = "package";
            log::warn(startup, "launcher: download attempt failed", {{"attempt", attempt}, {"error", error}});
        }
        if (!parts_.host.wait_for_retry(scope, reason)) return fail("launcher_download_abandoned");
    }
}

}
