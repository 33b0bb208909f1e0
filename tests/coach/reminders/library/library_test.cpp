/*
 * Checks the plain step between a JSON document and the library in memory, and the hash taken of a
 * document. A document is read and written again and must come out as the same text. Others are
 * altered in one member to find which members are required and what types they take. The schema
 * version is not judged at this level: "x" is read and written like any other.
 */
#include "coach/reminders/library/library.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

// The least a document needs to be read. The tests take away or replace one member at a time.
constexpr std::string_view smallest =
    R"({"schemaVersion": "coach_reminder_library_v2", "revision": 1, "executionEpoch": 0, "appliedDeckIds": [],)"
    R"( "decks": [], "looseRules": []})";

TEST(ReminderLibrary, KeepsADocumentAsItIs) {
    struct Case {
        const char* name;
        std::string document;
    };
    // The documents are compact and have their keys in alphabetical order, because the output is
    // compared as text. The epoch is the highest unsigned 64-bit number and must not lose digits.
    // In the second case empty lists such as favoriteRuleIds are written, while members such as
    // reviewSources are left out.
    const Case cases[] = {
        {"with everything",
         R"({"appliedDeckIds":["d"],"builtinOverrides":["r"],"conflictChoices":{"a1":"both"},"decks":[{"builtins":)"
         R"(["flash"],"championKey":"Ahri","coverChampion":"Zed","id":"d","masteredRuleIds":["r"],"name":"D",)"
         R"("rankPreset":"gold","rules":[{"id":"r"}],"source":{"kind":"code"}}],"disabledBuiltinTeachingCards":["c"],)"
         R"("disabledChampionBooks":["general"],"executionEpoch":18446744073709551615,"favoriteRuleIds":["r"],)"
         R"("favoriteTemplateIds":["t"],"legacyFingerprint":"f","looseRules":[{"id":"l"}],"reviewSources":)"
         R"([{"accountKey":"a","gameId":"7","ruleId":"r","userScopeKey":"u"}],"revision":3,"schemaVersion":"x"})"},
        {"what is empty is written or left out",
         R"({"appliedDeckIds":[],"builtinOverrides":[],"conflictChoices":{},"decks":[{"id":"d","name":"D",)"
         R"("rules":[]}],"executionEpoch":0,"favoriteRuleIds":[],"favoriteTemplateIds":[],"looseRules":[],)"
         R"("revision":0,"schemaVersion":"x"})"},
    };
    for (const Case& c : cases) {
        const auto library = library_from_json(parsed(c.document));
        ASSERT_TRUE(library) << c.name;
        EXPECT_EQ(reminder_library_json(*library).to_text(), c.document) << c.name;
    }
}

TEST(ReminderLibrary, ReadsOnlyWhatIsWellTyped) {
    struct Case {
        const char* key;
        Json value;  // null: the member is taken away
        bool is_read;
    };
    // Unknown members are ignored and conflictChoices may be absent, but the lists of decks, loose
    // rules and applied ids and both counters are required. Counters must be whole and not
    // negative.
    const Case cases[] = {
        {"unknown", 1, true},
        {"conflictChoices", {}, true},
        {"looseRules", {}, false},
        {"decks", {}, false},
        {"appliedDeckIds", {}, false},
        {"revision", {}, false},
        {"executionEpoch", {}, false},
        {"revision", -1, false},
        {"revision", 1.5, false},
        {"favoriteRuleIds", "r1", false},
        {"appliedDeckIds", Json::array({1}), false},
        {"decks", Json::array({Json::object({{"id", "d"}, {"name", "D"}})}), false},
        {"decks", Json::array({Json::array({"d", "D", Json::array()})}), true},  // a record as a list of its values
        {"decks", Json::array({Json::array({"d", "D"})}), false},
        {"reviewSources", Json::array({Json::object({{"ruleId", "r"}})}), false},
        {"conflictChoices", Json::object({{"key", 1}}), false},
    };
    for (const Case& c : cases) {
        Json document = parsed(smallest);
        if (c.value.is_null())
            document.erase(c.key);
        else
            document.set(c.key, c.value);
        EXPECT_EQ(library_from_json(document).has_value(), c.is_read) << c.key << " " << c.value.to_text();
    }
}

// The hash is taken of the text with sorted keys and without spaces, so the order of members in
// the source makes no difference.
TEST(ReminderLibrary, HashesTheCompactText) {
    EXPECT_EQ(json_content_hash(parsed(R"({"b": "é/\n\u0001", "a": [1, 1.0]})")),
              "23f91fca9bd48aeac356e38774ae6a213ed820a76525cdec598db0854249dcf5");  // of {"a":[1,1.0],"b":"é/\n\u0001"}
    // 1 and 1.0 are written differently and so hash differently, though they are equal as numbers.
    EXPECT_NE(json_content_hash(1), json_content_hash(1.0));
}

}
}
