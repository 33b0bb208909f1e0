#pragma once
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"
#include "platform/system/runtime_env.hpp"
#include "services/settings/settings.hpp"

// Where the backend is. An API base is an address without a final slash; paths beginning with "/api/" follow it.
namespace tarnivel::settings {

// What this program was built for: resources/release.json.
struct ReleaseBuild {
    std::string channel;     // "beta"; "stable" or empty
    bool production = true;  // takes its base from the channel alone
    std::string international_origin;
    std::string china_origin;

    // Google's name for this program, for sign-in with it; none where the build has no such agreement. What Google
    // calls the secret of a desktop program is no secret, but it asks for it.
    std::string google_client_id;
    std::string google_client_secret;

    static const ReleaseBuild& current();
};

// The base for backend requests: of this build, or of this run where the build allows an override.
std::string effective_api_base_url(const Settings& settings);

// For clients that may try several bases in turn: the one that the request names, the session's, this run's and the
// build's. Requests carry the sign-in token, so that a production build takes only bases that it was built for, and a
// stable one only its own; others take HTTPS and this machine.
std::vector<std::string> candidate_api_bases(const Json& request, const Settings& settings,
                                             const ReleaseBuild& build = ReleaseBuild::current());

// This run's base, if it has one, and then the build's, under the same rule. For requests that nobody else directs.
std::vector<std::string> runtime_api_bases(const Settings& settings,
                                           const ReleaseBuild& build = ReleaseBuild::current());

// What pages and support are told about this run, whose base was resolved as below.
RuntimeEnvironment runtime_environment(std::string api_base_override);

// Below: the steps of the two above.

std::string compiled_api_base_url(const ReleaseBuild& build = ReleaseBuild::current());
std::string release_channel_api_base(const ReleaseBuild& build, std::string_view default_base, bool riot);
bool is_stable_release_channel(const ReleaseBuild& build = ReleaseBuild::current());
bool is_internal_channel(const ReleaseBuild& build = ReleaseBuild::current());  // the developers' own: "internal"
// Empty where there is no override; production builds ignore one and say so in the log.
std::string resolve_api_base_url(const Settings& settings, const ReleaseBuild& build = ReleaseBuild::current());
std::string normalize_api_base_override(std::string_view text, const ReleaseBuild& build = ReleaseBuild::current());
std::string trim_base_url(std::string_view text);

// Whether the user plays on Riot's servers or on those that Tencent operates: decided once for the whole run, from the
// last connection or the user's nation. Riot's until then.
bool server_region_is_riot();
void init_server_region(const Settings& settings);
bool default_server_is_riot(const Settings& settings);

}
