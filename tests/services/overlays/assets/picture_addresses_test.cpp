/*
 * Checks which addresses are given for champion and profile pictures, from requests that name them
 * in several ways. No picture is fetched: last_parts() boils a result down to its source and the
 * last part of each address, so the tables stay short. The champion tests share one state, and
 * only the end of the test adds a champion to it.
 */
#include "services/overlays/assets/picture_addresses.hpp"
#include <gtest/gtest.h>
#include "base/core/json_fields.hpp"
#include "services/bridge/champion_catalog.hpp"
#include "support/parsed.hpp"

namespace tarnivel::overlays {
namespace {

constexpr std::string_view nobody = R"({"localUrl":null,"remoteUrl":null,"success":false})";

std::string last_parts(const Json& display) {
    const auto name = [](const Json& url) {
        // An address that is missing or null shows as "-", an empty one as nothing. That is why
        // some expected texts have two blanks in a row or end in one.
        const std::string_view text = url.as_text().value_or("-");
        return text.substr(text.rfind('/') + 1);
    };
    return fmt::format("{} {} {} {}", display["source"].as_text().value_or("nobody"), name(display["localUrl"]),
                       name(display["remoteUrl"]), name(display["cdragonUrl"]));
}

TEST(PictureAddresses, ChampionsAreKnownByIdKeyAndName) {
    bridge::BridgeState state;
    // A number may be a text with a plus sign, and blanks around it are allowed within a field. A
    // key goes before a number, and an empty heroKey hides "key", so the name decides there. An
    // unknown number still gets addresses, and an unknown key is escaped so that it can't add a
    // path or a query.
    const struct {
        const char *request, *expected;
    } cases[] = {
        {"266", "lcu 266.png Aatrox.png 266.png"},
        {R"("+266")", "lcu 266.png Aatrox.png 266.png"},
        {R"({"id":" 266 "})", "lcu 266.png Aatrox.png 266.png"},
        {"99999", "lcu 99999.png 99999.png -"},
        {R"({"heroName":" Kai'Sa "})", "lcu 145.png Kaisa.png 145.png"},
        {R"({"heroKey":"aatrox","championId":1})", "lcu 266.png Aatrox.png 266.png"},
        {R"({"heroKey":"","key":"Aatrox","heroName":"安妮"})", "lcu 1.png Annie.png 1.png"},
        {R"({"heroKey":" Somebody ","heroName":"New"})", "remote  Somebody.png "},
        {R"({"heroKey":"../a?b"})", "remote  ..%2Fa%3Fb.png "},
    };
    for (const auto& [request, expected] : cases)
        EXPECT_EQ(last_parts(resolve_champion_display(state, parsed(request))), expected) << request;
    // A bare text with a blank is refused, unlike one in a field. A championId of null ends the
    // search, so the valid id next to it isn't used.
    for (const char* request : {R"(" 266")", R"("abc")", "0", "null", "{}",
                                R"({"heroKey":"Unknown","heroName":"none"})", R"({"championId":null,"id":266})"})
        EXPECT_EQ(resolve_champion_display(state, parsed(request)).to_text(), nobody) << request;

    bridge::insert_champion_catalog_entry(state, 5000, {"Newest", "新"});
    // A bare number gets the same addresses as an unknown one even now, while the key finds the
    // new entry, whatever its case.
    EXPECT_EQ(last_parts(resolve_champion_display(state, Json(5000))), "lcu 5000.png 5000.png -");
    EXPECT_EQ(last_parts(resolve_champion_display(state, parsed(R"({"heroKey":"NEWEST"})"))),
              "lcu 5000.png Newest.png 5000.png");
}

TEST(PictureAddresses, PlayersHaveTheirIconsNumber) {
    for (const char* request : {R"({"profileIconId":29})", R"({"profile_icon_id":" +29 "})", R"({"id":29})"}) {
        const Json icon = resolve_profile_icon(parsed(request));
        EXPECT_EQ(icon["profileIconId"], Json(29)) << request;
        EXPECT_TRUE(text_of(icon["localUrl"]).ends_with("/profile-icons/29.jpg"));
        EXPECT_TRUE(text_of(icon["remoteUrl"]).ends_with("/profile-icons/29.jpg"));
    }
    // A bare number isn't enough here, unlike for champions. A null in the first field again hides
    // the id, and 0, negative numbers and 2.0 are no icon numbers.
    for (const char* request :
         {"29", R"({"profileIconId":null,"id":5})", R"({"id":0})", R"({"id":2.0})", R"({"id":-1})"})
        EXPECT_EQ(resolve_profile_icon(parsed(request)).to_text(), R"({"localUrl":"","remoteUrl":"","success":false})")
            << request;
}

}
}
