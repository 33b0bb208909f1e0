/*
 * Checks the reading of addresses, the judgement of where they lead, and the encoding of their
 * parts. Origin and loopback are tested together, because a text can mention a local host without
 * leading there.
 */
#include "base/core/urls.hpp"
#include <gmock/gmock.h>

namespace tarnivel {
namespace {

TEST(Urls, ReadsAndWrites) {
    struct Case {
        const char* text;
        const char* origin;
        bool loopback;
    };
    const Case cases[] = {
        {"HTTPS://Example.org:443/a?b=1#c", "https://example.org", false},
        {"http://localhost:8080", "http://localhost:8080", true},
        {"https://[::1]:9/x", "https://[::1]:9", true},
        {"http://127.0.0.1/", "http://127.0.0.1", true},
        {"http://127.0.0.1.example.org/", "http://127.0.0.1.example.org", false},
        {"http://localhost@example.org/", "http://example.org", false},
        {"http://example.org?u=@127.0.0.1", "http://example.org", false},
    };
    for (const Case& c : cases) {
        auto url = Url::parse(c.text);
        ASSERT_TRUE(url) << c.text;
        EXPECT_EQ(url->origin(), c.origin) << c.text;
        EXPECT_EQ(url->is_loopback(), c.loopback) << c.text;
    }
    EXPECT_TRUE(Url::parse("https://example.org")->keeps_secrets());
    // Plain http counts as keeping secrets on the loopback host, but ftp doesn't even there.
    EXPECT_TRUE(Url::parse("http://127.0.0.1:80")->keeps_secrets());
    EXPECT_FALSE(Url::parse("http://example.org")->keeps_secrets());
    EXPECT_FALSE(Url::parse("ftp://127.0.0.1")->keeps_secrets());
    // Among those refused are a missing host, a port above 65535 and a backslash or a percent
    // escape in the host.
    for (const char* text : {"", "example.org", "http://", "http:///x", "https:x", "http://a b/", "http://a:99999/",
                             "http://a:x/", "http://127.0.0.1\\@example.org/", "http://[zz]/", "://x", "http://a%2eb/"})
        EXPECT_FALSE(Url::parse(text)) << text;
}

TEST(Urls, EncodesEveryPart) {
    // The slash in "a/b c" is encoded, so it stays one path part, and the dots of ".." are encoded
    // too.
    EXPECT_EQ(url("https://h/api", {"players", "a/b c", ".."}, {{"k&", "v=ä"}}),
              "https://h/api/players/a%2Fb%20c/%2E%2E?k%26=v%3D%C3%A4");
    // An escape that is wrong or cut short stays as it was.
    EXPECT_EQ(decode_percent("a%2Fb%zz%"), "a/b%zz%");
    const auto values = Url::parse("http://h/?a=1+2&b&c=%3D").value().query_values();
    EXPECT_THAT(values,
                testing::ElementsAre(testing::Pair("a", "1 2"), testing::Pair("b", ""), testing::Pair("c", "=")));
}

}
}
