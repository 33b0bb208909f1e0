/*
 * Builds the addresses of champion and player pictures without loading any. A champion given by id
 * goes straight to resolve_champion_display_by_id; one given by names goes through find_champion,
 * which asks the bridge state first and the built-in catalog second. The catalog is indexed by
 * simplified names, so different spellings meet in one entry. Answers carry a local address,
 * served through the client, and remote ones for when that fails.
 */
#include "services/overlays/assets/picture_addresses.hpp"
#include <unordered_map>
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "base/core/text.hpp"
#include "base/core/urls.hpp"
#include "services/bridge/champion_catalog.hpp"
#include "services/overlays/assets/asset_protocol.hpp"

namespace tarnivel::overlays {

namespace {

constexpr std::string_view game_data_host = "https://ddragon.leagueoflegends.com";
constexpr std::string_view community_host = "https://raw.communitydragon.org";
constexpr std::string_view community_assets = "/latest/plugins/rcp-be-lol-game-data/global/default/v1";

// "Kai'Sa" is "kaisa".
std::string champion_lookup_key(std::string_view name) {
    // Case, spaces and signs are dropped, so "Nunu & Willump" becomes "nunuwillump". A name made
    // of signs alone gives an empty key, which the index never holds.
    std::string key;
    for (const char32_t character : characters(to_lower(trim(name))))
        if (is_letter_or_digit(character)) append_character(key, character);
    return key;
}

struct NamedChampion {
    std::optional<std::int64_t> id;
    std::string key;
};
using StaticChampionIndex = std::unordered_map<std::string, NamedChampion>;

// Champions that share a name: the first one has it.
StaticChampionIndex load_static_champion_catalog() {
    StaticChampionIndex index;
    const Json catalog = json_resource("catalog/champions.json");
    for (const auto& [name, entry] : catalog.members()) {
        const Json& champion = entry["champion"];
        const auto key = champion["key"].as_text();
        // Without a key there is no remote address to build, so such an entry is left out. A
        // missing id is allowed.
        if (!key) continue;
        const auto id = json_i64_or_text(champion["id"]);
        const std::string id_text = id ? std::to_string(*id) : "";
        // Each champion is entered under its key, the member's name up to the first "_", its
        // names, its alias and its id as digits. The id lets resolve_champion_display_by_id search
        // the same index with a number turned into text.
        for (const std::string_view known :
             {*key, std::string_view(name).substr(0, name.find('_')), text_of(champion["name_cn"]),
              text_of(champion["name_en"]), text_of(champion["alias"]), std::string_view(id_text)})
            if (std::string lookup = champion_lookup_key(known); !lookup.empty())
                index.try_emplace(std::move(lookup), NamedChampion{id, std::string(*key)});
    }
    return index;
}

std::optional<NamedChampion> find_in_static_catalog(std::string_view name) {
    // Read on first use and then kept; the language makes sure that only one thread fills it.
    static const StaticChampionIndex index = load_static_champion_catalog();
    const auto found = index.find(champion_lookup_key(name));
    return found == index.end() ? std::nullopt : std::optional(found->second);
}

std::optional<NamedChampion> find_champion(const bridge::BridgeState& state,
                                           const std::vector<std::string_view>& names) {
    // All names are tried with the state before any is tried with the catalog, so a second name
    // that the state knows beats a first one that only the catalog knows.
    for (const std::string_view name : names)
        if (const auto id = bridge::champion_id_for_key(state, name))
            if (const auto entry = bridge::champion_entry_for_id(state, static_cast<std::int64_t>(*id)))
                return NamedChampion{static_cast<std::int64_t>(*id), entry->key};
    for (const std::string_view name : names)
        if (auto known = find_in_static_catalog(name)) return known;
    return {};
}

// This host names its pictures by champion key, the community host by numeric id, which is why
// both are carried along.
std::string game_data_url(std::string_view champion_key) {
    return fmt::format("{}/cdn/15.1.1/img/champion/{}.png", game_data_host, encode_segment(champion_key));
}

std::string community_url(std::int64_t champion_id) {
    return fmt::format("{}{}/champion-icons/{}.png", community_host, community_assets, champion_id);
}

Json resolve_champion_display_by_id(const bridge::BridgeState& state, std::int64_t id) {
    Json display = Json::object({{"success", true},
                                 {"source", "lcu"},
                                 {"localUrl", champion_icon_overlay_url(id)},
                                 {"remoteUrl", community_url(id)}});
    // A champion that the state doesn't know may still be in the catalog. Then the picture by key
    // becomes the main remote address and the one by id moves to "cdragonUrl". If the catalog
    // lacks it too, the address by id stays, and `success` remains true.
    if (bridge::champion_entry_for_id(state, id)) return display;
    if (const auto known = find_in_static_catalog(std::to_string(id))) {
        display.set("remoteUrl", game_data_url(known->key));
        display.set("cdragonUrl", community_url(id));
        display.set("championId", id);
    }
    return display;
}

// As json_i64_or_text, but a text with white space is none.
std::optional<std::int64_t> json_i64_or(const Json& value) {
    const auto text = value.as_text();
    return text ? parse_i64(*text) : value.as_i64();
}

Json no_champion() { return Json::object({{"success", false}, {"localUrl", nullptr}, {"remoteUrl", nullptr}}); }

// The result is a view into the request, which must outlive it.
std::string_view name_in(const Json& request, Keys keys) {
    const Json* name = first_member(request, keys);
    return name ? trim(text_of(*name)) : "";
}

std::vector<std::string_view> usable_names(std::string_view key, std::string_view name) {
    std::vector<std::string_view> names;
    for (const std::string_view candidate : {key, name})
        if (!candidate.empty() && !ascii_equal(candidate, "None") && !ascii_equal(candidate, "Unknown") &&
            (names.empty() || names.front() != candidate))
            names.push_back(candidate);
    return names;
}

}

Json resolve_champion_display(const bridge::BridgeState& state, const Json& request) {
    if (!request.is_object()) {
        // A request that is no object is taken as the id itself, a number or its digits. Zero and
        // negative ids count as none.
        const auto id = positive(json_i64_or(request));
        return id ? resolve_champion_display_by_id(state, *id) : no_champion();
    }
    const std::string_view hero_key = name_in(request, {"heroKey", "key"});
    const Json* given_id = first_member(request, {"championId", "champion_id", "id"});
    const auto id = given_id ? positive(json_i64_or_text(*given_id)) : std::nullopt;
    // An id counts only when no key is given, but it does win over a name: an id with "heroName"
    // ends here, while with "heroKey" the names decide.
    if (hero_key.empty() && id) return resolve_champion_display_by_id(state, *id);

    const auto names = usable_names(hero_key, name_in(request, {"heroName", "name"}));
    if (names.empty()) return no_champion();
    const auto found = find_champion(state, names);
    // 0 stands for an id that isn't known. The local and community addresses, which need one, are
    // then left empty.
    const std::int64_t found_id = found ? positive(found->id).value_or(0) : 0;
    // An unknown champion still succeeds: its first name is used as if it were the key, and
    // loading shows whether a picture is there.
    return Json::object({{"success", true},
                         {"source", found_id ? "lcu" : "remote"},
                         {"localUrl", found_id ? champion_icon_overlay_url(found_id) : ""},
                         {"remoteUrl", game_data_url(found ? std::string_view(found->key) : names.front())},
                         {"cdragonUrl", found_id ? community_url(found_id) : ""},
                         {"championId", found_id}});
}

Json resolve_profile_icon(const Json& request) {
    const Json* given = first_member(request, {"profileIconId", "profile_icon_id", "id"});
    // Any positive id succeeds, since no list of icons is consulted.
    const auto id = given ? positive(json_i64_or_text(*given)) : std::nullopt;
    if (!id) return Json::object({{"success", false}, {"localUrl", ""}, {"remoteUrl", ""}});
    return Json::object(
        {{"success", true},
         {"source", "lcu"},
         {"profileIconId", *id},
         {"localUrl", profile_icon_overlay_url(*id)},
         {"remoteUrl", fmt::format("{}{}/profile-icons/{}.jpg", community_host, community_assets, *id)}});
}

}
