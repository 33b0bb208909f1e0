#include "services/updates/update_config.hpp"
#include <algorithm>
#include "base/core/env_flags.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "platform/system/install_processes.hpp"
#include "services/settings/release_channel.hpp"

namespace tarnivel::updates {

namespace {

// Each variable has the name that an older product gave it, too.
std::optional<std::string> variable(std::string_view name) {
    for (const char* product : {"TARNIVEL", "DOVRANE"}) {
        const std::string value = env_or(fmt::format("{}_APP_UPDATE_{}", product, name).c_str(), "");
        if (!trim(value).empty()) return std::string(trim(value));
    }
    return {};
}

std::optional<bool> switched(std::string_view text) {
    const std::string word = ascii_lower(trim(text));
    if (one_of(word, {"1", "on", "yes", "true"})) return true;
    if (one_of(word, {"0", "off", "no", "false"})) return false;
    return {};
}

bool is_switched_on(const Json& stored) {
    for (const char* name : {"TARNIVEL_APP_UPDATE_ENABLED", "DOVRANE_APP_UPDATE_ENABLED"})
        if (const auto on = switched(env_or(name, ""))) return *on;
    return stored["enabled"].as_bool().value_or(true);
}

std::optional<std::string> setting(const Json& stored, Keys names) {
    const std::string_view text = first_nonempty_text(stored, names);
    return text.empty() ? std::nullopt : std::optional(std::string(text));
}

Duration timeout_of(const Json& stored) {
    constexpr std::uint64_t usual = 15'000, shortest = 1'000, longest = 120'000;
    const auto named = variable("TIMEOUT_MS");
    const auto of_environment = named ? parse_u64(*named) : std::nullopt;
    const std::uint64_t ms = of_environment.value_or(stored["timeoutMs"].as_u64().value_or(usual));
    return std::chrono::milliseconds(std::clamp(ms, shortest, longest));
}

// The makers have a site for each family of servers. Channels of their own are on one of them alone.
std::string compiled_address(const Json& release, std::string_view channel) {
    const bool international = settings::server_region_is_riot() && one_of(channel, {"stable", "beta"});
    return std::string(text_of(release[international ? "internationalOrigin" : "chinaOrigin"])) +
           std::string(text_of(release["manifestPath"]));
}

// What was named, and by whom
struct Named {
    std::string text;
    std::string_view source;
};
Named first_named(std::optional<std::string> of_environment, std::optional<std::string> of_settings,
                  std::string compiled) {
    if (of_environment) return {*std::move(of_environment), "env"};
    if (of_settings) return {*std::move(of_settings), "settings"};
    return {std::move(compiled), "compiled"};
}

}

std::optional<UpdaterConfig> updater_config(const settings::Settings& settings) {
    static const Json release = json_resource("release.json")["programUpdates"];
    const Json stored = settings.document()["runtimeUpdate"];
    if (!is_switched_on(stored) || runs_among_other_programs()) return {};

    const std::string_view built_for = trim(settings::ReleaseBuild::current().channel);
    const std::string channel = first_named(variable("CHANNEL"), setting(stored, {"channel"}),
                                            std::string(built_for.empty() ? "stable" : built_for))
                                    .text;
    Named url = first_named(variable("ENDPOINT"), setting(stored, {"endpoint"}), compiled_address(release, channel));
    const Named key = first_named(variable("PUBKEY"), setting(stored, {"pubkey", "publicKey"}),
                                  std::string(text_of(release["publicKey"])));
    if (key.text.empty()) return {};

    const std::pair<std::string_view, std::string_view> placeholders[] = {
        {"{{channel}}", channel}, {"{channel}", channel}, {"{{target}}", "windows"}, {"{{arch}}", "x86_64"}};
    for (const auto& [name, value] : placeholders) url.text = replace_all(std::move(url.text), name, value);
    const auto named_by = [&](std::string_view source) { return url.source == source || key.source == source; };
    return UpdaterConfig{.manifest_url = std::move(url.text),
                         .public_key = key.text,
                         .channel = channel,
                         .source = named_by("env")        ? "env"
                                   : named_by("settings") ? "settings"
                                                          : "compiled",
                         .timeout = timeout_of(stored)};
}

}
