/*
 * Tells the player when an opponent has bought something that matters, by comparing each
 * opponent's items with those of the tick before. The first sight of an opponent just sets what to
 * compare with, so it gives no notice. Each notice is also kept in active until it expires or the
 * opponents can't be followed, and equipment_notice_is_current looks it up there.
 */
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "coach/notices/match_notices.hpp"
#include "coach/reminders/rules/item_catalogue.hpp"

namespace tarnivel::coach {

namespace {

struct Purchase {
    std::uint64_t item = 0, count = 0;
    std::string_view kind;
};

Json notice_of(const Purchase& bought, const OpponentItems& by, std::string event_key, const TickView& tick) {
    constexpr std::size_t longest_name = 40;
    constexpr std::uint64_t holds_ms = 15'000, shown_ms = 5000;
    const std::string_view name = item_display_name(bought.item, false).value_or("");
    // Where the catalogue has no name, or one of more than 40 characters, a general phrase takes
    // its place, so itemName is never blank.
    const bool can_be_said = !name.empty() && count_characters(name) <= longest_name;
    return Json::object({{"schemaVersion", "equipment_notice_v1"},
                         {"gameId", tick.game_key},
                         {"role", match_role_label(tick.role)},
                         {"eventKey", std::move(event_key)},
                         {"targetChampion", by.champion},
                         {"targetRole", by.lane},
                         {"itemId", bought.item},
                         {"itemName", can_be_said ? name : "一件关键装备"},
                         {"itemCount", bought.count},
                         {"kind", bought.kind},
                         {"observedAtMs", tick.now_ms},
                         {"observedGameTime", tick.match.game_time.value_or(0)},
                         {"expiresAtMs", tick.now_ms + holds_ms},
                         {"displayExpiresAtMs", tick.now_ms + shown_ms},
                         {"sourceVersion", item_catalogue_version()},
                         {"grantsActionPermission", false}});
}

// What is worth telling of what he has now and hadn't before
std::vector<Purchase> purchases(const OpponentItems& opponent, const ItemCounts& before, std::string_view own_role) {
    std::vector<Purchase> found;
    for (const auto& [item, count] : opponent.items) {
        const auto had = before.find(item);
        const std::uint64_t had_count = had == before.end() ? 0 : had->second;
        // As many or fewer is no purchase. One copy before and three now gives a count of 2.
        if (count <= had_count) continue;
        // Key items are told whoever buys them, other announced ones just for the opponent in the
        // player's own lane.
        if (is_key_item(item))
            found.push_back({item, count - had_count, "key_item"});
        else if (opponent.lane == own_role && is_announced_item(item))
            found.push_back({item, count - had_count, "completed_item"});
    }
    return found;
}

}

std::vector<Json> evaluate_equipment_notice(EquipmentNoticeState& state, const TickView& tick) {
    constexpr double clock_slack = 1;
    if (!opponents_can_be_followed(tick)) {
        // Dropped so that what is bought meanwhile isn't told later as if it were new. The
        // announced keys stay, as the match may go on.
        state.inventories.clear();
        state.active.clear();
        return {};
    }
    const double game_time = *tick.match.game_time;
    const bool went_back = state.last_game_time && *state.last_game_time > game_time + clock_slack;
    // A clock that goes back by more than a second is treated like another match: announced is
    // emptied with the rest.
    if (state.game_id != tick.game_key || went_back) state = {.game_id = std::string(tick.game_key)};
    state.role = match_role_label(tick.role);
    state.last_game_time = game_time;
    drop_expired_notices(state.active, tick.now_ms);

    // Whoever can't be seen now begins anew: what he has by then is no purchase.
    const auto before = std::exchange(state.inventories, {});
    const auto opponents = opponents_with_items(tick.match);
    if (!opponents) return {};
    std::vector<Json> notices;
    for (const OpponentItems& opponent : *opponents) {
        if (const auto had = before.find(opponent.champion); had != before.end())
            for (const Purchase& bought : purchases(opponent, had->second, state.role)) {
                std::string key = fmt::format("item-purchase:{}:{}", opponent.champion, bought.item);
                // The key leaves out the count, so a second copy of an item, or one sold and
                // bought again, isn't told anew in the same match.
                if (!state.announced.insert(key).second) continue;
                notices.push_back(notice_of(bought, opponent, key, tick));
                state.active.insert_or_assign(std::move(key), notices.back());
            }
        state.inventories.emplace(opponent.champion, opponent.items);
    }
    return notices;
}

bool equipment_notice_is_current(const EquipmentNoticeState& state, const Json& notice, std::uint64_t now_ms) {
    return notice["gameId"].as_text() == state.game_id && notice["role"].as_text() == state.role &&
           is_active_notice(state.active, notice, now_ms);
}

}
