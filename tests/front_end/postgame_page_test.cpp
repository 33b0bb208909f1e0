/*
 * Plays the program to the popup shown after a match and follows its rating requests through
 * failure, retry and change. The popup reports ready, gets its match as an event, and then reads
 * or writes ratings; each such request takes the next prepared answer and is noted in told for
 * comparison at the end.
 */
#include "base/core/json_fields.hpp"
#include "front_end_page.hpp"
#include "support/parsed.hpp"

namespace tarnivel::test {

using PostgamePage = FrontEndPage;

TEST_F(PostgamePage, KeepsARatingThatDidntGetThroughForAnotherTry) {
    const auto rated = [](std::string_view hash) {
        return Json::object({{"status", "ready"}, {"state", Json::object({{"body_sha256", hash}})}});
    };
    const Json failed = parsed(R"({"status": "failed"})"), changed = parsed(R"({"status": "changed"})");
    // One answer for each request, in order: the read gives old, the first write fails, its repeat
    // succeeds, and the write with a reason meets changed. The page must then read again, get new,
    // and send the last rating with that hash. A seventh request would make at() throw.
    const std::vector<Json> answers{rated("old"), failed, rated("old"), changed, rated("new"), rated("new")};
    Json told = Json::array();
    answer("settings_get_client_locale", Json::object({{"locale", "en-US"}}));
    commands["overlay_postgame_popup_action"] = [&](Invocation invocation) {
        const Json payload = invocation.take_arguments()["payload"];
        if (payload["action"] == Json("ready"))
            application
                ->emit("tarn:postgame-popup-data",
                       parsed(R"([{"gameId": 7, "success": true, "headline": "Well played", "locale": "en-US"}])"))
                .value();
        if (payload["action"] != Json("review-rating")) return invocation.resolve({});
        const Json& request = payload["request"];
        told.push(Json::array({request["action"], request["bodySha256"], request["rating"], request["reasons"]}));
        invocation.resolve(answers.at(told.size() - 1));
    };
    // The second "get through" comes from the changed answer, after which the buttons must be
    // usable again.
    const Json seen = look({.label = "overlay-postgame", .page = "postgame-popup.html", .size = {560, 400}}, R"(
        const says = (words) => until(() => text(".verdict")?.includes(words));
        const press = async (words) => {
            await says(words);
            [...document.querySelectorAll(".verdict button")].find((button) => button.innerText === words).click();
        };
        await press("Not useful");
        await says("get through");
        await press("Not useful");
        await press("Too vague");
        await says("get through");
        await press("Useful");
        await says("Thanks");
        finish(text(".verdict").trim());)");
    EXPECT_EQ(seen, "Thanks, noted");
    EXPECT_EQ(told, parsed(R"([["read", null, null, null],
                               ["write", "old", "not_useful", null],
                               ["write", "old", "not_useful", null],
                               ["write", "old", "not_useful", ["too_vague"]],
                               ["read", null, null, null],
                               ["write", "new", "useful", null]])"));
}

}
