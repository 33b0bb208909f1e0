/*
 * Brings an AugmentCatalogStore up to date with the backend. The caller asks is_due and then calls
 * run, which makes one attempt, perhaps a second, and sets the time of the next run. An attempt
 * first asks for the version, and fetches the catalog only if that differs from the store's or
 * can't be told while the store has none. The store is touched only after version and entries have
 * passed their checks, so a failure leaves its list in place.
 */
#include "services/mayhem/catalogue/catalog_refresh.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"

namespace tarnivel::mayhem {

namespace {

constexpr log::Target target{"tarnivel_app_lib::mayhem_ocr::catalog_refresh"};
constexpr Duration pause = 15min, first_retry = 30s;

bool is_json(const backend::Attempt& answer) {
    const std::string header = ascii_lower(find_header(answer.headers, "Content-Type").value_or(""));
    const std::string_view kind = trim(split(header, ';').front());
    // Parameters are cut off and case is ignored, so "Application/JSON; charset=utf-8" passes, as
    // does "application/problem+json". Without the header the answer is refused.
    return kind == "application/json" || kind.ends_with("+json");
}

std::string version_of(const Json& answer) { return std::string(trim(text_of(answer["version_key"]))); }

}

std::expected<Json, CatalogRefresh::Failure> CatalogRefresh::fetch_catalog_json(const Scope& scope,
                                                                                backend::Question question) const {
    // Compares addresses, so the question has to refer to the endpoint object itself. It is worked
    // out here because the question is moved away below.
    const auto failed = [is_manifest = &question.endpoint == &backend::endpoint::catalogue_version](
                            std::string_view reason, bool retryable = true) {
        return std::unexpected(Failure{is_manifest ? "manifest" : "catalog", std::string(reason), retryable});
    };
    question.token = backend::Token::none;
    const backend::Attempt answer = service_.ask_once(scope, std::move(question));
    if (answer.error) {
        const std::string& cause = answer.error->cause();
        // Asking again can't help when the backend doesn't offer this, so it isn't retryable.
        if (cause == backend::not_offered) return failed(cause, false);
        return failed(cause == timed_out ? "transport_timeout" : "connect_failed");
    }
    if (!answer.is_successful())
        return failed("http_status_failed",
                      answer.status == 408 || answer.status == 429 || (answer.status >= 500 && answer.status <= 599));
    std::string_view body = answer.body;
    // Drops a UTF-8 byte order mark, which would hide a leading '<' from the next check.
    if (body.starts_with("\xEF\xBB\xBF")) body.remove_prefix(3);
    // The body is looked at as well, since a page of markup may come under a JSON header.
    if (!is_json(answer) || ascii_trim(body).starts_with('<')) return failed("response_not_json");
    auto document = parse_json(body);
    if (!document) return failed("response_decode_failed");
    return *std::move(document);
}

std::expected<Done, CatalogRefresh::Failure> CatalogRefresh::attempt(const Scope& scope, AugmentCatalogStore& store,
                                                                     bool is_second) const {
    const std::string known = store.version();
    const auto fetch = [&](const backend::Endpoint& endpoint, Duration limit) {
        return fetch_catalog_json(scope, {.endpoint = endpoint,
                                          .query = {{"server", store.is_riot() ? "riot" : "tencent"}},
                                          .limit = limit,
                                          .insists = is_second});
    };
    const auto manifest = fetch(backend::endpoint::catalogue_version, 8s);
    const std::string offered = manifest ? version_of(*manifest) : "";
    // With a known version, a manifest that fails or names none ends the attempt. With nothing
    // known yet, the catalog is fetched all the same, since any valid list adds to the seed.
    if (offered.empty() && !known.empty())
        return std::unexpected(manifest ? Failure{"manifest", "manifest_version_missing"} : manifest.error());
    if (!offered.empty() && offered == known) return {};

    const auto catalog = fetch(backend::endpoint::augment_catalogue, 20s);
    if (!catalog) return std::unexpected(catalog.error());
    std::string version = version_of(*catalog);
    if (version.empty()) return std::unexpected(Failure{"consistency", "catalog_version_empty"});
    // The two answers come from separate requests, so the catalog may have changed in between;
    // this is retryable.
    if (!offered.empty() && offered != version) return std::unexpected(Failure{"consistency", "version_mismatch"});
    const auto entries = validate_catalog_entries(catalog_entries_from_json(*catalog));
    // Not retryable: the run ends here and the next one waits the full pause.
    if (!entries) return std::unexpected(Failure{"validation", entries.error().text(), false});
    store.activate(std::move(version), *entries);
    return {};
}

void CatalogRefresh::run(const Scope& scope, AugmentCatalogStore& store) {
    auto result = attempt(scope, store);
    // Both attempts count as one failure below. The second tells the backend that it insists.
    if (!result && result.error().retryable && scope.sleep(500ms)) result = attempt(scope, store, true);
    const bool retry = !result && result.error().retryable;
    if (!result && result.error().reason != backend::not_offered && !scope.stopping())
        log::warn(target, "mayhem-ocr: catalog refresh did not replace local snapshot",
                  {{"stage", result.error().stage}, {"reason", result.error().reason}});
    // Uses failures_ before it is raised: retryable failures wait 30 s, then 1, 2, 4 and 8
    // minutes. The sixth would give 30 s * 32 = 16 minutes and is capped at 15; the inner min
    // keeps the shift from growing further.
    next_due_ =
        scope.clock().now() + (retry ? std::min<Duration>(first_retry * (1 << std::min(failures_, 5)), pause) : pause);
    // A lasting failure resets the count just as success does, because it already waits the full
    // pause.
    failures_ = retry ? failures_ + 1 : 0;
}

}
