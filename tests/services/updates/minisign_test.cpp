#include "services/updates/minisign.hpp"
#include <gtest/gtest.h>
#include "base/core/text.hpp"
#include "support/minisign_signer.hpp"

namespace tarnivel::updates {
namespace {

using test::MinisignSigner;

TEST(Minisign, BothModesHoldForTheSignedBytesAlone) {
    const MinisignSigner signer, other;
    const MinisignKey key = decode_minisign_key_file(signer.key_file()).value();
    for (auto mode : {MinisignSigner::Mode::prehashed, MinisignSigner::Mode::legacy}) {
        const MinisignSignature signature = decode_minisign_signature(signer.sign("content", mode)).value();
        EXPECT_TRUE(verify_minisign(key, signature, "content"));
        EXPECT_FALSE(verify_minisign(key, signature, "Content"));
        EXPECT_FALSE(verify_minisign(decode_minisign_key_file(other.key_file()).value(), signature, "content"));

        MinisignSignature foreign_id = signature;
        foreign_id.key_id[0] ^= 1;
        EXPECT_FALSE(verify_minisign(key, foreign_id, "content"));
        MinisignSignature changed_comment = signature;
        changed_comment.trusted_comment += "0";
        EXPECT_FALSE(verify_minisign(key, changed_comment, "content"));
    }
}

TEST(Minisign, OnlyPrehashedSignaturesAreStreamed) {
    const MinisignSigner signer;
    const MinisignKey key = decode_minisign_key_line(signer.key_line()).value();
    const auto stream = [&](const std::string& text) {
        return MinisignStream::start(key, decode_minisign_signature(text).value());
    };
    EXPECT_FALSE(stream(signer.sign("content", MinisignSigner::Mode::legacy)));
    EXPECT_FALSE(stream(MinisignSigner().sign("content")));
    auto started = stream(signer.sign("content"));
    ASSERT_TRUE(started);
    started->add("con");
    started->add("tent");
    EXPECT_TRUE(started->finish());
}

TEST(Minisign, DamagedTextsAreRefused) {
    const MinisignSigner signer;
    const std::string signature = signer.sign("content");
    ASSERT_TRUE(decode_minisign_signature(replace_all(signature, "\n", "\r\n")));
    const std::string bad[] = {"",
                               "\n\n\n\n",
                               signature.substr(0, signature.find("\ntrusted")),
                               replace_all(signature, "trusted comment: t", "trusted comment:t"),
                               replace_all(signature, "\nRU", "\nRV"),
                               signature.substr(0, signature.size() - 4)};
    for (const std::string& text : bad) EXPECT_FALSE(decode_minisign_signature(text)) << text;
    EXPECT_FALSE(decode_minisign_key_file(signer.key_line()));
    EXPECT_FALSE(decode_minisign_key_line(signer.key_line().substr(4)));
}

}
}
