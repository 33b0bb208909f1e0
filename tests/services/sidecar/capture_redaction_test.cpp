/*
 * Runs captured documents through redact_capture_value and compares what is left of them.
 * Depending on key and value, an entry is dropped, set to null, replaced by an alias or kept. The
 * second test checks how deep a document may be nested.
 */
#include "services/sidecar/capture_redaction.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel::sidecar {
namespace {

// Lena is known by name and by Riot ID and gets an alias for each. Infernal may stay as it is, and
// Max, who is in no list, plays the stranger.
const CaptureRedactionContext context{"salt", {{"Lena", "P1"}}, {{"Lena#EUW", "P1#T1"}}, {"Infernal"}};

TEST(CaptureRedaction, SaysNothingOfWhoAndWhere) {
    struct Case {
        const char *document, *redacted;
    };
    // A stranger's name becomes UnknownParticipant under acer but disappears under name or in
    // assisters. A known name is replaced even where it is a key, as in the row that turns Lena
    // into P1.
    const Case cases[] = {
        {R"({"Api_Key": 1, "X-Access-Token": 1, "clientSecret": 1, "filePath": 1, "screenshotBase64": 1, "PUUID": 1})",
         "{}"},
        {R"({"logicalPath": "C:\\Games", "a": "https://x.org", "b": "/home/lena", "c": "Bearer x", "d": "top: mid"})",
         R"({"logicalPath": null, "a": null, "b": null, "c": null, "d": "top: mid"})"},
        {R"({"KillerName": "Lena", "VictimName": "Turret_T1_L_03_A", "acer": "Max", "killer": 5})",
         R"({"KillerName": "P1", "VictimName": "Turret_T1_L_03_A", "acer": "UnknownParticipant"})"},
        {R"({"assisters": ["Lena", "Max", 3], "more": {"assisters": "Lena"}})", R"({"assisters": ["P1"], "more": {}})"},
        {R"([{"name": "Lena"}, {"name": "Infernal"}, {"name": "Max"}, {"name": 1}])",
         R"([{"name": "P1"}, {"name": "Infernal"}, {}, {}])"},
        {R"({"riotId": "Lena#EUW", "riotIdTagLine": 1, "summonerName": "Max", "more": {"riotId": "Max#1"}})",
         R"({"riotId": "P1#T1", "riotIdTagLine": "T0001", "more": {}})"},
        {R"({"Lena": {"level": 3, "isDead": false}})", R"({"P1": {"level": 3, "isDead": false}})"},
        {R"({"epoch": "", "sourceObservationKey": 3})", "{}"},
        {R"({"participantKey": ""})",
         R"({"participantKey": "sc-5da1af2bed4c70944d5fe6a055f1256d30545f0eea1f4c59cfa8ab1c7150e94b"})"},
    };
    for (const Case& c : cases)
        EXPECT_EQ(redact_capture_value(context, parsed(c.document)).to_text(), parsed(c.redacted).to_text());
}

TEST(CaptureRedaction, LeavesOutWhatLiesTooDeep) {
    // The 1 lies inside 49 arrays. Going down 48 times reaches the innermost array, which is still
    // there but holds null instead of the 1.
    Json document = 1;
    for (int i = 0; i < 49; ++i) document = Json::array({document});
    const Json redacted = redact_capture_value(context, document);
    const Json* at = &redacted;
    for (int i = 0; i < 48; ++i) at = &(*at)[0];
    EXPECT_EQ(*at, Json::array({nullptr}));
}

}
}
