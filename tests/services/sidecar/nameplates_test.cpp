/*
 * Follows a name above an enemy's head until it stands for a champion. A roster made from the
 * match says which champions a name could mean, and a scripted recognizer says what a picture
 * reads. The reader works through a frame's pictures in a background task and keeps the result
 * with the key of that frame. That result then counts for a hero only if frame, match and level
 * agree with it.
 */
#include <gmock/gmock.h>
#include "base/core/codecs.hpp"
#include "services/sidecar/hero_frames.hpp"
#include "services/sidecar/level_identity.hpp"
#include "services/sidecar/match_candidate.hpp"
#include "services/sidecar/nameplate_reading.hpp"
#include "support/net/match_story.hpp"

namespace tarnivel::sidecar {
namespace {

using Champions = std::map<std::string, std::string, std::less<>>;

// Names the players from index 5 on, where the other team begins: the first name goes to darius,
// the second to leesin and the third to syndra. All the name fields are set, so that no old name
// is left to be found.
Json called(std::initializer_list<std::string_view> names) {
    Json match = test::story_at(300);
    std::size_t index = 5;
    for (std::string_view name : names) {
        Json& player = match.member("allPlayers").item(index++);
        for (const char* key : {"riotIdGameName", "summonerName"}) player.set(key, name);
        player.set("riotId", fmt::format("{}#EUW", name));
    }
    return match;
}

NameplateLevelRoster roster_of(const Json& snapshot) {
    return nameplate_level_roster(snapshot, build_match_context_candidate({snapshot, heroes_seen_ms, 7001})).value();
}

// Reads what the test says, one text after the other. A picture that isn't understood is shown twice.
struct ScriptedRecognizer : TextRecognizer {
    // Takes the texts out of the caller's own list, which therefore has to outlive the recognizer.
    // A test can refill that list for a recognizer that is already in use.
    explicit ScriptedRecognizer(std::vector<RecognizedText>& said) : texts(said) {}
    Result<RecognizedText> recognize_text(const BgrFrame&) override {
        if (texts.empty()) return fail("no text");
        RecognizedText next = texts.front();
        texts.erase(texts.begin());
        return next;
    }
    std::vector<RecognizedText>& texts;
};

TEST(Nameplates, OnlyNamesCount) {
    // An empty text means that no name was accepted. Blanks at the ends and capitals don't matter.
    // Two Latin letters are too few, while two Chinese characters are enough and one isn't. Words
    // for being stunned are refused, as they aren't a player's name.
    for (const auto& [text, name] : {std::pair{"  Hide on Bush ", "hide on bush"},
                                     {"ab", ""},
                                     {"影子", "影子"},
                                     {"影", ""},
                                     {"STUNNED  ", ""},
                                     {"眩晕", ""},
                                     {"a name that is longer than forty characters", ""}})
        EXPECT_EQ(normalize_nameplate_name(text).value_or(""), name) << text;
}

TEST(Nameplates, ANameThatTwoPlayersCouldHaveIsNobodys) {
    const auto read = [](const Json& snapshot, std::vector<RecognizedText> texts) {
        ScriptedRecognizer recognizer(texts);
        // A picture of 2 by 1 pixels has 2 * 1 * 3 = 6 bytes, one each for blue, green and red.
        return recognize_nameplate_crop({2, 1, std::vector<std::uint8_t>(6)}, roster_of(snapshot), recognizer);
    };
    const Json match = called({"Hide on bush", "Ruler King"});
    EXPECT_EQ(read(match, {{"HIDE on bush", 0.88}}), "darius");
    EXPECT_EQ(read(match, {{"Hide on bush", 0.879}}), "");
    // The first text holds no name, so the second one, from the inverted picture, decides.
    EXPECT_EQ(read(match, {{"#!", 0.9}, {"Ruler King", 0.95}}), "leesin") << "with the contrast inverted";
    EXPECT_EQ(read(match, {{"Darius", 0.95}}), "darius") << "some play with champions' names above the heads";
    // "Hide on bush" is now also the beginning of another player's name and could be a reading cut
    // short. The longer name in full is still clear.
    const Json longer = called({"Hide on bush", "Ruler King", "Hide on bush 2"});
    EXPECT_EQ(read(longer, {{"Hide on bush", 0.95}}), "");
    EXPECT_EQ(read(longer, {{"Hide on bush 2", 0.95}}), "syndra");
    EXPECT_EQ(read(called({"Twin", "Twin"}), {{"Twin", 0.95}}), "");
    // The player at index 0, an ally, gets the champion that the named enemy has.
    const Json mirror = changed_at(changed_at(match, "/allPlayers/0/championName", "Darius"),
                                   "/allPlayers/0/rawChampionName", "game_character_displayname_Darius");
    EXPECT_EQ(read(mirror, {{"Hide on bush", 0.95}}), "") << "both teams have his champion";
}

Json crop(std::string_view id, int width = 6, int height = 4) {
    // The pixels always fit the given size, so a test has to spoil them on purpose.
    const std::string pixels(static_cast<std::size_t>(width * height * 3), '\xff');
    return Json::object({{"id", id}, {"width", width}, {"height", height}, {"bgr", to_base64(pixels)}});
}

struct NameplateReading : testing::Test {
    // What is known of a new frame with these pictures, all of which say "Hide on bush"
    std::optional<Champions> read(Json::Items crops) {
        // Fills the list anew, with more texts than five pictures read twice could use, so that
        // nothing depends on what an earlier call left.
        said.assign(20, {"Hide on bush", 0.95});
        TaskPool tasks{clock};
        // The number goes up so that the reader takes this for a new frame.
        const Json frame = changed_at(frame_with({}), "/frame_id", ++frames);
        reader.start(tasks, {nameplate_frame_key(frame), std::move(crops), roster});
        while (!tasks.running().empty()) std::this_thread::yield();
        const auto latest = reader.latest();
        return latest ? std::optional(latest->champion_by_hero_id) : std::nullopt;
    }

    ManualClock clock;
    int frames = 0, attempts = 0;
    bool has_model = true;
    std::vector<RecognizedText> said;
    NameplateLevelRoster roster{"c", "7001", {{"hide on bush", {"darius"}}}};
    // Makes the recognizer when one is needed and counts the attempts. It uses the members above
    // through this, so they are declared first.
    NameplateReader reader{[this]() -> Result<std::unique_ptr<TextRecognizer>> {
        ++attempts;
        if (!has_model) return fail("no model");
        return std::make_unique<ScriptedRecognizer>(said);
    }};
};

TEST_F(NameplateReading, LeavesOutWhatCantBeAName) {
    // Six pictures are too many, and then not even the good ones are read.
    EXPECT_EQ(read({crop("a"), crop("b", 260, 40), crop("c", 5, 20), crop("d", 261, 4),
                    changed_at(crop("e"), "/bgr", "AAAA"), changed_at(crop("f"), "/bgr", "?")}),
              std::nullopt)
        << "six";
    // A picture that is too small, or whose data don't fit, is left out by itself: "AAAA" is 3
    // bytes where 6 * 4 * 3 = 72 are needed, and "?" isn't Base64. 260 by 40 is still read.
    EXPECT_EQ(read({crop("a"), crop("b", 260, 40), crop("c", 5, 20), changed_at(crop("e"), "/bgr", "AAAA"),
                    changed_at(crop("f"), "/bgr", "?")}),
              (Champions{{"a", "darius"}, {"b", "darius"}}));
    // A repeated id, a negative width or absent pixels spoil the whole list, even for the good
    // picture. The result of the call before isn't handed out in its place.
    EXPECT_EQ(read({crop("a"), crop("a")}), std::nullopt);
    EXPECT_EQ(read({crop("a"), changed_at(crop("b"), "/width", -6)}), std::nullopt);
    EXPECT_EQ(read({crop("a"), changed_at(crop("b"), "/bgr", {})}), std::nullopt);
    roster.context_id = "d";
    EXPECT_EQ(read({crop("a")}), std::nullopt) << "names of another match";
    // One recognizer has served all these calls.
    EXPECT_EQ(attempts, 1);
}

TEST_F(NameplateReading, AMissingModelIsTriedAgainLater) {
    has_model = false;
    read({crop("a")});
    // After a failure the model isn't tried again for 30 s. At 29,999 ms the reader doesn't even
    // notice that it is there now, and 1 ms later it loads it.
    clock.advance(29'999ms);
    has_model = true;
    EXPECT_EQ(read({crop("a")}), std::nullopt);
    clock.advance(1ms);
    EXPECT_EQ(read({crop("a")}), (Champions{{"a", "darius"}}));
    EXPECT_EQ(attempts, 2);
}

// Two enemies of whom the names were read: their levels don't tell them apart.
struct NameplateIdentity : testing::Test {
    // Works on its own copy of the frame, into which the states are written, and then asks about
    // the first hero. The answer becomes a string before that copy is gone.
    std::string named(Json document, const Json& context, std::uint64_t now = heroes_seen_ms) const {
        enemy_nameplate_states(document, context, recognition, now);
        return std::string(bound_nameplate_identity_champion(document, document["heroes"][0], now));
    }

    const Json match = changed_at(match_seen_at(999'500), "/levelRoster/5/level", 6);
    Json frame = frame_with({enemy_at_level("h1", 6), enemy_at_level("h2", 6)});
    // Takes its key from the frame, so it has to be declared after it.
    NameplateRecognition recognition{nameplate_frame_key(frame), {{"h1", "darius"}, {"h2", "leesin"}}};
};

TEST_F(NameplateIdentity, ARecognisedNameTellsTheChampion) {
    EXPECT_EQ(named(frame, match), "darius");
    EXPECT_EQ(named(frame, match, 999'900 + 1501), "");
    struct Case {
        const char* place;
        Json value;
        bool in_match = false;
    };
    // One value is changed each time, in the frame or, where in_match is set, in the match. Frame
    // 42 isn't the one whose names were read, level 7 contradicts the 6 of the roster, and two
    // heroes with the id h1 can't be told apart.
    const Case cases[] = {{"/frame_id", 42},
                          {"/degraded", true},
                          {"/heroes/0/team", "ally"},
                          {"/heroes/0/hp_ratio", 1.1},
                          {"/heroes/0/confidence", 0.64},
                          {"/heroes/0/level_reading/level", 7},
                          {"/heroes/1/id", "h1"},
                          {"/levelRoster/5/isDead", true, true},
                          {"/observedAtMs", 998'399, true}};
    for (const Case& c : cases)
        EXPECT_EQ(named(c.in_match ? frame : changed_at(frame, c.place, c.value),
                        c.in_match ? changed_at(match, c.place, c.value) : match),
                  "")
            << c.place;
    recognition.champion_by_hero_id["h2"] = "darius";
    EXPECT_EQ(named(frame, match), "") << "two with his name";
}

TEST_F(NameplateIdentity, TheLevelHasTheLastWord) {
    frame = frame_with({enemy_at_level("h1", 7), enemy_at_level("h2", 6)});
    stamp_hero_level_identities(frame, match, heroes_seen_ms);  // The first one is Syndra.
    // The name says darius but the level has already said syndra, so the hero gets no champion
    // from the name.
    EXPECT_EQ(named(frame, match), "");
    // Now the second hero's name claims syndra, who was already found by level in the first, so it
    // isn't accepted.
    recognition.champion_by_hero_id = {{"h2", "syndra"}};
    enemy_nameplate_states(frame, match, recognition, heroes_seen_ms);
    EXPECT_FALSE(frame["heroes"][1].contains("nameplate_identity"));
    const Json crops = Json::array({crop("h1"), crop("h2"), crop("h3")});
    // Only h2 still needs its name read: h1 is known by its level, and no hero in the frame is
    // called h3.
    EXPECT_EQ(pending_enemy_nameplates(frame, crops, heroes_seen_ms), Json::array({crops[1]}));
}

}
}
