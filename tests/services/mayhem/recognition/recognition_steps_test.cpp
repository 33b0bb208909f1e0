/*
 * Checks the steps that turn a picture of the game window into augment readings, each on its own:
 * where the cards lie, which augment a text means, how often to capture and what to hold on to
 * between passes. Sizes, pixels and moments are made up here and passed in, so no test waits for a
 * clock or needs a window. The cadence and the stability tracker remember earlier calls, so the
 * order of the calls in their tests matters.
 */
#include <gmock/gmock.h>
#include "services/mayhem/offer_slots.hpp"
#include "services/mayhem/recognition/augment_names.hpp"
#include "services/mayhem/recognition/capture_cadence.hpp"
#include "services/mayhem/recognition/detector_fallback.hpp"
#include "services/mayhem/recognition/rating_region.hpp"
#include "services/mayhem/recognition/slot_diagnostics.hpp"
#include "services/mayhem/recognition/slot_stability.hpp"
#include "support/parsed.hpp"

namespace tarnivel::mayhem {
namespace {

std::string text(const Bounds& b) { return fmt::format("{} {} {} {}", b.x, b.y, b.width, b.height); }

TEST(CardLayout, FollowsTheWindow) {
    // Sizes follow the window's height: a card is 430 by 688 at 1440, so at 1080 it is 322.5,
    // rounded to 323, by 516. A fourth card moves the left edge of the row but leaves the size
    // alone.
    const CardLayout three = offer_card_regions({1920, 1080}, 3);
    EXPECT_EQ(text(three[0].raw), "443 177 323 516");
    EXPECT_EQ(text(three[2].raw), "1155 177 323 516");
    EXPECT_EQ(text(offer_card_regions({2560, 1440}, 4)[0].raw), "354 236 430 688");
    EXPECT_EQ(text(offer_card_regions({2560, 1440}, 3)[1].name_band), "1138 532 284 52");
    // A height of 300 would scale the width to about 90. The floor of a quarter gives 107.5,
    // rounded to 108.
    EXPECT_EQ(offer_card_regions({800, 300}, 3)[0].raw.width, 108) << "never smaller than a quarter";
    // Three cards of full size don't fit into this narrow window, and the first lies wholly left
    // of it. The raw rectangle keeps its negative x, while the clipped one still has a width of 1,
    // so it is not empty.
    const OfferCard cut = offer_card_regions({400, 1440}, 3)[0];
    EXPECT_LT(cut.raw.x, 0);
    EXPECT_EQ(text(cut.card), "0 236 1 688");
}

TEST(AugmentNames, MeanOneAugmentOrNone) {
    const AugmentEntries entries{{1, "ARAM_JeweledGauntlet", "珠光护手", "Jeweled Gauntlet"},
                                 {2, "ARAM_Goliath", "歌利亚巨人", "Goliath"},
                                 {3, "ARAM_BreadAndJam", "面包和果酱", "Bread And Jam"},
                                 {4, "ARAM_BreadAndCheese", "面包和奶酪", "Bread And Cheese"},
                                 {5, "aram_Twin", "双子", "Twin"},
                                 {6, "ARAM_TWIN", "双生", "twin"}};
    // Spaces, case and punctuation don't count, and letters may be missing at either end. Four of
    // the five characters of entry 2 are enough, three are not. A text that fits two entries
    // equally, such as "Twin" or the shared beginning of entries 3 and 4, means none, which the
    // loop writes as 0.
    const std::pair<const char*, std::int64_t> cases[] = {
        {"珠光护手", 1}, {"珠 光护 手", 1},   {"歌利亚巨", 2},    {"歌利亚", 0},       {"面包和", 0}, {"面包和果", 3},
        {"GOLIATH!", 2}, {"Jeweled Gaun", 1}, {"Jewel", 0},       {"Twin", 0},         {"", 0},       {"42", 0},
        {"a巨人", 0},    {"Bread A", 0},      {"BreadAndJam", 3}, {"ead And Chees", 4}};
    for (const auto& [read, id] : cases) {
        const AugmentEntry* entry = match_augment_text(read, entries);
        EXPECT_EQ(entry ? *entry->id : 0, id) << read;
    }
}

// While no augment is known, any text beside the cards could pass for one.
TEST(CardReader, TakesUnknownTextOnlyWhenItIsSureEnough) {
    // Gives the same half-sure text for whatever picture it gets, so only the limit passed to
    // read() can make the two results differ.
    struct Blurred : TextRecognizer {
        Result<RecognizedText> recognize_text(const BgrFrame&) override { return RecognizedText{"x", 0.5, "x"}; }
    };
    CardReader reader({.open_recognizer = [] { return std::make_unique<Blurred>(); }, .open_detector = {}});
    ASSERT_TRUE(reader.load());
    const OfferPicture picture{
        .frame = {2, 2, std::vector<std::uint8_t>(12)}, .captured = {0, 0, 2, 2}, .client = {0, 0, 2, 2}};
    // Without a limit of its own the call accepts 0.5; with 0.58 the same text is refused.
    EXPECT_TRUE(reader.read(picture, {0, 0, 2, 2}, {}, {"grey", "coloured"}).reading);
    EXPECT_FALSE(reader.read(picture, {0, 0, 2, 2}, {}, {"grey", "coloured", 0.58}).reading);
}

TEST(CaptureCadence, IsSlowOnceAMatchGoesOnWithoutOffers) {
    CaptureCadence cadence;
    const TimePoint start;
    // No panel is seen from the start of the match on, so 61 seconds later the pause between
    // passes is 500 ms. 450 ms after a pass, 50 ms of it are left.
    cadence.begin_match(1, start);
    cadence.note_panel(start, false);
    cadence.note_pass_started(start + 61s);
    EXPECT_FALSE(cadence.should_start(start + 61s + 499ms));
    EXPECT_EQ(cadence.next_delay(start + 61s + 450ms), 50ms);
    EXPECT_TRUE(cadence.should_start(start + 61s + 500ms));
    // A boost brings the pause down to 100 ms or less, but it wears off: 21 seconds later 100 ms
    // are too short again, until a panel is seen.
    cadence.boost(start + 61s);
    EXPECT_TRUE(cadence.should_start(start + 61s + 100ms));
    cadence.note_pass_started(start + 82s);
    EXPECT_FALSE(cadence.should_start(start + 82s + 100ms));
    cadence.note_panel(start + 82s, true);
    EXPECT_TRUE(cadence.should_start(start + 82s + 100ms));
}

// Feeds the tracker one pass at a time for slot 0. The update changes the records in place, so
// what see() returns is what the tracker made of the reading, with anything it held on to added.
struct Stability : testing::Test {
    // A card as it is read at that moment; an empty text isn't read at all
    SlotRecords see(std::chrono::milliseconds at, std::string_view name, std::uint8_t icon = 1, std::uint8_t band = 1) {
        SlotLooks looks;
        // The two pictures are single pixels, so another value for icon or band is a wholly
        // different look.
        looks[0] = SlotLook{{}, {}, {1, 1, {icon, 0, 0}}, {1, 1, {band, 0, 0}}};
        SlotRecords records;
        if (!name.empty())
            records = {Json::object({{"slotIndex", 0},
                                     {"matchState", name.starts_with('?') ? "unknown" : "matched"},
                                     {"text", name},
                                     {"matchedId", 7}})};
        // The moment doubles as the place, which lets a test tell a fresh place from a remembered
        // one.
        const SlotRecords places{Json::object({{"slotIndex", 0}, {"rawRect", at.count()}})};
        stability.update(TimePoint() + at, looks, places, 3, records);
        return records;
    }
    SlotStability stability;
};

TEST_F(Stability, ACardThatLooksTheSameIsTheSame) {
    see(0ms, "A");
    const SlotRecords held = see(1s, "");
    ASSERT_EQ(held.size(), 1u);
    EXPECT_EQ(held[0]["text"], "A");
    EXPECT_EQ(held[0]["rawRect"], 1000) << "its place is the present one";
    // An unknown text doesn't replace a known one while the card looks the same. Holding doesn't
    // renew the reading either: at 3 s it is the one from 0 s that has grown too old, though it
    // was still given at 2 s.
    EXPECT_EQ(see(2s, "?B")[0]["text"], "A");
    EXPECT_TRUE(see(3s, "").empty()) << "too long ago";
    see(4s, "A");
    // Another name band only withholds the reading, which is back once the old band shows again.
    // Another icon drops it for good, so the old look at 4400 ms brings nothing back.
    EXPECT_TRUE(see(4100ms, "", 1, 2).empty()) << "another name";
    EXPECT_EQ(see(4200ms, "").size(), 1u);
    EXPECT_TRUE(see(4300ms, "", 2).empty()) << "another icon";
    EXPECT_TRUE(see(4400ms, "").empty());
}

TEST_F(Stability, AnUnknownTextCountsOnceItStays) {
    // Seen every 400 ms, the text counts at 1200 ms, on its fourth sighting. At 1800 ms, after a
    // gap of 600 ms, it doesn't.
    for (const auto& [at, stable] : std::initializer_list<std::pair<std::chrono::milliseconds, bool>>{
             {0ms, false}, {400ms, false}, {800ms, false}, {1200ms, true}, {1800ms, false}})
        EXPECT_EQ(see(at, "?x")[0]["unknownTextStable"], stable) << at.count();
}

TEST(UnknownTitles, AreWhatStandsOnCards) {
    const auto record = [](int slot, std::string_view source, std::string_view text, bool stable = true) {
        return Json::object(
            {{"slotIndex", slot}, {"slotSource", source}, {"text", text}, {"unknownTextStable", stable}});
    };
    // Each of the last three records has one flaw: it comes from the fallback detector, which may
    // read chat, it has 49 characters, or it hasn't stayed long enough.
    const auto titles = unknown_titles(
        {record(0, fixed_region_source, "New augment"), record(1, detector_fallback_source, "Ann: go mid"),
         record(2, fixed_region_source, std::string(49, 'x')), record(3, fixed_region_source, "Half rea", false)});
    ASSERT_EQ(titles.size(), 1u);
    EXPECT_EQ(titles[0].text, "New augment");
}

TEST(TitleBoxes, LieInTheCardsRow) {
    const ClientSize client{1920, 1080};
    // The first flag is the strict answer, the second the relaxed one. Relaxing admits a smaller
    // box, but not one 20 wide, one below the row or one 900 wide.
    const std::tuple<Bounds, bool, bool> cases[] = {{{900, 400, 120, 30}, true, true},
                                                    {{900, 400, 40, 10}, false, true},
                                                    {{900, 400, 20, 30}, false, false},
                                                    {{900, 700, 120, 30}, false, false},
                                                    {{100, 400, 900, 30}, false, false}};
    for (const auto& [box, strict, relaxed] : cases) {
        EXPECT_EQ(is_title_box_plausible(box, client, false), strict) << text(box);
        EXPECT_EQ(is_title_box_plausible(box, client, true), relaxed) << text(box);
    }
}

TEST(RatingRegion, IsTheBandInTheCard) {
    // The picture starts at 10, 20 within the client area, which starts at 1000, 500 on the
    // screen. The card at 1010, 520 thus begins at the picture's first pixel, and the band found
    // must be in screen coordinates too.
    OfferPicture picture{.frame = {300, 480, std::vector<std::uint8_t>(300 * 480 * 3, 20)},
                         .captured = {10, 20, 300, 480},
                         .client = {1000, 500, 1920, 1080}};
    const auto fill = [&](int x, int y, int width, int height) {
        for (int row = y; row < y + height; ++row)
            std::fill_n(picture.frame.pixels.begin() + 3 * (row * 300 + x), 3 * width, 200);
    };
    // Draws a bright frame on a dark card: two sides from row 300 to 459 and two crossing lines at
    // 360 and 450. The sides reach above the upper line, so the lines have to bound the band's
    // height.
    for (const int x : {30, 268}) fill(x, 300, 4, 160);
    fill(30, 450, 242, 4);
    fill(30, 360, 242, 4);
    const Bounds card{1010, 520, 300, 480};
    const auto band = find_rating_region(picture, card);
    ASSERT_TRUE(band);
    EXPECT_GE(band->x, 1040);
    EXPECT_LE(band->x + band->width, 1010 + 272);
    EXPECT_GE(band->y, 520 + 360);
    EXPECT_LE(band->y + band->height, 520 + 454);
    // 300 by 400 is a ratio of 0.75, where a card has 300 / 480 = 0.625.
    EXPECT_FALSE(find_rating_region(picture, {1010, 520, 300, 400})) << "no card has this shape";
}

}
}
