#include "services/diagnostics/environment_context.hpp"
#include "base/core/env_flags.hpp"
#include "platform/system/desktop_proxy.hpp"
#include "services/diagnostics/kept_values.hpp"

namespace tarnivel::diagnostics {

namespace {

constexpr std::string_view proxy_schema = "proxy_context_v1", phases_schema = "gameflow_observations_v1";
constexpr std::size_t most_phases = 32;
constexpr int sample_interval_ms = 5000;

bool is_phase_label(std::string_view text) { return game_phase_label(game_phase_named(text)) == text; }

// Programs differ in the spelling that they obey, our own requests among them.
bool env_var_present(std::string_view name) {
    return !env_or(std::string(name).c_str(), "").empty() || !env_or(ascii_lower(name).c_str(), "").empty();
}

Json compact_proxies(const Json& value) {
    Json kept = Json::object();
    if (value["schemaVersion"].as_text() == proxy_schema) kept.set("schemaVersion", proxy_schema);
    if (value["observedAtUnixMs"].as_u64()) kept.set("observedAtUnixMs", value["observedAtUnixMs"]);
    for (const char* flag : {"winInetManualProxyEnabled", "winInetAutoConfigValuePresent", "httpProxyEnvSet",
                             "httpsProxyEnvSet", "allProxyEnvSet"})
        if (const Json* found = value.find(flag)) kept.set(flag, kept_flag(*found));
    return kept;
}

Json compact_phases(const Json& value) {
    const auto recent = value["recent"].items();
    Json kept = Json::array();
    for (const Json& entry : recent.last(std::min(recent.size(), most_phases)))
        if (entry["observedAtUnixMs"].as_u64() && is_phase_label(entry["phase"].as_text().value_or("")))
            kept.push(Json::object({{"phase", entry["phase"]}, {"observedAtUnixMs", entry["observedAtUnixMs"]}}));
    return Json::object({{"schemaVersion", phases_schema},
                         {"sampleIntervalMs", sample_interval_ms},
                         {"evictedEvents", value["evictedEvents"].as_u64().value_or(0)},
                         {"recent", std::move(kept)}});
}

}

void ProxyContext::observe(const SamplingMoment& moment) {
    if (looked_at_ && moment.now - *looked_at_ < 60s) return;
    looked_at_ = moment.now;
    const DesktopProxy desktop = desktop_proxy();
    record_ = Json::object({{"schemaVersion", proxy_schema},
                            {"observedAtUnixMs", moment.unix_ms},
                            {"winInetManualProxyEnabled", desktop.is_manual},
                            {"winInetAutoConfigValuePresent", desktop.has_script},
                            {"httpProxyEnvSet", env_var_present("HTTP_PROXY")},
                            {"httpsProxyEnvSet", env_var_present("HTTPS_PROXY")},
                            {"allProxyEnvSet", env_var_present("ALL_PROXY")}});
}

void GameflowObservations::observe(const SamplingMoment& moment) {
    if (!recent_.empty() && recent_.back().phase == moment.phase) return;
    if (recent_.size() == most_phases) {
        recent_.pop_front();
        ++evicted_;
    }
    recent_.push_back({moment.phase, moment.unix_ms});
}

Json GameflowObservations::snapshot() const {
    Json recent = Json::array();
    for (const Observation& observation : recent_)
        recent.push(
            Json::object({{"phase", game_phase_label(observation.phase)}, {"observedAtUnixMs", observation.at_ms}}));
    return compact_phases(Json::object({{"evictedEvents", evicted_}, {"recent", std::move(recent)}}));
}

Json compact_environment_section(std::string_view section, const Json& value) {
    if (!value.is_object()) return {};
    if (section == "proxyContext") return compact_proxies(value);
    return section == "gameflowObservations" ? compact_phases(value) : Json();
}

}
