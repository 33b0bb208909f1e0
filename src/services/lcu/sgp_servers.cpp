#include "services/lcu/sgp_servers.hpp"
#include <algorithm>
#include "base/core/atomic_file.hpp"
#include "base/core/env_flags.hpp"
#include "base/core/failures.hpp"
#include "base/core/log.hpp"
#include "base/core/resources.hpp"
#include "base/core/text.hpp"
#include "platform/system/runtime_env.hpp"
#include "services/backend/endpoints.hpp"
#include "services/settings/earlier_installs.hpp"

namespace tarnivel::lcu {

namespace {

constexpr log::Target target{"tarnivel_app_lib::lcu::sgp"};
constexpr const char* kept_list = "player-inspector/sgp-league-servers.json";
constexpr auto pause_between_attempts = 300s;
constexpr std::size_t shown_body_characters = 200;
constexpr std::string_view tencent_prefix = "TENCENT_";

// --- Documents ---

// Players' tokens go there. Nothing for a base on whose way others could read them: the built-in one holds instead.
std::optional<std::string> read_base(const Json& entry, std::string_view name, std::string_view server_key) {
    const auto text = entry[name].as_text();
    if (!text) return {};
    const auto address = Url::parse(*text);
    if (address && address->keeps_secrets()) return std::string(*text);
    log::warn(target, "SGP server address refused: not HTTPS", {{"server_id", server_key}, {"kind", name}});
    return {};
}

Result<SgpServerEntry> read_entry(std::string_view key, const Json& entry) {
    constexpr std::array<std::string_view, 3> members{"matchHistory", "common", "regionPathParam"};
    const bool fits = entry.is_object() && std::ranges::all_of(members, [&](std::string_view name) {
                          return entry[name].is_null() || entry[name].is_text();
                      });
    if (!fits) return fail(fmt::format("invalid server entry {}", key));
    const auto region = entry["regionPathParam"].as_text();
    return SgpServerEntry{.matchHistory = read_base(entry, "matchHistory", key),
                          .common = read_base(entry, "common", key),
                          .regionPathParam = region ? std::optional<std::string>(*region) : std::nullopt};
}

std::string written(const SgpServersConfig& servers) {
    JsonWriter writer(JsonWriter::Style::pretty);
    writer.object().key("servers").object();
    for (const auto& [key, entry] : servers)
        writer.key(key)
            .object()
            .member("matchHistory", entry.matchHistory)
            .member("common", entry.common)
            .member("regionPathParam", entry.regionPathParam)
            .end();
    return writer.end().end().text();
}

SgpServersConfig load_sgp_runtime_config() {
    for (const auto& folder : {app_data_dir(), settings::legacy_lite_app_data_dir()}) {
        if (!folder) continue;
        const fs::path path = *folder / kept_list;
        const auto text = read_file(path);
        if (!text) continue;
        auto kept = parse_sgp_servers_config(*text, path.string());
        if (kept) return merge_sgp_servers(embedded_sgp_servers_config(), *std::move(kept));
        log::warn(target, "read SGP runtime config failed", {{"err", kept.error().text()}, {"path", path.string()}});
    }
    return embedded_sgp_servers_config();
}

Result<> write_sgp_runtime_config_cache(const SgpServersConfig& servers) {
    const auto folder = app_data_dir();
    if (!folder) return {};
    const fs::path path = *folder / kept_list;
    return in(fmt::format("write {}", path.string()), replace_file(path, written(servers)));
}

// --- Refresh ---

Result<SgpServersConfig> fetch_config(const Scope& scope, HttpClient& http, const std::string& address) {
    HttpRequest request{.url = address, .headers = {{"User-Agent", std::string(sgp_user_agent)}}, .limits = sgp_limits};
    request.limits.body = backend::endpoint::league_servers.longest_answer;
    // Who can change the list on its way decides where players' tokens go.
    request.allow = [](const Url& url) -> Result<> {
        if (!url.keeps_secrets()) return fail("not HTTPS");
        return {};
    };
    const HttpResponse response =
        TRY(in(fmt::format("fetch SGP runtime config {}", address), http.send(scope, std::move(request))));
    const std::string body = repair_utf8(response.body);
    if (!response.ok())
        return fail(fmt::format("SGP runtime config {} responded {}: {}", address, response.status,
                                first_characters(body, shown_body_characters)));
    return parse_sgp_servers_config(body, fmt::format("SGP runtime config {}", address));
}

// Each address once, without what stands around it.
struct Addresses {
    std::vector<std::string> list;
    void add(std::string_view text) {
        std::string address = settings::trim_base_url(text);
        if (!address.empty() && std::ranges::find(list, address) == list.end()) list.push_back(std::move(address));
    }
};

// Also one that is set to nothing counts.
std::string first_set(std::initializer_list<const char*> names) {
    for (const char* name : names)
        if (auto value = env(name)) return *std::move(value);
    return {};
}

}

Result<SgpServersConfig> parse_sgp_servers_config(std::string_view text, std::string_view label) {
    const Json document = TRY(in(fmt::format("parse {}", label), parse_json(text, {.refuse_equal_keys = true})));
    if (!document["servers"].is_object()) return fail(fmt::format("parse {}: missing servers", label));
    SgpServersConfig servers;
    for (const auto& [key, entry] : document["servers"].members())
        servers.emplace(key, TRY(in(fmt::format("parse {}", label), read_entry(key, entry))));
    if (servers.empty()) return fail(fmt::format("{} has no servers", label));
    return servers;
}

const SgpServersConfig& embedded_sgp_servers_config() {
    static const SgpServersConfig servers = [] {
        auto built_in = parse_sgp_servers_config(resource("sgp-servers.json"), "embedded SGP servers config");
        if (!built_in)
            panic("invalid embedded SGP servers config (resources/sgp-servers.json): " + built_in.error().text());
        return *std::move(built_in);
    }();
    return servers;
}

SgpServersConfig merge_sgp_servers(const SgpServersConfig& base, SgpServersConfig overlay) {
    for (const auto& [key, known] : base) {
        SgpServerEntry& entry = overlay[key];
        if (!entry.matchHistory) entry.matchHistory = known.matchHistory;
        if (!entry.common) entry.common = known.common;
        if (!entry.regionPathParam) entry.regionPathParam = known.regionPathParam;
    }
    return overlay;
}

SgpServers::SgpServers() : servers_(load_sgp_runtime_config()) {}

SgpResult<std::string> SgpServers::base_url(std::string_view key, Base base, std::string_view name) const {
    const auto servers = servers_.lock();
    const auto found = servers->find(key);
    if (found == servers->end())
        return std::unexpected(SgpError{.kind = SgpError::Kind::UnknownServer, .text = std::string(key)});
    const std::optional<std::string>& address = found->second.*base;
    if (!address)
        return std::unexpected(SgpError{
            .kind = SgpError::Kind::MissingServerUrl, .text = std::string(key), .url_kind = std::string(name)});
    return *address;
}

SgpResult<std::string> SgpServers::sgp_match_history_base_url(std::string_view key) const {
    return base_url(key, &SgpServerEntry::matchHistory, "matchHistory");
}

SgpResult<std::string> SgpServers::sgp_common_base_url(std::string_view key) const {
    return base_url(key, &SgpServerEntry::common, "common");
}

std::string SgpServers::sgp_region_path_param(std::string_view key) const {
    if (key.starts_with(tencent_prefix)) return std::string(key.substr(tencent_prefix.size()));
    const auto servers = servers_.lock();
    const auto found = servers->find(key);
    if (found != servers->end() && found->second.regionPathParam) return *found->second.regionPathParam;
    return std::string(key);
}

bool SgpServers::sgp_server_known(std::string_view key) const { return servers_.lock()->contains(key); }

bool SgpServers::begin_attempt(TimePoint now) {
    auto last = last_attempt_.lock();
    if (*last && now - **last < pause_between_attempts) return false;
    *last = now;
    return true;
}

Result<bool> SgpServers::refresh_sgp_runtime_config(const Scope& scope, HttpClient& http) {
    if (!begin_attempt(scope.clock().now())) return false;

    Error last_error("no SGP runtime config urls configured");
    for (const std::string& address : sgp_runtime_config_urls()) {
        auto fetched = fetch_config(scope, http, address);
        if (!fetched) {
            log::debug(target, "SGP runtime config refresh failed",
                       {{"url", address}, {"err", fetched.error().text()}});
            last_error = std::move(fetched).error();
            continue;
        }
        const SgpServersConfig servers = merge_sgp_servers(embedded_sgp_servers_config(), *std::move(fetched));
        *servers_.lock() = servers;
        if (const auto kept = write_sgp_runtime_config_cache(servers); !kept)
            log::warn(target, "write SGP runtime config cache failed", {{"err", kept.error().text()}});
        log::info(target, "SGP runtime config refreshed", {{"url", address}});
        return true;
    }
    return std::unexpected(std::move(last_error));
}

std::vector<std::string> sgp_runtime_config_urls(const settings::ReleaseBuild& build) {
    const std::string own_base = settings::compiled_api_base_url(build);
    if (settings::is_stable_release_channel(build))
        return {own_base + std::string(backend::endpoint::league_servers.path)};

    Addresses given;
    given.add(first_set({"TARNIVEL_SGP_CONFIG_URL", "TARNIVEL_PLAYER_INSPECTOR_SGP_CONFIG_URL",
                         "DOVRANE_SGP_CONFIG_URL", "DOVRANE_PLAYER_INSPECTOR_SGP_CONFIG_URL"}));
    if (!given.list.empty()) return given.list;
    const std::string several = first_set({"TARNIVEL_SGP_CONFIG_URLS", "TARNIVEL_PLAYER_INSPECTOR_SGP_CONFIG_URLS",
                                           "DOVRANE_SGP_CONFIG_URLS", "DOVRANE_PLAYER_INSPECTOR_SGP_CONFIG_URLS"});
    for (std::string_view address : split(several, ',')) given.add(address);
    if (!given.list.empty()) return given.list;

    Addresses bases, urls;
    for (const char* name :
         {"TARN_API_BASE_URL", "TARNIVEL_API_BASE_URL", "TARNIVEL_PROD_API_BASE", "TARNIVEL_FRONTEND_API_BASE"})
        bases.add(env_or(name, ""));
    bases.add(own_base);
    for (const std::string& base : {build.international_origin, build.china_origin + "/__beta", build.china_origin})
        bases.add(base);
    for (const std::string& base : bases.list) urls.add(base + std::string(backend::endpoint::league_servers.path));
    return urls.list;
}

}
