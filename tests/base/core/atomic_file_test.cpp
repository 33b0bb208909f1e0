/*
 * Tests reading, replacing, creating and appending files against real folders, links, users and
 * killed processes. The common thread is that a file holds either its old or its new content, that
 * failed writes leave nothing behind, and that links made by other users don't lead a write
 * elsewhere. The tests that switch users do so inside a block of their own, since the checks after
 * it need root's rights again.
 */
#include "base/core/atomic_file.hpp"
#include <gmock/gmock.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>
#include <csignal>
#include "base/core/async.hpp"
#include "base/core/text.hpp"
#include "support/ordinary_user.hpp"
#include "support/surroundings.hpp"

namespace tarnivel {

namespace {

// An empty text stands for success, which lets one comparison cover both outcomes.
std::string cause(const auto& result) { return result ? "" : result.error().cause(); }

std::vector<std::string> names_in(const fs::path& folder) {
    std::vector<std::string> names;
    for (const auto& entry : fs::directory_iterator(folder)) names.push_back(entry.path().filename());
    // A folder is listed in no fixed order, so the names are sorted before they are compared.
    std::ranges::sort(names);
    return names;
}

unsigned mode(const fs::path& path) {
    struct stat found {};
    // Keeps the permission bits and drops the file's type; 0 when there is no such file.
    return ::stat(path.c_str(), &found) == 0 ? found.st_mode & 0777 : 0;
}

// A record whose end shows that all of it is there.
Json record(int number) {
    Json value;
    value.set("number", number);
    // The length runs from 20,000 to 80,000 and differs between neighbours, so a short record
    // written over a longer one would show: number 3 has 50,000, number 4 has 60,000.
    value.set("padding", std::string(static_cast<std::size_t>(20'000 + number % 7 * 10'000), 'x'));
    value.set("same number", number);
    return value;
}

// Replaces the file again and again until it is killed, and says so for each time.
[[noreturn]] void replace_for_ever(const fs::path& path, int progress) {
    // Sends one byte after each finished replacement. It leaves by _exit because a forked child
    // mustn't run the exit handlers and destructors that belong to the test.
    for (int number = 1;; ++number)
        if (!replace_json(path, record(number)) || ::write(progress, "", 1) != 1) ::_exit(1);
}

TEST(AtomicFile, IsWholeWheneverItsWriterIsKilled) {
    const test::TemporaryFolder folder;
    const fs::path path = folder.path() / "settings.json";
    ASSERT_TRUE(replace_json(path, record(0)));
    for (int round = 0; round < 100; ++round) {
        int progress[2];
        ASSERT_EQ(::pipe(progress), 0);
        const pid_t writer = ::fork();
        if (writer == 0) replace_for_ever(path, progress[1]);
        ::close(progress[1]);
        char byte;
        // Waits for one to three finished replacements. The parent has closed its own writing end,
        // so if the writer dies early, read returns 0 and the test fails instead of hanging.
        for (int i = 0; i <= round % 3; ++i) ASSERT_EQ(::read(progress[0], &byte, 1), 1);
        // Into the next replacement by a little more each time.
        const TimePoint until = system_clock().now() + round * 20us;
        // Spins because a sleep is too coarse for steps of 20 microseconds; the last round waits
        // 99 * 20 = 1980.
        while (system_clock().now() < until) {
        }
        ::kill(writer, SIGKILL);
        int status = 0;
        ::waitpid(writer, &status, 0);
        ::close(progress[0]);
        // A writer that gave up by itself would have exited with 1, and the round would have shown
        // nothing.
        ASSERT_TRUE(WIFSIGNALED(status));

        const auto found = read_json(path);
        ASSERT_TRUE(found) << found.error().text();
        const auto number = (*found)["number"].as_i64();
        ASSERT_TRUE(number);
        // The number that was read tells which record this should be, and the whole of it must
        // match.
        ASSERT_EQ(*found, record(static_cast<int>(*number)));
    }
}

TEST(AtomicFile, LeavesNothingElseBehind) {
    const test::TemporaryFolder folder;
    const fs::path path = folder.path() / "a/b/state";
    ASSERT_TRUE(replace_file(path, "one"));
    // The first write also makes the folders a and b. Just the owner's bits are compared, as the
    // umask decides about the rest.
    EXPECT_EQ(mode(path) & 0600, 0600u);
    ASSERT_TRUE(replace_file(path, "two", {.only_owner = true}));
    EXPECT_EQ(mode(path), 0600u);
    EXPECT_EQ(read_file(path).value(), "two");
    EXPECT_EQ(cause(create_file(path, "three")), "already_exists");
    EXPECT_EQ(read_file(path).value(), "two");
    // A folder in the file's place can't be replaced; the old state stays as it was.
    fs::create_directories(folder.path() / "a/b/folder/inner");
    EXPECT_NE(cause(replace_file(folder.path() / "a/b/folder", "x")), "");
    // Neither the replacements that worked nor the failed ones may leave a temporary file.
    EXPECT_THAT(names_in(path.parent_path()), testing::ElementsAre("folder", "state"));
    EXPECT_EQ(cause(replace_file(folder.path() / "none/x", "x", {.make_folders = false})), "not_found");
}

TEST(AtomicFile, ASecretIsNotReadableUnderItsTemporaryName) {
    const test::TemporaryFolder folder;
    // If this file were opened and filled again, it would keep its wide permissions and the secret
    // could be read until the rename.
    const fs::path left_behind = folder.write("token.new", "from a crash");  // readable for all
    ASSERT_TRUE(replace_file(folder.path() / "token", "secret", {.only_owner = true, .temporary_name = "token.new"}));
    EXPECT_EQ(mode(folder.path() / "token"), 0600u);
    EXPECT_FALSE(fs::exists(left_behind));
}

TEST(AtomicFile, StaysWhereItsContentCannotBeRead) {
    if (::getuid() != 0) GTEST_SKIP() << "only root can act as somebody else";
    const test::TemporaryFolder folder;
    fs::permissions(folder.path(), fs::perms::all);
    const fs::path path = folder.write("settings.json", "all that he has");
    // The folder lets everybody rename files in it, but the file is root's alone. A rename would
    // succeed, so the refusal has to come from replace_file itself, which must not put defaults in
    // place of settings it can't read.
    fs::permissions(path, fs::perms::owner_read | fs::perms::owner_write);
    {
        const test::OrdinaryUser player;
        EXPECT_EQ(cause(replace_file(path, "defaults")), "Permission denied");
    }
    EXPECT_EQ(read_file(path), "all that he has");
    EXPECT_EQ(names_in(folder.path()).size(), 1u);
}

TEST(AtomicFile, CanBeCalledOffAtTheLastMoment) {
    const test::TemporaryFolder folder;
    const fs::path path = folder.write("state", "old");
    // Runs when the temporary file is complete but hasn't taken the old one's place. Its error
    // becomes the result of replace_file, and the temporary file is removed.
    const auto call_off = [&]() -> Result<> {
        EXPECT_EQ(read_file(folder.path() / "state.new").value(), "new") << "all is written by then";
        return fail("signed_out");
    };
    EXPECT_EQ(cause(replace_file(path, "new", {.temporary_name = "state.new", .before_replacing = call_off})),
              "signed_out");
    EXPECT_EQ(read_file(path).value(), "old");
    EXPECT_THAT(names_in(folder.path()), testing::ElementsAre("state"));
}

TEST(AtomicFile, ReadsUpToALimit) {
    const test::TemporaryFolder folder;
    const fs::path path = folder.write("text", "12345");
    // The limit itself is still allowed: five bytes pass with 5 and fail with 4.
    EXPECT_EQ(read_file(path, 5).value(), "12345");
    EXPECT_EQ(cause(read_file(path, 4)), "too_large");
    EXPECT_EQ(cause(read_file(folder.path() / "none")), "not_found");
    EXPECT_EQ(cause(read_file(folder.path())), "Is a directory");
    EXPECT_GT(read_file("/proc/self/maps").value().size(), 100u);  // tells no size before it is read
}

// Whoever may write in a folder could lead the program to any file that is the player's.
TEST(AtomicFile, NothingIsWrittenThroughLinksOfOtherUsers) {
    if (::getuid() != 0) GTEST_SKIP() << "only root can act as somebody else";
    const test::TemporaryFolder folder;
    const fs::path own = folder.path() / "own", shared = folder.path() / "shared";
    folder.write("own/notes", "mine");
    fs::create_directories(shared);
    for (const fs::path& path : {folder.path(), shared}) fs::permissions(path, fs::perms::all);
    // Made by root, who stands for the player here, so this link is his own.
    fs::create_directory_symlink(own, shared / "mine");
    {
        const test::OrdinaryUser other;
        fs::create_directory_symlink(own, shared / "folder");
        fs::create_directories(shared / "his");
        fs::create_symlink(own / "notes", shared / "his/notes");
        // Leads to the link "folder" and from there to "own", so a check of the first link's
        // target alone wouldn't notice where the path ends.
        fs::create_directory_symlink("../folder", shared / "his/further");
    }
    using Write = std::function<Result<>(const fs::path&)>;
    // Each takes the path of a file that may exist. "create" writes "new" beside it, since
    // create_file refuses a name that is taken. "replace" stays last because it turns the link
    // his/notes into a plain file, which would spoil that case for the others.
    const std::pair<const char*, Write> writes[] = {
        {"append", [](const fs::path& path) { return append_line(path, "x"); }},
        {"lines",
         [](const fs::path& path) -> Result<> {
             return TRY(LineFile::open(path))
             .append("x");
         }},
        {"create", [](const fs::path& path) { return create_file(path.parent_path() / "new", "x"); }},
        {"stream",
         [](const fs::path& path) -> Result<> {
             return TRY(FileWriter::create(path, FileWriter::Existing::replace))
             .write("x");
         }},
        {"replace", [](const fs::path& path) { return replace_file(path, "x"); }}};
    for (const auto& [name, write] : writes) {
        for (const char* way : {"folder/notes", "his/further/notes"})
            EXPECT_EQ(cause(write(shared / way)), "foreign_link") << name << way;
        const bool replaces = one_of(name, {"replace", "create"});  // a link as well as a file
        // Here the link is the last part of the path. Those that open the file are refused by the
        // system, while a replacement puts its file in the link's place and leaves the target
        // alone, as the next check shows.
        EXPECT_EQ(cause(write(shared / "his/notes")), replaces ? "" : "Too many levels of symbolic links") << name;
        EXPECT_EQ(read_file(own / "notes").value(), "mine") << name;
        EXPECT_THAT(names_in(own), testing::ElementsAre("notes")) << name;
    }
    // Comes after the checks above because these writes really change own/notes.
    for (const auto& [name, write] : writes) {
        EXPECT_EQ(cause(write(shared / "mine/notes")), "") << name << " through a link of the player's own";
        // Made by "create"; for the others there is nothing to remove.
        fs::remove(own / "new");
    }
}

TEST(AtomicFile, LinesOfSeveralWritersNeverMix) {
    const test::TemporaryFolder folder;
    const fs::path path = folder.path() / "logs/lines";
    {
        TaskPool tasks;
        std::vector<Task> writers;
        for (char letter : {'a', 'b', 'c', 'd'})
            writers.push_back(tasks.start("writer", [&, letter](Scope&) {
                auto open = LineFile::open(path);
                const std::string line(5000, letter);
                for (int i = 0; i < 50; ++i) {
                    // Opens the file anew for each line, while the next call keeps one open, so
                    // both ways of appending compete with each other and with the other writers.
                    EXPECT_TRUE(append_line(path, line));
                    EXPECT_TRUE(open && open->append(line));
                }
            }));
        for (const Task& writer : writers) writer.join();
    }
    const std::string content = read_file(path).value();
    // Four writers, two ways, 50 lines each of 5000 letters and a line break: 2,000,400 bytes. A
    // lost line would make it less.
    EXPECT_EQ(content.size(), 4u * 2 * 50 * 5001);
    EXPECT_EQ(LineFile::open(path)->size(), content.size());
    // Every block of 5001 must hold a single letter up to its line break, so a line that was cut
    // into by another fails here.
    for (std::size_t start = 0; start < content.size(); start += 5001)
        ASSERT_EQ(content.substr(start, 5001), std::string(5000, content[start]) + "\n");
}

TEST(AtomicFile, KnowsWhatLiesWithinAFolder) {
    struct Case {
        const char *path, *folder;
        bool expected;
    };
    // Paths are compared by whole names, so "/ab" isn't in "/a", and a folder lies within itself.
    // Dots are worked out first: "/a/../b" means "/b", and "/a/./b/../c" means "/a/c".
    for (const Case& c : {Case{"/a/b", "/a", true},
                          {"/a", "/a/", true},
                          {"/a/", "/a", true},
                          {"/ab", "/a", false},
                          {"/a/../b", "/a", false},
                          {"/a/./b/../c", "/a/c", true},
                          {"/x", "/", true},
                          {"b/c", "b", true},
                          {"/a", "/a/b", false}})
        EXPECT_EQ(lies_within(c.path, c.folder), c.expected) << c.path << " in " << c.folder;
}

}

}
