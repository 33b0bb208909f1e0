/*
 * Stores one JSON file per match in a folder whose name is a hash of user and account. keep()
 * creates a file, list() reads the folder back and checks what each file says against this player,
 * and forget() removes the file once the match needs no more work.
 */
#include "services/telemetry/review_invites/match_reports.hpp"
#include <algorithm>
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "platform/system/runtime_env.hpp"
#include "services/settings/account_identity.hpp"

namespace tarnivel::telemetry {

Result<MatchReports> MatchReports::of(const TelemetryScope& player) {
    const std::string& user = player.session.user;
    const std::string name = sha1_hex(fmt::format("{}\n{}", user, player.account));
    return MatchReports(TRY(app_data_dir()) / "invite_pending_v1" / name, user,
                        settings::puuid_of_account(player.account));
}

Result<> MatchReports::keep(std::int64_t game_id) const {
    JsonWriter report;
    report.object().member("version", 1).member("user_scope", user_).member("puuid", puuid_).member("game_id", game_id);
    const Result<> written = create_file(file(game_id), report.end().text());
    // A file that is already there counts as success, so keeping the same match twice does no
    // harm.
    return written || written.error().cause() == "already_exists" ? Result<>() : written;
}

void MatchReports::forget(std::int64_t game_id) const {
    std::error_code ignored;
    fs::remove(file(game_id), ignored);
}

std::vector<std::int64_t> MatchReports::list() const {
    constexpr std::size_t largest_report = 4096;
    std::vector<std::int64_t> games;
    std::error_code error;
    // What can't be read or parsed becomes an empty object, fails the checks below and is passed
    // over, not deleted. An error while walking ends the loop, and the games found so far are
    // still returned.
    for (fs::directory_iterator entry(folder_, error), end; !error && entry != end; entry.increment(error)) {
        const auto text = read_file(entry->path(), largest_report);
        const Json report = text ? parse_json(*text).value_or(Json()) : Json();
        const std::int64_t game_id = lenient_i64(report["game_id"]);
        if (report["version"].as_i64() == 1 && game_id >= 1 && trim(text_of(report["user_scope"])) == user_ &&
            trim(text_of(report["puuid"])) == puuid_ && entry->path() == file(game_id))
            games.push_back(game_id);
    }
    std::ranges::sort(games);
    return games;
}

}
