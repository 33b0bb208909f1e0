#include "services/updates/component_updater/origin.hpp"

namespace tarnivel::updates {

namespace {
constexpr std::size_t most_redirects = 5;
}

Result<> ensure_component_url_origin(const Url& url, const Url* origin) {
    if (url.scheme != "https" || url.host.empty() || !url.user_info.empty())
        return fail("component URL must be an absolute HTTPS URL without user info");
    if (origin != nullptr &&
        (origin->scheme != "https" || url.host != origin->host || url.effective_port() != origin->effective_port()))
        return fail("component URL must stay on the configured update origin");
    return {};
}

Result<> check_component_redirect(const Url& origin, const Url& target, std::size_t visited) {
    if (visited > most_redirects) return fail("component redirect limit exceeded");
    return ensure_component_url_origin(target, &origin);
}

}
