#include "support/backend/scripted_backend.hpp"
#include "base/core/atomic_file.hpp"
#include "base/core/urls.hpp"
#include "services/settings/release_channel.hpp"
#include "support/certificates.hpp"
#include "support/own_machine.hpp"

namespace tarnivel::test {

// Once for the process: the next backend, and one that doesn't answer, are at the same address.
static void lead_backends_here() {
    static const bool done = [] {
        const auto& build = settings::ReleaseBuild::current();
        std::string hosts = read_file("/etc/hosts").value_or("") + "\n";
        for (const std::string& origin : {build.international_origin, build.china_origin})
            hosts += fmt::format("127.0.0.1 {}\n", Url::parse(origin).value().host);
        hosts += "127.0.0.1 oauth2.googleapis.com\n";
        show_on_own_machine("/etc/hosts", hosts);
        show_on_own_machine("/etc/ssl/certs/ca-certificates.crt", local_certificate().certificate);
        return true;
    }();
    static_cast<void>(done);
}

static ScriptedServer::Start at_the_backends_address(HttpResponse unknown) {
    lead_backends_here();
    return {.port = 443, .encrypted = true, .unknown = std::move(unknown), .base = settings::compiled_api_base_url()};
}

ScriptedBackend::ScriptedBackend(HttpResponse unknown) : ScriptedServer(at_the_backends_address(std::move(unknown))) {}

void ScriptedBackend::admit(std::string_view player) {
    const Json user = Json::object({{"username", player}, {"role", "user"}});
    const Json admission = Json::object({{"token", fmt::format("token of {}", player)}, {"user", user}});
    for (const char* question : {"POST /api/auth/login", "POST /api/auth/google"}) answer(question, admission);
    answer("GET /api/users/me", user);
}

}
