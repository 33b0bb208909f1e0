#include "services/companion/game_catalog.hpp"
#include "base/core/text.hpp"

namespace tarnivel::companion {

namespace {

Json rules_json(const std::vector<CompanionGameProcessRule>& rules) {
    Json list = Json::array();
    for (const auto& [name, role, priority] : rules)
        list.push(Json::object({{"processName", name}, {"role", role}, {"selectionPriority", priority}}));
    return list;
}

}

bool is_gameplay_process_rule(const CompanionGameProcessRule& rule) { return rule.role == "gameplay"; }

std::vector<std::string> collect_gameplay_process_names(std::span<const CompanionGameProcessRule> rules) {
    std::vector<std::string> names;
    for (const CompanionGameProcessRule& rule : rules)
        if (is_gameplay_process_rule(rule)) names.push_back(rule.process_name);
    return names;
}

std::optional<GameProcessMatch> GameCatalog::find(std::string_view process_name) const {
    const std::string_view name = trim(process_name);
    for (const GamePresenceProfile& game : presence_profiles)
        for (const CompanionGameProcessRule& rule : game.rules)
            if (ascii_equal(rule.process_name, name)) return GameProcessMatch{game, rule};
    return {};
}

std::vector<std::string> GameCatalog::watched_names() const {
    std::vector<std::string> names;
    for (const GamePresenceProfile& game : presence_profiles)
        for (const CompanionGameProcessRule& rule : game.rules) names.push_back(rule.process_name);
    return names;
}

Json GameCatalog::to_json() const {
    Json games = Json::array();
    for (const GameProfile& game : profiles)
        games.push(Json::object({{"schemaVersion", game_profile_schema},
                                 {"gameKey", game.game_key},
                                 {"displayName", game.display_name},
                                 {"family", game.family},
                                 {"sessionAliases", game.session_aliases},
                                 {"visualProfileId", game.visual_profile_id},
                                 {"processRules", rules_json(game.rules)}}));
    return Json::object({{"schemaVersion", game_catalog_schema},
                         {"source", source},
                         {"revision", revision},
                         {"processNames", process_names},
                         {"gameClientProcessNames", game_client_process_names},
                         {"profiles", std::move(games)},
                         {"updatedAtMs", updated_at_ms}});
}

SharedGameCatalog default_game_catalog(std::uint64_t now_ms) {
    static const GameProfile league{.game_key = "league_of_legends",
                                    .display_name = "League of Legends",
                                    .family = "moba",
                                    .session_aliases = {"league_of_legends", "league", "lol", "lol_aram", "lol_sr"},
                                    .visual_profile_id = "league_of_legends_visual_v1",
                                    .rules = {{"League of Legends.exe", "gameplay", 0},
                                              {"LeagueClientUx.exe", "client", 100},
                                              {"LeagueClientUxRender.exe", "client", 110},
                                              {"LeagueClient.exe", "launcher", 200},
                                              {"RiotClientServices.exe", "support", 300}}};
    GameCatalog catalog{.source = "builtin_product_default",
                        .revision = "multi_game_presence_v1",
                        .game_client_process_names = collect_gameplay_process_names(league.rules),
                        .profiles = {league},
                        .presence_profiles = {presence_profile_of(league)},
                        .updated_at_ms = now_ms};
    catalog.process_names = catalog.watched_names();
    return std::make_shared<const GameCatalog>(std::move(catalog));
}

GamePresenceProfile presence_profile_of(const GameProfile& profile) {
    return {profile.game_key, profile.display_name, true, profile.rules};
}

}
