/*
 * Checks the cache that fetches remote pictures once and keeps them as files. The fixture points
 * APPDATA at a temporary folder, so the cache's files land there, and scripted HTTP decides what
 * each address answers. A file's place follows from its address: a bucket, the SHA-1 of the
 * address and an ending. The tests cover sharing one request, refusing what is no picture, finding
 * the place, and clearing.
 */
#include "services/overlays/assets/picture_cache.hpp"
#include <gtest/gtest.h>
#include <latch>
#include <thread>
#include "base/core/hashing.hpp"
#include "support/net/scripted_http.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::overlays {
namespace {

// The eight bytes that begin every PNG file, with a little filler; the cache looks at the
// beginning, so no whole picture is needed.
constexpr std::string_view png = "\x89PNG\r\n\x1a\n...";

struct Pictures : testing::Test {
    Json ask(std::string_view url) { return cache.cache_remote_image(Scope(), http, url).value(); }
    void answer(const std::string& url, std::string_view body, std::string type = "") {
        http.answer("GET " + url,
                    {.status = 200, .headers = {{"Content-Type", std::move(type)}}, .body = std::string(body)});
    }
    std::filesystem::path stored(std::string_view bucket, std::string_view url, std::string_view extension) const {
        return data / "asset_cache" / bucket / fmt::format("{}{}", sha1_hex(url), extension);
    }
    int files() const {
        int count = 0;
        for (const auto& entry : std::filesystem::recursive_directory_iterator(data)) count += entry.is_regular_file();
        return count;
    }

    test::TemporaryFolder roaming;
    // Set after the folder exists and before the cache is made, because members are built in the
    // order of their declaration.
    test::Variable appdata{"APPDATA", roaming.path()};
    const std::filesystem::path data = roaming.path() / "com.tarnivel.desktop.beta";
    test::ScriptedHttp http;
    PictureCache cache;
};

TEST_F(Pictures, OneRequestForAllWhoAskAtOnce) {
    const std::string url = "https://host/img/champion/Ahri.png";
    // The request is kept open until all threads are under way, so that they meet while it is
    // still running.
    http.hold("GET " + url);
    Guarded<std::vector<std::string>> answers;
    std::latch asking(20);
    {
        std::vector<std::jthread> pages;
        for (int i = 0; i < 20; ++i)
            pages.emplace_back([&] {
                asking.count_down();
                // Asked before the lock is taken. Waiting for the picture while holding it would
                // let the threads through only one by one.
                std::string found = ask(url)["localUrl"].to_text();
                answers.lock()->push_back(std::move(found));
            });
        // The latch only tells that each thread is about to ask. One that comes late finds the
        // finished file, so there is still just one request. Leaving the block joins the threads,
        // and only then are the answers complete.
        asking.wait();
        ASSERT_TRUE(http.wait_for("GET " + url));
        answer(url, png);
    }
    const std::string file = fmt::format("asset_cache/champion_icons/{}.png", sha1_hex(url));
    EXPECT_EQ(answers.copy(), std::vector(20, fmt::format(R"("http://tarn-overlay.localhost/{}")", file)));
    EXPECT_EQ(http.times_seen("GET " + url), 1);
    EXPECT_EQ(files(), 1);

    // From here on a request would fail, so the answer must come from the file. The blanks around
    // the address are cut off before it is hashed, or another file would be looked for.
    http.fail("GET " + url, http_failure::connect);
    const Json again = ask("  " + url + " ");
    EXPECT_EQ(again["fromCache"], Json(true));
    EXPECT_EQ(again["localPath"], (data / file).string());
}

TEST_F(Pictures, OnlyPicturesAreKept) {
    const std::string url = "https://host/icons/7";
    // All of these claim to be image/png, so it is the content that decides. An svg element
    // somewhere within a page doesn't make it a picture, and the last body is a PNG just over 16
    // MiB.
    const std::pair<std::string, const char*> refused[] = {
        {"<!DOCTYPE html><html>Please sign in<svg/>", "a page"},
        {"<?xml version='1.0'?><html><svg/></html>", "a page that is XML"},
        {"", "nothing"},
        {std::string(png) + std::string(16 << 20, ' '), "larger than any picture"}};
    for (const auto& [body, what] : refused) {
        answer(url, body, "image/png");
        EXPECT_EQ(ask(url)["error"], "not_an_image") << what;
        EXPECT_EQ(files(), 0) << what;
    }
    // The body is a picture, but the status is looked at first.
    http.answer("GET " + url, {.status = 404, .body = std::string(png)});
    EXPECT_EQ(ask(url).to_text(), R"({"error":"http_404","status":404,"success":false})");
    EXPECT_EQ(ask("ftp://host/a.png").to_text(), R"({"error":"invalid_url","success":false})");
    EXPECT_EQ(resolve_cached_remote_image(url).value()["success"], Json(false));

    // The earlier refusals left nothing behind for this address, so it is asked for again and kept
    // now.
    answer(url, png, "image/png");
    EXPECT_EQ(ask(url)["fromCache"], Json(false));
    EXPECT_TRUE(std::filesystem::exists(stored("misc", url, ".png")));
    EXPECT_EQ(resolve_cached_remote_image(url).value()["fromCache"], Json(true)) << "its address has no ending";

    // The last one has a '>' inside a quoted entity. Skipping the DOCTYPE only up to the first '>'
    // would miss the svg element behind it.
    for (const std::string_view picture :
         {"\xff\xd8\xff\xe0", "GIF89a", "RIFF1234WEBPVP8 ", "<svg/>",
          "\xef\xbb\xbf<?xml version='1.0'?>\n<!-- x -->\n<!DOCTYPE svg [<!ENTITY a 'b>'>]>\n<svg/>"})
        EXPECT_TRUE(begins_like_picture(picture)) << picture;
}

TEST_F(Pictures, TheAddressTellsWhereOneLies) {
    // The query doesn't choose the bucket, and an ending in the address goes before the type.
    // Without one the type decides, and a type that is no picture gives ".img". With "#x" behind
    // it, ".webp" isn't taken as the ending, so the type, whatever its case, gives ".jpg".
    const struct {
        const char *url, *type, *bucket, *extension;
    } cases[] = {{"https://h/img/champion/A.PNG?x=/img/item/", "", "champion_icons", ".png"},
                 {"https://h/img/item/1.jpeg", "image/png", "item_icons", ".jpeg"},
                 {"https://h/v1/profile-icons/1", "image/svg+xml", "profile_icons", ".svg"},
                 {"https://h/act/img/rune/1", "text/html", "aram_augment_icons", ".img"},
                 {"https://h/1.webp#x", "IMAGE/JPEG", "misc", ".jpg"}};
    for (const auto& [url, type, bucket, extension] : cases) {
        EXPECT_EQ(remote_image_bucket(url), bucket) << url;
        EXPECT_EQ(remote_image_extension(url, type), extension) << url;
    }
}

TEST_F(Pictures, AreClearedWithoutThoseOfEarlierInstalls) {
    const std::string url = "https://host/img/item/1.png";
    const auto earlier = "Dovrane/asset_cache/item_icons/" + sha1_hex(url) + ".png";
    roaming.write(earlier, png);
    // No answer is scripted for this address, so the picture can only come from the earlier
    // install's folder.
    EXPECT_EQ(ask(url)["localPath"], (roaming.path() / earlier).string());
    const std::string current = data.filename().string();
    roaming.write(current + "/asset_cache/misc/a.png", "12345");
    roaming.write(current + "/asset_cache/misc/folder/b.png", "123");
    roaming.write(current + "/remote_image_cache/c.png", "12");
    const auto precious = roaming.write("precious", "precious");
    // Following this link would count, and then delete, a file outside the cache.
    std::filesystem::create_symlink(precious, data / "asset_cache/misc/link.png");

    const Json before = remote_image_cache_stats().value();
    // Counted are a.png with 5 bytes and c.png with 2, hence the 7 bytes removed below. The file
    // in a subfolder, the link and the earlier install's picture are left out.
    EXPECT_EQ(before["fileCount"], Json(2));
    EXPECT_EQ(before["byBucket"].size(), 5u);
    const Json cleared = clear_remote_image_cache().value();
    EXPECT_EQ(cleared["removedFiles"], Json(2));
    EXPECT_EQ(cleared["removedBytes"], Json(7));
    EXPECT_EQ(cleared["totalBytes"], Json(0));
    EXPECT_TRUE(std::filesystem::exists(data / "asset_cache/misc/folder/b.png"));
    EXPECT_TRUE(std::filesystem::exists(precious));
    // The earlier picture survives the clearing and is still found.
    EXPECT_EQ(resolve_cached_remote_image(url).value()["success"], Json(true));
}

}
}
