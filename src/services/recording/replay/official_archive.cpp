/*
 * Fetches the official detail and timeline of recorded matches and keeps them in a receipt, a JSON
 * file in the recording's folder. Scheduling claims the folder in a set shared by the whole
 * process and starts a task, which asks for what is still lacking in up to three tries and writes
 * the receipt after each. A sweep finds receipts that are pending and due, and hands them to the
 * same scheduling. Status, number of attempts and time of the next retry live in the receipt, so
 * they outlast the process. The receipt must exist and be bound to the match beforehand.
 */
#include "services/recording/replay/official_archive.hpp"
#include <limits>
#include <ranges>
#include "base/core/atomic_file.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "platform/web_view/application.hpp"
#include "services/lcu/client_link.hpp"
#include "services/match_history/match_detail.hpp"
#include "services/recording/documents/json_documents.hpp"
#include "services/recording/documents/recording_paths.hpp"
#include "services/recording/files/safe_files.hpp"
#include "services/recording/replay/replay_archive.hpp"
#include "services/recording/replay/replay_context.hpp"

namespace tarnivel::recording {

namespace {

constexpr log::Target target{"tarnivel_app_lib::recording"};
// The waits come before the tries of one round, so the third begins at least 13 seconds after the
// first.
constexpr Duration delays[] = {0s, 3s, 10s}, between_sweeps = 30s;
constexpr std::uint64_t rest_ms = 300'000, most_doublings = 6;  // then it is a third of a day
constexpr int most_at_once = 2;

// The recordings that somebody asks for at this moment
Guarded<std::set<std::string>>& running_fetches() {
    // One set for all archives, which also lets the free function below look into it.
    static Guarded<std::set<std::string>> folders;
    return folders;
}

std::string fetch_key(const fs::path& folder) {
    std::error_code error;
    // Two spellings of one folder, say through a link, must give the same key. Where the path
    // can't be resolved, it is taken as given.
    const fs::path real = fs::canonical(folder, error);
    return recording_path_key(error ? folder : real);
}

bool is_bound_to(const Json& document, const RecordedMatch& match) {
    return is_bound_to_player(document, match.account, match.user_scope) &&
           document["gameId"].as_i64() == match.game_id;
}

bool json_game_id_matches(const Json& detail, std::int64_t game_id) {
    const Json* game = first_member(detail, {"gameId", "game_id"});
    return game && json_i64_or_text(*game) == game_id;
}

bool timeline_has_frames(const Json& timeline) { return !timeline["frames"].items().empty(); }

// A document that fails this counts as not having arrived, and is asked for again. The detail is
// judged by its game, the timeline by having frames.
bool is_whole(std::string_view kind, const Json& document, std::int64_t game_id) {
    return kind == "detail" ? json_game_id_matches(document, game_id)
                            : kind == "timeline" && timeline_has_frames(document);
}

bool is_available(const Json& receipt, std::string_view kind) {
    return receipt[fmt::format("{}Available", kind)].as_bool() == true;
}

void complete(Json& receipt, std::string_view kind, std::int64_t game_id,
              const std::function<Result<OfficialDocument>()>& fetch) {
    // What is there isn't asked for again when just the other half is lacking.
    if (is_available(receipt, kind)) return;
    const auto found = fetch();
    // A failure leaves the receipt as it was, and its error goes no further; the next try asks
    // anew.
    if (!found || !is_whole(kind, found->document, game_id)) return;
    receipt.set(kind, sanitize_archive_value(found->document));
    receipt.set(fmt::format("{}Source", kind), found->source);
    receipt.set(fmt::format("{}Available", kind), true);
}

// Nobody ever has the record of some matches: after each round without it, the next one is twice as far away.
std::uint64_t rest_after(std::uint64_t attempts) {
    // Attempts 0 to 2 give 5 minutes, 3 to 5 give 10, and from 18 on it stays at 320. The bound
    // also keeps the shift within the width of the number.
    return rest_ms << std::min<std::uint64_t>(attempts / std::size(delays), most_doublings);
}

void note_attempt(Json& receipt, std::uint64_t now_ms) {
    const std::uint64_t attempts = std::as_const(receipt)["attempts"].as_u64().value_or(0);
    // The detail alone isn't enough: the status stays pending until the timeline is there too.
    const bool all = is_available(receipt, "detail") && is_available(receipt, "timeline");
    receipt.set("status", all ? "available" : "pending");
    receipt.set("attempts", attempts == std::numeric_limits<std::uint64_t>::max() ? attempts : attempts + 1);
    receipt.set("updatedAtUnixMs", now_ms);
    // Takes the count from before this attempt, so the first three all rest 5 minutes.
    receipt.set("nextRetryAtUnixMs", now_ms + rest_after(attempts));
}

}

void OfficialArchive::schedule_official_archive_fetch(const fs::path& folder, const RecordedMatch& match) {
    if (match.game_id < 1 || !is_current_player(match)) return;
    std::string key = fetch_key(folder);
    // Test and claim happen under one lock, so of two callers one goes on.
    if (!running_fetches().lock()->insert(key).second) return;
    // The task outlives this call, so it has its own copies. The archive itself must live until
    // the task has ended.
    tasks_.start("recording: official record", [this, folder, match, key = std::move(key)](Scope& scope) {
        // Gives the folder free on every way out; otherwise one error would block it for as long
        // as the process runs.
        const AtExit ended([&] { running_fetches().lock()->erase(key); });
        const auto fetched = run_official_archive_fetch(scope, folder, match);
        if (!fetched && !scope.stopping())
            log::warn(target, "recording: official evidence remains pending",
                      {{"game_id", match.game_id}, {"error", fetched.error().text()}});
    });
}

Result<> OfficialArchive::run_official_archive_fetch(const Scope& scope, const fs::path& folder,
                                                     const RecordedMatch& match) const {
    const fs::path file = folder / session_files::official_evidence;
    Json receipt = TRY(in("missing official archive receipt", read_json(file)));
    if (!is_bound_to(receipt, match)) return fail("official archive binding mismatch");
    for (const Duration delay : delays) {
        // Looked at before each wait, so a record completed by the first try returns without
        // waiting for the second.
        if (std::as_const(receipt)["status"].as_text() == "available") return {};
        TRY(scope.sleep(delay));
        if (!is_current_player(match)) return {};
        // Remembered before asking, so that observers hear of the detail in the try that brought
        // it.
        const bool had_detail = is_available(receipt, "detail");
        complete(receipt, "detail", match.game_id, [&] { return sources_.detail(scope, match.game_id); });
        complete(receipt, "timeline", match.game_id, [&] { return sources_.timeline(scope, match.game_id); });
        // A stop makes requests fail, and complete() drops their errors. Without this check it
        // would be counted as an attempt.
        TRY(scope.check());
        // Somebody else may have come while we asked.
        if (!is_current_player(match)) return {};
        note_attempt(receipt, scope.clock().unix_ms_u64());
        // Written before anybody is told: an observer finds the detail in the file, and if writing
        // fails, nobody hears of it.
        TRY(write_late_recording_json(file, receipt));
        if (!had_detail && is_available(receipt, "detail")) detail_arrived.notify(folder, receipt);
    }
    return {};
}

void OfficialArchive::retry_pending_official_archives() {
    const TimePoint now = tasks_.clock().now();
    {
        // Reading and setting share one lock, so two callers at the same moment can't both start a
        // sweep. The first call finds no time and goes ahead.
        const auto last = last_sweep_.lock();
        if (*last && now - **last < between_sweeps) return;
        *last = now;
    }
    tasks_.start("recording: pending official records", [this](Scope& scope) { look_for_pending(scope); });
}

void OfficialArchive::look_for_pending(const Scope& scope) {
    const std::uint64_t now_ms = tasks_.clock().unix_ms_u64();
    int started = 0;
    // The newest first: nobody ever has the record of some matches, and those mustn't keep the others waiting.
    for (const fs::path& root : recording_root_directories())
        for (const fs::path& folder : list_recorder_session_dirs(root) | std::views::reverse) {
            if (scope.stopping()) return;
            const auto match = due_match(folder, now_ms);
            if (!match) continue;
            schedule_official_archive_fetch(folder, *match);
            // Counts what was handed over, including a folder whose fetch is running already.
            if (++started == most_at_once) return;
        }
}

// Whose record is to be asked for now; nothing for a recording that lacks none, isn't due or isn't this player's.
std::optional<RecordedMatch> OfficialArchive::due_match(const fs::path& folder, std::uint64_t now_ms) {
    if (complete_.lock()->contains(folder)) return {};
    // An unreadable receipt isn't remembered as complete, so a later sweep looks at it again.
    const auto text = read_file(folder / session_files::official_evidence);
    if (!text) return {};
    // Most are complete and large. So they are only looked through, and once.
    if (!text->contains("\n  \"status\": \"pending\"")) {
        // Rests on the layout in which receipts are written: a line break, two spaces, then the
        // key. A nested "status" is indented further and doesn't match. With another layout,
        // pending receipts would be taken for complete and left out while this archive lives.
        complete_.lock()->insert(folder);
        return {};
    }
    // Broken JSON becomes an empty value, whose game number 0 is refused below.
    const Json known = parse_json(*text).value_or(Json());
    const RecordedMatch match = match_of_current_player(known["gameId"].as_i64().value_or(0));
    // Without a time for the next retry, it is due at once.
    if (match.game_id < 1 || !is_bound_to(known, match) || now_ms < known["nextRetryAtUnixMs"].as_u64().value_or(0))
        return {};
    // Read last, for those that have passed the other tests.
    const Json manifest = read_json(folder / session_files::manifest).value_or(Json());
    if (manifest["lifecycleStatus"].as_text() != "finished" || !is_bound_to(manifest, match)) return {};
    return match;
}

OfficialArchive::Sources official_match_sources(Application& application) {
    const auto ask = [&application](auto fetch) {
        return [&application, fetch](const Scope& scope, std::int64_t game_id) -> Result<OfficialDocument> {
            // Looked up at each request, since the client may connect later. Without it the
            // request fails like any other, and is tried again.
            auto* link = application.managed().find<lcu::ClientLink>();
            if (!link) return fail("lcu_not_connected");
            return fetch(*link, scope, game_id);
        };
    };
    return {ask([](lcu::ClientLink& link, const Scope& scope, std::int64_t game_id) -> Result<OfficialDocument> {
                auto match = TRY(match_history::fetch_match_detail(link, scope, game_id));
                return OfficialDocument{std::move(match.detail), std::move(match.source)};
            }),
            ask([](lcu::ClientLink& link, const Scope& scope, std::int64_t game_id) -> Result<OfficialDocument> {
                auto match = TRY(match_history::fetch_match_timeline(link, scope, game_id));
                return OfficialDocument{std::move(match.timeline), std::move(match.source)};
            })};
}

bool official_archive_fetch_in_flight(const fs::path& folder) {
    return running_fetches().lock()->contains(fetch_key(folder));
}

std::optional<OfficialDocument> read_official_archive_entry(const Json& receipt, const RecordedMatch& match,
                                                            std::string_view kind) {
    const Json& document = receipt[kind];
    const auto source = receipt[fmt::format("{}Source", kind)].as_text();
    // The available flag alone isn't believed: schema, owner and content are checked again at each
    // reading.
    if (receipt["schemaVersion"].as_text() != official_archive_schema || !is_bound_to(receipt, match) ||
        !is_available(receipt, kind) || !document.is_object() || !source || !is_whole(kind, document, match.game_id))
        return {};
    return OfficialDocument{document, fmt::format("recording-official:{}", *source)};
}

}
