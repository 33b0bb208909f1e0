/*
 * Turns a line or a click into a running timer for one enemy's Flash. A line is resolved to a role
 * and goes to record_line, a click names a champion or a role and goes to record_flash_click; both
 * end in start_timer, which estimates the cooldown and stores the timer under its slot key. The
 * methods are const but write to the shared timer state through a reference, so the caller has to
 * hold its lock, as change_flash_timers does. In the answers, "handled" says that the report was
 * dealt with here and "recorded" that a new timer was started.
 */
#include "coach/voice/flash/flash_reports.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/native_texts.hpp"
#include "base/core/numbers.hpp"
#include "base/game/champion_identity.hpp"
#include "coach/voice/flash/report_subject.hpp"
#include "coach/voice/flash/report_target.hpp"

namespace tarnivel::coach {

namespace {

Json answer(bool handled, bool recorded) { return Json::object({{"handled", handled}, {"recorded", recorded}}); }

FlashTarget find_target(std::string_view line, FlashReporter::Heard heard, const FlashMatch& match) {
    // The plain wording goes first. Homophones are tried only for speech, where the word may have
    // been misheard; in written text they would turn ordinary words into reports.
    if (const auto subject = extract_flash_subject(line)) return resolve_flash_target(*subject, match.spoken_names());
    if (heard == FlashReporter::Heard::as_spoken)
        if (const auto subject = extract_homophone_subject(line))
            return resolve_marked_flash_target(*subject, match.spoken_names());
    return {};
}

// When Flash was used and is back; the game's time only where it is known.
Json new_timer_timing(std::uint64_t cooldown, std::uint64_t seconds_ago, std::uint64_t now_ms,
                      std::optional<double> game_time) {
    constexpr std::uint64_t longest_ago = 240, least_left = 5;
    // At least five seconds are left, which also keeps the subtraction below from wrapping. With a
    // cooldown of 231, a use 240 s ago is taken as 226 s ago; with 300 it stays 240 and 60 are
    // left.
    const std::uint64_t ago = std::min({seconds_ago, ms_since(least_left, cooldown), longest_ago});
    const std::uint64_t left = cooldown - ago;
    // For a cooldown of 254 used 10 s ago, the report lies 10,000 ms before now, the end 244,000
    // ms after it, and adjustedSeconds is -10.
    Json timing = Json::object({{"reportedAtMs", ms_since(ago * 1000, now_ms)},
                                {"expiresAtMs", now_ms + left * 1000},
                                {"reportedGameTime", Json()},
                                {"expiresAtGameTime", Json()},
                                {"backdatedSeconds", ago},
                                {"adjustedSeconds", -static_cast<std::int64_t>(ago)}});
    if (game_time) {
        // Early in a match the use could fall before its start: at 4 s, a use 10 s ago gives 0 and
        // not -6.
        timing.set("reportedGameTime", std::max(*game_time - static_cast<double>(ago), 0.0));
        timing.set("expiresAtGameTime", *game_time + static_cast<double>(left));
    }
    return timing;
}

std::optional<Json> anchor_of(std::optional<std::pair<double, double>> click) {
    // NaN fails both comparisons, so it is refused like a value outside 0 to 1.
    const auto is_part = [](double value) { return value >= 0 && value <= 1; };
    if (!click || !is_part(click->first) || !is_part(click->second)) return {};
    return Json::object({{"nx", click->first}, {"ny", click->second}});
}

// A member that is there already is overwritten, so the order of calls decides which value stays.
void add_members(Json& record, const Json& more) {
    for (const auto& [key, value] : more.members()) record.set(key, value);
}

}

// The two roles can differ: `role` labels the timer and goes into its key, while `rune_role` picks
// the popular page. The player is null where no single enemy fits, and the estimate then goes
// without his items and runes.
struct FlashReporter::Enemy {
    std::string champion;  // as it is shown
    const LivePlayer* player = nullptr;
    MatchRole role = MatchRole::unknown;
    MatchRole rune_role = MatchRole::unknown;  // whose usual runes are his
};

template <class... A>
std::string FlashReporter::say(std::string_view key, const A&... values) const {
    return std::string(native_text(locale_for(in_english), key, values...));
}

// Handled but not recorded: the report was understood, and the message tells the player why no
// timer was started.
Json FlashReporter::refusal(std::string_view why) const {
    Json refused = answer(true, false);
    refused.set("message", say(why));
    return refused;
}

Json FlashReporter::report_flash_from_text(std::string_view line, Heard heard) const {
    constexpr std::size_t longest_line = 360;
    line = trim(line);
    // The length is counted in bytes, after trimming. With a state that isn't fresh the line is
    // left alone, as a timer could end up with a match that is over.
    if (line.size() > longest_line || !state.is_fresh(now_ms)) return answer(false, false);
    const FlashTarget target = find_target(line, heard, match);
    if (target.kind == FlashTarget::not_enemy) return answer(false, false);
    // An enemy mentioned without a name is taken for the opponent in the player's own lane. Where
    // there are no lanes this stays unknown, and the player is asked for the role below.
    const MatchRole role = target.kind == FlashTarget::unnamed_enemy ? match.own_lane_role() : target.role;
    if (role != MatchRole::unknown) return record_line(role);
    // Beside a reminder, a line that doesn't make the role clear is dropped without a question.
    return heard == Heard::beside_reminder ? answer(false, false) : refusal("flash.which_role");
}

Json FlashReporter::record_line(MatchRole role) const {
    constexpr std::uint64_t same_report = 1500;
    const auto enemy = enemy_in_role(role);
    if (!enemy) return refusal("flash.unknown_role");
    const auto running = state.timers.find(match.flash_slot_key(role, enemy->champion));
    if (running != state.timers.end()) {
        const auto reported = running->second["reportedAtMs"].as_u64();
        // The same enemy reported again within 1.5 s is taken as one report: after one at 10,000
        // ms, another at 11,000 is refused, while one at 12,000 starts the timer anew. The time
        // compared is that of the use, so a click dated back by 10 s doesn't block a line that
        // follows it.
        if (reported && !has_passed(*reported, now_ms, same_report)) return refusal("flash.known_already");
    }
    Json recorded = start_timer(
        *enemy, 0, Json::object({{"id", fmt::format("{}:{}:{}", state.game_id, match_role_label(role), now_ms)}}));
    // The whole cooldown can be announced as the time left, because a line is recorded as zero
    // seconds ago.
    const std::uint64_t cooldown = recorded["timer"]["cooldownSeconds"].as_u64().value_or(0);
    recorded.set("message",
                 say("flash.of_role", fmt::arg("role", say(fmt::format("flash.role.{}", match_role_label(role)))),
                     fmt::arg("seconds", cooldown)));
    return recorded;
}

std::optional<FlashReporter::Enemy> FlashReporter::enemy_in_role(MatchRole role) const {
    const std::string_view champion =
        role == MatchRole::unknown ? std::string_view() : roster_champion(match.roster, role);
    // The line-up has to name a champion for the role; a player in the game isn't needed.
    if (!is_truthy_text(champion)) return {};
    const LivePlayer* player = match.find_enemy_player_for_role(role);
    return Enemy{flash_player_champion_display(player, champion), player, role, role};
}

std::optional<FlashReporter::Enemy> FlashReporter::enemy_called(std::string_view champion, MatchRole role) const {
    const LivePlayer* player = match.find_enemy_player_by_champion(champion, role);
    // While the game lists no players, nothing can contradict the name and any champion is
    // accepted. Otherwise he must be among the enemies or in the line-up.
    const bool is_known = player || match.has_enemy(champion) || match.game.players.empty();
    if (flash_champion_key(champion).empty() || !is_known) return {};
    Enemy enemy{.champion = flash_player_champion_display(player, champion), .player = player};
    // The line-up's role decides on the runes, even against the caller: a champion clicked as
    // middle whom the line-up has at top alone gets the role middle and the runes for top. If two
    // roles have him, role_in_roster can't choose, and the caller's role is used for the runes
    // when it is one of them.
    const MatchRole in_roster = match.role_in_roster(champion);
    enemy.role = role == MatchRole::unknown ? in_roster : role;
    enemy.rune_role = in_roster;
    const bool plays_role = role != MatchRole::unknown && flash_champion_key(roster_champion(match.roster, role)) ==
                                                              flash_champion_key(enemy.champion);
    if (in_roster == MatchRole::unknown && plays_role) enemy.rune_role = role;
    return enemy;
}

// The timer takes the place of the enemy's earlier one.
Json FlashReporter::start_timer(const Enemy& enemy, std::uint64_t seconds_ago, Json own_members) const {
    // The same reference goes into the estimate and into its evidence, which depends on that.
    const FlashRuneReference* runes = state.reference_for_role(enemy.rune_role);
    const FlashCooldown cooldown = estimate_flash_cooldown(enemy.player, match.is_aram(), runes);
    const bool has_role = enemy.role != MatchRole::unknown;
    // The label is the role where it is known, else the name that the game shows, else the
    // champion as displayed.
    std::string label = enemy.champion;
    if (has_role)
        label = say(fmt::format("flash.label.{}", match_role_label(enemy.role)));
    else if (enemy.player)
        if (const std::string_view name = trim(enemy.player->champion_name); !name.empty()) label = name;

    Json timer = Json::object({{"gameId", state.game_id},
                               {"role", has_role ? match_role_label(enemy.role) : ""},
                               {"label", label},
                               {"champion", enemy.champion},
                               {"championNames", champion_names(enemy.champion)},
                               {"source", "user_reported"},
                               {"estimated", true},
                               {"algorithmReference", "summoner_haste_v1"}});
    add_members(timer, new_timer_timing(cooldown.seconds, seconds_ago, now_ms, state.game_time));
    add_members(timer, cooldown_evidence(cooldown, runes));
    // The caller's members come last and so win over those set above.
    add_members(timer, own_members);
    state.timers.insert_or_assign(match.flash_slot_key(enemy.role, enemy.champion), timer);
    Json recorded = answer(true, true);
    recorded.set("timer", std::move(timer));
    return recorded;
}

Json FlashReporter::record_flash_click(std::string_view role_text, std::string_view champion,
                                       std::uint64_t seconds_ago) const {
    if (!state.is_fresh(now_ms)) return answer(false, false);
    const MatchRole role = match_role_from_text(role_text);
    // A champion's name goes before the role, which then only helps to tell two of the same apart.
    // Without a name the role alone has to find the enemy.
    const auto enemy = is_truthy_text(champion) ? enemy_called(champion, role) : enemy_in_role(role);
    if (!enemy) return refusal("flash.unknown_enemy");
    // Only a definite no refuses the click. An enemy whose player isn't known is let through.
    if (enemy->player && enemy->player->has_spell(SummonerSpell::flash) == false) return refusal("flash.has_none");

    // start_timer builds its key from the same enemy, so slotKey is the key the timer is stored
    // under; record_flash_report relies on that.
    const std::string slot = match.flash_slot_key(enemy->role, enemy->champion);
    Json recorded = start_timer(*enemy, seconds_ago,
                                Json::object({{"id", fmt::format("{}:{}:{}", state.game_id, slot, now_ms)},
                                              {"slotKey", slot},
                                              {"inputMethod", "tab_click"}}));
    const Json& timer = recorded["timer"];
    // Can't wrap, since the backdated seconds were capped below the cooldown: 254 less 10
    // announces 244.
    const std::uint64_t left =
        timer["cooldownSeconds"].as_u64().value_or(0) - timer["backdatedSeconds"].as_u64().value_or(0);
    const std::string_view label = text_of(timer["label"]);
    recorded.set("message", say("flash.of_enemy", fmt::arg("enemy", label), fmt::arg("seconds", left)));
    return recorded;
}

Json FlashReporter::record_flash_report(std::string_view role, std::string_view champion,
                                        std::optional<std::pair<double, double>> click) const {
    if (!state.is_fresh(now_ms)) return answer(false, false);
    const auto anchor = anchor_of(click);
    const auto running = state.timers.find(state.find_active_flash_timer(role, champion, now_ms));
    // A click on an enemy whose timer runs doesn't start it again; it sets a new anchor, if there
    // is a valid one, and gives the timer back marked as existing.
    if (running != state.timers.end()) {
        if (anchor) running->second.set("scoreboardAnchor", *anchor);
        Json existing = answer(true, false);
        existing.set("existing", true);
        existing.set("timer", running->second);
        return existing;
    }
    Json recorded = record_flash_click(role, champion, 0);
    if (recorded["recorded"].as_bool() != true) return recorded;
    // The click has stored the timer as "tab_click". It is corrected in the state and then put
    // into the answer again, so that both say the same.
    Json& timer = state.timers.at(std::string(text_of(recorded["timer"]["slotKey"])));
    timer.set("inputMethod", "scoreboard_click");
    if (anchor) timer.set("scoreboardAnchor", *anchor);
    recorded.set("timer", timer);
    return recorded;
}

}
