/*
 * Checks that the session's id is built from its start time and process id, and that the record
 * repeats both id and start.
 */
#include "services/diagnostics/session_identity.hpp"
#include <gmock/gmock.h>
#include <unistd.h>
#include "base/core/clock.hpp"

namespace tarnivel::diagnostics {

TEST(DiagnosticSession, IsNamedOnceAndDescribed) {
    const std::uint64_t started = diagnostic_session_started_at_ms();
    // The start in hexadecimal, then the process id padded to eight hexadecimal digits.
    EXPECT_EQ(diagnostic_session_id(), fmt::format("{:x}-{:08x}", started, ::getpid()));

    const Json record = write_diagnostic_session_record();
    const auto uptime = record["uptimeMs"].as_u64();
    ASSERT_TRUE(uptime);
    // The uptime was taken before this clock reading, and one millisecond is allowed for rounding.
    EXPECT_LE(*uptime, system_clock().unix_ms_u64() - started + 1);
    EXPECT_EQ(record, Json::object({{"schemaVersion", "diagnostic_session_v1"},
                                    {"sessionId", diagnostic_session_id()},
                                    {"startedAtUnixMs", started},
                                    {"uptimeMs", *uptime}}));
}

}
