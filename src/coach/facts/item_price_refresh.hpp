#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/async.hpp"
#include "coach/context/tick_view.hpp"
#include "coach/facts/item_prices.hpp"

namespace tarnivel::coach {

// Fetches the prices of a version of the game that the program doesn't carry, for the signed-in user. A failure is
// tried again after a minute, then after twice as long each time, up to ten minutes.
class ItemPriceRuntime {
public:
    void refresh_item_price_catalog(const CoachServices& services, const LiveMatch& match);
    ItemPrices cached_item_price_catalog(std::string_view patch) const;  // of the running match alone
    void clear_item_price_catalog_key();  // nobody is signed in: what is on its way isn't kept

private:
    struct Endpoint {
        std::string address, user;
        bool operator==(const Endpoint&) const = default;
    };
    struct Request {
        std::uint64_t generation = 0;
        std::string patch, version;
    };
    struct State {
        std::optional<Endpoint> endpoint;
        std::optional<std::string> requested_patch;
        Duration retry_delay{};
        TimePoint next_attempt_at;
        std::optional<TimePoint> last_failure_logged_at;
        std::map<std::string, std::map<std::string, ItemPrices, std::less<>>> cache;  // by address and patch
        std::uint64_t generation = 0;  // what belongs to an older one is dropped
        bool in_flight = false;

        void set_endpoint(std::optional<Endpoint> next);
        void request_patch(const std::string& patch, TimePoint now);
        ItemPrices cached(std::string_view patch) const;
        // The failure, when it is to be logged
        std::optional<Error> finish(std::uint64_t of_generation, Result<ItemPriceCatalog> fetched, TimePoint now);
    };

    static std::optional<Endpoint> endpoint_of(const CoachServices& services);  // none while nobody is signed in
    void fetch(const CoachServices& services, const Scope& scope, const Request& request);

    Guarded<State> state_;
};

// The program's only one, since prices are read where nothing else of the coach is known
ItemPriceRuntime& item_price_runtime();

}
