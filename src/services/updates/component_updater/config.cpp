/*
 * Reads from the build's release data whether component updates are on, where the manifest lies
 * and which key must have signed it. A value that is absent or unclear turns updates off and is
 * not an error. The resource is parsed once and kept, while the overload that takes Json holds all
 * the rules and depends on nothing else.
 */
#include "services/updates/component_updater/config.hpp"
#include <utility>
#include "base/core/resources.hpp"
#include "base/core/text.hpp"

namespace tarnivel::updates {

namespace {

// An empty build value counts as absent.
std::optional<std::string> build_value(const Json& inputs, std::string_view name) {
    const std::string_view value = trim(inputs[name].as_text().value_or(""));
    if (value.empty()) return {};
    return std::string(value);
}

std::optional<bool> build_switch(const Json& inputs, std::string_view name) {
    // Case does not matter, so "ON" is true. Any other word gives nothing, just as an absent value
    // does.
    const std::string value = to_lower(build_value(inputs, name).value_or(""));
    if (value == "1" || value == "true" || value == "yes" || value == "on") return true;
    if (value == "0" || value == "false" || value == "no" || value == "off") return false;
    return {};
}

}

std::optional<ComponentUpdateConfig> component_update_config() {
    static const Json release = json_resource("release.json");
    return component_update_config(release);
}

std::optional<ComponentUpdateConfig> component_update_config(const Json& release) {
    const Json& inputs = release["componentUpdates"];
    // "disabled" wins over "enabled", and updates have to be switched on in words: with neither
    // value, or with "enabled" set to "maybe", they are off.
    if (build_switch(inputs, "disabled") == true || build_switch(inputs, "enabled") != true) return {};
    const std::string channel = build_value(release, "channel").value_or("stable");
    auto url = build_value(inputs, "manifestUrl");
    auto public_key = build_value(inputs, "publicKey");
    if (!url || !public_key) return {};

    // The names in double braces must go first. If "{channel}" were replaced before them,
    // "{{channel}}" would end up as "{stable}".
    const std::pair<const char*, std::string_view> placeholders[] = {{"{{channel}}", channel},  {"{channel}", channel},
                                                                     {"{{target}}", "windows"}, {"{target}", "windows"},
                                                                     {"{{arch}}", "x86_64"},    {"{arch}", "x86_64"}};
    for (const auto& [name, value] : placeholders) *url = replace_all(*std::move(url), name, value);
    return ComponentUpdateConfig{.manifest_url = *url, .public_key = *public_key, .channel = channel};
}

}
