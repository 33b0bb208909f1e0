#include "services/settings/release_channel.hpp"
#include <algorithm>
#include <atomic>
#include <mutex>
#include "base/core/env_flags.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "base/core/resources.hpp"
#include "base/core/text.hpp"
#include "base/core/urls.hpp"
#include "platform/system/machine.hpp"

namespace tarnivel::settings {

namespace {

constexpr log::Target target{"tarnivel_app_lib::release_channel"};
constexpr const char* override_variable = "TARN_API_BASE_URL";

std::atomic<bool> region_is_riot = true;

std::string_view without_final_slashes(std::string_view text) { return text.substr(0, text.find_last_not_of('/') + 1); }

std::string beta_base(const ReleaseBuild& build) { return build.china_origin + "/__beta"; }

// A production build trusts nobody with the sign-in token but the backends that it was built for.
bool may_receive_token(const std::string& base, const ReleaseBuild& build) {
    if (build.production) {
        const std::string built_in[] = {compiled_api_base_url(build), build.international_origin, build.china_origin,
                                        beta_base(build)};
        return std::ranges::any_of(built_in, [&](const std::string& known) { return trim_base_url(known) == base; });
    }
    const auto url = Url::parse(base);
    return url && url->keeps_secrets();
}

std::vector<std::string> trusted_bases(std::initializer_list<std::string_view> offered, const ReleaseBuild& build) {
    std::vector<std::string> bases;
    for (std::string_view text : offered) {
        std::string base = trim_base_url(text);
        if (may_receive_token(base, build) && std::ranges::find(bases, base) == bases.end())
            bases.push_back(std::move(base));
    }
    return bases;
}

}

const ReleaseBuild& ReleaseBuild::current() {
    static const ReleaseBuild build = [] {
        const Json values = json_resource("release.json");
        const auto text = [&](const char* name) { return std::string(values[name].as_text().value_or("")); };
        return ReleaseBuild{.channel = text("channel"),
                            .production = values["production"].as_bool().value_or(true),
                            .international_origin = text("internationalOrigin"),
                            .china_origin = text("chinaOrigin"),
                            .google_client_id = std::string(text_of(values["google"]["clientId"])),
                            .google_client_secret = std::string(text_of(values["google"]["clientSecret"]))};
    }();
    return build;
}

std::string release_channel_api_base(const ReleaseBuild& build, std::string_view default_base, bool riot) {
    if (build.channel.empty() || build.channel == "stable")
        return riot ? build.international_origin : build.china_origin;
    if (build.channel == "beta") return beta_base(build);
    return std::string(default_base);
}

std::string compiled_api_base_url(const ReleaseBuild& build) {
    return std::string(
        without_final_slashes(release_channel_api_base(build, trim(beta_base(build)), server_region_is_riot())));
}

bool is_internal_channel(const ReleaseBuild& build) { return ascii_lower(trim(build.channel)) == "internal"; }

bool is_stable_release_channel(const ReleaseBuild& build) {
    return build.production && (build.channel.empty() || build.channel == "stable");
}

std::string resolve_api_base_url(const Settings& settings, const ReleaseBuild& build) {
    const auto setting = settings.read_setting_value("apiBaseOverride");
    const auto variable = env(override_variable);
    if (build.production) {
        if (setting || variable)
            log::info(target, "production API endpoint: ignored runtime override; using compiled release channel");
        return {};
    }
    const std::string offered[] = {std::string(setting->as_text().value_or("")), variable.value_or("")};
    for (const std::string& text : offered)
        if (!trim(text).empty()) return normalize_api_base_override(trim(text), build);
    return {};
}

std::string normalize_api_base_override(std::string_view text, const ReleaseBuild& build) {
    const std::string_view base = without_final_slashes(text);
    return build.production && is_local_dev_origin(base) ? std::string() : std::string(base);
}

std::string effective_api_base_url(const Settings& settings) {
    std::string base = resolve_api_base_url(settings);
    return base.empty() ? compiled_api_base_url() : base;
}

RuntimeEnvironment runtime_environment(std::string api_base_override) {
    std::string base = trim_base_url(api_base_override);
    return {.api_base_override = std::move(api_base_override),
            .renderer_api_base = base.empty() ? compiled_api_base_url() : std::move(base),
            .build_channel = ReleaseBuild::current().channel};
}

std::string trim_base_url(std::string_view text) { return std::string(without_final_slashes(trim(text))); }

std::vector<std::string> candidate_api_bases(const Json& request, const Settings& settings, const ReleaseBuild& build) {
    if (is_stable_release_channel(build)) return {compiled_api_base_url(build)};
    const Json* requested = request.find("apiBase");
    const auto session = settings.read_setting_value("authSession");
    return trusted_bases({(requested ? *requested : request["baseUrl"]).as_text().value_or(""),
                          session["apiBase"].as_text().value_or(""), resolve_api_base_url(settings, build),
                          env_or(override_variable, ""), compiled_api_base_url(build)},
                         build);
}

std::vector<std::string> runtime_api_bases(const Settings& settings, const ReleaseBuild& build) {
    return trusted_bases({resolve_api_base_url(settings, build), compiled_api_base_url(build)}, build);
}

bool server_region_is_riot() { return region_is_riot; }

void init_server_region(const Settings& settings) {
    static std::once_flag once;
    std::call_once(once, [&] { region_is_riot = default_server_is_riot(settings); });
}

bool default_server_is_riot(const Settings& settings) {
    const auto last = settings.read_setting_value("mayhemLastConnectedServer");
    if (last->as_text() == "riot") return true;
    if (last->as_text() == "tencent") return false;
    return user_nation() != nation_china;
}

}
