/*
 * Checks when item prices are fetched, from where, and for which patch they are kept. A fixture
 * for one patch sets the match's version, scripts the backend or a League client, and moves the
 * clock a second at a time with a refresh in each; the tests then count requests and price a small
 * set of items. The price runtime is shared by the whole process, so the fixture clears its key at
 * the end, while fetched prices stay.
 */
#include "coach/facts/item_price_refresh.hpp"
#include <gmock/gmock.h>
#include "base/core/hashing.hpp"
#include "coach/context/lane_assignment.hpp"
#include "coach/runtime/running_coach.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/lcu/client_http.hpp"
#include "services/settings/release_channel.hpp"

namespace tarnivel::coach {
namespace {

// During a match of a patch whose prices the program doesn't carry. Each test has one of its own, since prices that
// were fetched stay until the program ends.
struct Pricing : RunningCoach {
    explicit Pricing(std::string its_patch) : patch(std::move(its_patch)) {
        client_context.set("lcuRuntime", Json::object({{"gameVersion", patch + ".1"}}));
    }
    ~Pricing() { item_price_runtime().clear_item_price_catalog_key(); }

    std::string address() const {
        return "GET " + settings::candidate_api_bases(Json(), settings).front() + "/api/coach/item-prices";
    }
    Json catalogue() const {
        Json prices = Json::object({{"1001", 300}, {"2003", 50}});
        for (int id = 5000; id < 5100; ++id) prices.set(std::to_string(id), id);
        // Taken over the text of the prices before they are moved into the answer; a price changed
        // after this line would no longer fit the checksum.
        const std::string checksum = sha256_hex(prices.to_text());
        return Json::object({{"schemaVersion", "item_price_catalog_v1"},
                             {"version", patch + ".1"},
                             {"patch", patch},
                             {"pricesSha256", checksum},
                             {"prices", std::move(prices)}});
    }
    void refresh() {
        item_price_runtime().refresh_item_price_catalog(services, read_match_with_lanes(snapshot, client_context));
    }
    // How many requests were made after so many seconds more, with a tick in each
    int after(int seconds) {
        // Tasks are finished after every refresh, so a request of one second is settled before the
        // next. The count returned is the total since the start.
        for (int i = 0; i < seconds; ++i) {
            clock.advance(1s);
            refresh();
            finish_tasks();
        }
        return http.times_seen(address());
    }
    // One item at 300 and three at 50 make 450; no value means that there are no prices for the
    // patch.
    std::optional<std::int64_t> worth() const {
        const std::vector<LiveItem> items{{.id = 1001}, {.id = 2003, .count = 3}};
        return items_worth(item_price_catalog_for_patch(patch), {.items = items});
    }

    // A League client of this version, which knows an item's price as it stands in the shop
    void run_client(std::string_view version) {
        const bridge::LcuConnection client{.password = "p", .protocol = "https", .port = 2999};
        bridge::set_current_lcu_connection(bridge, client);
        application.managed().lend<HttpClient>(http);
        const auto address = [&](std::string_view path) {
            return fmt::format("GET {}{}", lcu::lcu_base_url(client), path);
        };
        Json items = Json::array();
        const Json known = catalogue();
        // The price to be used is the total one; the zero beside it would make the worth 0.
        for (const auto& [id, price] : known["prices"].members())
            items.push(Json::object({{"id", *parse_i64(id)}, {"price", 0}, {"priceTotal", price}}));
        http.answer(address("/lol-game-data/assets/v1/items.json"), items);
        http.answer(address(lcu::resource::game_version), Json(version));
    }

    const std::string patch;
};

TEST(ItemPriceRefresh, AsksLessAndLessOftenUntilThereArePrices) {
    Pricing coach("16.23");
    coach.http.answer(coach.address(), Json(), 503);
    // The first request goes out in the first second, and its failure is followed by a wait of 60
    // seconds, so the second comes at 61. After that failure the wait doubles to 120, and the
    // third brings the prices at 181. With prices at hand, ten more minutes bring no request.
    EXPECT_EQ(coach.after(1), 1);
    EXPECT_EQ(coach.after(59), 1);
    EXPECT_EQ(coach.after(1), 2);
    EXPECT_EQ(coach.worth(), std::nullopt);
    coach.http.answer(coach.address(), coach.catalogue());
    EXPECT_EQ(coach.after(119), 2);
    EXPECT_EQ(coach.after(1), 3);
    EXPECT_EQ(coach.worth(), 450);
    EXPECT_EQ(coach.after(600), 3);
    EXPECT_EQ(coach.log.count("item price catalog request failed reason=unexpected_http_status"), 2);

    const HttpRequest request = coach.http.seen().front();
    EXPECT_THAT(request.url, testing::EndsWith("?gameVersion=16.23.1"));
    EXPECT_EQ(request.headers.front(), std::pair(std::string("Authorization"), std::string("Bearer t")));

    coach.client_context.member("lcuRuntime").set("gameVersion", embedded_item_price_catalog()->version);
    EXPECT_EQ(coach.after(1), 3) << "the program's own prices serve";
}

TEST(ItemPriceRefresh, TheLeagueClientKnowsThePricesOfItsOwnPatch) {
    Pricing coach("16.21");
    coach.http.answer(coach.address(), Json::object({{"error", "not_offered"}}), 404);
    coach.run_client("16.20.612.5");
    coach.after(1);
    EXPECT_EQ(coach.worth(), std::nullopt) << "it is older than the match";
    coach.run_client("16.21.632.9");
    // Sixty seconds, to get past the wait that follows a failed first attempt.
    coach.after(60);
    EXPECT_EQ(coach.worth(), 450);
}

TEST(ItemPriceRefresh, AnAnswerForAnotherUserIsNotKept) {
    Pricing coach("16.22");
    coach.http.hold(coach.address());
    coach.refresh();
    ASSERT_TRUE(coach.http.wait_for(coach.address()));
    // The token changes while the request is on its way, so the answer belongs to the former user
    // and is dropped. The next refresh, a second later, asks again without the wait that follows a
    // failure.
    coach.settings.store_setting_value("authSession", Json::object({{"token", "another"}})).value();
    coach.http.answer(coach.address(), coach.catalogue());
    coach.finish_tasks();
    EXPECT_EQ(coach.worth(), std::nullopt);
    EXPECT_EQ(coach.after(1), 2);
    EXPECT_EQ(coach.worth(), 450);

    item_price_runtime().clear_item_price_catalog_key();
    EXPECT_EQ(coach.worth(), std::nullopt);
    EXPECT_EQ(coach.after(1), 2) << "they are still there when he signs in again";
    EXPECT_EQ(coach.worth(), 450);
}

}
}
