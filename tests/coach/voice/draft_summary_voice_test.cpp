/*
 * Follows the spoken summary of a draft from the analysis to the last caption. A brief is built
 * from the outlook and offered once it has stood for 800 ms. Then one window accepts it, claims
 * the voice, sends a caption for each segment and finishes. Each step needs the one before and the
 * id of the brief. The brief is withdrawn when what it was made for changes or when the player
 * speaks. Tests read the replies and the news sent to the windows.
 */
#include "coach/voice/draft_summary_voice.hpp"
#include <gmock/gmock.h>
#include "coach/voice/voice_interrupts.hpp"
#include "coach/voice/voice_room.hpp"
#include "services/settings/client_locale.hpp"

namespace tarnivel::coach {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// The last seconds of a draft, whose analysis is there
struct DraftRoom : VoiceRoom {
    DraftRoom() : VoiceRoom(R"({"authSession": {"token": "t"}, "clientLocale": "en-US"})") {
        // All ten champions are picked, with the ids 1 to 5 on both sides. An open pick would
        // prevent the brief.
        for (const char* side : {"myTeam", "theirTeam"})
            for (int cell = 0; cell < 5; ++cell)
                session.member(side).push(Json::object({{"cellId", cell}, {"championId", cell + 1}}));
        show_draft();
        // Counts across all rooms, so that nothing remembered about one draft fits the draft of
        // another test.
        static int drafts = 0;
        draft_key = fmt::format("rift-bp-{}", ++drafts);
    }
    // Runs while the windows of the base class still exist, so a brief left open doesn't outlast
    // its room.
    ~DraftRoom() { stop_draft_summary_voice(windows); }

    // The bridge gets a copy of the session. After a change it must be shown again, while
    // outlook() sees the change at once.
    void show_draft() {
        const auto inner = bridge.inner.lock();
        inner->raw_gameflow_phase = "ChampSelect";
        inner->champ_select_session = session;
    }
    DraftOutlook outlook() const { return {draft_key, "r1", locale, session, analysis, team}; }
    void refresh() { refresh_draft_summary_brief(context, windows, outlook()); }
    // The first refresh starts the wait and the second, 800 ms later, makes the offer. The news
    // are taken here, so a test sees only what comes after.
    void offer() {
        refresh();
        clock.advance(800ms);
        refresh();
        brief = parsed(ask_summary("get"))["brief"];
        take_news();
    }
    std::string ask_summary(std::string_view action, std::string_view window = "main", std::string_view more = "{}") {
        Json payload = Json::object({{"op", "draft_summary"}, {"action", action}, {"id", brief["id"]}});
        const Json others = parsed(more);
        // These are set last and can replace the id, so a test may ask with a wrong one.
        for (const auto& [key, value] : others.members()) payload.set(key, value);
        return ask(payload, window);
    }
    std::string claim(std::string_view window = "main") {
        return ask(Json::object({{"op", "claim"}, {"token", "s"}, {"coachDecision", brief}}), window);
    }

    // The brief stays null until offer() has fetched it.
    Json session = parsed(R"({"timer": {"phase": "FINALIZATION"}})"), brief;
    Json team = parsed(R"([{"key": "Ornn", "name_cn": "奥恩"}, {"key": "Vi", "name_cn": "蔚"},
        {"key": "Ahri", "name_cn": "阿狸"}, {"key": "Jinx", "name_cn": "金克丝"}, {"key": "Lulu", "name_cn": "璐璐"}])");
    // The core names four, but the brief tells only two: "Mega" is nobody in the team, 沙漠皇帝
    // becomes Ornn through the key in the lanes, whatever its capitals, then follows Jinx. Lulu
    // would be the third and is left out.
    Json analysis = parsed(R"({"requestKey": "r1", "status": "done", "dashboard": {"overview": {
        "my_system": {"primary_system": "先手体系"}, "key_scores": {"core": ["Mega", {"hero": "沙漠皇帝"}, "金克丝", "Lulu"]}}},
        "match_forecast": {"lanes": [{"my_hero": "沙漠皇帝", "my_key": "ORNN"}]}})");
    std::string draft_key, locale = "en-US";
};

constexpr const char *yes = R"({"allowed":true})", *no = R"({"allowed":false})",
                     *nothing = R"({"allowed":false,"brief":null})";

TEST(DraftSummary, SaysWhatTheTeamIsGoodAt) {
    DraftRoom room;
    EXPECT_EQ(build_draft_summary_brief(room.outlook())["segments"],
              parsed(R"([{"text": "Our team has a engage composition. The key champions are Ornn and Jinx."},
                         {"text": "Set up waves and vision first, then use reliable engage to create a numbers advantage or draw out key abilities.",
                          "fixedLineId": "draft:engage"}])"));
    // The same analysis gives the Chinese names of the team, so 沙漠皇帝 is told as 奥恩.
    room.locale = "zh-CN";
    EXPECT_EQ(build_draft_summary_brief(room.outlook())["segments"][0]["text"],
              "这局我方是先手体系，核心英雄是奥恩和金克丝。");

    // Each change spoils one thing that the brief needs, and then there is none at all rather than
    // one with gaps. The new composition is put at the top of the analysis and counts although the
    // dashboard still has the known one.
    const std::pair<const char*, std::function<void(DraftRoom&)>> unknown[] = {
        {"another request", [](auto& draft) { draft.analysis.set("requestKey", "r0"); }},
        {"still pending", [](auto& draft) { draft.analysis.set("status", "pending"); }},
        {"bans are going on", [](auto& draft) { draft.session.set("timer", {}); }},
        {"an open pick", [](auto& draft) { draft.session.member("myTeam").item(0).set("championId", 0); }},
        {"unknown enemies", [](auto& draft) { draft.session.set("theirTeam", Json::array()); }},
        {"a new composition",
         [](auto& draft) { draft.analysis.set("overview", parsed(R"({"my_system": {"primary_system": "?"}})")); }},
        {"a champion without a name", [](auto& draft) { draft.team.item(3).set("key", {}); }},
    };
    for (const auto& [name, change] : unknown) {
        DraftRoom other;
        change(other);
        EXPECT_TRUE(build_draft_summary_brief(other.outlook()).is_null()) << name;
    }
}

TEST(DraftSummary, IsOfferedOnceItStands) {
    DraftRoom room;
    room.refresh();
    // One millisecond short of the wait, so nothing may be sent yet.
    room.clock.advance(799ms);
    room.refresh();
    EXPECT_THAT(room.take_news(), IsEmpty());
    room.clock.advance(1ms);
    room.refresh();
    EXPECT_THAT(room.take_news(),
                ElementsAre("companion shown", HasSubstr(R"(all tarn:draft-summary-brief [{"expiresAtMs":)")));
    // A brief that is already offered isn't sent again.
    room.refresh();
    EXPECT_THAT(room.take_news(), IsEmpty());
    // The text would be in the wrong language now. The old brief is withdrawn at once, and the new
    // one has to wait its own 800 ms.
    room.locale = "zh-CN";
    room.refresh();
    EXPECT_THAT(room.take_news(), ElementsAre("all tarn:draft-summary-brief [null]"));
    room.clock.advance(800ms);
    room.refresh();
    EXPECT_THAT(room.take_news(), testing::SizeIs(2));
    stop_draft_summary_voice(room.windows);
    EXPECT_THAT(room.take_news(), ElementsAre("all tarn:draft-summary-brief [null]"));
}

TEST(DraftSummary, OneWindowSpeaksItWithCaptions) {
    DraftRoom room;
    room.offer();
    // Offering isn't enough for the voice: the claim is granted only to the window that has
    // accepted the brief.
    EXPECT_EQ(room.claim(), R"({"granted":false,"reason":"source_invalid"})") << "nobody has accepted it";
    EXPECT_EQ(room.ask_summary("accept", "main", R"({"id": "other"})"), no);
    EXPECT_EQ(parsed(room.ask_summary("accept"))["brief"], room.brief);
    // The main window has it already, so a second one gets nothing.
    EXPECT_EQ(room.ask_summary("accept", "companion-pet"), nothing);
    EXPECT_EQ(room.claim("overlay-main"), R"({"granted":false,"reason":"source_invalid"})");
    EXPECT_EQ(room.claim(), R"({"granted":true})");

    // There are two segments, so 1 is the last index.
    EXPECT_EQ(room.ask_summary("caption", "main", R"({"index": 2})"), no);
    EXPECT_EQ(room.ask_summary("caption", "main", R"({"index": 1})"), yes);
    const Json caption = parsed(room.ask_summary("get_caption", "companion-reply"))["caption"];
    EXPECT_THAT(room.take_news(),
                ElementsAre(fmt::format("companion-reply tarn:draft-summary-caption [{}]", caption.to_text())));
    // The item is the id of the brief and the index of the segment.
    EXPECT_EQ(caption["itemId"], fmt::format("{}:1", *room.brief["id"].as_text()));
    EXPECT_EQ(room.ask_summary("finish"), yes);
    // The order matters: the caption is cleared before its window closes, and the brief goes last.
    EXPECT_THAT(room.take_news(), ElementsAre("companion-reply tarn:draft-summary-caption [null]", "captions closed",
                                              "all tarn:draft-summary-brief [null]"));
    room.clock.advance(1s);
    room.refresh();
    // Neither waiting nor a stop makes the draft forget that its summary was told.
    stop_draft_summary_voice(room.windows);
    room.refresh();
    room.clock.advance(1s);
    room.refresh();
    EXPECT_THAT(room.take_news(), IsEmpty()) << "it isn't told twice";
    EXPECT_EQ(room.ask_summary("get", "overlay-main"), "voice_surface_unavailable");
    EXPECT_EQ(room.ask_summary("get", "companion-reply"), "voice_surface_unavailable");
}

TEST(DraftSummary, EndsWithWhatItWasMadeFor) {
    // None of these is followed by a refresh, so it is the accept itself that must compare the
    // brief with the present state.
    const std::pair<const char*, std::function<void(DraftRoom&)>> ends[] = {
        {"time", [](auto& room) { room.clock.advance(45s); }},
        {"the phase", [](auto& room) { room.bridge.inner.lock()->raw_gameflow_phase = "InProgress"; }},
        {"a swap",
         [](auto& room) {
             // Both lines are needed: the accept looks at what the bridge shows, not at the
             // session of the room.
             room.session.member("myTeam").item(0).set("championId", 99);
             room.show_draft();
         }},
        {"the language", [](auto& room) { room.settings.commit_setting_value("clientLocale", "zh-CN").value(); }},
        {"the sign-in",
         [](auto& room) { room.settings.commit_setting_value("authSession", parsed(R"({"token": "u"})")).value(); }},
    };
    for (const auto& [name, change] : ends) {
        DraftRoom room;
        room.offer();
        change(room);
        EXPECT_EQ(room.ask_summary("accept"), nothing) << name;
    }
    DraftRoom room;
    room.offer();
    // Here the brief is also withdrawn at once, without waiting for the next request.
    interrupt_coach_voice(room.windows, "ptt", room.now());
    EXPECT_THAT(room.take_news(), testing::Contains("all tarn:draft-summary-brief [null]")) << "the player speaks";
    EXPECT_EQ(room.ask_summary("accept"), nothing);
}

TEST(DraftSummary, ShowsNothingOnceThePlayerSpeaks) {
    DraftRoom room;
    room.offer();
    room.ask_summary("accept");
    // The interruption comes in the middle of the caption request, while the window is opening. So
    // the request must look once more whether the brief still holds before it sends the text.
    room.while_captions_open = [&] { interrupt_coach_voice(room.windows, "ptt", room.now()); };
    EXPECT_EQ(room.ask_summary("caption", "main", R"({"index": 0})"), no);
    const std::vector<std::string> news = room.take_news();
    // The window that was just opened is closed again, and no caption has reached it, not even an
    // empty one.
    EXPECT_EQ(news.back(), "captions closed");
    EXPECT_THAT(news, testing::Not(testing::Contains(HasSubstr("draft-summary-caption"))));
    EXPECT_EQ(room.ask_summary("get_caption", "companion-reply"), R"({"caption":null})");
}

}
}
