/*
 * Calls the handler for overlay assets directly, without a page, and compares status, headers and
 * body. Every request goes through ask(), which builds a fresh handler over the fixture's
 * temporary folder, scripted HTTP and connection, so a test changes what is served by changing
 * these members between calls. The tables cover which paths are let through, how byte ranges are
 * cut, and what is passed on from the client.
 */
#include "services/overlays/assets/asset_protocol.hpp"
#include <gtest/gtest.h>
#include "services/recording/files/recording_addresses.hpp"
#include "services/recording/setup/recording_directories.hpp"
#include "services/recording/setup/recording_preferences.hpp"
#include "support/net/scripted_http.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::overlays {
namespace {

class AssetProtocol : public ::testing::Test {
protected:
    // The answer may come from a task, so this waits until the pool has nothing running before it
    // reads it. The answer is declared before the pool and so outlives it.
    SchemeResponse ask(std::string_view path, PageHeaders headers = {}, std::string method = "GET") {
        SchemeResponse answer;
        TaskPool tasks;
        const auto handler =
            serve_overlay_assets({.tasks = tasks,
                                  .built_in =
                                      [](std::string_view file) {
                                          return file == "panel.html" ? SchemeResponse{.body = "page"}
                                                                      : SchemeResponse::text(404, "not found");
                                      },
                                  .data_folder = [&]() -> Result<std::filesystem::path> { return folder_.path(); },
                                  .data_folders =
                                      [&] {
                                          // The position in this list is the number in
                                          // recording-root addresses, counted from zero: 1 is the
                                          // earlier folder.
                                          return std::vector{folder_.path(), folder_.path() / "earlier"};
                                      },
                                  .client = [&] { return connection_; },
                                  .http = [&] { return &http_; }});
        handler({.method = std::move(method),
                 .url = "tarn-overlay://localhost/" + std::string(path),
                 .headers = std::move(headers)},
                SchemeResponder([&](SchemeResponse response) { answer = std::move(response); }));
        while (!tasks.running().empty()) std::this_thread::yield();
        return answer;
    }
    // The name has to match exactly, case included. A missing header reads as an empty text, so
    // expecting "" means that there is none.
    static std::string header(const SchemeResponse& response, std::string_view name) {
        for (const auto& [key, value] : response.headers)
            if (key == name) return value;
        return {};
    }

    test::TemporaryFolder folder_;
    test::ScriptedHttp http_;
    std::optional<bridge::LcuConnection> connection_ =
        bridge::LcuConnection{.password = "secret", .protocol = "https", .port = 1234};
};

TEST_F(AssetProtocol, FindsFilesOnlyWhereTheyBelong) {
    folder_.write("asset_cache/champion_icons/a b.png", "icon");
    folder_.write("asset_cache/x.html", "<script>");
    folder_.write("companion-pets/mochi@1.0.0/idle.png", "look");
    folder_.write("companion-pets/.removed-mochi@1.0.0-5/idle.png", "old look");
    folder_.write("settings.json", "secret");
    // The link lies in the cache but leads out of it, so a check of the path's text alone would
    // let it through.
    std::filesystem::create_symlink(folder_.path() / "settings.json", folder_.path() / "asset_cache/link.png");
    // Paths are judged after decoding: %2e%2e is a step up and %5c%5c the start of a network path.
    // What follows "asset_cache/" may not be absolute either. The query is cut off, "public/" may
    // stand before a built-in file, and a folder that isn't a file is reported by its last part
    // only, not by its full path.
    const struct {
        const char* path;
        int status;
        const char* body;
    } cases[] = {{"asset_cache/champion_icons/a%20b.png?v=3", 200, "icon"},
                 {"asset_cache/champion_icons", 404, "not found: champion_icons"},
                 {"asset_cache/link.png", 403, "forbidden"},
                 {"asset_cache/%2e%2e/settings.json", 403, "forbidden"},
                 {"asset_cache/%5c%5chost%5cshare", 403, "forbidden"},
                 {"asset_cache//etc/passwd", 403, "forbidden"},
                 {"/host/share", 403, "forbidden"},
                 {"companion-pets/mochi@1.0.0/idle.png", 200, "look"},
                 {"companion-pets/.removed-mochi@1.0.0-5/idle.png", 403, "forbidden"},
                 {"companion-pets/%2e%2e/settings.json", 403, "forbidden"},
                 {"panel.html", 200, "page"},
                 {"public/panel.html", 200, "page"},
                 {"%3Cscript%3E", 404, "not found"},
                 {"", 404, "empty path"}};
    for (const auto& c : cases) {
        const SchemeResponse answer = ask(c.path);
        EXPECT_EQ(answer.status, c.status) << c.path;
        EXPECT_EQ(answer.body, c.body) << c.path;
        // Refusals carry this header too, so a browser doesn't guess another type for them. Plain
        // text is the type of refusals alone.
        EXPECT_EQ(header(answer, "X-Content-Type-Options"), "nosniff");
        EXPECT_EQ(header(answer, "Content-Type") == "text/plain; charset=utf-8", c.status != 200) << c.path;
    }
    // A page in the cache may be given out, but the sandbox keeps its scripts from running.
    EXPECT_TRUE(header(ask("asset_cache/x.html"), "Content-Security-Policy").ends_with("sandbox"));
}

TEST_F(AssetProtocol, GivesPartsOfRecordings) {
    std::string bytes(100, ' ');
    // Adding i / 10 makes every stretch of ten differ from the others: bytes 0 to 9 are
    // "0123456789", while 90 to 99 begin with '9'. With digits that merely repeat, a range cut at
    // the wrong ten would go unnoticed.
    for (std::size_t i = 0; i < bytes.size(); ++i) bytes[i] = static_cast<char>('0' + i % 10 + i / 10);
    folder_.write("data/raw/a/x.mp4", bytes);
    folder_.write("data/raw/empty.mp4", "");
    // An end beyond the file is cut to its last byte, even the largest 64-bit number, where adding
    // 1 would wrap round to 0. A start at or past the end gives 416 with the size. A range that is
    // backwards, multiple, in another unit or malformed is ignored, and the whole file comes with
    // 200.
    const struct {
        const char *path, *range;
        int status;
        const char* content_range;
        std::size_t start, size;
    } cases[] = {{"a/x.mp4", "", 200, "", 0, 100},
                 {"a/x.mp4", "bytes=0-", 206, "bytes 0-99/100", 0, 100},
                 {"a/x.mp4", "bytes=-10", 206, "bytes 90-99/100", 90, 10},
                 {"a/x.mp4", "bytes=5-7", 206, "bytes 5-7/100", 5, 3},
                 {"a/x.mp4", "bytes=90-200", 206, "bytes 90-99/100", 90, 10},
                 {"a/x.mp4", "bytes=0-18446744073709551615", 206, "bytes 0-99/100", 0, 100},
                 {"a/x.mp4", "bytes=100-", 416, "bytes */100", 0, 0},
                 {"a/x.mp4", "bytes=50-10", 200, "", 0, 100},
                 {"a/x.mp4", "bytes=0-10,20-30", 200, "", 0, 100},
                 {"a/x.mp4", "items=0-10", 200, "", 0, 100},
                 {"a/x.mp4", "bytes=-0", 200, "", 0, 100},
                 {"a/x.mp4", "bytes=+5-7", 200, "", 0, 100},
                 {"empty.mp4", "", 200, "", 0, 0},
                 {"empty.mp4", "bytes=-5", 416, "bytes */0", 0, 0}};
    for (const auto& c : cases) {
        const SchemeResponse answer = ask("recording/data/raw/" + std::string(c.path), {{"Range", c.range}});
        EXPECT_EQ(answer.status, c.status) << c.range;
        EXPECT_EQ(header(answer, "Content-Range"), c.content_range) << c.range;
        EXPECT_EQ(answer.body, bytes.substr(c.start, c.size)) << c.range;
    }
    // HEAD ignores the range: it tells the full length of 100 and sends no body.
    const SchemeResponse head = ask("recording/data/raw/a/x.mp4", {{"Range", "bytes=0-5"}}, "HEAD");
    EXPECT_EQ(head.status, 200);
    EXPECT_EQ(header(head, "Content-Length"), "100");
    EXPECT_EQ(head.body, "");
}

TEST_F(AssetProtocol, GivesLongRecordingsOnlyInParts) {
    constexpr std::uint64_t size = 100 << 20, part = 8 << 20;
    // Growing an empty file sets its length without writing 100 MiB from here.
    std::filesystem::resize_file(folder_.write("data/raw/x.mp4", ""), size);
    // A short file comes whole without a range, but this one would have to be held in memory at
    // once, so the request is put off instead.
    const SchemeResponse whole = ask("recording/data/raw/x.mp4");
    EXPECT_EQ(whole.status, 503);
    EXPECT_EQ(header(whole, "Retry-After"), "1");
    // An open range is cut to 8 MiB, here bytes 0 to 8388607. The next one keeps to the end of the
    // file: of the last 20,000,000 bytes asked for, it gives the final 8 MiB, from 96468992 on.
    EXPECT_EQ(header(ask("recording/data/raw/x.mp4", {{"Range", "bytes=0-"}}), "Content-Range"),
              fmt::format("bytes 0-{}/{}", part - 1, size));
    EXPECT_EQ(header(ask("recording/data/raw/x.mp4", {{"Range", "bytes=-20000000"}}), "Content-Range"),
              fmt::format("bytes {}-{}/{}", size - part, size - 1, size));
}

TEST_F(AssetProtocol, RecordingsLieInTheFoldersForThem) {
    folder_.write("earlier/data/raw/x.mp4", "old");
    folder_.write("data/secret", "");
    // 403 is for what doesn't lie beneath data/raw, including that folder itself, and 404 for a
    // missing recording or a root number that is unknown or no number. The file exists only in the
    // earlier folder, so a 200 for root 1 shows that the number picks the folder.
    const struct {
        const char *method, *path;
        int status;
    } cases[] = {{"GET", "recording-root/1/data/raw/x.mp4", 200},  {"GET", "recording-root/2/data/raw/x.mp4", 404},
                 {"GET", "recording-root/x/data/raw/x.mp4", 404},  {"GET", "recording-root/1", 404},
                 {"POST", "recording-root/1/data/raw/x.mp4", 405}, {"GET", "recording/data/secret", 403},
                 {"GET", "recording/data/raw/none.mp4", 404},      {"GET", "recording/data/raw", 403}};
    for (const auto& c : cases) EXPECT_EQ(ask(c.path, {}, c.method).status, c.status) << c.method << " " << c.path;
}

TEST_F(AssetProtocol, RecordingsInTheFolderThatThePlayerChoseAreFoundByTheirAddress) {
    // The temporary folder may itself be reached through a link, so its real path is taken before
    // it is stored as a preference.
    const auto chosen = std::filesystem::canonical(folder_.path()) / "Tarnivel";
    recording::RecordingPreferences preferences{.directory = chosen, .managed_directories = {chosen}};
    ASSERT_TRUE(recording::prepare_recording_directory(chosen));
    recording::set_current_recording_preferences(preferences);
    const auto video = folder_.write("Tarnivel/data/raw/a/x y.mp4", "video");
    const std::string address = recording::overlay_url_for_recording_path(video.string()).value();
    // ask() puts scheme and host in front itself, so only the part behind them is kept. The blank
    // in the file's name shows that address and handler agree on the escaping.
    const std::string path = address.substr(address.find("recording-managed/"));
    EXPECT_EQ(ask(path).body, "video");
    EXPECT_EQ(ask(path + ".txt").status, 404);
    // Without this marker the folder no longer counts as one for recordings, and nothing in it is
    // served although the video is still there.
    std::filesystem::remove(chosen / ".tarnivel-recordings-v1");
    EXPECT_EQ(ask(path).body, "recording root unavailable");
    // These preferences are shared by the whole process and would otherwise reach the tests that
    // follow.
    recording::set_current_recording_preferences({});
}

TEST_F(AssetProtocol, PassesOnOnlyPicturesOfTheClient) {
    const std::string base = "GET https://127.0.0.1:1234/lol-game-data/assets/v1/";
    // The blank stays encoded in the request to the client; a decoded one would not match this
    // answer.
    http_.answer(base + "a%20b.png", {.status = 200, .headers = {{"Content-Type", "image/png"}}, .body = "png"});
    http_.answer(base + "plain", {.status = 200, .body = "data"});
    http_.answer(base + "x.json", {.status = 200, .headers = {{"Content-Type", "application/json"}}, .body = "{}"});
    http_.answer(base + "none.png", {.status = 404, .body = "client's own words"});

    const SchemeResponse picture = ask("lcu/lol-game-data/assets/v1/a%20b.png");
    EXPECT_EQ(picture.body, "png");
    EXPECT_EQ(header(picture, "Content-Type"), "image/png");
    EXPECT_EQ(header(ask("lcu/lol-game-data/assets/v1/plain"), "Content-Type"), "application/octet-stream");
    // A type that is no picture and a failed request look the same to the page, and the client's
    // own words don't get through.
    for (const char* path : {"x.json", "none.png"})
        EXPECT_EQ(ask("lcu/lol-game-data/assets/v1/" + std::string(path)).body, "lcu error") << path;

    // Neither a refused path nor a missing connection may cause a request, so the count has to be
    // the same at the end.
    const std::size_t seen = http_.seen().size();
    for (const char* path : {"lcu/lol-summoner/v1/current-summoner", "lcu/lol-game-data/assets/%2e%2e/%2e%2e/x",
                             "lcu/lol-game-data/assets//x"})
        EXPECT_EQ(ask(path).status, 403) << path;
    connection_.reset();
    EXPECT_EQ(ask("lcu/lol-game-data/assets/v1/a%20b.png").body, "lcu: not connected");
    EXPECT_EQ(http_.seen().size(), seen);
}

TEST_F(AssetProtocol, OnlyOwnPagesCanRead) {
    // "null" is what browsers send for pages without an origin of their own, such as sandboxed
    // ones, so it must not pass as one of ours.
    const std::pair<const char*, int> cases[] = {
        {"tarnivel://localhost", 200}, {"tarn-overlay://localhost", 200}, {"https://example.com", 403}, {"null", 403}};
    for (const auto& [origin, status] : cases) {
        const SchemeResponse answer = ask("panel.html", {{"Origin", origin}});
        EXPECT_EQ(answer.status, status) << origin;
        EXPECT_EQ(header(answer, "Access-Control-Allow-Origin"), status == 200 ? origin : "");
    }
    // Without an Origin there is nobody to allow, so the header is left out.
    EXPECT_EQ(header(ask("panel.html"), "Access-Control-Allow-Origin"), "");
    EXPECT_TRUE(ask("speech/en-US?text=Hello").body.starts_with("RIFF"));
}

}
}
