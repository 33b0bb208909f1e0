#pragma once
#include <filesystem>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/async.hpp"
#include "platform/net/http.hpp"
#include "services/lcu/sgp_error.hpp"
#include "services/settings/release_channel.hpp"

// Where the match history services (SGP) of each League server are. The list is built in; the backend's newer one takes
// its place while the program runs, and is kept for the next start.
namespace tarnivel::lcu {

inline constexpr std::string_view sgp_user_agent = "LeagueOfLegendsClient/14.13.596.7996 (rcp-be-lol-match-history)";
inline constexpr HttpLimits sgp_limits{.connect = 3s, .total = 12s};

struct SgpServerEntry {
    std::optional<std::string> matchHistory, common;  // base addresses without a final slash
    std::optional<std::string> regionPathParam;       // where paths name the region differently
    bool operator==(const SgpServerEntry&) const = default;
};

// By server key: "EUW", "TENCENT_HN1"
using SgpServersConfig = std::map<std::string, SgpServerEntry, std::less<>>;

// Bases without encryption are left out, as players' tokens go there.
Result<SgpServersConfig> parse_sgp_servers_config(std::string_view text, std::string_view label);
const SgpServersConfig& embedded_sgp_servers_config();
SgpServersConfig merge_sgp_servers(const SgpServersConfig& base, SgpServersConfig overlay);

class SgpServers {
public:
    SgpServers();  // from the kept list, over the built-in one

    SgpResult<std::string> sgp_match_history_base_url(std::string_view server_key) const;
    SgpResult<std::string> sgp_common_base_url(std::string_view server_key) const;
    std::string sgp_region_path_param(std::string_view server_key) const;
    bool sgp_server_known(std::string_view server_key) const;

    // Asks the backend. False when the last attempt, also a failed one, is less than five minutes old.
    Result<bool> refresh_sgp_runtime_config(const Scope& scope, HttpClient& http);

private:
    using Base = std::optional<std::string> SgpServerEntry::*;
    SgpResult<std::string> base_url(std::string_view server_key, Base base, std::string_view name) const;
    bool begin_attempt(TimePoint now);

    Guarded<SgpServersConfig> servers_;
    Guarded<std::optional<TimePoint>> last_attempt_;
};

// The addresses that a refresh tries, in this order.
std::vector<std::string> sgp_runtime_config_urls(
    const settings::ReleaseBuild& build = settings::ReleaseBuild::current());

}
