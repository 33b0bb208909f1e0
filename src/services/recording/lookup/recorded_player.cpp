/*
 * Decides whose recording it is by names: the active player of an early sample is looked up among
 * the players of the stored match, and the account found there is compared with the one asked
 * about. One sample that confirms it is enough.
 */
#include "services/recording/lookup/recorded_player.hpp"
#include <fstream>
#include <set>
#include "base/core/json_fields.hpp"
#include "services/recording/documents/compact_sample.hpp"
#include "services/recording/files/safe_files.hpp"
#include "services/recording/session/recording_session.hpp"

namespace tarnivel::recording {

namespace {

using NamesOfPlayer = std::set<std::string, std::less<>>;

// Names are trimmed and lowered so that spellings compare equal. Name and tag are also joined, so
// "Ann" with "EU1" yields "ann" and "ann#eu1".
NamesOfPlayer participant_identity_names(const Json& player) {
    NamesOfPlayer names;
    for (const char* key : {"summonerName", "riotId", "riotIdGameName", "gameName"})
        if (const std::string_view name = trim(text_of(player[key])); !name.empty()) names.insert(to_lower(name));
    const std::string_view name = trim(text_of(player["riotIdGameName"])), tag = trim(text_of(player["riotIdTagline"]));
    if (!name.empty() && !tag.empty()) names.insert(to_lower(fmt::format("{}#{}", name, tag)));
    return names;
}

bool share_a_name(const NamesOfPlayer& a, const NamesOfPlayer& b) {
    return std::ranges::any_of(a, [&](const std::string& name) { return b.contains(name); });
}

// Matches come in several shapes, so the players are looked for wherever those have them.
void find_accounts(const Json& value, const NamesOfPlayer& names, int depth, std::set<std::string_view>& accounts) {
    if (depth == 0) return;
    const std::string_view puuid = text_of(value["puuid"]);
    if (!puuid.empty() && share_a_name(participant_identity_names(value), names)) accounts.insert(puuid);
    for (const Json& item : value.items()) find_accounts(item, names, depth - 1, accounts);
    for (const char* key : {"info", "participantIdentities", "participants", "player", "players", "teams"})
        find_accounts(value[key], names, depth - 1, accounts);
}

// Two players with one name prove nothing.
bool sample_confirms(const std::string& line, const Json& match, std::string_view account) {
    // Enough for match, info, participants and player, which take four levels.
    constexpr int deepest = 6;
    const auto stored = parse_json(line);
    const auto sample = stored ? decode_stored_sample_row(*stored) : std::unexpected(stored.error());
    if (!sample) return false;
    std::set<std::string_view> accounts;
    find_accounts(match, participant_identity_names((*sample)["allGameData"]["activePlayer"]), deepest, accounts);
    // The set holds each account once, so one player listed in two places still counts as one.
    return accounts.size() == 1 && fmt::format("riot:{}", *accounts.begin()) == account;
}

}

bool samples_confirm_account(const std::filesystem::path& recording, const Json& match, std::string_view account) {
    constexpr int most_lines = 16;
    constexpr std::size_t longest_line = 2 << 20;
    const std::filesystem::path file = recording / session_files::samples;
    if (!file_within_directory(recording, file)) return false;
    std::ifstream lines(file, std::ios::binary);
    std::string line;
    // A line of 2 MiB or more ends the search instead of being skipped.
    for (int i = 0; i < most_lines && std::getline(lines, line) && line.size() < longest_line; ++i)
        if (sample_confirms(line, match, account)) return true;
    return false;
}

}
