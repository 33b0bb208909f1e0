/*
 * Tries reminder packs on recorded matches of the current player and reports what their rules
 * would have done. The packs are imported into a fresh library, a set of rules for each density is
 * worked out from a match's first frame, and the sets are replayed together. A match that fails is
 * left out of the games and only marks the answer as incomplete. The player is read before the
 * work and compared again after it, and a change replaces the whole answer by an error.
 */
#include "coach/reminder_review/pack_trial.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/parallel.hpp"
#include "coach/context/lane_assignment.hpp"
#include "coach/reminder_review/minimap_frames.hpp"
#include "coach/reminder_review/rule_replay.hpp"
#include "coach/reminders/library/effective_rules.hpp"
#include "coach/reminders/library/library_actions.hpp"
#include "coach/reminders/library/library_loading.hpp"
#include "coach/reminders/library/library_queries.hpp"
#include "coach/reminders/library/pack_import.hpp"
#include "coach/reminders/library/teaching_cards.hpp"
#include "coach/reminders/rules/rule_branches.hpp"
#include "services/settings/runtime_auth.hpp"

namespace tarnivel::coach {

namespace {

// The order links each set of rules to its result by index, and "standard" must stay among them,
// since try_packs_on_match builds its answer on that one.
constexpr std::array densities{"quiet", "standard", "detailed"};

// A library that holds nothing but these packs
Result<ReminderLibrary> library_of_packs(const Json& request) {
    // Imports one pack after another into the same library; the first that fails ends the whole
    // request.
    constexpr std::size_t most_packs = 8;
    ReminderLibrary library = TRY(upgrade_library_v3({}));
    std::vector<Json> imports;
    // With `items`, each entry is wrapped as an import of its own; without it, the request itself
    // is the single import. An empty list is refused, not taken for a missing one.
    if (const Json* items = request.find("items")) {
        if (!items->is_array() || items->empty() || items->size() > most_packs) return fail("invalid_pack");
        for (const Json& item : items->items()) imports.push_back(Json::object({{"item", item}}));
    } else {
        imports.push_back(request);
    }
    for (Json& import : imports) {
        import.set("autoApply", true);
        const std::string deck = TRY(import_pack(library, import));
        // A deck bound to a champion isn't applied here; rules_for_match looks such decks up by
        // the champion that was played.
        if (!deck_by_id(library, deck)->champion_key)
            TRY(apply_library_action(library,
                                     Json::object({{"action", "apply"}, {"deckId", deck}, {"enabled", true}})));
    }
    return library;
}

// Takes the rules in effect for the role, champion and density, then adds the imported lessons of
// the champion's decks, each split into its branches.
TriedRules rules_for_match(const ReminderLibrary& library, const ReminderBookContext& match, std::string_view density,
                           std::uint64_t now_ms) {
    RuleSelection selection{.role = match.role, .density = density};
    // An empty name leaves the selection without a champion, which differs from a champion called
    // "".
    if (!match.own_champion.empty()) selection.champion = match.own_champion;
    Json rules = resolve_effective_rules(library, selection);
    for (const Deck* deck : find_deck_for_champion(library, selection.champion))
        for (const Json& lesson : deck->rules.items())
            if (text_of(lesson["teachingOrigin"]) == "imported")
                for (Json& sentence : expand_rule_branches(lesson)) rules.push(std::move(sentence));
    // Works on the finished list in place, so it has to come after the imported lessons were
    // added.
    select_teaching_card(rules, {match, library.disabled_champion_books}, {}, now_ms);
    return {density, std::move(rules), library.execution_epoch};
}

Result<Json> try_packs_on_match(const ReminderLibrary& library, const ReviewedMatch& match, const Scope& scope) {
    if (!match.can_be_replayed()) return match_without_replay(match.game_id, "recording_inputs_unavailable");
    // An empty list has no front, so the check above must stay ahead of this. The role, lanes and
    // champions of this first frame are used for the whole match.
    const ReviewFrame& first = match.frames.front();
    const ReminderBookContext players = build_reminder_book_context(
        match.game_id, read_match_with_lanes(first.snapshot, first.client_context), first.role);
    std::vector<TriedRules> tried;
    for (const char* density : densities)
        tried.push_back(rules_for_match(library, players, density, first.observed_at_ms));
    // One call replays all the sets, and its results are read back in the order of `tried`.
    const std::vector<Json> results = TRY(replay_rules(match, tried, scope));

    Json by_density = Json::object();
    for (std::size_t i = 0; i < densities.size(); ++i) by_density.set(densities[i], results[i]);
    // The standard result is copied to the top level before the object with every density moves
    // into it, so "standard" appears twice: as the answer itself and under byDensity.
    Json result = std::as_const(by_density)["standard"];
    result.set("byDensity", std::move(by_density));
    return result;
}

Result<Json> try_packs_on_recording(const ReminderLibrary& library, const recording::ReminderSources& sources,
                                    const recording::RecordedMatch& player, const Scope& scope) {
    if (!sources.all_sessions_finished || sources.live_client_sample_paths.empty())
        return match_without_replay(std::to_string(sources.game_id), "no_recording");
    // Matches whose turn comes after the time has run out stop here, before the costly reading of
    // the recording.
    TRY(scope.check());
    Json result = TRY(try_packs_on_match(library, read_match_with_minimap(sources, player.account, scope), scope));
    TRY(scope.check());  // or not all may have been read
    // The reading takes a while, and a result must not be handed out once another player is
    // current.
    if (!recording::is_current_player(player)) return fail("account_changed");
    return result;
}

// Several at once, since the player waits for it; each takes as much memory as its recording.
std::vector<Result<Json>> try_packs_on_recordings(const ReminderLibrary& library,
                                                  std::span<const recording::ReminderSources> matches,
                                                  const recording::RecordedMatch& player, const Scope& scope) {
    constexpr std::size_t most_at_once = 3;
    // Each slot exists before the work starts and is written by the one worker whose range holds
    // its index, so no lock is needed. The vector must not be resized meanwhile.
    std::vector<Result<Json>> results(matches.size(), fail("not tried"));
    in_parallel(matches.size(), most_at_once, [&](std::size_t begin, std::size_t end) {
        for (std::size_t i = begin; i < end; ++i)
            results[i] = try_packs_on_recording(library, matches[i], player, scope);
    });
    return results;
}

Json try_on_matches(const ReminderLibrary& library, const recording::RecordedMatch& player, const Scope& scope) {
    Json games = Json::array();
    const auto matches = recording::recent_game_reminder_sources(player);
    // Already incomplete if the list of recent matches can't be had. With five matches of which
    // one fails, `games` holds four and this is true as well.
    bool incomplete = !matches;
    if (matches)
        for (auto& result : try_packs_on_recordings(library, *matches, player, scope)) {
            if (result) games.push(*std::move(result));
            incomplete |= !result;
        }
    const auto count = [&](auto test) { return std::ranges::count_if(std::as_const(games).items(), test); };
    // Both counts have to be taken before `games` is moved into the answer. The second looks only
    // at available games, so no game is counted in both.
    const auto missing_recordings = count([](const Json& game) { return game["available"] == Json(false); });
    const auto missing_sights = count(
        [](const Json& game) { return game["available"] == Json(true) && game["visualAvailable"] == Json(false); });
    return Json::object({{"games", std::move(games)},
                         {"missingRecordingCount", missing_recordings},
                         {"missingVisualCount", missing_sights},
                         {"incomplete", incomplete},
                         {"samplingSeconds", 3},
                         {"replayCoverage", "sampled"}});
}

}

Result<Json> try_pack_on_last_matches(const settings::Settings& settings, const Json& request, const Scope& scope) {
    if (!settings::runtime_auth_token(settings)) return fail("authentication_required");
    const ReminderLibrary library = TRY(library_of_packs(request));
    const recording::RecordedMatch player = recording::match_of_current_player(0);
    // The ten seconds cover the replays but not the import above. Running out of them gives an
    // answer with fewer games, not an error.
    Json answer = try_on_matches(library, player, scope.within(10s));
    if (recording::match_of_current_player(0) == player) return answer;
    // The games belong to the earlier player, so they are withheld altogether.
    return Json::object({{"error", "account_changed"}, {"games", Json::array()}, {"incomplete", true}});
}

}
