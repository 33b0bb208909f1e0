/*
 * Shows, records and exports what the coach taught during a match, for the account that is signed
 * in. Each command first ties the game to the current account in a TaughtMatch, which then leads
 * to the archive. Reading and exporting compare that account with the current one again after slow
 * work, so that a change of account in between ends in an error instead of an answer. Recording
 * instead fixes the account and the running game before its body is run.
 */
#include "commands/postgame/teaching_commands.hpp"
#include "base/core/atomic_file.hpp"
#include "coach/speech/teaching_archive.hpp"
#include "coach/speech/teaching_events.hpp"
#include "commands/postgame/payload/payload_request.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/lcu/client_link.hpp"
#include "services/match_history/match_detail.hpp"
#include "services/settings/account_identity.hpp"
#include "services/settings/runtime_auth.hpp"

namespace tarnivel::commands {

namespace {

using coach::TaughtMatch;

Result<TaughtMatch> taught_match(const settings::Settings& settings, std::int64_t game_id) {
    if (!settings::is_runtime_authenticated(settings)) return fail("auth_required");
    // The key is a snapshot: is_still_there compares it later with the account of that moment.
    return TaughtMatch{game_id, settings::current_scope_account_key()};
}

// Nothing of an account that has gone meanwhile is shown.
Result<> is_still_there(const TaughtMatch& match) {
    if (match.account != settings::current_scope_account_key()) return fail("teaching_account_changed");
    return {};
}

Result<Json> get_history(const settings::Settings& settings, std::int64_t game_id) {
    const TaughtMatch match = TRY(taught_match(settings, game_id));
    const Json archive = coach::read_teaching_archive(match);
    // Checked after the reading, because the account may change while the file is being read.
    TRY(is_still_there(match));
    Json history = Json::object({{"gameId", game_id},
                                 {"supplementStatus", archive["supplement"]["status"]},
                                 {"supplementErrors", archive["supplement"]["errors"]}});
    for (const char* key : {"questPhases", "events", "pauses", "voiceEvents", "voiceEventsTruncated"})
        history.set(key, archive[key]);
    return history;
}

// Only of the match that was played when the page told of it. A pause may end after the player has left it.
Result<Json> record_event(Result<TaughtMatch> player, std::optional<std::int64_t> played, const Json& event) {
    // A failed sign-in is carried along in the Result and comes out here, as the answer to the
    // command.
    TaughtMatch match = TRY(std::move(player));
    const auto game_id = event["gameId"].as_i64();
    if (!game_id) return fail("teaching_game_invalid");
    // The player was captured with game 0; the real game has to be set before the archive is read
    // or written below, as it is part of what selects it.
    match.game_id = *game_id;
    // With game 5 running, an event of game 5 passes at once. With none or another running, an
    // event of game 5 passes only as the end of a pause still open in the archive of game 5. That
    // archive is read for "pause_end" alone, which spares the disk for other late events.
    if (played != game_id && !(event["event"].as_text() == "pause_end" &&
                               coach::pause_end_matches_open_pause(coach::read_teaching_archive(match), event)))
        return fail("teaching_game_changed");
    TRY(coach::record_teaching_event(match, event));
    return Json();
}

Json timeline_answer(lcu::ClientLink& link, const Scope& scope, std::int64_t game_id) {
    auto fetched = match_history::fetch_match_timeline(link, scope, game_id);
    // A failed fetch becomes an answer rather than an error, so that an export goes on without the
    // timeline.
    if (!fetched) return Json::object({{"success", false}, {"error", "timeline_unavailable"}});
    return Json::object({{"success", true},
                         {"data", std::move(fetched->timeline)},
                         {"source", fetched->source},
                         {"cache", fetched->from_cache},
                         {"warning", fetched->first_failure}});
}

// A folder of its own for each export, beside the archive
Result<fs::path> make_export_folder(const TaughtMatch& match) {
    const fs::path exports = TRY(coach::teaching_archive_path(match))
    .parent_path() / "exports";
    // Game 5 exported at millisecond 1000 gives "5-1000".
    const fs::path folder = exports / fmt::format("{}-{}", match.game_id, system_clock().unix_ms());
    std::error_code error;
    fs::create_directories(exports, error);
    // create_directory returns false without an error if the folder is there already. That is
    // turned into an error, so two exports in the same millisecond never write into one folder.
    // The last test of error keeps a real failure from being overwritten.
    if (!error && !fs::create_directory(folder, error) && !error) error = std::make_error_code(std::errc::file_exists);
    if (error) return fail(error.message());
    return folder;
}

Result<Json> export_match(CommandCall& call, const bridge::ServiceContext& context) {
    const TaughtMatch match = TRY(taught_match(context.settings, *call["gameId"].as_i64()));
    const Json archive = coach::read_teaching_archive(match);
    if (archive.is_null()) return fail("teaching_history_unavailable");
    // The archive names its own account, which is compared as well, apart from the key by which it
    // was found.
    if (archive["accountKey"].as_text() != settings::current_account_key()) return fail("teaching_account_changed");

    // Without the match the export still goes on, and "matchAvailable" in the answer becomes
    // false.
    const Json review = load_postgame_payload(context, call.scope, match.game_id)
                            .value_or(Json::object({{"success", false}, {"error", "match_unavailable"}}));
    const Json timeline = timeline_answer(call.application.managed().get<lcu::ClientLink>(), call.scope, match.game_id);
    // Both fetches above may take long, so the account is checked again before the first file is
    // written, and once more before the answer names the folder.
    TRY(is_still_there(match));

    const fs::path folder = TRY(make_export_folder(match));
    TRY(replace_json(folder / "teaching-input-output.json", archive));
    TRY(replace_json(folder / "match-payload.json", review["payload"]));
    TRY(replace_json(folder / "match-timeline.json", timeline));
    TRY(replace_file(folder / "teaching-timeline.md", coach::render_teaching_timeline(archive)));
    TRY(is_still_there(match));
    // "timelineAvailable" goes by the frames themselves, so a timeline fetched without any counts
    // as unavailable.
    return Json::object({{"success", true},
                         {"gameId", match.game_id},
                         {"directory", folder.string()},
                         {"timelineAvailable", !timeline["data"]["frames"].items().empty()},
                         {"timelineSource", review["timelineSource"]},
                         {"matchAvailable", review["success"].as_bool() == true}});
}

}

void add_teaching_commands(CommandRegistry& registry, const bridge::ServiceContext& context) {
    registry.add("mainline_teaching_get_history",
                 [context](CommandCall& call) { return get_history(context.settings, *call["gameId"].as_i64()); });
    // Told of each line that is heard, while the disk may be busy: no window waits for it.
    registry.add_in_order("mainline_teaching_record_event", [context]() -> CommandBody {
        // Account and game are captured when the body is made, not when it runs. An event that
        // waits behind others is thus judged by the game of its own moment, even if the next one
        // has begun since.
        return [player = taught_match(context.settings, 0), played = bridge::current_game_id(context.bridge)](
                   CommandCall& call) { return record_event(player, played, call["event"]); };
    });
    registry.add("mainline_teaching_export_match",
                 [context](CommandCall& call) { return export_match(call, context); });
}

}
