#include "commands/matches/ranked_build.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "base/core/text.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/match_fields.hpp"
#include "services/backend/service.hpp"

namespace tarnivel::commands {

namespace {

constexpr log::Target target{"tarnivel_app_lib::commands::ranked"};

std::string_view ranked_build_role(std::string_view text) {
    return ascii_equal(text, "BARON") ? "TOP" : normalize_role(text).value_or("");
}

struct BuildRequest {
    explicit BuildRequest(const Json& payload)
        : champion(text(payload, {"heroKey", "hero_key", "key", "championKey"})),
          role(ranked_build_role(text(payload, {"role", "lane"}))),
          region(ascii_lower(text(payload, {"region"}))),
          tier(ascii_lower(text(payload, {"tier"}))),
          enemy(text(payload, {"enemyHero", "enemyKey", "enemy_key", "enemy", "matchup_enemy"})),
          with_candidates(first_present_key(payload, {"includeCandidates", "include_candidates"}).as_bool() == true) {
        if (region.empty()) region = "kr";
        if (tier.empty()) tier = "emerald_plus";
    }

    backend::Query query() const {
        backend::Query query{{"role", std::string(role)},
                             {"region", region},
                             {"tier", tier},
                             {"source", "auto"},
                             {"build_only", "true"}};
        if (!enemy.empty()) query.emplace_back("enemy", enemy);
        if (with_candidates) query.emplace_back("include_candidates", "true");
        return query;
    }

    std::string champion;
    std::string_view role;
    std::string region, tier, enemy;
    bool with_candidates;

private:
    static std::string text(const Json& payload, Keys keys) {
        return std::string(json_trimmed_string(first_present_key(payload, keys)));
    }
};

const Json* extract_ranked_build_entry(const Json& answer) {
    for (const Json* entry : {&answer, &answer["entry"], &answer["data"], &answer["result"]})
        if (entry->contains("builds")) return entry;
    return nullptr;
}

Json failed(std::string_view error) { return Json::object({{"success", false}, {"error", error}}); }

Json fetch_ranked_build(backend::Service& service, const Scope& scope, const Json& payload) {
    const BuildRequest request(payload);
    if (request.champion.empty() || request.role.empty()) return failed("missing_hero_or_role");
    Json result = failed("ranked_build_not_found");
    const auto judge = [&](const backend::Attempt& attempt) -> std::optional<Result<Json>> {
        if (attempt.status != 0 && !attempt.is_successful()) return {};  // the next one may know
        const auto answer = attempt.json();
        if (!answer) {
            log::debug(target, "ranked build fetch failed", {{"url", attempt.url}, {"err", answer.error().text()}});
            result.set("lastError", answer.error().text());
        } else if (const Json* entry = extract_ranked_build_entry(*answer)) {
            return Json::object({{"success", true}, {"entry", *entry}});
        }
        return {};
    };
    const Json* base = payload.find("apiBase");
    auto found = service.ask(scope, {.endpoint = backend::endpoint::ranked_build,
                                     .parts = {request.champion},
                                     .query = request.query(),
                                     .limit = 4s,
                                     .local_limit = 1500ms,
                                     .token = backend::Token::none,
                                     .addresses = backend::Addresses::of_session,
                                     .first_base = std::string(text_of(base ? *base : payload["baseUrl"])),
                                     .redirects = 10,
                                     .insists = true,
                                     .judge = judge});
    if (!found && found.error().cause() == backend::not_offered) result.set("error", backend::not_offered);
    return found.value_or(result);
}

}

void add_ranked_build_commands(CommandRegistry& registry) {
    registry.add("ranked_get_build_by_hero", [](CommandCall& call) -> Result<Json> {
        return fetch_ranked_build(call.application.managed().get<backend::Service>(), call.scope, call["payload"]);
    });
}

}
