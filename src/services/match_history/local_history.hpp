#pragma once
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"
#include "services/match_store/connected_accounts.hpp"
#include "services/match_store/match_index.hpp"

// The player's match list as it is kept on this machine, so that it can be shown at once, also while no client runs.
// Everything here reads or writes the match database or, where that fails, a file.
namespace tarnivel::match_history {

struct LocalMatchHistory {
    std::string puuid;
    std::string source;
    std::int64_t last_sync_time = 0;   // Unix milliseconds; 0 when it never was
    std::int64_t scanned_matches = 0;  // from how many the list was made
    Json duo_partners = Json::array();
    Json::Items matches{};  // newest first
};

struct HistoryPage {
    std::uint64_t number = 1, size = 20;  // both at least 1
    auto operator<=>(const HistoryPage&) const = default;
};

// What pages get. Its "syncStatus" is for the caller to set.
Json build_local_matches_page(const LocalMatchHistory& history, HistoryPage page);
void set_local_matches_sync_status(Json& list_page, std::string_view status, bool refreshing);

// All that is stored. Of that, pages get the matches in the usual queues and those of Mayhem.
std::optional<LocalMatchHistory> load_stored_history(std::string_view puuid);
void leave_out_unlisted(Json::Items& matches);

// A page of the stored list; nothing without matches. Its rows may be completed from stored details and timelines.
enum class HistoryRows { as_stored, completed };
struct CachedMatches {
    Json page;
    bool refresh_due = false;
};
std::optional<CachedMatches> read_cached_local_matches(std::string_view puuid, HistoryPage page, HistoryRows rows,
                                                       std::uint64_t now_ms);

// For when no client runs: the list of the account that was connected last. Creates no database.
Json read_offline_local_matches(const std::optional<match_store::LastConnectedAccount>& account, HistoryPage page);

// The matches replace their stored rows; others stay.
Result<> persist_local_history(const LocalMatchHistory& history);
// Matches that were told anew complete their stored rows. The list itself is given without matches.
Result<> renew_stored_history(const LocalMatchHistory& list, std::span<const match_store::ToldMatch> told);
// One match alone, out of details from that source.
Result<> list_match(std::string_view puuid, std::string_view source, const Json& record);
// What was found out about matches of the list: each record has a match's id and the members to add.
Result<> add_to_stored_matches(std::string_view puuid, std::span<const Json> additions);
std::uint64_t history_revision();  // grows with every change of a stored list

// Whether the list is older than a minute, or lacks what timelines tell about its newest matches.
bool local_history_refresh_due(const LocalMatchHistory& history, std::uint64_t now_ms);
bool is_freshly_synced(const LocalMatchHistory& history, std::uint64_t now_ms);
bool history_needs_timeline_enrichment(const LocalMatchHistory& history);
std::vector<std::size_t> matches_without_analysis(const LocalMatchHistory& history);  // their places
std::size_t timeline_enrich_limit();  // how many of the newest matches that count are completed

// What any list has of a match, whoever's it is; older files are searched too.
std::optional<Json> find_stored_match_record(std::int64_t game_id);

}
