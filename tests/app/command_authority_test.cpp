/*
 * Tests which callers may use which commands and which addresses may be opened. A decision depends
 * on the command, the window, whether the window shows the program's own page, and, in the second
 * test, the origin of the document. A refusal must also carry the expected text.
 */
#include "app/command_authority.hpp"
#include <gmock/gmock.h>

namespace tarnivel::app {
namespace {

TEST(CommandAuthority, KnowsEveryWindowsRights) {
    const CommandAuthority authority;
    struct Case {
        const char* command;
        const char* window;
        bool own_page;
        bool allowed;
    };
    // Many rows differ from a neighbour in one value, which shows what decides. The locale is
    // given to main on its own page, but not on a foreign page nor to an unknown window; the queue
    // overlay may listen to events but not emit them.
    const Case cases[] = {
        {"settings_get_client_locale", "main", true, true},
        {"settings_get_client_locale", "main", false, false},
        {"settings_get_client_locale", "unheard-of", true, false},
        {"companion_voice_activity_start", "main", true, false},
        {"companion_voice_activity_start", "companion-pet", true, true},
        {"match_data_storage_status", "main", true, false},
        {"quest_debug_emit_event", "main", true, false},
        {"launcher_retry", "main", true, false},
        {"launcher_retry", "launcher", true, true},
        {"bp_pool_update", "overlay-bp-queue", true, true},
        {"plugin:event|listen", "overlay-bp-queue", true, true},
        {"plugin:event|emit", "overlay-bp-queue", true, false},
        {"plugin:event|listen", "launcher", true, false},
        {"plugin:window|start_dragging", "launcher", true, true},
        {"plugin:opener|open_url", "overlay-main", true, false},
        {"plugin:opener|open_url", "main", true, true},
        {"no_such_command", "main", true, false},
    };
    for (const Case& c : cases) {
        auto checked = authority.check(c.command, c.window, c.own_page);
        EXPECT_EQ(checked.has_value(), c.allowed) << c.command << " from " << c.window;
        if (!checked) {
            // The text is the same for every reason, so an unknown command reads like a forbidden
            // one.
            EXPECT_EQ(checked.error().text(), std::string("Command ") + c.command + " not allowed by ACL");
        }
    }
}

// The origin can only narrow what a window has. An overlay document in main loses the session but
// keeps the locale, and one in an overlay window still gets the overlay's own command.
TEST(CommandAuthority, GivesDocumentsOfTheOverlaysNoMoreThanOverlaysHave) {
    const CommandAuthority authority;
    const auto may = [&](const char* command, const char* window, const char* origin) {
        return authority.check(command, Caller{.window = window, .origin = origin, .own_page = true}).has_value();
    };
    EXPECT_TRUE(may("auth_read_session", "main", "tarnivel://localhost"));
    EXPECT_FALSE(may("auth_read_session", "main", "tarn-overlay://localhost"));
    EXPECT_TRUE(may("settings_get_client_locale", "main", "tarn-overlay://localhost"));
    EXPECT_TRUE(may("bp_pool_update", "overlay-bp-queue", "tarn-overlay://localhost"));
}

TEST(CommandAuthority, OpensOnlyAddressesOfTheKnownKinds) {
    const CommandAuthority authority;
    // The scheme is compared without regard to case.
    for (const char* url :
         {"https://example.org/a", "http://example.org", "mailto:a@example.org", "tel:+123", "HTTPS://x"})
        EXPECT_TRUE(authority.may_open_url(url)) << url;
    // A leading space isn't trimmed away, and http needs its two slashes, though mailto and tel do
    // without.
    for (const char* url : {"file:///etc/passwd", "javascript:alert(1)", "", " https://x", "http:x"})
        EXPECT_FALSE(authority.may_open_url(url)) << url;
}

}
}
