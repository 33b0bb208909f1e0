/*
 * Tests how the table of front-end files resolves addresses, unpacks contents and lists the script
 * hashes of a page, and how requests are served from it. The fixture packs short texts with
 * brotli, and each call of table() builds a new table from the same members. Some tests ask the
 * table directly; others send a request through the scheme handler and look at its status, body
 * and headers.
 */
#include "app/asset_table.hpp"
#include <gmock/gmock.h>
#include "app/front_end_pages.hpp"
#include "base/core/codecs.hpp"

namespace tarnivel::app {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

class AssetTableTest : public testing::Test {
protected:
    AssetTableTest() {
        // The third value is the size of the unpacked text. The map hands the files over sorted by
        // key.
        for (auto& [key, text] : texts_) files_.push_back({key, text.second, text.first.size()});
    }

    // The handler has to answer before it returns: the responder writes into a local variable,
    // which is read on the next line.
    SchemeResponse request(const std::string& url) const {
        SchemeResponse found;
        serve_front_end(table())({.method = "GET", .url = url, .headers = {}, .body = {}, .window = "main"},
                                 SchemeResponder([&](SchemeResponse response) { found = std::move(response); }));
        return found;
    }
    AssetTable table() const { return {files_, scripts_, inline_scripts_}; }

    // The plain text and its packed form; the constructor needs the first for its size and the
    // second as content.
    static std::pair<std::string, std::string> text(std::string text) { return {text, brotli(text)}; }
    std::map<std::string, std::pair<std::string, std::string>> texts_{
        {"/index.html", text("root")},
        {"/launcher.html", text("<style nonce=\"__TARNIVEL_NONCE__\">")},
        {"/overlay.html", text("overlay")},
        {"/companion.html", text("companion")},
        {"/assets/a b.js", text("let a;")},
        {"/guide/index.html", text("guide")},
        {"/damaged.txt", {"text", "not brotli"}},
    };
    std::vector<AssetTable::File> files_;
    const std::vector<std::string_view> scripts_{"'sha256-A'"};
    // Two entries for one page, to show that all of its hashes are collected and not just the
    // first.
    const std::vector<AssetTable::InlineScript> inline_scripts_{{"/index.html", "'sha256-B'"},
                                                                {"/index.html", "'sha256-C'"}};
};

// Query and fragment are dropped, %20 is decoded and a missing .html is added. Names are
// case-sensitive, and whatever matches no file falls back to the index page, as Launcher.html and
// the path with dots do.
TEST_F(AssetTableTest, FindsWhatAnAddressMeans) {
    const std::pair<const char*, const char*> cases[] = {
        {"tarnivel://localhost", "/index.html"},
        {"tarnivel://localhost/", "/index.html"},
        {"tarnivel://localhost/index.html?overlay=true&type=a/b", "/index.html"},
        {"tarnivel://localhost/launcher#x", "/launcher.html"},
        {"tarnivel://localhost/assets/a%20b.js", "/assets/a b.js"},
        {"tarnivel://localhost/guide/", "/guide/index.html"},
        {"tarnivel://localhost/Launcher.html", "/index.html"},
        {"tarnivel://localhost/../../etc/passwd", "/index.html"},
    };
    for (const auto& [url, key] : cases) EXPECT_EQ(table().resolve(url), key) << url;
    EXPECT_EQ(table().get("/index.html"), "root");
    // Unlike resolve, get wants the exact key with its leading slash.
    EXPECT_EQ(table().get("index.html"), std::nullopt);
    // Contents that can't be unpacked count as absent.
    EXPECT_EQ(table().get("/damaged.txt"), std::nullopt);
    EXPECT_EQ(AssetTable{}.resolve("tarnivel://localhost/"), "");
}

// The path is index.html each time, so the query alone picks the page. The value matters as well:
// overlay=true gives the overlay, overlay=1 the ordinary page.
TEST_F(AssetTableTest, WindowsThatSayWhoTheyAreGetPagesOfTheirOwn) {
    const std::pair<const char*, const char*> cases[] = {
        {"index.html?overlay=true&type=console", "overlay"},
        {"index.html?tarnivel_companion_pet=1&desktop=true", "companion"},
        {"index.html?tarnivel_companion_surface=menu&desktop=true", "companion"},
        {"index.html?overlay=1", "root"},
    };
    for (const auto& [page, text] : cases)
        EXPECT_EQ(request(fmt::format("tarnivel://localhost/{}", page)).body, text) << page;
}

TEST_F(AssetTableTest, AdmitsEachPagesOwnScripts) {
    // The hash shared by all pages comes first, then those of the page's own inline scripts.
    EXPECT_THAT(table().page_hashes("/index.html"), ElementsAre("'sha256-A'", "'sha256-B'", "'sha256-C'"));
    EXPECT_THAT(table().page_hashes("/launcher.html"), ElementsAre("'sha256-A'"));
}

TEST_F(AssetTableTest, PagesCarryTheirPolicyAndANewNonceEachTime) {
    auto policy_of = [](const SchemeResponse& response) {
        for (const auto& [name, value] : response.headers)
            if (name == "Content-Security-Policy") return value;
        return std::string();
    };
    const SchemeResponse first = request("tarnivel://localhost/launcher.html");
    EXPECT_THAT(policy_of(first), HasSubstr("; script-src 'self' 'sha256-A' 'nonce-"));
    // The style tag up to its opening quote takes 14 characters, and the nonce is the 24 after it.
    const std::string nonce = first.body.substr(14, 24);
    // The nonce in the body must be the one that the policy admits, or the browser would refuse
    // the style.
    EXPECT_THAT(policy_of(first), HasSubstr("fonts.googleapis.com 'nonce-" + nonce + "'"));
    // Nothing but the nonce can differ between two answers for this page.
    EXPECT_NE(request("tarnivel://localhost/launcher.html").body, first.body);

    const SchemeResponse script = request("tarnivel://localhost/assets/a%20b.js");
    EXPECT_EQ(script.body, "let a;");
    // A script is served without a policy of its own; only its type and the ban on guessing it are
    // checked.
    EXPECT_EQ(policy_of(script), "");
    EXPECT_THAT(script.headers, testing::Contains(testing::Pair("Content-Type", "text/javascript; charset=utf-8")));
    EXPECT_THAT(script.headers, testing::Contains(testing::Pair("X-Content-Type-Options", "nosniff")));
    // A damaged file is answered with 404, not with the index page that an unknown address gets.
    EXPECT_EQ(request("tarnivel://localhost/damaged.txt").status, 404);
    // This way in takes a path without leading slash or percent signs, and adds no .html:
    // "launcher" isn't found.
    EXPECT_EQ(front_end_file(table(), "assets/a b.js").body, "let a;");
    EXPECT_EQ(front_end_file(table(), "launcher").status, 404);
}

}
}
