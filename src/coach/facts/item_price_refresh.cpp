/*
 * Gets an item price catalog in the background when the carried one doesn't fit the match.
 * refresh_item_price_catalog decides under the lock whether a request is due and starts a task;
 * the task asks the backend, then the League client, and hands the outcome to State::finish. The
 * generation links the two ends: it rises when the endpoint or the patch changes, so a late answer
 * to an older question is dropped. Readers see only what the cache holds for the current endpoint
 * and patch.
 */
#include "coach/facts/item_price_refresh.hpp"
#include <algorithm>
#include "base/core/hashing.hpp"
#include "base/core/log.hpp"
#include "base/game/patch_version.hpp"
#include "platform/web_view/application.hpp"
#include "services/backend/service.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/lcu/client_http.hpp"
#include "services/settings/runtime_auth.hpp"

namespace tarnivel::coach {

namespace {

constexpr log::Target target{"tarnivel_app_lib::realtime_coach"};
constexpr Duration first_delay = 60s, longest_delay = 600s, between_logs = 60s;

Result<ItemPriceCatalog> ask_service(const CoachServices& services, const Scope& scope, const std::string& version,
                                     std::string_view patch) {
    const auto answer = services.backend.ask_once(scope, {.endpoint = backend::endpoint::item_prices,
                                                          .query = {{"gameVersion", version}},
                                                          .limit = 4s,
                                                          .connect_limit = 2s,
                                                          .addresses = backend::Addresses::of_session});
    if (answer.error) {
        const std::string& cause = answer.error->cause();
        // Passed on unchanged, because fetch knows this cause and logs nothing for it.
        if (cause == backend::not_offered) return std::unexpected(*answer.error);
        return fail(cause == http_failure::too_large ? "catalog_response_too_large" : "backend_unavailable");
    }
    if (answer.status != 200) return fail("unexpected_http_status");
    return parse_item_price_catalog(answer.body, patch);
}

// The League client has the prices of its own version, which is that of the match.
Result<ItemPriceCatalog> ask_client(const CoachServices& services, const Scope& scope, std::string_view patch) {
    auto* http = services.application.managed().find<HttpClient>();
    const auto client = bridge::current_lcu_connection(services.bridge);
    if (!http || !client) return fail("client_unavailable");
    const Json version = TRY(lcu::lcu_get_json(scope, *http, *client, lcu::resource::game_version));
    const Json items = TRY(lcu::lcu_get_json(scope, *http, *client, "/lol-game-data/assets/v1/items.json"));
    Json prices = Json::object();
    for (const Json& item : items.items())
        if (const auto id = item["id"].as_u64(), price = item["priceTotal"].as_u64(); id && price)
            prices.set(std::to_string(*id), *price);
    // The parser recomputes this sum from the prices' text, so it must be taken over the same
    // text, and before the prices are moved into the catalog.
    const std::string checksum = sha256_hex(prices.to_text());
    const Json catalog = Json::object({{"schemaVersion", "item_price_catalog_v1"},
                                       {"version", version},
                                       {"patch", patch},
                                       {"pricesSha256", checksum},
                                       {"prices", std::move(prices)}});
    return parse_item_price_catalog(catalog.to_text(), patch);
}

Result<ItemPriceCatalog> fetch_item_price_catalog(const CoachServices& services, const Scope& scope,
                                                  const std::string& version, std::string_view patch) {
    // The client is asked only after the service failed. If both fail, the service's error is
    // returned, so that is the one which reaches the log.
    auto told = ask_service(services, scope, version, patch);
    if (told || scope.stopping()) return told;
    auto known = ask_client(services, scope.within(4s), patch);
    return known ? std::move(known) : std::move(told);
}

}

void ItemPriceRuntime::State::set_endpoint(std::optional<Endpoint> next) {
    // Refresh and fetch call this each time they get that far, so an unchanged endpoint must leave
    // the generation and the retry delay alone. A change forgets the patch, which makes the next
    // request_patch start over with an attempt due at once.
    if (next == endpoint) return;
    endpoint = std::move(next);
    ++generation;
    requested_patch.reset();
}

void ItemPriceRuntime::State::request_patch(const std::string& patch, TimePoint now) {
    if (requested_patch == patch) return;
    requested_patch = patch;
    retry_delay = first_delay;
    next_attempt_at = now;
    ++generation;
}

ItemPrices ItemPriceRuntime::State::cached(std::string_view patch) const {
    // The cache outlives a change of endpoint, but its entries can't be read without one, nor for
    // a patch other than the requested one.
    if (!endpoint || requested_patch != patch) return {};
    const auto known = cache.find(endpoint->address);
    if (known == cache.end()) return {};
    const auto catalog = known->second.find(patch);
    return catalog == known->second.end() ? nullptr : catalog->second;
}

std::optional<Error> ItemPriceRuntime::State::finish(std::uint64_t of_generation, Result<ItemPriceCatalog> fetched,
                                                     TimePoint now) {
    // An outdated answer changes neither the cache nor the delays, which by now belong to another
    // request.
    if (of_generation != generation || !endpoint || !requested_patch) return {};
    if (fetched) {
        auto catalog = std::make_shared<const ItemPriceCatalog>(std::move(*fetched));
        cache[endpoint->address][catalog->patch] = std::move(catalog);
        return {};
    }
    // The delay is used first and doubled afterwards: failures in a row wait 60, 120, 240, 480 and
    // then 600 seconds.
    next_attempt_at = now + retry_delay;
    retry_delay = std::min(2 * retry_delay, longest_delay);
    // The failure still counts for the delay; only its log entry is held back.
    if (last_failure_logged_at && now - *last_failure_logged_at < between_logs) return {};
    last_failure_logged_at = now;
    return std::move(fetched).error();
}

std::optional<ItemPriceRuntime::Endpoint> ItemPriceRuntime::endpoint_of(const CoachServices& services) {
    if (!settings::is_runtime_authenticated(services.settings)) return {};
    return Endpoint{services.backend.first_address(backend::Addresses::of_session),
                    settings::auth_token_scope_hash(services.settings)};
}

void ItemPriceRuntime::refresh_item_price_catalog(const CoachServices& services, const LiveMatch& match) {
    const auto patch = played_patch(match);
    if (patch && embedded_price_catalog_matches(*patch)) return;
    auto endpoint = endpoint_of(services);
    const TimePoint now = services.bridge.clock().now();
    Request request;
    {
        const auto state = state_.lock();
        // Comes before the check of the patch, so that a sign-out takes effect even while the
        // match's version is unknown.
        state->set_endpoint(std::move(endpoint));
        if (!state->endpoint || !patch) return;
        state->request_patch(*patch, now);
        if (state->in_flight || state->cached(*patch) || now < state->next_attempt_at) return;
        // Set under the same lock as the test above, so two callers can't both start a request.
        // The generation is read after the two calls that may raise it.
        state->in_flight = true;
        request = {state->generation, *patch, match.version};
    }
    // The task keeps references to this runtime and to the services, so both must live until it
    // ends. The request is its own copy.
    services.tasks.start("item prices", [this, &services, request = std::move(request)](Scope& scope) {
        fetch(services, scope, request);
    });
}

void ItemPriceRuntime::fetch(const CoachServices& services, const Scope& scope, const Request& request) {
    // Clears the mark on each way out, also when the task is stopped; otherwise no later request
    // could start. It takes the lock itself, so the block below must have released it by then.
    const AtExit ended([&] { state_.lock()->in_flight = false; });
    auto fetched = fetch_item_price_catalog(services, scope, request.version, request.patch);
    if (scope.stopping()) return;
    // The user may have signed out meanwhile.
    auto endpoint = endpoint_of(services);
    std::optional<Error> failure;
    {
        const auto state = state_.lock();
        // Must come before finish: if the user changed meanwhile, this raises the generation and
        // the answer is dropped.
        state->set_endpoint(std::move(endpoint));
        failure = state->finish(request.generation, std::move(fetched), services.bridge.clock().now());
    }
    if (!failure || failure->cause() == backend::not_offered) return;
    const ItemPrices& bundled = embedded_item_price_catalog();
    log::warn(target, "item price catalog request failed",
              {{"reason", failure->cause()},
               {"game_patch", request.patch},
               {"bundled_patch", bundled ? Json(bundled->patch) : Json()}});
}

ItemPrices ItemPriceRuntime::cached_item_price_catalog(std::string_view patch) const {
    return state_.lock()->cached(patch);
}

// Raises the generation if an endpoint was set, so a running request still ends but its result
// isn't kept.
void ItemPriceRuntime::clear_item_price_catalog_key() { state_.lock()->set_endpoint({}); }

ItemPriceRuntime& item_price_runtime() {
    static ItemPriceRuntime runtime;
    return runtime;
}

}
