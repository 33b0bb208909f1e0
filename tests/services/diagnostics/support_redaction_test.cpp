/*
 * Checks what is blanked out of logs and documents before they are passed on. Values are found in
 * two ways: by the key, header, address or folder they stand in, and by having been learned
 * earlier from settings, log lines or chosen folders. Learning therefore has to come before the
 * text or document in which the name should be found. The texts around a value are compared too,
 * because a log has to stay readable.
 */
#include "services/diagnostics/support_redaction.hpp"
#include <gmock/gmock.h>
#include "base/core/hashing.hpp"
#include "base/core/log.hpp"
#include "support/parsed.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::diagnostics {

using test::Variable;

TEST(SupportRedaction, LeavesOutWhoThePlayerIsAndNothingElse) {
    // An expected nullptr means that the text must come back unchanged.
    struct Case {
        const char *name, *text, *expected;
    };
    // A quoted value ends at the quote of its own escaping level, an unquoted one at white space,
    // the wide Chinese space included. A key has to be a whole word, so "superuser" is no "user",
    // and "tokens=120" is a number worth keeping. A UUID is replaced within the player's address
    // but not when it stands alone.
    const Case cases[] = {
        {"a value in quotes ends at its own", R"(lcu INFO gameName="Hide on bush" phase=None)",
         R"(lcu INFO gameName="[redacted]" phase=None)"},
        {"a Chinese name", "gameName=王者小明　阶段=选人 tagLine: 'CN 1'",
         "gameName=[redacted]　阶段=选人 tagLine: '[redacted]'"},
        {"a record in a logged text", R"(answer="{\"gameName\":\"Hide on \\\"bush\\\"\",\"phase\":\"Lobby\"}")",
         R"(answer="{\"gameName\":\"[redacted]\",\"phase\":\"Lobby\"}")"},
        {"a record", R"({"puuid":"7d-0c","summonerId":4711,"level":30})",
         R"({"puuid":"[redacted]","summonerId":[redacted],"level":30})"},
        {"no value", R"(user="" phase="Lobby")", R"(user="" phase="Lobby")"},
        {"a line that was cut off", "user=\"Hide on bu\nlcu INFO connected", "user=\"[redacted]\nlcu INFO connected"},
        {"a value over another key", "password:token=abc next", "password:[redacted] next"},
        {"a key inside a word", "usertoken=1 superuser=Lena username_hint=Lena",
         "usertoken=1 superuser=Lena username_hint=Lena"},
        {"tokens of any name, but not how many", "accessToken=a8f-77 tokens=120 has_token=true",
         "accessToken=[redacted] tokens=120 has_token=true"},
        {"a header", "Authorization: Bearer a.b-c\nnext", "Authorization: Bearer [redacted]\nnext"},
        {"a token alone", "sent Bearer  none, then bearer a)b;c, done",
         "sent Bearer  none, then bearer [redacted], done"},
        {"a signed token", "got eyJhbGci.eyJzdWIi.c2lnbmF0dXJl of 2.4.7-beta.20261220.1",
         "got [redacted-jwt] of 2.4.7-beta.20261220.1"},
        {"queries", "GET HTTPS://a.b/c?d=e#f, wss://a.b/#f then http://a.b/c",
         "GET HTTPS://a.b/c?[redacted-query], wss://a.b/?[redacted-query] then http://a.b/c"},
        {"a player in an address",
         "GET /ranked-stats/4f6f2c0e-0d5b-5c0e-9f43-7c2f6a0b1d2e/x of 4f6f2c0e-0d5b-5c0e-9f43-7c2f6a0b1d2f",
         "GET /ranked-stats/[redacted-identifier]/x of 4f6f2c0e-0d5b-5c0e-9f43-7c2f6a0b1d2f"},
        {"folders", R"(/home/lena/.local/Tarnivel /HOME/Lena/x C:\Users\Lena\x "C:\\Users\\Lena\\y" c:/users/lena/z)",
         R"(%LOCALAPPDATA%/Tarnivel %USERPROFILE%/x %APPDATA%\x "%APPDATA%\\y" %APPDATA%/z)"},
        {"accounts in other folders",
         R"(/media/lena/disk file:///run/media/ewa/disk /home/ewa to C:\Users\Ewa Vogel\Videos "Z:\\home\\ewa\\x")",
         R"(/media/[redacted]/disk file:///run/media/[redacted]/disk /home/[redacted] to )"
         R"(C:\Users\[redacted]\Videos "Z:\\home\\[redacted]\\x")"},
        {"his account's name in any path", "/mnt/games of lena/x /srv/backup-lena lena /mnt/selena path=lena",
         "/mnt/games of [redacted]/x /srv/backup-[redacted] [redacted] /mnt/selena path=lena"},
        {"no accounts", "GET /lol-chat/home/x https://a.b/media/x /homes/x and/home", nullptr},
    };
    // LOCALAPPDATA lies inside HOME, so the longer folder has to be tried first, or
    // "/home/lena/.local" would become "%USERPROFILE%/.local". USERPROFILE is unset and HOME takes
    // its place. The closing backslash of APPDATA must not swallow the separator after the folder.
    const Variable home("HOME", "/home/lena"), local("LOCALAPPDATA", "/home/lena/.local"),
        roaming("APPDATA", R"(C:\Users\Lena\)"), profile("USERPROFILE", std::nullopt);
    // Made after the variables are set, since the folders and the account's name come from them.
    const SupportRedaction redaction;
    for (const Case& c : cases) EXPECT_EQ(redaction.text(c.text), c.expected ? c.expected : c.text) << c.name;
}

// Learned names are matched without regard to case and in any place, with or without a key before
// them.
TEST(SupportRedaction, FindsANameWhereverElseItStands) {
    SupportRedaction redaction;
    // From the session "Bob" and the token are learned. The number 12 and the null are not, or
    // "12:12" and "null" would be blanked below.
    redaction.learn(parsed(R"({"authSession": {"user": {"name": "Bob", "id": 12, "plan": null}, "token": "s3cr3t"},
                               "phase": "Lobby"})"));
    // None, 12, null and EUW are not taken as names even behind these keys, while Bush is.
    redaction.learn_from_log(
        "lcu INFO gameName=\"Hide on bush\" puuid=None user=12 displayName=小明 tagLine=Bush token=null tagLine=EUW");
    struct Case {
        const char *text, *expected;
    };
    // "Hide on bush" has to be replaced before the shorter "Bush", or "hide on" would be left
    // standing. "Bob" must be a whole word, but a Chinese name is also found between other
    // characters, as there are no spaces to mark its ends.
    const Case cases[] = {
        {"Bob, bobby and BOB", "[redacted-identifier], bobby and [redacted-identifier]"},
        {"hide on bush#KR1 and the bush", "[redacted-identifier]#KR1 and the [redacted-identifier]"},
        {"12:12 phase=None null EUW, with s3cr3t", "12:12 phase=None null EUW, with [redacted-identifier]"},
        {"队友小明来了", "队友[redacted-identifier]来了"},
    };
    for (const Case& c : cases) EXPECT_EQ(redaction.text(c.text), c.expected);
}

TEST(SupportRedaction, KeepsTheFormOfADocument) {
    SupportRedaction redaction;
    redaction.learn(parsed(R"({"gameName": "Hide on bush"})"));
    // A telling key blanks its whole value, whether number or object, in upper or lower case.
    // "emailVerified" and "author" merely contain such words and keep their values. Learned names
    // are replaced within longer texts at any depth, and numbers and nulls stay as they are.
    EXPECT_EQ(redaction.document(parsed(R"({"accessToken": 12, "Email": {"a": 1}, "emailVerified": true, "author": "x",
                                            "teams": [["Hide on bush won", 7, null]]})")),
              parsed(R"({"accessToken": "[redacted]", "Email": "[redacted]", "emailVerified": true, "author": "x",
                         "teams": [["[redacted-identifier] won", 7, null]]})"));
}

// Stores are kept under a digest of the sign-in name, from which the name can be guessed.
TEST(SupportRedaction, ReadsTheNamesOfMembersToo) {
    // The first and the last digest are made from the learned name in lower case. "ewa" is not
    // learned from anything here, yet its digest is replaced too.
    const std::string name = sha1_hex("lena vogel"), other = sha1_hex("ewa"), of_both = sha256_hex("lena vogel/me");
    const Json settings = Json::object(
        {{"authSession", parsed(R"({"user": "Lena Vogel"})")},
         {"accounts", Json::object({{"tarnivel:" + name, 1}, {"tarnivel:" + other, 1}, {"Lena Vogel#EUW", 3}})},
         {"since_" + of_both, 4}});
    SupportRedaction redaction;
    redaction.learn(settings);
    // Two members would end up with the same name, and one would displace the other. The second
    // therefore gets " 2" and both values survive.
    EXPECT_EQ(redaction.document(settings).to_text(),
              parsed(R"({"authSession": {"user": "[redacted]"}, "since_[redacted-identifier]": 4,
                         "accounts": {"tarnivel:[redacted-identifier]": 1, "tarnivel:[redacted-identifier] 2": 1,
                                      "[redacted-identifier]#EUW": 3}})")
                  .to_text());
    // A SHA-1 digest in running text goes even when its name is unknown, while the checksum behind
    // "sha256=" stays.
    EXPECT_EQ(redaction.text(fmt::format("read {} and /{}/x, sha256={}", name, sha1_hex("else"), sha256_hex("a file"))),
              fmt::format("read [redacted-identifier] and /[redacted-identifier]/x, sha256={}", sha256_hex("a file")));
}

// The closing slash of the chosen folder does not count and the rest of the path stays. A folder
// directly below the root, such as "/srv", is not replaced, so "/srv/x" remains.
TEST(SupportRedaction, LeavesOutTheFoldersThatHeNamed) {
    SupportRedaction redaction;
    redaction.learn_chosen_folder("/srv/Ewa and me/");
    redaction.learn_chosen_folder("/srv");
    EXPECT_EQ(redaction.text("at /srv/Ewa and me/Tarnivel/raw, /srv/x"), "at %CHOSEN_FOLDER%/Tarnivel/raw, /srv/x");
}

TEST(SupportRedaction, LeavesHisOwnWordsOutOfOlderLogs) {
    const SupportRedaction redaction;
    // Inside the receipt the two free texts go and "phase" stays, and the escaped quotes do not
    // end the first text early. The body is replaced as a whole.
    EXPECT_EQ(
        redaction.log(R"(receipt={"otherText":"Ewa, \"go\"","phase":"ended","text":"Marek?"} body="{\"a\":1}" x=1)"),
        R"(receipt={"otherText":"[redacted]","phase":"ended","text":"[redacted]"} body="[redacted]" x=1)");
}

// What the program itself logs is what the file is mostly made of.
TEST(SupportRedaction, ReadsThisProgramsOwnLog) {
    const SupportRedaction redaction;
    // A space, a wide space, a quote and a backslash at the end each test the escaping: if the
    // last were read as escaping the closing quote, the value would run on into the next field.
    for (const char* name : {"Hide on bush", "王者　小明", "a\"b c", "back\\slash end\\"}) {
        const log::Field fields[] = {
            {"gameName", name}, {"summoner", Json::object({{"displayName", name}})}, {"phase", "None"}};
        const std::string line =
            log::one_line({.level = log::Level::info, .target = "lcu", .message = "signed in", .fields = fields});
        // Whether the logger puts gameName in quotes depends on the name, so both forms are
        // accepted.
        EXPECT_THAT(redaction.text(line),
                    testing::AnyOf(
                        R"(lcu INFO signed in gameName="[redacted]" summoner={"displayName":"[redacted]"} phase=None)",
                        R"(lcu INFO signed in gameName=[redacted] summoner={"displayName":"[redacted]"} phase=None)"))
            << line;
    }
}

}
