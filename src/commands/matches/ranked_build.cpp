#include "commands/matches/ranked_build.hpp"
#include <algorithm>
#include "base/core/log.hpp"
#include "base/core/text.hpp"
#include "base/core/urls.hpp"
#include "base/game/match_fields.hpp"
#include "services/lcu/client_link.hpp"
#include "services/settings/release_channel.hpp"

namespace tarnivel::commands {

namespace {

constexpr log::Target target{"tarnivel_app_lib::commands::ranked"};

struct Spelling {
    std::string_view text, role;
};
constexpr Spelling role_spellings[] = {
    {"TOP", "TOP"},       {"BARON", "TOP"},     {"TOPLANE", "TOP"},     {"JG", "JUNGLE"},
    {"JGL", "JUNGLE"},    {"JUNGLE", "JUNGLE"}, {"MID", "MID"},         {"MIDDLE", "MID"},
    {"MIDLANE", "MID"},   {"ADC", "ADC"},       {"BOT", "ADC"},         {"BOTTOM", "ADC"},
    {"DUO_CARRY", "ADC"}, {"SUP", "SUPPORT"},   {"SUPPORT", "SUPPORT"}, {"UTILITY", "SUPPORT"},
};

std::string_view ranked_build_role(std::string_view text) {
    const auto* const found = std::ranges::find(role_spellings, ascii_upper(trim(text)), &Spelling::text);
    return found == std::end(role_spellings) ? "" : found->role;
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

    std::string address(std::string_view base) const {
        std::string address =
            url(base, {"api", "champions", "ranked", "by-hero", champion},
                {{"role", role}, {"region", region}, {"tier", tier}, {"source", "auto"}, {"build_only", "true"}});
        if (!enemy.empty()) address += "&enemy=" + encode_segment(enemy);
        if (with_candidates) address += "&include_candidates=true";
        return address;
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

// A server on this machine answers soon or not at all.
Duration patience(std::string_view base) {
    for (const char* local : {"http://127.0.0.1:", "http://localhost:", "https://127.0.0.1:", "https://localhost:"})
        if (base.starts_with(local)) return 1500ms;
    return 4s;
}

const Json* extract_ranked_build_entry(const Json& answer) {
    for (const Json* entry : {&answer, &answer["entry"], &answer["data"], &answer["result"]})
        if (entry->contains("builds")) return entry;
    return nullptr;
}

Result<Json> ask(const Scope& scope, HttpClient& http, std::string address, Duration total) {
    const auto response =
        TRY(http.send(scope, {.url = std::move(address), .limits = {.total = total}, .redirects = 10}));
    if (!response.ok()) return Json();  // the next server may know
    return parse_json(response.body);
}

Json failed(std::string_view error) { return Json::object({{"success", false}, {"error", error}}); }

Json fetch_ranked_build(const lcu::ClientLink& link, const Scope& scope, const Json& payload) {
    const BuildRequest request(payload);
    if (request.champion.empty() || request.role.empty()) return failed("missing_hero_or_role");
    Json result = failed("ranked_build_not_found");
    for (const std::string& base : settings::candidate_api_bases(payload, link.settings)) {
        const std::string address = request.address(settings::trim_base_url(base));
        const auto answer = ask(scope, *link.http, address, patience(base));
        if (!answer) {
            log::debug(target, "ranked build fetch failed", {{"url", address}, {"err", answer.error().text()}});
            result.set("lastError", answer.error().text());
        } else if (const Json* entry = extract_ranked_build_entry(*answer)) {
            return Json::object({{"success", true}, {"entry", *entry}});
        }
    }
    return result;
}

}

void add_ranked_build_commands(CommandRegistry& registry) {
    registry.add("ranked_get_build_by_hero", [](CommandCall& call) -> Result<Json> {
        return fetch_ranked_build(call.application.managed().get<lcu::ClientLink>(), call.scope, call["payload"]);
    });
}

}
