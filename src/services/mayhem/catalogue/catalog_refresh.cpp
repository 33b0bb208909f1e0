#include "services/mayhem/catalogue/catalog_refresh.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"

namespace tarnivel::mayhem {

namespace {

constexpr log::Target target{"tarnivel_app_lib::mayhem_ocr::catalog_refresh"};
constexpr Duration pause = 15min, first_retry = 30s;

bool is_json(const HttpResponse& response) {
    const std::string header = ascii_lower(response.header("Content-Type").value_or(""));
    const std::string_view kind = trim(split(header, ';').front());
    return kind == "application/json" || kind.ends_with("+json");
}

std::string version_of(const Json& answer) { return std::string(trim(text_of(answer["version_key"]))); }

}

std::expected<Json, CatalogRefresh::Failure> CatalogRefresh::fetch_catalog_json(const Scope& scope, bool is_riot,
                                                                                std::string_view stage,
                                                                                Duration limit) const {
    const auto failed = [&](std::string_view reason, bool retryable = true) {
        return std::unexpected(Failure{std::string(stage), std::string(reason), retryable});
    };
    const bool is_manifest = stage == "manifest";
    const auto response = http_.send(
        scope, {.url = fmt::format("{}/api/aram/{}?server={}", api_base_,
                                   is_manifest ? "cache/manifest" : "augments/catalog", is_riot ? "riot" : "tencent"),
                .limits = {.total = limit}});
    if (!response) return failed(response.error().cause() == timed_out ? "transport_timeout" : "connect_failed");
    if (!response->ok())
        return failed("http_status_failed", response->status == 408 || response->status == 429 ||
                                                (response->status >= 500 && response->status <= 599));
    std::string_view body = response->body;
    if (body.starts_with("\xEF\xBB\xBF")) body.remove_prefix(3);
    if (!is_json(*response) || ascii_trim(body).starts_with('<')) return failed("response_not_json");
    auto answer = parse_json(body);
    if (!answer) return failed("response_decode_failed");
    return *std::move(answer);
}

std::expected<void, CatalogRefresh::Failure> CatalogRefresh::attempt(const Scope& scope,
                                                                     AugmentCatalogStore& store) const {
    const std::string known = store.version();
    const auto manifest = fetch_catalog_json(scope, store.is_riot(), "manifest", 8s);
    const std::string offered = manifest ? version_of(*manifest) : "";
    if (offered.empty() && !known.empty())
        return std::unexpected(manifest ? Failure{"manifest", "manifest_version_missing"} : manifest.error());
    if (!offered.empty() && offered == known) return {};

    const auto catalog = fetch_catalog_json(scope, store.is_riot(), "catalog", 20s);
    if (!catalog) return std::unexpected(catalog.error());
    std::string version = version_of(*catalog);
    if (version.empty()) return std::unexpected(Failure{"consistency", "catalog_version_empty"});
    if (!offered.empty() && offered != version) return std::unexpected(Failure{"consistency", "version_mismatch"});
    const auto entries = validate_catalog_entries(catalog_entries_from_json(*catalog));
    if (!entries) return std::unexpected(Failure{"validation", entries.error().text(), false});
    store.activate(std::move(version), *entries);
    return {};
}

void CatalogRefresh::run(const Scope& scope, AugmentCatalogStore& store) {
    auto result = attempt(scope, store);
    if (!result && result.error().retryable && scope.sleep(500ms)) result = attempt(scope, store);
    const bool retry = !result && result.error().retryable;
    if (!result && !scope.stopping())
        log::warn(target, "mayhem-ocr: catalog refresh did not replace local snapshot",
                  {{"stage", result.error().stage}, {"reason", result.error().reason}});
    next_due_ =
        scope.clock().now() + (retry ? std::min<Duration>(first_retry * (1 << std::min(failures_, 5)), pause) : pause);
    failures_ = retry ? failures_ + 1 : 0;
}

}
