/*
 * Checks how an item or rune number becomes the address of its picture, by way of the lists that
 * the client serves. The fixture scripts three lists for one client, and icon() asks for one
 * picture and keeps only the file's name, or the error's text. The lists are remembered between
 * calls, so the tests count requests and change the client or its answers midway.
 */
#include "services/overlays/assets/client_icons.hpp"
#include <gtest/gtest.h>
#include "services/lcu/client_http.hpp"
#include "support/net/scripted_http.hpp"
#include "support/parsed.hpp"

namespace tarnivel::overlays {
namespace {

struct ClientIconsTest : testing::Test {
    ClientIconsTest() {
        answer("items", R"([{"id":3071,"iconPath":"/lol-game-data/assets/ASSETS/Items/Icons2D/3071 Cleaver.png"}])");
        answer("perks",
               R"([{"id":8010,"iconPath":"/lol-game-data/assets/v1/perk-images/Styles/Precision/Conqueror.png"}])");
        answer("perkstyles",
               R"({"styles":[{"id":8400,"iconPath":"/lol-game-data/assets/v1/perk-images/Styles/7204_Resolve.png"}]})");
    }
    // Built from the present client, so after a change of its port the lists have to be scripted
    // anew.
    std::string address(std::string_view list) const {
        return fmt::format("GET {}/lol-game-data/assets/v1/{}.json", lcu::lcu_base_url(client), list);
    }
    void answer(std::string_view list, std::string_view entries) { http.answer(address(list), parsed(entries)); }
    // The file, or why there is none
    std::string icon(std::string_view request) {
        const auto found = icons.resolve_game_icon(Scope(), http, client, parsed(request));
        if (!found) return found.error().text();
        const std::string_view url = (*found)["localUrl"].as_text().value();
        // An unknown picture has an empty address. Then rfind finds no slash, and adding 1 to its
        // result wraps to 0, which leaves the text empty.
        return std::string(url.substr(url.rfind('/') + 1));
    }

    bridge::LcuConnection client{.password = "s", .protocol = "https", .port = 50123};
    test::ScriptedHttp http;
    ClientIcons icons;
};

TEST_F(ClientIconsTest, EachClientIsAskedOnceForEachKind) {
    EXPECT_EQ(icon(R"({"kind":"item","id":3071})"), "3071%20Cleaver.png");
    // A number that isn't in the list gives no error and no second request, as the count below
    // shows.
    EXPECT_EQ(icon(R"({"kind":"item","id":1001})"), "");
    EXPECT_EQ(icon(R"({"kind":"rune","id":8010})"), "Conqueror.png");
    // Runes are looked up in two lists: 8400 stands only among the styles.
    EXPECT_EQ(icon(R"({"kind":"rune","id":8400})"), "7204_Resolve.png");
    EXPECT_EQ(http.times_seen(address("items")), 1);

    client.port = 50124;  // another one, perhaps of another version
    // The new client doesn't have the item. An address here would mean that the list of the former
    // client was still used.
    answer("items", "[]");
    EXPECT_EQ(icon(R"({"kind":"item","id":3071})"), "");
}

TEST_F(ClientIconsTest, WhatCannotBeReadIsAskedForAgain) {
    http.fail(address("items"), "timeout");
    EXPECT_NE(icon(R"({"kind":"item","id":3071})").find("timeout"), std::string::npos);
    // The failure wasn't remembered, so this list is fetched. One entry with a path that is no
    // text doesn't spoil the others.
    answer("items", R"([{"id":3071,"iconPath":7},{"id":1,"iconPath":"/a.png"}])");
    EXPECT_EQ(icon(R"({"kind":"item","id":3071})"), "");
    EXPECT_EQ(icon(R"({"kind":"item","id":1})"), "a.png");
    EXPECT_EQ(icon(R"({"kind":"ward","id":1})"), "");
}

}
}
