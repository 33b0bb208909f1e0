/*
 * Checks the queue of packages that wait on disk to be sent. The first tests take a single
 * QueuedPackage: how strictly its record is read, when it is due after a failure and how it takes
 * a receipt. The QueueTest ones work on a real folder, where a package is a .json record beside a
 * .zip archive with the same request id. They go through admission, choice of the next package,
 * receipts, damaged files and removal by age. Times are passed in as plain numbers, so nothing
 * waits for a clock.
 */
#include <gmock/gmock.h>
#include "base/core/atomic_file.hpp"
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "services/settings/account_identity.hpp"
#include "services/telemetry/queue/telemetry_queue.hpp"
#include "support/parsed.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::telemetry {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

constexpr std::uint64_t minute = 60'000, day = 24 * 60 * minute, week = 7 * day;

// The package is due from the moment it was created, as both times are the same.
QueuedPackage waiting(std::uint64_t game, std::uint64_t created = 1000) {
    return {.game_id = game,
            .request_id = random_uuid(),
            .sha256 = std::string(64, 'a'),
            .size_bytes = 9,
            .created_at_ms = created,
            .next_retry_at_ms = created};
}

TEST(QueuedPackage, IsReadOnlyWhenItIsWhole) {
    const Json usual = parsed(waiting(5).to_text());
    struct Case {
        const char* key;
        Json value;
        bool is_read;
    };
    // Each case puts one value into a record that can be read. 134,217,728 bytes are 128 MiB, the
    // largest size taken. The last requestId is a well-formed UUID, but its third group begins
    // with 1, which marks one made from the time and not a random one.
    const Case cases[] = {
        {"attempts", 0, true},
        {"sizeBytes", 134'217'728, true},
        {"sizeBytes", 134'217'729, false},
        {"sizeBytes", 0, false},
        {"gameId", 0, false},
        {"sha256", std::string(64, 'A'), false},
        {"requestId", ascii_upper(text_of(usual["requestId"])), false},
        {"requestId", "{" + std::string(text_of(usual["requestId"])) + "}", false},
        {"requestId", "b1946ac9-2449-1d34-a716-446655440000", false},
        {"reportId", "GT-0123456789abcdef01234567", true},
        {"reportId", "GT-0123456789ABCDEF01234567", false},
        {"blocked", Json(), false},
    };
    for (const Case& c : cases) {
        Json record = usual;
        record.set(c.key, c.value);
        EXPECT_EQ(QueuedPackage::read(record).has_value(), c.is_read) << record.to_text();
    }
}

TEST(QueuedPackage, WaitsEverLongerAfterFailures) {
    QueuedPackage package = waiting(5);
    std::vector<std::uint64_t> minutes;
    // Each failure happens at 0, so the next time is the delay itself. It doubles from one minute,
    // and the seventh would be 64 minutes but stops at 60.
    for (int i = 0; i < 8; ++i) {
        package.record_failure({}, 0);
        minutes.push_back(package.next_retry_at_ms / minute);
    }
    EXPECT_THAT(minutes, ElementsAre(1, 2, 4, 8, 16, 32, 60, 60));

    struct Case {
        int status;
        bool is_due_later, is_due_tomorrow;
    };
    // The failure comes two minutes before a day ends. After 500 and 400 the package is due again
    // one minute later, 409 blocks it, and 429 holds it back past that minute but not beyond the
    // start of the next day.
    for (const Case& c : {Case{500, true, true}, {400, true, true}, {409, false, false}, {429, false, true}}) {
        QueuedPackage refused = waiting(5);
        refused.record_failure(c.status, day - 2 * minute);
        EXPECT_EQ(refused.is_due(day - minute, week), c.is_due_later) << c.status;
        EXPECT_EQ(refused.is_due(day, week), c.is_due_tomorrow) << c.status;
    }
}

TEST(QueuedPackage, TakesOneReceipt) {
    QueuedPackage package = waiting(5);
    const Receipt receipt{"GT-0123456789abcdef01234567", package.sha256, package.size_bytes};
    EXPECT_FALSE(package.attach_receipt({receipt.report_id, std::string(64, 'b'), receipt.size_bytes}));
    EXPECT_FALSE(package.attach_receipt({receipt.report_id, receipt.sha256, 8}));
    EXPECT_TRUE(package.attach_receipt(receipt));
    // The same receipt may come twice, for instance when a request is repeated, but a different
    // report id can't replace the first. With a receipt the package is no longer due, although its
    // time has passed.
    EXPECT_TRUE(package.attach_receipt(receipt));
    EXPECT_FALSE(package.attach_receipt({"GT-ffffffffffffffffffffffff", receipt.sha256, receipt.size_bytes}));
    EXPECT_FALSE(package.is_due(2000, week));
}

// The members depend on their order: open() needs folder and user, so queue has to be declared
// after them.
struct QueueTest : testing::Test {
    TelemetryQueue open(std::string_view channel = "beta") const {
        return TelemetryQueue::open(folder.path(), user, channel).value();
    }
    // Only the extensions are compared, because the names are random, and they are sorted because
    // a folder is listed in no fixed order.
    std::vector<std::string> files() const {
        std::vector<std::string> found;
        for (const auto& entry : fs::directory_iterator(place)) found.push_back(entry.path().extension());
        std::ranges::sort(found);
        return found;
    }
    // Gives the request id, or the error's text if the package was refused, so one string tells
    // both outcomes.
    std::string enqueued(std::uint64_t game, std::uint64_t now = 1000) const {
        const auto package = queue.enqueue(game, "a package", now);
        return package ? package->request_id : package.error().text();
    }

    const test::TemporaryFolder folder;
    const std::string user = settings::user_scope_key_for_identity("lena");
    const fs::path place = folder.path() / "game-telemetry-queue" / user.substr(9);
    const TelemetryQueue queue = open();
};

TEST_F(QueueTest, KeepsThreeMatchesUntilTheyAreSent) {
    const std::string first = enqueued(1);
    EXPECT_EQ(enqueued(1), "queue_admission_denied");
    enqueued(2, 2000);
    // Game 3 comes last but was created first, so it is the next one due. Three packages with two
    // files each make six files.
    enqueued(3, 500);
    EXPECT_EQ(enqueued(4, 3000), "queue_admission_denied");
    EXPECT_THAT(files(), SizeIs(6));

    EXPECT_EQ(queue.next_due(3000)->value().package.game_id, 3);
    EXPECT_EQ(queue.next_due(1000)->value().content, "a package");
    const Receipt receipt{"GT-0123456789abcdef01234567", sha256_hex("a package"), 9};
    // A receipt frees a place, so game 4 gets in. The queue still remembers game 1 and refuses it
    // a second time.
    EXPECT_TRUE(queue.record_receipt(first, receipt));
    EXPECT_EQ(queue.record_receipt("nobody", receipt).error().text(), "queue_not_found");
    EXPECT_TRUE(is_request_id(enqueued(4, 3000)));
    EXPECT_EQ(enqueued(1, 3000), "queue_admission_denied") << "it was sent before";
    EXPECT_EQ(enqueued(5, 0), "queue_admission_denied");

    EXPECT_TRUE(queue.clear());
    EXPECT_THAT(files(), IsEmpty());
}

// Whatever a crash or somebody else has left there
TEST_F(QueueTest, GoesOnAmongDamagedFiles) {
    const std::string damaged = enqueued(1), alone = random_uuid(), cut = random_uuid(), moved = random_uuid();
    // The text has the same length as before, so only the checksum can tell that it was changed.
    replace_file(place / (damaged + ".zip"), "A package").value();
    create_file(place / (alone + ".zip"), "no record").value();
    create_file(place / (cut + ".json"), R"({"gameId": 5, "reque)").value();
    // This record is whole, but its file name isn't the request id that it holds.
    create_file(place / (moved + ".json"), read_file(place / (damaged + ".json")).value()).value();
    create_file(place / "large.json", std::string(5000, ' ')).value();
    fs::create_symlink("/etc/passwd", place / (random_uuid() + ".json"));
    enqueued(2, 2000);
    // The changed archive still counts here, since its record is sound; next_due passes over it
    // although game 1 is older than game 2. After prune() a single pair of files is left, and game
    // 1 may be queued anew.
    EXPECT_THAT(queue.list().value(), SizeIs(2));
    EXPECT_EQ(queue.next_due(3000)->value().package.game_id, 2);
    EXPECT_TRUE(queue.prune(3000));
    EXPECT_THAT(files(), ElementsAre(".json", ".zip"));
    EXPECT_TRUE(is_request_id(enqueued(1, 4000))) << "packed again";
}

TEST_F(QueueTest, ForgetsWhatIsOld) {
    const std::string sent = enqueued(1), refused = enqueued(2), late = enqueued(3, week);
    EXPECT_TRUE(queue.record_receipt(sent, {"GT-0123456789abcdef01234567", sha256_hex("a package"), 9}));
    EXPECT_TRUE(queue.record_failure(refused, 413, 1000));
    struct Case {
        std::uint64_t now;
        std::vector<std::string> files;
    };
    // Games 1 and 2 were created at 1000, so their limits fall at a week + 1000 and 30 days +
    // 1000. At the first, one package goes with its record and another leaves its record behind.
    // Game 3 was created at a week and lasts until 30 days later.
    const Case cases[] = {{0, {".json", ".json", ".json", ".zip", ".zip", ".zip"}},
                          {week + 999, {".json", ".json", ".json", ".zip", ".zip", ".zip"}},
                          {week + 1000, {".json", ".json", ".zip"}},
                          {30 * day + 1000, {".json", ".zip"}},
                          {30 * day + week, {}}};
    for (const Case& c : cases) {
        EXPECT_TRUE(queue.prune(c.now));
        EXPECT_EQ(files(), c.files) << c.now;
    }

    enqueued(1);
    // In this channel an unsent package goes after a week, while game 3 above outlived that age in
    // the beta channel.
    EXPECT_TRUE(open("stable").prune(week + 1000));
    EXPECT_THAT(files(), IsEmpty());
}

TEST_F(QueueTest, LiesBehindNoLink) {
    EXPECT_EQ(TelemetryQueue::open(folder.path(), "guest:local", "beta").error().text(), "queue_scope_invalid");
    fs::remove_all(place);
    // The queue was opened before the link was there, so clear() and enqueue() have to look at the
    // folder again themselves.
    fs::create_directory_symlink("/tmp", place);
    EXPECT_EQ(TelemetryQueue::open(folder.path(), user, "beta").error().text(), "queue_link_invalid");
    EXPECT_EQ(queue.clear().error().text(), "queue_link_invalid");
    EXPECT_EQ(enqueued(1), "queue_link_invalid");
}

}
}
