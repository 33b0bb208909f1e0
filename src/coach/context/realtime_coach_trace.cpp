/*
 * Appends raw records as lines of JSON to folders below "debug" and puts manifests beside them
 * that say what the files hold. Client records go to one folder per run of the program, quest and
 * tip records to one per game key. The write functions get a CaptureFolder from session_folder(),
 * quest_folder() or tip_folder() and write through it. TRY hands the first error to the caller and
 * leaves out the steps after it, so a manifest that can't be written also keeps back the records
 * that would follow it.
 */
#include "coach/context/realtime_coach_trace.hpp"
#include <algorithm>
#include "base/core/atomic_file.hpp"
#include "base/core/log.hpp"
#include "base/core/spellings.hpp"
#include "base/core/text.hpp"
#include "platform/system/runtime_env.hpp"
#include "services/lcu/client_link.hpp"

namespace tarnivel::coach {

namespace {

constexpr log::Target target{"tarnivel_app_lib::realtime_coach_trace"};

// Every record carries its members under both spellings, because its readers differ.
struct Spelling {
    std::string_view camel, snake;
};
constexpr Spelling schema_version{"schemaVersion", "schema_version"}, game_id{"gameId", "game_id"};

// The qualified call reaches the function of the outer namespace that takes both names one by one;
// this one just unpacks a Spelling for it.
void set_both(Json& object, const Spelling& key, const Json& value) {
    tarnivel::set_both(object, key.camel, key.snake, value);
}

struct CapturedFile {
    Spelling key;
    std::string_view name;
};
// Each constant serves both the manifest that lists the file and the function that appends to it,
// so the two can't come to name different files.
constexpr CapturedFile lcu_events{{"rawLcuEvents", "raw_lcu_events"}, "raw_lcu_events.ndjson"},
    sgp_responses{{"rawSgpResponses", "raw_sgp_responses"}, "raw_sgp_responses.ndjson"},
    live_client_events{{"rawLiveClientEvents", "raw_live_client_events"}, "raw_live_client_events.ndjson"},
    game_snapshots{{"rawGameSnapshots", "raw_game_snapshots"}, "raw_game_snapshots.ndjson"},
    hp_frames{{"rawHpFrames", "raw_hp_frames"}, "raw_hp_frames.ndjson"},
    quest_trace{{"questRuntimeTrace", "quest_runtime_trace"}, "quest_runtime_trace.ndjson"},
    tip_payloads{{"strategicTipPayloads", "strategic_tip_payloads"}, "strategic_tip_payloads.ndjson"},
    tip_responses{{"strategicTipResponses", "strategic_tip_responses"}, "strategic_tip_responses.ndjson"};

// Says what lies in a folder.
struct Manifest {
    // file is the name of the manifest itself within the folder, while schema goes into the
    // document under both spellings of the schema version.
    std::string_view file, schema, purpose;
    std::vector<CapturedFile> files;
    std::vector<std::string_view> notes;
};

const Manifest& client_manifest() {
    // Built at the first call and kept until the program ends, so callers may hold the reference.
    // The same goes for the other two manifests.
    static const Manifest manifest{
        "lcu_sgp_capture_manifest_v1.json",
        "lcu_sgp_capture_manifest_v1",
        "developer_bp_postgame_replay_capture",
        {lcu_events, sgp_responses},
        {"raw_lcu_events.ndjson stores filtered LCU OnJsonApiEvent payloads (champ-select / gameflow / teambuilder / "
         "end-of-game) with capturedAtMs",
         "raw_sgp_responses.ndjson stores postgame-essential SGP responses (match history / game detail / ranked / "
         "summoner)",
         "session-scoped because champ-select precedes any gameId; gameflow session events carry the real gameId for "
         "later correlation",
         "developer/tester capture only; contains PII and must be scrubbed before fixture promotion"}};
    return manifest;
}

const Manifest& quest_manifest() {
    static const Manifest manifest{
        "raw_capture_manifest_v1.json",
        "quest_raw_capture_manifest_v1",
        "developer_raw_replay_capture",
        {live_client_events, game_snapshots, hp_frames, quest_trace},
        {"raw_live_client_events.ndjson stores newly observed raw Live Client event payloads once by source key",
         "raw_game_snapshots.ndjson stores throttled raw game_data snapshots for replay and fixture promotion",
         "raw_hp_frames.ndjson stores throttled raw Ostrel /state frames, deduped by frame_id, for visual-driven "
         "replay",
         "quest_runtime_trace.ndjson stores normalized domain/runtime/ignored audit records"}};
    return manifest;
}

const Manifest& tip_manifest() {
    static const Manifest manifest{
        "strategic_tip_capture_manifest_v1.json",
        "strategic_tip_capture_manifest_v1",
        "developer_strategic_tip_replay_capture",
        {tip_payloads, tip_responses},
        {"strategic_tip_payloads.ndjson stores the compact /coach/strategic-tip request payloads as sent by the "
         "desktop program",
         "strategic_tip_responses.ndjson stores per-request backend response outcomes, correlated by captureId",
         "payloads are developer-only replay material and must not be shown in overlay UI"}};
    return manifest;
}

// The files of one session or match
class CaptureFolder {
public:
    // Without a key, describe() leaves the game id out of the manifest, as a session can't name
    // one.
    explicit CaptureFolder(fs::path path, std::optional<std::string> game_key = {})
        : path_(std::move(path)), game_key_(std::move(game_key)) {}

    Result<> append(const CapturedFile& file, const Json& record) const {
        // One record makes one line, and what earlier calls wrote stays. write() below replaces
        // its document instead.
        return append_line(path_ / file.name, record.to_text());
    }
    Result<> write(std::string_view name, const Json& document) const { return replace_json(path_ / name, document); }
    Result<> describe(const Manifest& manifest) const {
        Json document = Json::object({{"purpose", manifest.purpose}, {"notes", manifest.notes}});
        set_both(document, schema_version, manifest.schema);
        if (game_key_) set_both(document, game_id, *game_key_);
        // set() hands back the member inside the document, so the loop fills the list of files in
        // place.
        Json& files = document.set("files", Json::object());
        for (const CapturedFile& file : manifest.files) set_both(files, file.key, file.name);
        // It is the same with every record, and a write waits for the disk.
        const auto before = read_file(path_ / manifest.file);
        // The comparison spares the write only while replace_json() writes exactly what
        // to_pretty_text() gives; any difference means a write per record. A manifest that is
        // missing or can't be read is written anew.
        return before && *before == document.to_pretty_text() ? Result<>() : write(manifest.file, document);
    }

private:
    fs::path path_;
    std::optional<std::string> game_key_;  // none for a session
};

Result<fs::path> debug_folder(std::string_view kind) {
    return TRY(app_data_dir())
    / "debug" / kind;
}

// One for each run of the program: a draft comes before its match has an id.
Result<CaptureFolder> session_folder() {
    // The static name is fixed by the first client record and not by the program's start. Later
    // records of the same run thus land in the same folder, such as session_1700000000000.
    static const std::string name = fmt::format("session_{}", system_clock().unix_ms_u64());
    return CaptureFolder(TRY(debug_folder("lcu_sgp_capture")) / name);
}

Result<CaptureFolder> game_folder(std::string_view kind, std::string_view game_key) {
    std::string name;
    for (const char32_t character : characters(game_key)) {
        // Characters other than ASCII letters, digits, "-" and "_" become one "_" each, so no
        // separator or dot gets into the folder's name: "EUW:42/7" becomes "EUW_42_7". The
        // comparison with 128 comes first, which also makes the cast to char below lossless.
        const bool is_kept = character < 128 && (is_letter_or_digit(character) || character == '-' || character == '_');
        name += is_kept ? static_cast<char>(character) : '_';
    }
    // An empty key still needs a folder of its own, hence the fixed name. The manifest gets the
    // key as it came, not the altered one.
    return CaptureFolder(TRY(debug_folder(kind)) / (name.empty() ? "runtime_game" : name), std::string(game_key));
}
Result<CaptureFolder> quest_folder(std::string_view game_key) { return game_folder("quest_traces", game_key); }
Result<CaptureFolder> tip_folder(std::string_view game_key) { return game_folder("strategic_tip_traces", game_key); }

Result<> write_client_record(const CapturedFile& file, const Json& record) {
    const CaptureFolder folder = TRY(session_folder());
    // Done with every record, because a run may begin with either kind and describe() costs just a
    // read when nothing has changed.
    TRY(folder.describe(client_manifest()));
    return folder.append(file, record);
}

// The observers have no caller to return an error to, so a failed write ends here as a debug
// message and the client's events go on.
void log_failure(std::string_view message, const Result<>& written) {
    if (!written) log::debug(target, message, {{"err", written.error().text()}});
}

}

void capture_client_records(lcu::ClientObservers& observers) {
    observers.raw_event.add(
        [](const Json& record) { log_failure("lcu capture append failed", write_raw_lcu_event(record)); });
    observers.sgp_response.add(
        [](const Json& record) { log_failure("sgp capture append failed", write_raw_sgp_response(record)); });
}

Result<> write_raw_lcu_event(const Json& record) { return write_client_record(lcu_events, record); }
Result<> write_raw_sgp_response(const Json& record) { return write_client_record(sgp_responses, record); }

Result<> write_quest_trace_files(std::string_view game_key, const Json& plan, const Json& runtime_state,
                                 const Json& trace, const Json& summary) {
    const CaptureFolder folder = TRY(quest_folder(game_key));
    TRY(folder.write("quest_plan_v1.json", plan));
    // The plan and the state are replaced with each call, while the trace grows by a line. The
    // trace comes last: if one of the documents fails, no line is added for this call.
    TRY(write_quest_final_state(game_key, runtime_state, summary));
    return folder.append(quest_trace, trace);
}

Result<> write_quest_final_state(std::string_view game_key, const Json& runtime_state, const Json& summary) {
    const CaptureFolder folder = TRY(quest_folder(game_key));
    TRY(folder.write("quest_runtime_state_final.json", runtime_state));
    // With a null summary an earlier quest_summary.json stays as it is; it is neither emptied nor
    // removed.
    return summary.is_null() ? Result<>() : folder.write("quest_summary.json", summary);
}

Result<> write_raw_capture_manifest(std::string_view game_key, const RawRuntimeInputs& inputs) {
    const CaptureFolder folder = TRY(quest_folder(game_key));
    TRY(folder.describe(quest_manifest()));
    // The events go out one by one, so a failure halfway leaves the first ones in the file. A
    // caller that tries again with the same inputs appends those twice.
    for (const Json& event : inputs.events) TRY(folder.append(live_client_events, event));
    if (!inputs.snapshot.is_null()) TRY(folder.append(game_snapshots, inputs.snapshot));
    if (!inputs.hp_frame.is_null()) TRY(folder.append(hp_frames, inputs.hp_frame));
    return {};
}

Result<> write_strategic_tip_capture(std::string_view game_key, const StrategicTipCapture& capture) {
    const CaptureFolder folder = TRY(tip_folder(game_key));
    TRY(folder.describe(tip_manifest()));
    // The payload is wrapped and not extended, so its own members can't clash with the ones added
    // below.
    Json record = Json::object({{"trigger", capture.trigger}, {"payload", capture.payload}});
    set_both(record, schema_version, "strategic_tip_raw_payload_v1");
    set_both(record, {"capturedAtMs", "captured_at_ms"}, capture.captured_at_ms);
    set_both(record, {"captureId", "capture_id"}, capture.capture_id);
    set_both(record, game_id, game_key);
    return folder.append(tip_payloads, record);
}

Result<> write_strategic_tip_response(std::string_view game_key, const Json& record) {
    const CaptureFolder folder = TRY(tip_folder(game_key));
    // The record is written as the caller built it, so the capture id that links it to its payload
    // has to be in there already. No manifest is written here; write_strategic_tip_capture() does
    // that for the same folder.
    return folder.append(tip_responses, record);
}

}
