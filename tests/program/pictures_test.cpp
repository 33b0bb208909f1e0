/*
 * Runs the started program against a scripted web host and checks how it caches remote pictures on
 * disk. The fixture sets up host, profile and display before the program, so the program goes down
 * first at the end of a test. A test asks for an address through the page, then looks at the
 * answer, at the requests the host saw and at the files in the cache folder.
 */
#include <gtest/gtest.h>
#include "base/core/atomic_file.hpp"
#include "base/core/json_fields.hpp"
#include "support/net/scripted_server.hpp"
#include "support/program/started_program.hpp"

// Pictures of the game on pages of the program, from a host that is reached only now and then.
namespace tarnivel::test {
namespace {

struct Pictures : testing::Test {
    Pictures() { program.wait_for("main_ready"); }

    Json cache(std::string_view url) {
        return program.invoke("main", "assets_cache_remote_image", Json::object({{"url", url}}));
    }
    // As pages load them: how many pixels wide the picture is that they show.
    Json shown_width(const Json& found) {
        // The trailing true is the result of the script, not the promise; the width arrives later
        // in window.width. That is cleared first, so an earlier picture's width can't pass for
        // this one's.
        program.evaluate("main", fmt::format(R"((async () => {{
            window.width = null;
            const address = {}.replace("http://tarn-overlay.localhost/", "tarn-overlay://localhost/");
            const picture = new Image();
            picture.onload = () => (window.width = picture.naturalWidth);
            picture.src = URL.createObjectURL(await (await fetch(address)).blob());
        }})(), true)",
                                             found["localUrl"].to_text()));
        return program.wait_until("main", "window.width");
    }
    int stored(const char* bucket) const {
        // A bucket that doesn't exist yet sets the error and leaves an end iterator, so it counts
        // as 0 files instead of throwing.
        std::error_code none;
        const fs::directory_iterator files(profile.data_folder() / "asset_cache" / bucket, none);
        return static_cast<int>(std::distance(begin(files), end(files)));
    }

    const std::string icon = read_file(source_folder() / "resources/icons/tarnivel.png").value();
    std::optional<ScriptedServer> host{std::in_place};
    Profile profile;
    Display display;
    StartedProgram program{profile, display, {.environment = {{"TARNIVEL_PERF_SAFE_MODE", "1"}}}};
};

TEST_F(Pictures, OneIsFetchedOnceForAllAndStaysWhenItsHostIsGone) {
    const std::string url = host->url("/img/champion/Ahri.png");
    // Held, so the first call can't be finished before the host is told to answer; the twenty
    // calls have to share that one request.
    host->hold("GET /img/champion/Ahri.png");
    program.evaluate("main", fmt::format("Promise.all(Array.from({{length: 20}}, () => tarnivel.invoke("
                                         "'assets_cache_remote_image', {{url: '{}'}}))).then((all) => "
                                         "(window.all = all)), true",
                                         url));
    ASSERT_TRUE(host->wait_for("GET /img/champion/Ahri.png"));
    host->answer("GET /img/champion/Ahri.png", {.status = 200, .body = icon});
    const Json all = program.wait_until("main", "window.all");
    EXPECT_EQ(all.size(), 20u);
    for (const Json& found : all.items()) EXPECT_EQ(found["localUrl"], all[0]["localUrl"]) << found.to_text();
    EXPECT_EQ(host->times_seen("GET /img/champion/Ahri.png"), 1);
    EXPECT_EQ(stored("champion_icons"), 1);

    host.reset();
    const Json again = cache(url);
    EXPECT_EQ(again["fromCache"], Json(true)) << again.to_text();
    EXPECT_GT(shown_width(again).as_i64(), 0);
}

TEST_F(Pictures, ThePageOfANetworksSignInIsNone) {
    // Status 200 with an HTML body is refused and leaves no file. The refusal isn't remembered
    // either: the same address gives a picture below.
    host->answer("GET /icons/7", {.status = 200, .headers = {{"Content-Type", "text/html"}}, .body = "<html>Sign in"});
    EXPECT_EQ(cache(host->url("/icons/7"))["error"], "not_an_image");
    EXPECT_EQ(stored("misc"), 0);
    host->answer("GET /icons/7", {.status = 200, .headers = {{"Content-Type", "image/png"}}, .body = icon});
    EXPECT_GT(shown_width(cache(host->url("/icons/7"))).as_i64(), 0);
}

}
}
