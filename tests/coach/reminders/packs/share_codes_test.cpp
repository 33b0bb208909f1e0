/*
 * Packs are encoded, decoded and compared, then damaged or oversized codes are held against the
 * error that each must give. A code is TVR1, the compressed text in base64 and eight hex digits of
 * a hash, joined by dots. One helper builds codes by hand with a correct check, so that a test can
 * reach the steps behind the checksum.
 */
#include "coach/reminders/packs/share_codes.hpp"
#include <gtest/gtest.h>
#include "base/core/codecs.hpp"
#include "base/core/hashing.hpp"
#include "coach/reminders/packs/pack_document.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {

namespace {

Json pack() {
    return check_pack_document(parsed(R"({"fmt":"tarnivel_plaza_item_v1","kind":"reminder_pack","engine":1,
        "locale":"en-US","name":"Mine","description":"","scope":{"championKeys":[],"positions":[]},"builtins":[],
        "rules":[{"text":"Ward now.","op":"and","cooldownSec":30,"conditions":[
            {"kind":"at_time","value":300,"team":"my","position":"self","compare":"gte"}]}]})"))
        .value();
}

std::string outcome(const std::string& code) {
    const auto decoded = decode_pack_code(Json::object({{"code", code}}));
    return decoded ? "ok" : decoded.error().text();
}

// A code whose check is right, whatever the text holds
std::string code_of(const std::string& text) {
    // deflate() puts a two-byte header before the stream and a four-byte trailer after it, hence
    // the six bytes taken off: a code holds only the raw stream. The check is taken from the text
    // before compression.
    const std::string wrapped = deflate(text);
    return "TVR1." + to_base64(wrapped.substr(2, wrapped.size() - 6), Base64::url_safe, false) + "." +
           sha256_hex(text).substr(0, 8);
}

}

TEST(ShareCodes, CarryAPack) {
    const std::string code = encode_pack_code(pack()).value();
    for (const std::string& pasted : {code, " \t" + code + "\r\n", "\u3000" + code})
        EXPECT_EQ(decode_pack_code(Json::object({{"code", pasted}, {"item", 1}})).value(), pack());
    // The item is read only when code is no string. Above, an item of 1 beside a good code changes
    // nothing.
    EXPECT_EQ(decode_pack_code(Json::object({{"code", 5}, {"item", pack()}})).value(), pack());
    EXPECT_FALSE(decode_pack_code(Json::object()));
}

TEST(ShareCodes, AreRefusedWhenDamaged) {
    const std::string code = encode_pack_code(pack()).value();
    // body keeps its last dot, as only the eight check digits are cut off.
    const std::string body = code.substr(0, code.size() - 8), check = code.substr(code.size() - 8);
    // Length is judged before shape: 16,384 letters are merely no code, while one more is too
    // large. Upper-case hex digits pass as a check and fail only against the hash.
    const struct {
        std::string code, outcome;
    } cases[] = {
        {"", "invalid_pack_code"},
        {"tvr1" + code.substr(4), "invalid_pack_code"},
        {"TVR1." + check, "invalid_pack_code"},
        {"TVR1.." + check, "invalid_pack_code"},
        {code + ".", "invalid_pack_code"},
        {body + "123.5678", "invalid_pack_code"},
        {code + "0", "invalid_pack_code"},
        {code.substr(0, code.size() - 1), "invalid_pack_code"},
        {body.substr(0, body.size() - 1) + "=." + check, "invalid_pack_code"},
        {body + (check == "00000000" ? "00000001" : "00000000"), "pack_checksum_mismatch"},
        {body + "ABCDEF01", "pack_checksum_mismatch"},
        {code_of("{"), "invalid_pack_code"},
        {std::string(16'384, 'x'), "invalid_pack_code"},
        {std::string(16'385, 'x'), "pack_code_too_large"},
        {code_of('"' + std::string(131'071, 'x') + '"'), "pack_too_large"},
    };
    for (const auto& [given, expected] : cases) EXPECT_EQ(outcome(given), expected) << given.substr(0, 80);
    // Of the largest size it is read, and then it's no pack.
    const std::string largest = outcome(code_of('"' + std::string(131'070, 'x') + '"'));
    // 131,070 letters and two quotes make 131,072 bytes, which still passes; one letter more was
    // refused above.
    EXPECT_NE(largest, "ok");
    EXPECT_NE(largest, "pack_too_large");
    EXPECT_NE(largest, "pack_checksum_mismatch");
}

}
