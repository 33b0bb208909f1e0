/*
 * Keeps the Flash timers of one match by slot, and finds, clears or shifts them on request. On a
 * tick, begin_flash_tick settles which match and line-up the state belongs to and stamps
 * observed_at_ms; observe_flash_match then takes the game's time and counts the wall-clock
 * expiries from that stamp, so the order matters. Clearing and adjusting find their timer through
 * find_active_flash_timer and refuse once the last tick is too long ago. Nothing here locks, so
 * whoever shares the state must hold a lock around each call.
 */
#include "coach/voice/flash/flash_timer_state.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/game/live_snapshot.hpp"

namespace tarnivel::coach {

namespace {

// A timer without expiresAtMs counts as run out, and so does one that expires at this very moment.
bool is_running(const Json& timer, std::uint64_t now_ms) { return timer["expiresAtMs"].as_u64().value_or(0) > now_ms; }

}

void FlashTimerState::begin_flash_tick(std::string_view game, const Json& enemies, std::uint64_t now_ms) {
    const bool is_new_game = game != game_id;
    // A changed line-up within the same match costs the runes but not the timers, since the runes
    // were matched to champions by role.
    if (is_new_game || !flash_roster_matches(roster, enemies)) rune_references.clear();
    if (is_new_game) {
        timers.clear();
        game_id = game;
        told.reset();
        game_time.reset();
    }
    roster = enemies;
    observed_at_ms = now_ms;
    // While the game's clock is known, a timer with a game time is left to observe_flash_match: in
    // a pause its wall-clock expiry may pass although Flash isn't back. game_time is still that of
    // the tick before.
    std::erase_if(timers, [&](const auto& entry) {
        const Json& timer = entry.second;
        return !(game_time && timer["expiresAtGameTime"].is_number()) && !is_running(timer, now_ms);
    });
}

void FlashTimerState::observe_flash_match(const LiveMatch& match) {
    told = match.document;
    game_time = match.game_time;
    // Without the game's time, the expiries in milliseconds stand as they were last computed.
    if (!game_time) return;
    std::erase_if(timers, [&](const auto& entry) {
        const auto expires = entry.second["expiresAtGameTime"].as_f64();
        return expires && *expires <= *game_time;
    });
    // The wall clock follows the game's: an expiry at 900 s, a game time of 840 s and a tick at
    // 1,000,000 ms give 1,060,000 ms. While the game stands still, each tick moves this on.
    for (auto& [slot, timer] : timers)
        if (const auto expires = timer["expiresAtGameTime"].as_f64())
            timer.set("expiresAtMs", observed_at_ms + whole_ms(*expires - *game_time));
}

// New references replace the old ones as a whole. True means that match and line-up fitted, even
// when no entry was usable.
bool FlashTimerState::store_flash_rune_references(std::string_view game, const Json& enemies, const Json& document) {
    if (game != game_id || !flash_roster_matches(roster, enemies)) return false;
    rune_references.clear();
    for (const Json& entry : document["references"].items().first(std::min(document["references"].size(), team_size))) {
        const std::string_view label = text_of(entry["role"]);
        if (!is_match_role_label(label)) continue;
        const MatchRole role = match_role_from_text(label);
        // Runes listed for a champion whom the roster doesn't have in this role would shorten the
        // wrong enemy's timer.
        if (flash_champion_key(text_of(entry["champion"])) != flash_champion_key(roster_champion(roster, role)))
            continue;
        if (auto reference = read_rune_reference(entry)) rune_references[role] = *std::move(reference);
    }
    return true;
}

// The pointer leads into rune_references and holds until that map is cleared or refilled.
const FlashRuneReference* FlashTimerState::reference_for_role(MatchRole role) const {
    const auto found = rune_references.find(role);
    return found == rune_references.end() ? nullptr : &found->second;
}

bool FlashTimerState::is_fresh(std::uint64_t now_ms) const {
    constexpr std::uint64_t longest_silence = 3000;
    return !game_id.empty() && ms_since(observed_at_ms, now_ms) <= longest_silence;
}

Json FlashTimerState::flash_timer_snapshot(std::uint64_t now_ms) const {
    Json::Items shown;
    // Once the ticks have stopped the list stays empty, though the game's id is still given.
    if (is_fresh(now_ms))
        for (const auto& [slot, timer] : timers)
            if (is_running(timer, now_ms)) shown.emplace_back(timer).set("observedAtMs", observed_at_ms);
    std::ranges::stable_sort(shown, {}, [](const Json& timer) { return timer["expiresAtMs"].as_u64(); });
    return Json::object({{"gameId", game_id}, {"timers", std::move(shown)}, {"observedAtMs", observed_at_ms}});
}

// With a champion, role and champion together are tried first, then the champion alone, so a wrong
// role still finds his timer. Without one, the role's own slot goes before timers that merely
// carry the role.
std::string FlashTimerState::find_active_flash_timer(std::string_view role_text, std::string_view champion,
                                                     std::uint64_t now_ms) const {
    const MatchRole role = match_role_from_text(role_text);
    const std::string key = is_truthy_text(champion) ? flash_champion_key(champion) : "";
    const auto runs_at = [&](const std::string& slot) {
        const auto found = timers.find(slot);
        return found != timers.end() && is_running(found->second, now_ms);
    };
    const auto has_role = [&](const Json& timer) { return text_of(timer["role"]) == match_role_label(role); };
    const auto has_champion = [&](const Json& timer) { return flash_champion_key(text_of(timer["champion"])) == key; };
    const auto running = [&](const auto& fits) {
        std::vector<std::string> slots;
        for (const auto& [slot, timer] : timers)
            if (is_running(timer, now_ms) && fits(timer)) slots.push_back(slot);
        return slots;
    };
    // Two timers that fit are no better than none, as a guess could change the wrong enemy's.
    const auto only = [](const std::vector<std::string>& slots) { return slots.size() == 1 ? slots.front() : ""; };

    if (key.empty()) {
        if (role == MatchRole::unknown) return {};
        const std::string slot(match_role_label(role));
        return runs_at(slot) ? slot : only(running(has_role));
    }
    if (role != MatchRole::unknown)
        if (const auto slots = running([&](const Json& timer) { return has_role(timer) && has_champion(timer); });
            !slots.empty())
            return slots.front();
    const std::string slot = "CHAMP:" + key;
    return runs_at(slot) ? slot : only(running(has_champion));
}

Json FlashTimerState::clear_flash_timer(std::string_view role, std::string_view champion, std::uint64_t now_ms) {
    // A fresh state answers "handled" even when no timer was found; "cleared" tells the two apart.
    const bool is_handled = is_fresh(now_ms);
    const bool is_cleared = is_handled && timers.erase(find_active_flash_timer(role, champion, now_ms)) > 0;
    return Json::object({{"handled", is_handled}, {"cleared", is_cleared}});
}

Json FlashTimerState::adjust_flash_timer(std::string_view role, std::string_view champion, std::int64_t seconds,
                                         std::uint64_t now_ms) {
    const auto found =
        is_fresh(now_ms) && seconds != 0 ? timers.find(find_active_flash_timer(role, champion, now_ms)) : timers.end();
    if (found == timers.end()) return Json::object({{"handled", false}, {"adjusted", false}});
    shift(found->second, seconds, now_ms);
    return Json::object({{"handled", true}, {"adjusted", true}, {"timer", found->second}});
}

// Never to less than a second, nor beyond the whole cooldown
void FlashTimerState::shift(Json& timer, std::int64_t seconds, std::uint64_t now_ms) const {
    constexpr std::int64_t most = 60;
    constexpr std::uint64_t usual_cooldown = 300;
    const std::uint64_t known = timer["cooldownSeconds"].as_u64().value_or(0);
    const auto cooldown = static_cast<double>(known > 0 ? known : usual_cooldown);
    const auto by = static_cast<double>(std::clamp(seconds, -most, most));

    const auto expires = game_time ? timer["expiresAtGameTime"].as_f64() : std::nullopt;
    const double left = expires
                            ? *expires - *game_time
                            : static_cast<double>(ms_since(now_ms, timer["expiresAtMs"].as_u64().value_or(0))) / 1000;
    const double before = std::clamp(left, 0.0, cooldown);
    // With 40 s left, a request for -90 counts as -60 and ends at 1 s. With 290 s of 300 left, +30
    // ends at 300.
    const double after = std::min(cooldown, std::max(1.0, before + by));
    if (expires) {
        // The time of the report moves along, to stay one cooldown before the expiry: at 600 s
        // with 200 of 300 s left, they become 500 and 800. It stops at the start of the game.
        timer.set("expiresAtGameTime", *game_time + after);
        if (timer["reportedGameTime"].is_number())
            timer.set("reportedGameTime", std::max(0.0, *game_time + after - cooldown));
    }
    const std::uint64_t expires_ms = now_ms + static_cast<std::uint64_t>(rounded_i64(after * 1000));
    timer.set("expiresAtMs", expires_ms);
    if (timer["reportedAtMs"].is_number())
        timer.set("reportedAtMs", ms_since(static_cast<std::uint64_t>(cooldown) * 1000, expires_ms));
    // Adds up what the timer really moved, not what was asked: from 40 s to 1 s is -39.
    timer.set("adjustedSeconds",
              saturating_add(timer["adjustedSeconds"].as_i64().value_or(0), rounded_i64(after - before)));
}

}
