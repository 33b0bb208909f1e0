/*
 * Remembers for each user scope which League accounts were connected, with a small profile, the
 * time and the last known rank. A connection starts a background task that inserts or updates the
 * row; the rank arrives separately and is added to a row that already exists. The readers use a
 * read-only connection and turn a failure into an empty result, while a failed write ends as a
 * warning in the log.
 */
#include "services/match_store/connected_accounts.hpp"
#include "base/core/async.hpp"
#include "base/core/log.hpp"
#include "base/game/match_fields.hpp"
#include "services/match_store/match_data_hub.hpp"
#include "services/settings/account_identity.hpp"

namespace tarnivel::match_store {

namespace {

constexpr log::Target target{"tarnivel_app_lib::commands::match_data_repository"};

// displayName stands in when gameName is blank after trimming.
Json profile_snapshot(const Json& summoner) {
    std::string_view name = json_trimmed_string(summoner["gameName"]);
    if (name.empty()) name = json_trimmed_string(summoner["displayName"]);
    return Json::object({{"gameName", name},
                         {"tagLine", json_trimmed_string(summoner["tagLine"])},
                         {"profileIconId", json_i64_or_zero(summoner["profileIconId"])},
                         {"summonerLevel", json_i64_or_zero(summoner["summonerLevel"])}});
}

void write(const char* failure_message, std::string_view statement, std::initializer_list<SqlValue> values) {
    // The lambda gives TRY a function to return from, so a failed open and a failed statement both
    // end in the one warning below.
    const auto written = [&]() -> Result<> {
        Database database = TRY(open_match_data_hub());
        TRY(database.run(statement, values));
        return {};
    }();
    if (!written) log::warn(target, failure_message, {{"err", written.error().text()}});
}

struct Row {
    std::string account_key;
    std::int64_t connected_at = 0;
    std::string snapshot;
    // Empty as long as no rank has been stored, which read_last_connected_account treats
    // differently from a text that can't be parsed.
    std::optional<std::string> ranked;
};

// Of two accounts with the same millisecond the one with the higher rowid wins, so the answer
// doesn't vary between calls. A failed query leaves the result empty, like a scope without
// accounts.
std::optional<Row> find_last(std::string_view user_scope_key) {
    auto database = open_match_data_hub_read_only();
    if (!database) return {};
    std::optional<Row> found;
    (void)database->each(
        "SELECT account_key, last_connected_at, snapshot_json, ranked_json FROM last_connected_accounts WHERE "
        "scope_key=?1 ORDER BY last_connected_at DESC, rowid DESC LIMIT 1",
        {std::string(user_scope_key)}, [&](const SqlRow& row) {
            found = {row.text(0).value_or(""), row.integer(1).value_or(0), row.text(2).value_or(""), row.text(3)};
            return false;
        });
    return found;
}

}

void remember_last_connected_account(TaskPool& tasks, std::string_view user_scope_key, const Json& summoner) {
    const std::string_view puuid = json_trimmed_string(summoner["puuid"]);
    if (puuid.empty()) return;
    // The time of the report, not of the write: of two that wait for the same lock, the later report stays.
    const std::int64_t now = system_clock().unix_ms();
    // The task runs after this function may have returned, so it captures its own copies of the
    // scope, the account key and the finished profile text, not the views or the summoner.
    tasks.start("connected account", [now, scope = std::string(user_scope_key),
                                      account = settings::account_key_for_puuid(puuid),
                                      snapshot = profile_snapshot(summoner).to_text()](Scope&) {
        // The WHERE clause drops a write that is older than the row: with 2000 stored, a late 1000
        // changes nothing, while another 2000 replaces the profile. ranked_json isn't among the
        // updated columns, so a known rank survives a new connection.
        write("could not store last connected League account",
              "INSERT INTO last_connected_accounts (scope_key, account_key, last_connected_at, snapshot_json) VALUES "
              "(?1, ?2, ?3, ?4) ON CONFLICT(scope_key, account_key) DO UPDATE SET "
              "last_connected_at=excluded.last_connected_at, snapshot_json=excluded.snapshot_json WHERE "
              "excluded.last_connected_at >= last_connected_accounts.last_connected_at",
              {scope, account, now, snapshot});
    });
}

void store_last_connected_ranked(std::string_view user_scope_key, std::string_view puuid, const Json& queues) {
    const Json ranked = Json::object({{"queues", queues}, {"syncedAt", system_clock().unix_ms()}});
    // A plain UPDATE: for an account that has no row yet it changes nothing and logs nothing, so
    // the account must have been remembered first.
    write("could not store last connected League rank",
          "UPDATE last_connected_accounts SET ranked_json=?3 WHERE scope_key=?1 AND account_key=?2",
          {std::string(user_scope_key), settings::account_key_for_puuid(puuid), ranked.to_text()});
}

std::optional<LastConnectedAccount> read_last_connected_account(std::string_view user_scope_key) {
    const auto row = find_last(user_scope_key);
    if (!row) return {};
    const std::string_view puuid = settings::puuid_of_account(row->account_key);
    auto profile = parse_json(row->snapshot);
    // The profile has to be an object, because members are set on it below.
    if (puuid.empty() || !profile || !profile->is_object()) return {};
    profile->set("lastConnectedAt", row->connected_at);
    if (row->ranked) {
        auto ranked = parse_json(*row->ranked);
        // A stored rank that can't be parsed makes the whole account unavailable, whereas a
        // missing rank just leaves "rank" out.
        if (!ranked) return {};
        profile->set("rank", *std::move(ranked));
    }
    return LastConnectedAccount{std::string(puuid), *std::move(profile)};
}

std::optional<Json> read_last_connected_ranked(std::string_view user_scope_key, std::string_view puuid) {
    // Trimming serves this test alone; the key below is built from the id as it was given.
    if (trim(puuid).empty()) return {};
    auto database = open_match_data_hub_read_only();
    if (!database) return {};
    const auto text =
        database->value("SELECT ranked_json FROM last_connected_accounts WHERE scope_key=?1 AND account_key=?2 LIMIT 1",
                        {std::string(user_scope_key), settings::account_key_for_puuid(puuid)});
    // A failed query and a value that isn't text, such as the NULL of an account without a rank,
    // both end as no rank.
    const auto* stored = text ? std::get_if<std::string>(&*text) : nullptr;
    if (!stored) return {};
    auto ranked = parse_json(*stored);
    return ranked ? std::optional(*std::move(ranked)) : std::nullopt;
}

}
