/*
 * Checks that archives made by the writer can be read, are the same byte for byte, and stay within
 * their limit, and that the reader copes with damaged or untruthful ones. Most tests build an
 * archive in memory and hand it to the reader. To get entries that the writer doesn't make, they
 * change bytes in the central directory, found by its signature PK 01 02. Failures are told apart
 * by their cause.
 */
#include "base/core/zip.hpp"
#include <gtest/gtest.h>
#include <fstream>
#include <random>
#include "base/core/hashing.hpp"
#include "base/core/zip_writer.hpp"
#include "support/surroundings.hpp"

namespace tarnivel {
namespace {

namespace fs = std::filesystem;

class Zip : public testing::Test {
protected:
    // Must stand before root, which is made from its path when the fixture is constructed.
    const test::TemporaryFolder temporary;
    const fs::path root = temporary.path() / "root";
};

using Files = std::vector<std::pair<std::string, std::string>>;

std::string archive(const Files& files) {
    ZipWriter writer;
    for (const auto& [name, content] : files) writer.add(name, content).value();
    return writer.finish().value();
}

TEST_F(Zip, WrittenFilesAreRead) {
    const std::string large(300'000, 'x');
    auto reader = ZipReader::from_memory(archive({{"a.txt", "hello"}, {"deep/er/b", large}, {"empty", ""}}));
    ASSERT_TRUE(reader);
    EXPECT_EQ(reader->entries().size(), 3u);
    EXPECT_EQ(reader->read("a.txt", 5), "hello");
    // The second argument is the most bytes the caller takes: "hello" has 5, so 4 is refused
    // instead of giving a shortened text.
    EXPECT_EQ(reader->read("a.txt", 4).error().cause(), "too_large");
    EXPECT_EQ(reader->read("b", 5).error().cause(), "not_found");
    EXPECT_EQ(reader->read("deep/er/b", large.size()), large);
    EXPECT_EQ(reader->read("empty", 0), "");
}

TEST_F(Zip, IsTheSameWheneverAndByWhomeverItIsMade) {
    ZipWriter writer;
    writer.start("rows").value();
    // How the content is divided into pieces, even an empty one, must leave no trace in the
    // archive.
    for (const char* piece : {"1\n", "", "2\n"}) writer.write(piece).value();
    const std::string data = writer.finish().value();
    EXPECT_EQ(data, archive({{"rows", "1\n2\n"}}));
    EXPECT_EQ(ZipReader::from_memory(data)->read("rows", 9), "1\n2\n");
    // The time and date fields of the first local header. The date is 0x0021: day 1, month 1, year
    // 0 counted from 1980. The length is given because the text contains zero bytes.
    EXPECT_EQ(data.substr(10, 4), std::string("\0\0\x21\0", 4)) << "midnight of 1 January 1980";
    // The upper half of the external attributes holds the Unix mode, here 0x8180, or 0100600 in
    // octal.
    EXPECT_EQ(data.substr(data.find("PK\x01\x02") + 40, 2), "\x80\x81") << "a file for its owner alone";
}

TEST_F(Zip, NeverGrowsBeyondItsLimit) {
    const std::string whole = archive({{"a", "1"}});
    const auto made = [](std::size_t limit) -> Result<std::string> {
        ZipWriter writer(limit);
        TRY(writer.add("a", "1"));
        return writer.finish();
    };
    // The limit applies to the finished archive, directory included: its exact size is enough, one
    // byte less isn't.
    EXPECT_EQ(made(whole.size()), whole);
    EXPECT_EQ(made(whole.size() - 1).error().cause(), "too_large");

    ZipWriter writer(100'000);
    writer.start("noise").value();
    Result<> written;
    int pieces = 0;
    // Random bytes don't compress, so the third piece would bring 150,000 bytes against a limit of
    // 100,000. The error must come while writing, not just from finish.
    for (; written && pieces < 10; ++pieces) written = writer.write(random_bytes(50'000));
    EXPECT_EQ(written.error().cause(), "too_large");
    EXPECT_LE(pieces, 3);
}

TEST_F(Zip, OpensFiles) {
    EXPECT_EQ(ZipReader::open(root / "none.zip").error().cause(), "not_found");
    fs::create_directories(root);
    // The unnamed stream closes at the end of the statement, so the file is complete before it is
    // opened for reading.
    std::ofstream(root / "a.zip", std::ios::binary) << archive({{"a", "1"}});
    EXPECT_EQ(ZipReader::open(root / "a.zip")->read("a", 9), "1");
    std::ofstream(root / "a.zip", std::ios::binary) << "no archive";
    EXPECT_EQ(ZipReader::open(root / "a.zip").error().cause(), "corrupt");
}

TEST_F(Zip, TellsLinks) {
    // The archiver's system and the file's mode stand in the directory's record of it.
    std::string link = archive({{"link", "/etc/passwd"}});
    const auto record = link.find("PK\x01\x02");
    // 3 stands for Unix as the system of origin, which gives the mode its meaning. The next line
    // turns the mode from 0x8180 into 0xa180, a symbolic link.
    link[record + 5] = 3;
    link[record + 41] = '\xa1';
    auto reader = ZipReader::from_memory(link);
    ASSERT_TRUE(reader);
    EXPECT_TRUE(reader->entries()[0].is_link);
}

TEST_F(Zip, ADirectoryThatLiesAboutASizeIsFoundOut) {
    std::string data = archive({{"a", std::string(5000, 'x')}});
    const auto record = data.find("PK\x01\x02");
    // The uncompressed size now reads 1 instead of 5000. That is below the limit of 10, so the
    // stated size gives no reason to refuse, and the lie has to show while unpacking.
    data[record + 24] = 1;
    data[record + 25] = 0;
    auto reader = ZipReader::from_memory(data);
    ASSERT_TRUE(reader);
    EXPECT_EQ(reader->read("a", 10).error().cause(), "corrupt");
}

TEST_F(Zip, DamagedArchivesGiveAnErrorOrTheirFiles) {
    std::mt19937 random(1);
    const std::string whole = archive({{"a.txt", std::string(400, 'x')}, {"b/c.txt", "hello"}, {"b/d", ""}});
    int opened = 0, refused = 0;
    for (int i = 0; i < 3000; ++i) {
        std::string data = whole;
        for (auto changes = 1 + random() % 4; changes > 0; --changes)
            data[random() % data.size()] = static_cast<char>(random());
        // About one in eight is also cut short, possibly to nothing.
        if (random() % 8 == 0) data.resize(random() % data.size());
        auto reader = ZipReader::from_memory(data);
        if (!reader) {
            ++refused;
            continue;
        }
        ++opened;
        // Either result will do, so it is dropped; what counts is that reading returns at all.
        for (const ZipEntry& entry : reader->entries()) (void)reader->read(entry.name, 1 << 20);
    }
    // Both outcomes must be frequent, or one of the two paths would hardly be tested.
    EXPECT_GT(opened, 100);
    EXPECT_GT(refused, 100);
}

}
}
