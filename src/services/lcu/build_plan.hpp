#pragma once
#include <string>
#include <string_view>
#include "services/lcu/client_http.hpp"

// A recommended build (runes, items and summoner spells for one champion) as pages send it, on its way into the League
// client.
namespace tarnivel::settings {
class Settings;
}

namespace tarnivel::lcu {

struct ClientLink;

const Json& recommended_setup_of(const Json& plan);
const Json& recommended_build_of(const Json& plan);
const Json& setup_member(const Json& plan, std::string_view key);  // the setup's own, else the plan's

// What the program writes into the client is named in its user's language.
bool is_english_client_locale(const settings::Settings& settings);

Json write_failure(std::string_view error);  // {success: false, error}
Json answer_or_failure(Result<Json> answer);

// One plan and the client that was connected when the player asked for it.
struct PlanWriting {
    const Scope& scope;
    HttpClient& http;
    const LcuConnection connection;
    const Json& plan;

    static Result<PlanWriting> begin(ClientLink& link, const Scope& scope, const Json& plan);  // "lcu_not_connected"
    Result<Json> get(std::string_view path) const { return lcu_get_json(scope, http, connection, path); }
    Result<Json> send(std::string_view method, std::string_view path, const Json& body) const {
        return lcu_request_json(scope, http, connection, method, path, &body);
    }
    // Whether the player still has the champion that the plan is for, when the plan asks for it.
    Result<> check_champion() const;
};

}
