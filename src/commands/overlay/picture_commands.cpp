/*
 * Resolves champion, profile and game icons for pages and looks after the local cache of remote
 * images. Most handlers pass the payload or the address straight to the overlay services; two
 * share an object that lives as long as the registered handler.
 */
#include "commands/overlay/picture_commands.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/overlays/assets/client_icons.hpp"
#include "services/overlays/assets/picture_addresses.hpp"
#include "services/overlays/assets/picture_cache.hpp"

namespace tarnivel::commands {

void add_picture_commands(CommandRegistry& registry, const bridge::BridgeState& state) {
    registry.add("assets_resolve_champion_icon", [&state](CommandCall& call) -> Result<Json> {
        return overlays::resolve_champion_display(state, call["payload"]);
    });
    registry.add("assets_resolve_profile_icon",
                 [](CommandCall& call) -> Result<Json> { return overlays::resolve_profile_icon(call["payload"]); });

    // Created once here and captured by the handler, so all calls use the same instance. The
    // client connection is looked up anew at each call.
    const auto icons = std::make_shared<overlays::ClientIcons>();
    registry.add("assets_resolve_game_icon", [icons, &state](CommandCall& call) {
        return icons->resolve_game_icon(call.scope, call.application.managed().get<HttpClient>(),
                                        bridge::current_lcu_connection(state), call["payload"]);
    });

    // Used just for fetching into the cache; lookup, statistics and clearing are free functions
    // and work without this object.
    const auto cache = std::make_shared<overlays::PictureCache>();
    registry.add("assets_cache_remote_image", [cache](CommandCall& call) {
        return cache->cache_remote_image(call.scope, call.application.managed().get<HttpClient>(), call.text("url"));
    });
    registry.add("assets_resolve_cached_remote_image",
                 [](CommandCall& call) { return overlays::resolve_cached_remote_image(call.text("url")); });
    registry.add("assets_get_remote_image_cache_stats", [](CommandCall&) -> Result<Json> {
        Json stats = TRY(overlays::remote_image_cache_stats());
        // Added only when the statistics could be read; a failure leaves by the TRY above as an
        // error.
        stats.set("success", true);
        return stats;
    });
    registry.add("assets_clear_remote_image_cache", [](CommandCall&) { return overlays::clear_remote_image_cache(); });
}

}
