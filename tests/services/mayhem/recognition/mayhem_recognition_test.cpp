/*
 * Lets MayhemRecognition read drawn offers with the real text models, while the pictures come from
 * memory instead of a window. A test draws a screen and takes some looks at it; each look moves
 * the clock and runs one tick, which may take a picture, read it and store a panel in the bridge.
 * The tests then compare that panel, the diagnostics, and the counts of pictures taken and readers
 * opened. The match, the tracked window and the catalogue of names must all be in place before the
 * first tick.
 */
#include "services/mayhem/recognition/mayhem_recognition.hpp"
#include <gmock/gmock.h>
#include "base/core/atomic_file.hpp"
#include "platform/ocr/text_reader.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/draft_session.hpp"
#include "services/bridge/game_window.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/lcu/client_data.hpp"
#include "services/mayhem/offer_slots.hpp"
#include "support/client_link/running_link.hpp"
#include "support/drawn_text/drawn_offer.hpp"
#include "support/parsed.hpp"

namespace tarnivel::mayhem {
namespace {

// Real models on drawn cards
class MayhemRecognitionTest : public testing::Test {
protected:
    MayhemRecognitionTest() {
        around.settings.commit_setting_value("authSession", parsed(R"({"token":"t"})")).value();
        bridge::set_gameflow_phase(around.bridge, "InProgress", "ws");
        // Any test starts inside a match where augments are offered; one that needs another mode
        // calls play() again and replaces this session.
        play(2400, "KIWI");
        around.http.answer("GET https://127.0.0.1:2999/liveclientdata/allgamedata", parsed(R"({"gameData":{}})"));
        around.bridge.area<bridge::TrackedWindow>().lock()->latest = WindowInfo{
            .handle = "0x1", .process_name = "League of Legends.exe", .kind = "game", .bounds = {0, 0, 1280, 720}};
        // The ids follow the order of the names, from 1001 to 1010, so the first name is 1001 in
        // the panel. Names outside this list can be drawn but not matched.
        Json items = Json::array();
        for (const char* name : {"珠光护手", "歌利亚巨人", "面包和果酱", "无休回复", "虚幻武器", "坦克引擎",
                                 "升级收集者", "尤里卡", "物理转魔法", "魔法转物理"})
            items.push(Json::object({{"id", 1001 + items.size()}, {"key", name}, {"name", name}}));
        const Json catalogue = Json::object({{"items", items}});
        // The recognition was built before this body and got only the path, so the file has to be
        // written before the first tick that needs it.
        replace_json(seed, catalogue).value();
    }
    ~MayhemRecognitionTest() override { around.tasks.stop_all(); }

    void play(int queue, std::string_view mode) {
        bridge::set_gameflow_session(
            around.bridge,
            parsed(
                fmt::format(R"({{"gameData":{{"gameId":7001,"queue":{{"id":{}}},"gameMode":"{}"}},"map":{{"id":12}}}})",
                            queue, mode)));
    }
    // The screen shows these cards for so many looks.
    std::string see(const std::vector<std::string>& names, int looks = 1) {
        return look(test::draw_offer(1280, 720, names), looks);
    }
    // Gives the panel's status and then the names of the cards it trusts, as in "visible A B C".
    // The text is empty if no panel was stored. Only the state after the last look is told.
    std::string look(BgrFrame screen, int looks) {
        shown = std::move(screen);
        for (int i = 0; i < looks; ++i) {
            // Half a second passes before each tick; otherwise all looks would fall into the same
            // moment, and nothing that depends on time could move on.
            around.clock.advance(500ms);
            recognition.tick(around.scope);
        }
        const Json panel = current_mayhem_ocr_panel(around.bridge);
        std::string text(panel_status(panel));
        for (const MayhemOfferSlot& slot : recognised_offer_slots(panel)) text += " " + slot.label;
        return text;
    }

    lcu::ScriptedLink around;
    live_client::LiveClientPoll game{around.http, around.bridge, around.settings};
    const std::filesystem::path seed = around.folder.path() / "seed.json";
    BgrFrame shown;
    int looks_taken = 0, readers_made = 0;
    bool is_blocked = false;
    // Declared last because it refers to what stands above: the client, the game poll, the seed's
    // path, and the screen and counters that its functions reach through this. It is destroyed
    // before them.
    MayhemRecognition recognition{
        around.context(),
        {.service = around.service,
         .game = game,
         .readers = {.open_recognizer =
                         [this] {
                             // Counted so that tests can tell when the models are loaded, and that
                             // they aren't loaded where no augments are offered.
                             ++readers_made;
                             return open_text_recognizer();
                         },
                     .open_detector = open_text_detector},
         .catalogue_seed = seed,
         .catalogue_folder = around.folder.path() / "cache",
         .take_picture = [this](std::string_view, std::size_t slots, bool) -> Captured<OfferPicture> {
             // Counted before the check below, so a look that fails is a look too.
             ++looks_taken;
             if (is_blocked)
                 return std::unexpected(
                     CaptureFailure{.status = CaptureStatus::black_frame,
                                    .report = {.attempts = {{"bitblt_client_dc", 3, CaptureStatus::black_frame}}}});
             const ClientSize size{1280, 720};
             // As a real capture would, the picture holds only the part around the places for this
             // number of cards. Its bounds count from the corner of the client area, and client
             // tells where that corner lies on the desktop.
             OfferPicture picture{.captured = capture_bounds_for_cards(offer_card_regions(size, slots), size),
                                  .client = {100, 50, 1280, 720},
                                  .backend = "wgc_window"};
             picture.frame = crop_frame(shown, picture.captured);
             return picture;
         }}};
};

TEST_F(MayhemRecognitionTest, ReadsTheOffer) {
    EXPECT_EQ(see({"珠光护手", "歌利亚巨人", "面包和果酱"}), "visible 珠光护手 歌利亚巨人 面包和果酱");
    const Json panel = current_mayhem_ocr_panel(around.bridge);
    EXPECT_EQ(panel["slots"][0]["matchedId"], 1001);
    // The client area starts at 100, 50, unlike the tracked window at 0, 0, so the panel must take
    // its position from the picture. 640 is the middle of the width, 107 half a card of 215, and
    // the first card lies another 237 to the left: x is 396 and y is 168.
    EXPECT_EQ(panel["slots"][0]["absoluteRect"], rect_json({100 + 640 - 107 - 237, 50 + 118, 215, 344}));
    EXPECT_EQ(panel["panelSlots"].size(), 3u);
    EXPECT_EQ(see({"无休回复", "虚幻武器", "尤里卡"}), "visible 无休回复 虚幻武器 尤里卡");
    // An empty screen gets eight looks to count as hidden. Only the status is compared, which is
    // the first six letters.
    EXPECT_EQ(see({}, 8).substr(0, 6), "hidden");
}

TEST_F(MayhemRecognitionTest, TellsSupportHowItGoes) {
    // The third name isn't in the catalogue, so that card can be seen but never matched.
    see({"珠光护手", "歌利亚巨人", "没有的名字"}, 3);
    // Takes a new snapshot at each call, as the failure is noted only after the first one.
    const auto reading = [&] { return around.bridge.area<diagnostics::TextReading>().lock()->snapshot(); };
    const Json seen = reading()["lastObservation"];
    EXPECT_EQ(seen["panelStatus"], "visible");
    EXPECT_EQ(seen["configuredOcrEngine"], "legacy_d3d");
    EXPECT_EQ(seen["slotDiagnostics"]["panelGatePassed"], true);
    // One bit for each place: 1 for the first and 2 for the second make 3, and the unmatched third
    // card adds nothing.
    EXPECT_EQ(seen["slotDiagnostics"]["fixedMatchedMask"], 3) << seen.to_text();
    EXPECT_EQ(seen["slotDiagnostics"]["catalogActiveCount"], 10);
    EXPECT_EQ(live_client_gate_snapshot(around.bridge)["status"], "ready");

    is_blocked = true;
    see({}, 2);
    const Json failed = reading()["lastFailure"];
    EXPECT_EQ(failed["code"], "black_frame");
    EXPECT_EQ(failed["captureEvidence"][0]["attempts"][0]["backend"], "bitblt_client_dc");
    // Two looks that fail in the same way are one failure with a count, not two.
    EXPECT_EQ(failed["repeatCount"], 2);
}

TEST_F(MayhemRecognitionTest, ReadsFourCards) {
    EXPECT_EQ(see({"珠光护手", "歌利亚巨人", "面包和果酱", "尤里卡"}, 6),
              "visible 珠光护手 歌利亚巨人 面包和果酱 尤里卡");
    // Going back from four cards to three also has to work, and the fourth name must not stay
    // behind.
    EXPECT_EQ(see({"无休回复", "虚幻武器", "坦克引擎"}, 10), "visible 无休回复 虚幻武器 坦克引擎");
}

TEST_F(MayhemRecognitionTest, KnowsTheCardsPlacesAlsoWhenOnlyTheirNamesAreSeen) {
    BgrFrame without_frames = test::draw_offer(1280, 720, {"珠光护手", "歌利亚巨人", "面包和果酱"});
    // Takes away one brightness from the drawing and leaves the names, so that the cards must be
    // found by their text.
    std::ranges::replace(without_frames.pixels, 230, 25);
    EXPECT_EQ(look(std::move(without_frames), 8), "visible 珠光护手 歌利亚巨人 面包和果酱");
    const Json panel = current_mayhem_ocr_panel(around.bridge);
    EXPECT_EQ(panel["slots"][0]["slotSource"], detector_fallback_source);
    // The same rectangle as in the first test: the panel tells the card's place, not the smaller
    // box around the text.
    EXPECT_EQ(panel["slots"][0]["absoluteRect"], rect_json({100 + 640 - 107 - 237, 50 + 118, 215, 344}));
}

TEST_F(MayhemRecognitionTest, IsReadyBeforeTheMatch) {
    for (const char* phase : {"EndOfGame", "Lobby", "ChampSelect"})
        bridge::set_gameflow_phase(around.bridge, phase, "ws");
    lcu::store_champ_select_session(around.bridge,
                                    parsed(R"({"queueId":2400,"gameId":7002,"myTeam":[{"championId":103}]})"));
    // The new match must be known already in champion select, or the tick below would have no
    // cause to prepare anything.
    ASSERT_TRUE(mayhem_generation_snapshot(around.bridge).active);
    EXPECT_FALSE(recognition.tick(around.scope)) << "nothing to look at yet";
    // The models are opened in this one tick although no picture is taken, so the first look in
    // the match needn't wait for them.
    EXPECT_EQ(readers_made, 1);
    EXPECT_EQ(looks_taken, 0);
}

TEST_F(MayhemRecognitionTest, LooksOnlyWhereAugmentsAreOffered) {
    play(450, "ARAM");
    // Empty rather than "hidden": no panel is stored at all in this mode, although the same cards
    // are drawn as elsewhere.
    EXPECT_EQ(see({"珠光护手", "歌利亚巨人", "面包和果酱"}), "");
    EXPECT_EQ(looks_taken, 0);
    EXPECT_EQ(readers_made, 0);
}

}
}
