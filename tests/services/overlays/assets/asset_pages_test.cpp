/*
 * Loads overlay assets through the application's own scheme into real pages, to see what a page
 * gets rather than what the handler returns. Each test registers the handler with a temporary data
 * folder, then runs a page script or opens windows, and the value passed to finish becomes the
 * result of run. The folder and the task pool are used by reference, so they have to stay alive
 * while the pages load.
 */
#include "services/overlays/assets/asset_protocol.hpp"
#include "support/net/scripted_http.hpp"
#include "support/pages/page_test.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::overlays {
namespace {

using AssetPages = test::PageTest;

TEST_F(AssetPages, ReadRecordingsAndSpokenLines) {
    const test::TemporaryFolder folder;
    folder.write("data/raw/x.mp4", "0123456789");
    TaskPool tasks;
    application->serve_scheme(
        "tarn-overlay",
        serve_overlay_assets({.tasks = tasks,
                              .built_in = [](std::string_view) { return SchemeResponse::text(404, "not found"); },
                              .data_folder = [&]() -> Result<std::filesystem::path> { return folder.path(); },
                              .data_folders = [] { return std::vector<std::filesystem::path>(); },
                              .client = [] { return std::optional<bridge::LcuConnection>(); },
                              .http = []() -> HttpClient* { return nullptr; }}));
    // The last 3 of the 10 bytes are 7 to 9, hence "789" with status 206. HEAD names the full
    // length of 10 without a range, and RIFF is how a WAV file begins.
    const Json found = run(R"(
        const ask = (path, options) => fetch("tarn-overlay://localhost/" + path, options);
        const recording = "recording/data/raw/x.mp4";
        const part = await ask(recording, { headers: { Range: "bytes=-3" } });
        const head = await ask(recording, { method: "HEAD" });
        const line = await ask("speech/en-US?text=Ward%20river");
        finish([part.status, await part.text(), part.headers.get("Content-Range"), head.status,
                head.headers.get("Content-Length"), (await line.text()).slice(0, 4)]);
    )");
    EXPECT_EQ(found.to_text(), R"([206,"789","bytes 7-9/10",200,"10","RIFF"])");
}

// The client's pictures come from a process that only claims to be the player's.
TEST_F(AssetPages, APictureOfTheClientRunsNoScriptAsAPage) {
    const test::TemporaryFolder folder;
    // If this script ran, it would call finish with "ran", and the result would no longer be the
    // expected one.
    const std::string hostile =
        "<svg xmlns='http://www.w3.org/2000/svg'><script>window.tarnivel.invoke('finish', 'ran')</script></svg>";
    // The same picture is offered in two ways, as a file in the cache and as an answer of the
    // client, because each takes its own path through the handler.
    folder.write("asset_cache/x.svg", hostile);
    test::ScriptedHttp http;
    // The port has to match the connection given below, or the request would find no answer.
    http.answer("GET https://127.0.0.1:50123/lol-game-data/assets/x.svg",
                {.status = 200, .headers = {{"Content-Type", "image/svg+xml"}}, .body = hostile});
    TaskPool tasks;
    application->serve_scheme(
        "tarn-overlay",
        serve_overlay_assets({.tasks = tasks,
                              .built_in = [](std::string_view) { return SchemeResponse::text(404, "not found"); },
                              .data_folder = [&]() -> Result<std::filesystem::path> { return folder.path(); },
                              .data_folders = [&] { return std::vector{folder.path()}; },
                              .client =
                                  [] {
                                      return std::optional(bridge::LcuConnection{
                                          .password = "secret", .protocol = "https", .port = 50123});
                                  },
                              .http = [&]() -> HttpClient* { return &http; }}));
    int shown = 0;
    // Both windows share this handler and its count, so the test ends only when the second has
    // loaded. A failed load ends it at once with its reason, which then shows up in the
    // comparison.
    const auto loaded = [&](const WebWindow&, const WindowEvent& event) {
        if (event.kind == WindowEvent::Kind::load_failed) finish(event.reason);
        if (event.kind == WindowEvent::Kind::load_finished && ++shown == 2) finish("only shown");
    };
    const Json found = run([&] {
        // Opened as pages of their own, not within an img element, where browsers don't run the
        // scripts of an SVG anyway.
        for (const char* path : {"lcu/lol-game-data/assets/x.svg", "asset_cache/x.svg"})
            open({.label = path, .page = fmt::format("tarn-overlay://localhost/{}", path), .on_event = loaded});
    });
    EXPECT_EQ(found, Json("only shown"));
}

}
}
