#pragma once
#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>
#include "services/match_store/derived_products.hpp"

// The local match list: of every match of an account what the list shows.
namespace tarnivel::match_store {

// A page as it was fetched: "matches", "source" and whatever else belongs to the list. All of it is stored, or nothing
// when one match has no id.
Result<> store_match_history_page(std::string_view account_key, const Json& page);

// A match of the list as it was told anew. One that names the player alone knows little: what was known before is
// better than that.
struct ToldMatch {
    Json summary;
    bool is_whole = true;
};
Json renewed_summary(const ToldMatch& told, const Json* known);

// The same for a list that was asked for again: its matches are put together with their rows as they are at this
// moment, so that nothing is lost that somebody stored while the answers came. Matches without an id are left out. A
// quick look, which says of itself that it is no sync, leaves the members of a list that was synced.
Result<> renew_match_history(std::string_view account_key, const Json& page_members, std::span<const ToldMatch> told);

// One match of the list. What only its stored row knows stays.
Result<> store_match_summary(std::string_view account_key, std::string_view source, const Json& summary);
// What was found out about matches of the list goes into their rows, whichever source these came from. A record has
// the match's id and the members to add.
Result<> complete_match_summaries(std::string_view account_key, std::span<const Json> additions);
Json merged_match_summary(Json known, const Json& more);  // null replaces nothing

// The whole list of an account, newest first, as such a page; none without matches. Matches whose summary is damaged
// are left out and logged.
Result<std::optional<Json>> read_local_match_index(std::string_view account_key);

Result<std::optional<Json>> read_match_summary(std::string_view account_key, std::int64_t game_id);
Result<std::optional<Json>> read_match_summary_any_account(std::int64_t game_id);  // a real account's, if there is one

// The same list row by row, newest first, for who needs few of its summaries: reading one takes far longer than finding
// its row. Gives back the list without its matches.
struct ListedRow {
    std::int64_t game_id;
    std::int64_t stored_at;
    std::function<std::optional<Json>()> summary;  // none when it is damaged
};
Result<std::optional<Json>> read_match_rows(std::string_view account_key,
                                            const std::function<void(const ListedRow&)>& visit);

// At most 40 matches on the usual map that began before that moment, newest first.
Result<std::vector<Json>> list_recent_match_summaries(std::string_view account_key, std::int64_t before_unix_ms);

std::int64_t json_record_game_id(const Json& record);  // 0 when it has none

// What becomes a row, made ready before a transaction begins.
struct MatchIndexEntry {
    std::int64_t game_id;
    std::int64_t game_creation;
    std::int64_t queue_id;
    double coverage;
    Blob summary;
};
Result<MatchIndexEntry> match_index_entry(const Json& summary);  // fails without a game id
Result<> upsert_match_index(Database& database, std::string_view account_key, std::string_view source,
                            const MatchIndexEntry& entry);

// The list's own members, kept beside the matches.
DerivedProduct history_meta_product(const Json& page);

}
