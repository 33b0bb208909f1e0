/*
 * Reads loosely shaped draft documents and works out which champion stands in which role, who has
 * been picked and where each pick may play. Champions are found through champion_names and roles
 * through draft_role, so differently spelled documents end in the same form. visible_lineup starts
 * from the result of draft_lanes and lays the player's corrections over it. Nothing is kept
 * between calls.
 */
#include "services/rooms/share_room/draft_lanes.hpp"
#include <algorithm>
#include <set>
#include "base/core/numbers.hpp"
#include "services/rooms/share_room/public_values.hpp"

namespace tarnivel::rooms {

namespace {

// Also bounds how many role options are read for one champion, so that a long document can't make
// the result grow.
constexpr std::size_t players_in_draft = 5;

// All names that an entry has for its champion, the best known first
std::vector<std::string> champion_names(const Json& entry) {
    // The order matters: champion_of shows the first name that is left, and is_champion accepts
    // any of them. Empty texts and "0" count as no champion, so an id of 0 yields no name.
    std::vector<std::string> names;
    for (const Json* name : {&entry["championKey"], &entry["champion_key"], &entry["champion"]["key"], &entry["key"],
                             &entry["championName"], &entry["name"], &entry["championId"], &entry["champion_id"],
                             &entry["champion"]["id"]})
        if (std::string text = lenient_text(*name); !text.empty() && text != "0") names.push_back(std::move(text));
    return names;
}
std::string champion_of(const Json& entry) {
    auto names = champion_names(entry);
    return names.empty() ? "" : std::move(names.front());
}
bool is_champion(const Json& entry, std::string_view name) {
    // Comparing with each name lets a pick given by id match an entry that also has a key. ASCII
    // case and spaces around the searched name don't count.
    return std::ranges::any_of(champion_names(entry),
                               [&](const std::string& each) { return ascii_equal(each, trim(name)); });
}

std::string_view assigned_role(const Json& member) {
    return draft_role(first_present_key(member, {"assignedPosition", "assigned_position"}));
}

// A role with its probability in percent, above 0 and at most 100.
struct RoleOption {
    std::string_view role;
    double probability;

    // Sorts upwards, so the negated probability puts the likeliest first, and equal ones follow
    // the order of the roles. MID and TOP at 40 give (-40, 2) and (-40, 0): TOP comes first.
    auto order() const {
        constexpr std::string_view roles[] = {"TOP", "JUNGLE", "MID", "ADC", "SUPPORT"};
        return std::pair(-probability, std::ranges::find(roles, role) - roles);
    }
};

std::vector<RoleOption> role_options_of(const Json& entry) {
    std::vector<RoleOption> options;
    // Keeps the first usable option for a role and ignores later ones. An unknown role or a
    // probability that is unreadable, 0, negative or above 100 is dropped.
    const auto add = [&](const Json& name, const Json& value) {
        const std::string_view role = draft_role(name);
        const double probability = read_number(value).value_or(0);
        if (role.empty() || probability <= 0 || probability > 100) return;
        if (std::ranges::find(options, role, &RoleOption::role) == options.end())
            options.push_back({role, to_tenths(probability)});
    };
    // The options may be a list of records or an object such as {"MID": 62.5}. The first loop is
    // for the list, the second for the object.
    const Json& told = first_present_key(entry, {"roleOptions", "role_options", "positionOptions", "position_options"});
    for (const Json& option : first_items(told, players_in_draft))
        add(first_present_key(option, {"role", "position", "lane"}), option["probability"]);
    // Counts rejected members too, so the limit is on what is read and not on what is kept.
    for (std::size_t looked_at = 0; const auto& [role, probability] : told.members())
        if (looked_at++ < players_in_draft) add(role, probability);
    std::ranges::stable_sort(options, {}, &RoleOption::order);
    return options;
}

}

Json draft_lanes(const Json& match_context, const DraftSide& side) {
    Json lanes = Json::object();
    for (const Json& entry : match_context["teams"][side.name].items())
        if (const std::string_view role = draft_role(entry["role"]); !role.empty())
            set_present(lanes, role, champion_of(entry));
    // Fills only roles that the match context has left open. As lanes grows during the loop, the
    // first member with a given role keeps it.
    for (const Json& member : side.team.items())
        if (const std::string_view role = assigned_role(member); !role.empty() && !lanes.contains(role))
            set_present(lanes, role, champion_of(member));
    return lanes;
}

Json draft_lanes_by_cell(const Json& team, const std::map<std::int64_t, std::string>& champions) {
    Json lanes = Json::object();
    for (const Json& member : team.items()) {
        // The cell id links a member to the given champions. A member without a readable id gets
        // end(), so the one check below covers both a missing id and an unknown one.
        const auto cell = json_i64_or_text(member["cellId"]);
        const auto champion = cell ? champions.find(*cell) : champions.end();
        const std::string_view role = assigned_role(member);
        if (champion != champions.end() && !role.empty()) lanes.set(role, champion->second);
    }
    return lanes;
}

VisibleLineup visible_lineup(const Json& match_context, const DraftSide& side, const Json& lane_correction) {
    VisibleLineup lineup{.lanes = draft_lanes(match_context, side)};
    // The picks don't depend on roles: a champion without a known lane is still listed here.
    for (const Json& member : first_items(side.team, players_in_draft))
        if (const std::string champion = champion_of(member); !champion.empty()) lineup.picks.push(champion);
    // Corrections are applied one after another, each to the lanes that the one before has left.
    for (const auto& [name, champion] : lane_correction[side.corrections].members()) {
        const std::string_view role = draft_role(name);
        const std::string text = lenient_text(champion);
        const auto is_meant = [&](const Json& member) { return is_champion(member, text); };
        // A correction counts only while somebody in the team has that champion, under any of its
        // names. One for a champion that has since been swapped away is passed over.
        if (role.empty() || text.empty() || std::ranges::none_of(side.team.items(), is_meant)) continue;
        // Builds the lanes anew without the champion's former one, so that he doesn't stand in
        // two. With {TOP: Garen, MID: Ahri} and MID corrected to Garen, TOP is dropped and MID
        // becomes Garen; Ahri has no lane unless another correction gives her one.
        Json others = Json::object();
        for (const auto& [lane, there] : lineup.lanes.members())
            if (there != champion) others.set(lane, there);
        others.set(role, champion);
        lineup.lanes = std::move(others);
    }
    return lineup;
}

Json draft_role_options(const Json& match_context, const DraftSide& side, const std::vector<std::string>& picks) {
    // Stays null until the first champion is pushed, so the result is null and not an empty array
    // when there is nothing to show.
    Json heroes;
    std::set<std::string> seen;
    for (const Json& entry : first_items(match_context["teams"][side.name], players_in_draft)) {
        const std::string hero = champion_of(entry);
        const bool is_visible =
            std::ranges::any_of(picks, [&](const std::string& pick) { return is_champion(entry, pick); });
        // Visibility is tested first, so a hidden entry doesn't use up the name for a visible one
        // after it.
        if (!is_visible || !seen.insert(to_lower(hero)).second) continue;
        Json positions;
        for (const RoleOption& option : role_options_of(entry))
            positions.push(Json::object({{"role", option.role}, {"probability", option.probability}}));
        // A champion without a usable role option is left out altogether.
        if (!positions.is_null()) heroes.push(Json::object({{"hero", hero}, {"positions", std::move(positions)}}));
    }
    return heroes;
}

}
