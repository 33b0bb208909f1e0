#include "base/core/hashing.hpp"
#include <gtest/gtest.h>
#include <set>
#include "support/surroundings.hpp"

namespace tarnivel {
namespace {

TEST(Hashing, KnownDigests) {
    EXPECT_EQ(hex_digest(Digest::md5, "abc"), "900150983cd24fb0d6963f7d28e17f72");
    EXPECT_EQ(sha1_hex("abc"), "a9993e364706816aba3e25717850c26c9cd0d89d");
    EXPECT_EQ(sha256_hex("abc"), "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad");
    EXPECT_EQ(hex_digest(Digest::sha384, "abc").substr(0, 16), "cb00753f45a35e8b");
    EXPECT_EQ(hex_digest(Digest::sha512, "abc").substr(0, 16), "ddaf35a193617aba");
    EXPECT_EQ(crc32("123456789"), 0xcbf43926u);
    EXPECT_EQ(siphash_1_3(""), 0xd1fba762150c532cu);
}

TEST(Hashing, PiecesAndFilesGiveTheSameDigest) {
    const std::string content(700'000, 'x');
    EXPECT_EQ(Hasher(Digest::sha256).add(content.substr(0, 9)).add(content.substr(9)).finish(),
              digest(Digest::sha256, content));

    const test::TemporaryFolder folder;
    const auto path = folder.write("file", content);
    EXPECT_EQ(file_sha256_hex(path), sha256_hex(content));
    std::filesystem::remove(path);
    EXPECT_EQ(file_sha256_hex(path).error().cause(), "not_found");
    EXPECT_FALSE(file_sha256_hex(folder.path()));
}

TEST(Hashing, RandomValues) {
    std::set<std::uint64_t> drawn;
    for (int i = 0; i < 500; ++i) drawn.insert(random_below(5));
    EXPECT_EQ(drawn, (std::set<std::uint64_t>{0, 1, 2, 3, 4}));

    const std::string id = random_uuid();
    ASSERT_EQ(id.size(), 36u);
    EXPECT_EQ(id[14], '4');
    EXPECT_NE(std::string("89ab").find(id[19]), std::string::npos);
    for (std::size_t place : {8, 13, 18, 23}) EXPECT_EQ(id[place], '-');
    EXPECT_NE(id, random_uuid());
}

}
}
