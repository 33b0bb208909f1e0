#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include "base/core/json.hpp"
#include "platform/net/http.hpp"
#include "services/bridge/lcu_connection.hpp"

// Requests to the API that the League client serves on this machine.
namespace tarnivel::lcu {

using bridge::LcuConnection;

// What the client tells both by requests and by events
namespace resource {
inline constexpr std::string_view current_summoner = "/lol-summoner/v1/current-summoner";
inline constexpr std::string_view gameflow_phase = "/lol-gameflow/v1/gameflow-phase";
inline constexpr std::string_view gameflow_session = "/lol-gameflow/v1/session";
inline constexpr std::string_view champ_select_session = "/lol-champ-select/v1/session";
inline constexpr std::string_view team_builder_session = "/lol-lobby-team-builder/champ-select/v1/session";
inline constexpr std::string_view subset_champions = "/lol-lobby-team-builder/champ-select/v1/subset-champion-list";
inline constexpr std::string_view pickable_champions = "/lol-lobby-team-builder/champ-select/v1/pickable-champion-ids";
inline constexpr std::string_view end_of_game_stats = "/lol-end-of-game/v1/eog-stats-block";
inline constexpr std::string_view game_client_end_of_game_stats = "/lol-end-of-game/v1/gameclient-eog-stats-block";
inline constexpr std::string_view game_version = "/lol-patch/v1/game-version";
inline constexpr std::string_view queues = "/lol-game-queues/v1/queues";
inline constexpr std::string_view local_challenges = "/lol-challenges/v1/summary-player-data/local-player";
inline constexpr std::string_view champion_summary = "/lol-game-data/assets/v1/champions/summary.json";
std::string champion_detail(std::int64_t champion_id);
std::string own_matches(std::uint32_t begin, std::uint32_t end);
std::string matches_of(std::string_view puuid, std::uint32_t begin, std::uint32_t end);
std::string game_detail(std::int64_t game_id);
std::string summoner_of(std::string_view puuid);
std::string ranked_stats_of(std::string_view puuid);
std::string champion_mastery(std::string_view puuid);
}

std::string lcu_base_url(const LcuConnection& connection);
std::string lcu_basic_authorization(const LcuConnection& connection);  // a secret

// A blank answer is null. The path starts with a slash and may have a query; without a body none is sent.
Result<Json> lcu_request_json(const Scope& scope, HttpClient& http, const LcuConnection& connection,
                              std::string_view method, std::string_view path, const Json* body = nullptr);
// Of a server that may send what isn't UTF-8
Result<Json> parse_foreign_json(std::string_view text);

// By its path among the client's game data
struct ClientPicture {
    std::string content_type, data;
};
Result<ClientPicture> lcu_get_picture(const Scope& scope, HttpClient& http, const LcuConnection& connection,
                                      std::string_view path);

Result<Json> lcu_get_json(const Scope& scope, HttpClient& http, const LcuConnection& connection, std::string_view path);

bool is_not_found_or_bad_request(const Error& error);

}
