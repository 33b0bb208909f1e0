#include "services/updates/offered_update.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/versions.hpp"
#include "platform/system/runtime_env.hpp"

namespace tarnivel::updates {

namespace {
constexpr int most_redirects = 5;
constexpr std::size_t largest_manifest = 1 << 20;
}

Json OfferedUpdate::summary() const {
    return Json::object({{"currentVersion", program_version}, {"version", version}, {"date", date}, {"body", notes}});
}

Result<> check_update_address(const Url& url) {
    if (url.keeps_secrets()) return {};
    return fail("updates come over HTTPS alone");
}

Result<std::optional<OfferedUpdate>> look_for_update(const Scope& scope, HttpClient& http,
                                                     const UpdaterConfig& config) {
    HttpRequest request{.url = config.manifest_url, .headers = {{"Accept", "application/json"}}};
    request.limits = {.connect = config.timeout, .total = config.timeout, .body = largest_manifest};
    request.redirects = most_redirects;
    request.allow = check_update_address;
    const HttpResponse answer = TRY(http.send(scope, std::move(request)));
    if (answer.status == 204) return std::nullopt;
    if (!answer.ok()) return fail(fmt::format("status {}", answer.status));

    const Json manifest = TRY(in("release manifest", parse_json(answer.body)));
    const std::string_view version = trim(text_of(manifest["version"]));
    if (!SemanticVersion::parse(version)) return fail("release manifest names no version");
    if (!is_newer_version(program_version, version)) return std::nullopt;
    const Json& platform = manifest["platforms"]["windows-x86_64"];
    const Url installer = TRY(in("address of the installer", Url::parse(text_of(platform["url"]))));
    TRY(check_update_address(installer));
    const auto text_or_null = [](const Json& value) { return value.is_text() ? value : Json(); };
    return OfferedUpdate{.version = std::string(version),
                         .date = text_or_null(manifest["published_at"]),
                         .notes = text_or_null(manifest["notes"]),
                         .manifest = manifest,
                         .installer = installer,
                         .signature = std::string(text_of(platform["signature"]))};
}

bool is_newer_version(std::string_view running, std::string_view other) {
    const auto older = SemanticVersion::parse(trim(running)), newer = SemanticVersion::parse(trim(other));
    return older && newer && *newer > *older;
}

}
