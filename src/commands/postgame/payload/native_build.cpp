/*
 * Marks a payload as built by this running process and later checks that mark. stamp_native_build
 * writes it into the appendix; take_native_build_stamp removes it and compares game, account,
 * process number and age with what the caller expects.
 */
#include "commands/postgame/payload/native_build.hpp"
#include <random>
#include <string>

namespace tarnivel::commands {

namespace {

constexpr const char* stamp_key = "native_build_v1";

const std::string& process_number() {
    static const std::string number = [] {
        std::random_device random;
        return std::to_string(std::uint64_t(random()) << 32 | random());
    }();
    return number;
}

}

void stamp_native_build(Json& payload, const BuiltPayload& built) {
    if (!std::as_const(payload)["appendix"].is_object()) return;
    payload.member("appendix")
        .set(stamp_key, Json::object({{"accountKey", built.account},
                                      {"builtAtUnixMs", built.now_ms},
                                      {"gameId", built.game_id},
                                      {"process", process_number()}}));
}

bool take_native_build_stamp(Json& payload, const BuiltPayload& expected) {
    constexpr std::int64_t longest_age_ms = 600'000;
    // Copied before the erase, which happens whether or not the stamp matches, so a stamp can be
    // taken only once. A build time later than now or more than 600,000 ms ago fails.
    const Json stamp = std::as_const(payload)["appendix"][stamp_key];
    if (std::as_const(payload)["appendix"].is_object()) payload.member("appendix").erase(stamp_key);
    const auto built_at = stamp["builtAtUnixMs"].as_i64();
    return stamp["gameId"].as_i64() == expected.game_id && stamp["accountKey"].as_text() == expected.account &&
           stamp["process"].as_text() == process_number() && built_at && *built_at <= expected.now_ms &&
           expected.now_ms - *built_at <= longest_age_ms;
}

}
