/*
 * Loads the economy overlay under its own scheme, feeds it one set of figures and compares the
 * text it shows and its background colour. The figures come as an event which the page's script
 * asks for again and again until the panel appears, as an event sent before the page listens could
 * be missed.
 */
#include "front_end_page.hpp"

namespace tarnivel::test {

using EconomyPage = FrontEndPage;

TEST_F(EconomyPage, ShowsWhatTheCoachTellsOfEachLane) {
    answer("settings_get_client_locale", Json::object({{"locale", "en-US"}}));
    // "localhost/" has 10 characters, so the file name starts 10 after it is found: the address
    // opened below yields economy-overlay.html.
    application->serve_scheme(
        "tarn-overlay", [pages = app::front_end()](const SchemeRequest& request, SchemeResponder responder) {
            responder.answer(app::front_end_file(pages, request.url.substr(request.url.find("localhost/") + 10)));
        });
    commands["tell"] = [&](Invocation invocation) {
        const auto economy = parse_json(R"({"pricePatchVerified":true,
            "totals":{"ally":3000,"enemy":null,"diff":null},
            "rows":[{"slotLabel":"MID","ally":{"championKey":"Ahri","netWorth":3000},"enemy":null,"diff":null}]})");
        application->emit("tarn:economy-data", Json::array({*economy})).value();
        invocation.resolve({});
    };
    // Replaces the fixture's check by window, which would otherwise also judge the made-up command
    // tell.
    access = [](std::string_view, const Caller&) { return Result<>(); };
    const Json found =
        look({.label = "overlay-economy", .page = "tarn-overlay://localhost/economy-overlay.html", .size = {360, 306}},
             R"(
        document.documentElement.style.background = "transparent";  // as the program makes all overlays
        while (!find(".economy")) {
            await tarnivel.invoke("tell");
            await new Promise((soon) => setTimeout(soon, 20));
        }
        const ground = getComputedStyle(find(".economy")).backgroundColor;
        finish([text(".economy").trim().split(/\s+/).join(" "), ground]);
    )");
    EXPECT_EQ(found.to_text(), R"x(["3,000 Gold in items – – A 3,000 Mid – –","rgb(18, 22, 28)"])x");
}

}
