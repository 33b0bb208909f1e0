/*
 * Turns an opening record into the starting items to show during the first 30 seconds of a match,
 * or into a word that says why there are none. Each call first ties the state to the game and role
 * of the context, then checks time, freshness, identity and patch in that order, logs the result
 * and builds the answer. The first usable options are kept in the state for that game and role,
 * but the record passed in must still match on later calls.
 */
#include "coach/facts/starter_reference.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "base/core/numbers.hpp"
#include "base/game/patch_version.hpp"
#include "base/game/roles.hpp"
#include "coach/context/game_key.hpp"

namespace tarnivel::coach {

namespace {

constexpr log::Target target{"tarnivel_starter_reference"};
constexpr double window_seconds = 30;
constexpr std::string_view ready = "ready";

// A missing number compares as less than 1, so it fails just as 0 does.
bool is_within(std::optional<std::uint64_t> number, std::uint64_t most) { return number >= 1u && number <= most; }

// Needs an id from 1 to 1,000,000, a quantity from 1 to 10, and a name that isn't blank and has at
// most 80 characters.
bool is_usable_item(const Json& item) {
    constexpr std::uint64_t highest_id = 1'000'000, most = 10;
    constexpr std::size_t longest_name = 80;
    const std::string_view name = text_of(item["name"]);
    return is_within(item["itemId"].as_u64(), highest_id) && is_within(item["quantity"].as_u64(), most) &&
           !trim(name).empty() && count_characters(name) <= longest_name;
}

// An option holds 1 to 6 items, all of them usable. The pick rate may be null, but if there is one
// it has to be a share from 0 to 1, not a percentage.
bool is_usable_option(const Json& option) {
    const auto items = option["items"].items();
    const Json& rate = option["pickRate"];
    return is_within(items.size(), 6) && std::ranges::all_of(items, is_usable_item) &&
           (rate.is_null() || (rate.as_f64() >= 0.0 && rate.as_f64() <= 1.0));
}

// The first check that fails names the reason, so the order decides what is reported when several
// fail: a stale context at 40 seconds gives "window_passed".
std::string_view outcome(StarterReferenceState& state, const Json& context, const Json& opening,
                         const Json& game_version) {
    const auto time = context["gameTime"].as_f64();
    // The window includes second 0 and excludes second 30, so the time left is above zero whenever
    // options are shown.
    if (!time || *time < 0 || *time >= window_seconds) return "window_passed";
    if (context["fresh"].as_bool() != true) return "not_fresh";
    // A differing role also counts as "game_id_mismatch", and so does a role or game id of the
    // state that isn't valid. Only a record that is empty or no object counts as missing.
    if (!is_match_role_label(state.role) || !names_a_game(state.game_id) ||
        text_of(opening["nativeGameId"]) != state.game_id || text_of(opening["nativeRole"]) != state.role)
        return opening.is_object() && !opening.empty() ? "game_id_mismatch" : "opening_content_missing";
    const auto patch = game_patch_version({}, game_version);
    // Both versions are reduced to their patch first. An unreadable game version fails here, so
    // two unreadable ones never count as equal.
    if (!patch || patch != game_patch_version({}, opening["sourcePatch"])) return "patch_mismatch";
    // Once options are found they stay until game or role change, so what is shown doesn't switch
    // within the window. While they are null, each call that gets this far tries again.
    if (state.options.is_null()) {
        state.options = opening_advisor_starter_options(opening);
        state.source_patch = opening["sourcePatch"];
    }
    return state.options.is_null() ? "no_starter_options" : ready;
}

// Logs the first result of a game, and after that only a change of reason, so repeated calls don't
// fill the log.
void log_outcome(StarterReferenceState& state, std::string_view reason, const Json& game_time) {
    const Json time = game_time.is_number() ? game_time : Json();
    if (!state.first_projection_logged)
        log::info(target, "starter reference first projection",
                  {{"result", reason == ready ? "projected" : "null"}, {"reason", reason}, {"game_time", time}});
    else if (state.last_reason != reason)
        log::info(target, "starter reference state changed", {{"reason", reason}, {"game_time", time}});
    state.first_projection_logged = true;
    // The state keeps only a view, so a reason has to be a string literal, as all those from
    // outcome are.
    state.last_reason = reason;
}

}

const Json& opening_advisor_starter_options(const Json& opening) {
    static const Json none;
    const Json& options = opening["starterOptions"];
    const bool is_reference = text_of(opening["schemaVersion"]) == "opening_advisor_v1" &&
                              opening["grantsActionPermission"].as_bool() == false &&
                              opening["statisticalReference"].as_bool() == true &&
                              opening["automaticSpeech"].as_bool() == false;
    // One or two options are accepted, and a single unusable one rejects them all.
    return is_reference && is_within(options.items().size(), 2) &&
                   std::ranges::all_of(options.items(), is_usable_option)
               ? options
               : none;
}

Json starter_reference(StarterReferenceState& state, const Json& context, const Json& opening,
                       const Json& game_version) {
    const std::string_view game_id = text_of(context["gameId"]), role = text_of(context["role"]);
    // A new role in the same game drops the options but keeps the logged flag, so the first
    // projection is logged once per game. As last_reason becomes empty, the next result is logged
    // as a change.
    if (state.game_id != game_id || state.role != role)
        state = {.game_id = std::string(game_id),
                 .role = std::string(role),
                 .first_projection_logged = state.first_projection_logged && state.game_id == game_id};
    const std::string_view reason = outcome(state, context, opening, game_version);
    log_outcome(state, reason, context["gameTime"]);
    if (reason != ready) return reason;
    // Game seconds left become a moment on the clock of observedAtMs: at 12.5 seconds there are
    // 17.5 left, so the window ends 17,500 ms after the observation.
    const double left = window_seconds - context["gameTime"].as_f64().value_or(0);
    return Json::object({{"schemaVersion", "starter_reference_v1"},
                         {"options", state.options},
                         {"sourcePatch", state.source_patch},
                         {"expiresAtGameTime", static_cast<int>(window_seconds)},
                         {"windowExpiresAtMs", saturating_add(context["observedAtMs"].as_i64().value_or(0),
                                                              rounded_i64(std::floor(left * 1000)))},
                         {"statisticalReference", true},
                         {"automaticSpeech", false},
                         {"grantsActionPermission", false}});
}

}
