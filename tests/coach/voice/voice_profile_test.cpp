/*
 * Reads and changes the stored voice profile through voice_profile requests, with a fresh room for
 * each case. The revision guards a change: the call has to name the one it saw, and a real change
 * raises it by one. Answer, stored setting and number of announcements are compared together, so a
 * refused call is also seen to leave the setting alone.
 */
#include "coach/voice/voice_profile.hpp"
#include <gmock/gmock.h>
#include "coach/voice/voice_room.hpp"

namespace tarnivel::coach {
namespace {

struct ProfileRoom : VoiceRoom {
    // With a null profile the setting is left out, and stored() then reads it as null.
    explicit ProfileRoom(const char* profile)
        : VoiceRoom(profile ? fmt::format(R"({{"coachVoiceProfileV1": {}}})", profile) : "{}") {}
    std::string change(std::string_view more, std::string_view window = "main") {
        return ask(parsed(fmt::format(R"({{"op": "voice_profile", {}}})", more)), window);
    }
    std::string stored() const { return (*settings.read_setting_value("coachVoiceProfileV1")).to_text(); }
};

TEST(VoiceProfile, IsReadAndChangedByOneWindowAfterTheOther) {
    struct Case {
        const char *profile, *call, *answer, *stored;
        int announced = 0;
        const char* window = "main";
    };
    constexpr const char *get = R"("action": "get")", *didi = R"({"revision":1,"voiceId":"didi"})",
                         *standard = R"({"revision":0,"voiceId":"viviro"})";
    // The voice guide is not a valid one, so a get from main replaces it: revision 4 becomes 5
    // with viviro, stored and announced. companion-pet gets the same answer, but nothing is stored
    // or announced. At 18446744073709551615, the largest unsigned 64-bit number, there is no next
    // revision and the get fails. Setting the voice that is already there keeps revision 1 and
    // announces nothing.
    const Case cases[] = {
        {nullptr, get, standard, "null"},
        {nullptr, R"("action": "set", "expectedRevision": 0, "voiceId": "didi")", didi, didi, 1},
        {nullptr, R"("action": "set", "voiceId": "didi")", "voice_profile_changed", "null"},
        {didi, R"("action": "set", "expectedRevision": 0, "voiceId": "partner")", "voice_profile_changed", didi},
        {didi, R"("action": "set", "expectedRevision": 1, "voiceId": "didi")", didi, didi},
        {didi, R"("action": "set", "expectedRevision": 1, "voiceId": "guide")", "invalid_voice_profile", didi},
        {didi, R"("action": "drop")", "invalid_voice_profile_action", didi},
        {didi, get, didi, didi, 0, "companion-pet"},
        {didi, R"("action": "set", "expectedRevision": 1, "voiceId": "partner")", "voice_surface_unavailable", didi, 0,
         "companion-pet"},
        {didi, get, "voice_surface_unavailable", didi, 0, "companion-input"},
        {R"({"revision":4,"voiceId":"guide"})", get, R"({"revision":5,"voiceId":"viviro"})",
         R"({"revision":5,"voiceId":"viviro"})", 1},
        {R"({"revision":4,"voiceId":"guide"})", get, R"({"revision":5,"voiceId":"viviro"})",
         R"({"revision":4,"voiceId":"guide"})", 0, "companion-pet"},
        {R"({"revision":18446744073709551615,"voiceId":"guide"})", get, "voice_profile_exhausted",
         R"({"revision":18446744073709551615,"voiceId":"guide"})"},
        {R"({"revision":-1,"voiceId":"didi"})", get, "invalid_voice_profile", R"({"revision":-1,"voiceId":"didi"})"},
    };
    for (const Case& c : cases) {
        ProfileRoom room(c.profile);
        EXPECT_EQ(room.change(c.call, c.window), c.answer) << c.call;
        EXPECT_EQ(room.stored(), c.stored) << c.call;
        EXPECT_THAT(room.news, testing::SizeIs(c.announced)) << c.call;
    }
}

}
}
