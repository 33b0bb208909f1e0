/*
 * Fetches a signed manifest, finds out whether its version still has to be installed, and
 * downloads, verifies and installs the archive. The configured public key vouches for the
 * manifest, the manifest gives the size and SHA-256 that the download must have, and the archive's
 * own signature is verified before install_component_version gets the file. Requests go through
 * send(), which checks status, origin and length before the body is taken. check() and
 * download_component_archive() both start from find_update(), so they decide by the same rules.
 */
#include "services/updates/component_updater/component_updater.hpp"
#include <algorithm>
#include <limits>
#include <system_error>
#include "base/core/codecs.hpp"
#include "base/core/file_streams.hpp"
#include "base/core/hashing.hpp"
#include "base/core/text.hpp"
#include "platform/system/process_snapshot.hpp"
#include "services/updates/component_updater/origin.hpp"
#include "services/updates/component_updater/signature.hpp"
#include "services/updates/update_events.hpp"

namespace tarnivel::updates {

namespace fs = std::filesystem;

namespace {

// The manifest has an entry for each file of the component, hence 8 MiB against 32 KiB for a
// signature. Both are collected in memory, so they need a bound.
constexpr std::size_t largest_manifest = 8 << 20;
constexpr std::size_t largest_signature = 32 << 10;
// Takes the place of a limit by the client: the receivers below count for themselves and fail with
// their own texts.
constexpr std::size_t no_body_limit = std::numeric_limits<std::size_t>::max();
// A whole download may take as long as the line needs; one that stalls is ended by the idle limit
// instead.
constexpr Duration unlimited = std::chrono::days(7);
constexpr Duration shortest_idle = 60s;

// The texts for the steps of one request, which differ between manifest and archive.
struct RequestTexts {
    const char* failed;
    const char* status;
    const char* left_origin;
    const char* read;
};

// The request keeps a reference to origin, which must therefore outlive the sending. It also
// counts its redirects, so each sending needs a new request.
HttpRequest request_on_origin(const ComponentUpdateConfig& config, const Url& url, const Url& origin) {
    HttpRequest request{
        .url = url.text(), .certificates = config.certificates, .system_proxy = false, .decoded = false};
    request.redirects = std::numeric_limits<int>::max();  // the rule below ends them
    request.allow = [&origin, visited = std::size_t{0}](const Url& next) mutable -> Result<> {
        // The first URL asked about is the request's own and passes. The first redirect then goes
        // to the check with a count of 1, the second with 2, which lets check_component_redirect
        // end a chain.
        const std::size_t before = visited++;
        return before == 0 ? Result<>{} : check_component_redirect(origin, next, before);
    };
    return request;
}

// Sends the request; the head of the answer is checked before anything of its body is taken. A failure before the head
// is one of the request, a later one of reading.
Result<HttpResponse> send(const Scope& scope, HttpClient& http, HttpRequest request, const Url& origin,
                          const RequestTexts& texts,
                          const std::function<Result<>(std::optional<std::uint64_t> length)>& check_length) {
    bool answered = false;
    Result<> refused;  // by a check of ours, whose text stands alone
    request.answered = [&](const HttpResponse& response) -> Result<> {
        answered = true;
        // The outcome is kept here as well as returned, since the client's error for a stopped
        // transfer need not carry our text.
        refused = [&]() -> Result<> {
            if (response.status >= 400) return fail(texts.status);
            // This is the URL that answered in the end, after any redirects, so the origin is
            // checked on the result and not only on each hop.
            const Url last = TRY(in(texts.left_origin, Url::parse(response.url)));
            TRY(in(texts.left_origin, ensure_component_url_origin(last, &origin)));
            const auto length = response.header("Content-Length");
            // An absent or unreadable length is handed on as nothing. The callers let that pass,
            // because they count the bytes that arrive anyway.
            return check_length(length ? parse_u64(*length) : std::nullopt);
        }();
        return refused;
    };
    // The caller's receiver is moved into a wrapper that takes its place, so that an error from it
    // is kept in refused too.
    if (request.receive)
        request.receive = [&, receive = std::move(request.receive)](std::string_view block) {
            return refused = receive(block);
        };
    Result<HttpResponse> response = http.send(scope, std::move(request));
    // Must come before the response is looked at: a refusal of ours makes the sending fail as
    // well, and would be reported as a failed request or read.
    TRY(refused);
    return in(answered ? texts.read : texts.failed, std::move(response));
}

Result<std::string> fetch_component_bytes(const Scope& scope, HttpClient& http, const ComponentUpdateConfig& config,
                                          const Url& url, const Url& origin, std::size_t limit) {
    static constexpr RequestTexts texts{.failed = "component request failed",
                                        .status = "component request returned an error status",
                                        .left_origin = "component response left the configured update origin",
                                        .read = "read component response"};
    const auto too_large = [] { return fail("component response exceeds size limit"); };
    std::string body;
    HttpRequest request = request_on_origin(config, url, origin);
    request.headers = {{"Cache-Control", "no-cache"}};
    request.limits = {.connect = config.timeout, .total = config.timeout, .body = no_body_limit};
    request.receive = [&](std::string_view block) -> Result<> {
        // body never grows past limit, so the subtraction cannot wrap, while a sum could. With a
        // limit of 32768 and 32000 bytes held, a block of 768 still fits and one of 769 fails.
        if (block.size() > limit - body.size()) return too_large();
        body += block;
        return {};
    };
    // A declared length above the limit fails before any of the body is taken; an absent one
    // counts as 0 and is left to the receiver.
    TRY(send(scope, http, std::move(request), origin, texts, [&](std::optional<std::uint64_t> length) -> Result<> {
        return length.value_or(0) > limit ? too_large() : Result<>{};
    }));
    return body;
}

}

Result<ComponentManifest> fetch_component_manifest(const Scope& scope, HttpClient& http,
                                                   const ComponentUpdateConfig& config) {
    const Url url = TRY(in("component endpoint URL", Url::parse(config.manifest_url)));
    TRY(ensure_component_url_origin(url));
    const Url signature_url = TRY(in("component manifest signature URL", Url::parse(url.text() + ".sig")));
    const std::string manifest = TRY(fetch_component_bytes(scope, http, config, url, url, largest_manifest));
    // The manifest's URL is the origin here too, so the signature has to come from the same place.
    const std::string signature =
        TRY(fetch_component_bytes(scope, http, config, signature_url, url, largest_signature));
    if (!is_utf8(signature)) return fail("component manifest signature is not UTF-8");
    // Verified over the bytes as received and before they are parsed, so read_component_manifest
    // gets nothing that the key has not signed.
    TRY(in("verify component manifest signature",
           verify_component_manifest_signature(config.public_key, signature, manifest)));
    return in("parse component manifest", read_component_manifest(manifest));
}

Result<std::optional<ComponentManifest>> ComponentUpdater::find_update(const Scope& scope) {
    if (!config_) return std::nullopt;
    ComponentManifest manifest = TRY(fetch_component_manifest(scope, http_, *config_));
    TRY(validate_component_manifest(manifest, *config_, program_version_));
    if (!TRY(check_installed_component(places_, manifest))) return std::nullopt;
    return manifest;
}

Result<std::optional<Json>> ComponentUpdater::check(const Scope& scope) {
    const auto manifest = TRY(find_update(scope));
    if (!manifest) return std::nullopt;
    return check_component_update(*manifest, program_version_);
}

Result<std::optional<ComponentInstallResult>> ComponentUpdater::download_component_archive(const Scope& scope,
                                                                                           const Progress& progress) {
    // Taken before the lookup. If it came after, a call that had waited would still hold the old
    // answer and download what the run before it has just installed.
    const Semaphore::Permit running = TRY(one_run_.acquire(scope));
    const auto manifest = TRY(find_update(scope));
    if (!manifest) return std::nullopt;
    TRY(check_component_disk_space(*manifest, available_disk_space(places_.root)));

    const fs::path folder = places_.root / "downloads";
    std::error_code error;
    fs::create_directories(folder, error);
    if (error) return std::unexpected(Error(error.message()).in("create component download directory"));
    // Process id and time keep the files of two running programs apart, which the semaphore cannot
    // do, as it works within one updater.
    const fs::path staging =
        folder / fmt::format("{}-{}-{}.zip.part", component_id, own_process_id(), scope.clock().unix_ms());
    // Runs after a success too, since the installation leaves the archive where it is. A failure
    // to remove it is ignored.
    const AtExit remove_staging([&] { fs::remove(staging, error); });
    TRY(download(scope, *manifest, staging, progress));
    TRY(in("verify component archive signature",
           verify_component_archive_signature(config_->public_key, manifest->archive.signature, staging)));
    return TRY(install_component_version(places_.root, staging, *manifest, scope.clock()));
}

Result<> ComponentUpdater::download(const Scope& scope, const ComponentManifest& manifest, const fs::path& staging,
                                    const Progress& progress) {
    static constexpr RequestTexts texts{.failed = "component archive request failed",
                                        .status = "component archive returned an error status",
                                        .left_origin = "component archive response left the configured update origin",
                                        .read = "read component archive"};
    const Url url = TRY(in("component archive URL", Url::parse(manifest.archive.url)));
    const Url origin = TRY(in("component endpoint URL", Url::parse(config_->manifest_url)));
    HttpRequest request = request_on_origin(*config_, url, origin);
    // With the default timeout of 30 s the idle limit is 60 s; a longer configured timeout raises
    // it.
    request.limits = {.connect = config_->timeout,
                      .total = unlimited,
                      .idle = std::max(config_->timeout, shortest_idle),
                      .body = no_body_limit};

    // Stays empty until the head of the answer has been accepted, so an error status or a wrong
    // length creates no file. The receiver can use it without a check because send() has the head
    // judged before the body.
    std::optional<FileWriter> file;
    Hasher hasher(Digest::sha256);
    std::uint64_t received = 0;
    const auto create_file = [&]() -> Result<> {
        file = TRY(
            in("create component archive staging file", FileWriter::create(staging, FileWriter::Existing::replace)));
        return {};
    };
    request.receive = [&](std::string_view block) -> Result<> {
        received += block.size();
        // Tested before writing, so the file does not grow past the signed size, whatever length
        // was declared.
        if (received > manifest.archive.size) return fail("component archive exceeds signed size");
        TRY(in("write component archive", file->write(block)));
        // Hashed as it is written, which spares reading the whole archive again for the digest.
        hasher.add(block);
        progress(component_download_status(manifest, program_version_, received));
        return {};
    };
    TRY(send(scope, http_, std::move(request), origin, texts, [&](std::optional<std::uint64_t> length) -> Result<> {
        if (length && *length != manifest.archive.size) return fail("component archive content length mismatch");
        return create_file();
    }));

    TRY(in("sync component archive", file->flush_to_disk()));
    // The receiver stops only a body that is too long; one that ended early shows here.
    if (received != manifest.archive.size) return fail("component archive size mismatch");
    if (!ascii_equal(to_hex(hasher.finish()), manifest.archive.sha256))
        return fail("component archive SHA-256 mismatch");
    return {};
}

}
