/*
 * Finds the address of an item's or rune's picture by its id. resolve_game_icon has read_icons
 * fetch the client's lists of one kind, keeps the ready answers by id, and serves later requests
 * from them. What is kept belongs to one client connection and is dropped when another comes.
 */
#include "services/overlays/assets/client_icons.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/core/urls.hpp"
#include "services/lcu/client_http.hpp"
#include "services/overlays/assets/asset_protocol.hpp"

namespace tarnivel::overlays {

namespace {

struct IconList {
    std::string_view kind, document, member;  // without a member, the document is the list
};
// A kind may have several documents; read_icons puts them into one map, as here for runes.
constexpr IconList icon_lists[] = {{"item", "/lol-game-data/assets/v1/items.json", ""},
                                   {"rune", "/lol-game-data/assets/v1/perks.json", ""},
                                   {"rune", "/lol-game-data/assets/v1/perkstyles.json", "styles"}};

std::string icon_url(std::string_view path) {
    // The path must begin with a slash, which read_icons checks. "/a/b c.png" becomes
    // "lcu/a/b%20c.png" before the host is added.
    std::string address = "lcu";
    for (const std::string_view part : split(path.substr(1), '/')) address += "/" + encode_segment(part);
    return overlay_asset_url(address);
}

// By their ids
Result<std::map<std::int64_t, Json>> read_icons(const Scope& scope, HttpClient& http,
                                                const bridge::LcuConnection& client, std::string_view kind) {
    std::map<std::int64_t, Json> icons;
    for (const IconList& list : icon_lists) {
        if (list.kind != kind) continue;
        // One document that can't be read fails the whole kind, so half a list is never kept.
        const Json document = TRY(lcu::lcu_get_json(scope, http, client, list.document));
        const Json& entries = list.member.empty() ? document : document[list.member];
        for (const Json& entry : entries.items()) {
            const auto id = entry["id"].as_i64();
            const std::string_view path = text_of(entry["iconPath"]);
            // Entries without an id or a usable path are passed over. Of two with the same id, the
            // first stays.
            if (id && path.starts_with('/'))
                icons.try_emplace(*id, Json::object({{"success", true}, {"localUrl", icon_url(path)}}));
        }
    }
    return icons;
}

}

Result<Json> ClientIcons::resolve_game_icon(const Scope& scope, HttpClient& http,
                                            const std::optional<bridge::LcuConnection>& client, const Json& request) {
    const std::string_view kind = text_of(request["kind"]);
    const auto id = request["id"].as_i64();
    const bool is_known = std::ranges::find(icon_lists, kind, &IconList::kind) != std::end(icon_lists);
    // Unknown kinds stop here, so they neither reach the client nor get an entry in icons_.
    if (client && id && is_known) {
        // Held while the list is read, so requests that come meanwhile wait and then find it
        // there.
        const auto turn = TRY(turn_.acquire(scope));
        if (client_ != client) icons_.clear();
        client_ = client;
        auto icons = icons_.find(kind);
        // If the reading fails, TRY returns before anything is stored, and the next request tries
        // again.
        if (icons == icons_.end()) icons = icons_.emplace(kind, TRY(read_icons(scope, http, *client, kind))).first;
        if (const auto icon = icons->second.find(*id); icon != icons->second.end()) return icon->second;
    }
    return Json::object({{"success", false}, {"localUrl", ""}});
}

}
