/*
 * Joins player, match, line-up, role, language and a fixed opening config into one JSON text that
 * serves as the session's name. The checks come first, so a match that is only half known gets no
 * name instead of a passing one.
 */
#include "coach/backend/mainline_session.hpp"
#include "base/game/lane_champions.hpp"
#include "base/game/patch_version.hpp"
#include "coach/context/lane_authority.hpp"
#include "coach/context/user_role.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/draft/draft_runtimes.hpp"
#include "services/settings/client_locale.hpp"

namespace tarnivel::coach {

std::optional<std::string> mainline_session_auth(const CoachServices& services, const Json& client_context) {
    // Part of the name, so another value here gives the same match another name.
    constexpr const char* opening_config = "flash-thinking-match-setup-v2";
    if (!has_lane_authority(client_context)) return {};
    const Json player = bridge::current_summoner(services.bridge)["puuid"];
    const std::int64_t game_id = bridge::current_game_id(services.bridge).value_or(0);
    // A missing game id has become 0 above and is refused here.
    if (player.as_text().value_or("").empty() || game_id <= 0) return {};
    // A role that can't be resolved goes in as empty text, so the name changes once it is known.
    return Json::object({{"account", services.settings.read_setting_value("authSession")["user"]},
                         {"ally", role_keyed_champions(client_context["myLaneAssignments"])},
                         {"enemy", role_keyed_champions(client_context["enemyLaneAssignments"])},
                         {"game", game_id},
                         {"locale", settings::client_locale_from_settings(services.settings)},
                         {"openingConfig", opening_config},
                         {"player", player},
                         {"role", resolve_user_role(client_context, services.bridge).value_or("")}})
        .to_text();
}

}
