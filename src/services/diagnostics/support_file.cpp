/*
 * Builds the text that support receives and wraps a finished text for the upload. The settings,
 * the state of the areas and the log tails are collected first, then the redaction learns from
 * them, and only then are sections written through it. This order matters: what the last log
 * teaches must already apply to the first section. The upload is a step of its own, which checks
 * the size and adds a hash.
 */
#include "services/diagnostics/support_file.hpp"
#include "base/core/atomic_file.hpp"
#include "base/core/clock.hpp"
#include "base/core/env_flags.hpp"
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "platform/system/runtime_env.hpp"
#include "services/diagnostics/log_tails.hpp"
#include "services/diagnostics/reminder_summary.hpp"
#include "services/diagnostics/session_identity.hpp"
#include "services/diagnostics/support_redaction.hpp"
#include "services/settings/settings.hpp"

namespace tarnivel::diagnostics {

namespace {

constexpr log::Target target{"tarnivel_app_lib::client_diagnostics"};
// Stands in the header of the text and in the upload's answer, so both name the same layout.
constexpr std::string_view schema = "tarnivel_client_log_bundle_v3";

// Each as its own area tells it. Those that nobody reports yet are null.
constexpr std::string_view reported_areas[] = {
    "lcu_diagnostic",         "mayhemCaptureDiagnostics", "lcuConnectionTimeline",
    "overlayRuntimeSnapshot", "buildPlanSnapshot",        "mayhemOcrSummary",
    "mayhemDeliveryTimeline", "smoothModeTimeline",       "postgameGenerationTimeline",
    "recentRecordings",       "webviewProcessFailures",   "rendererDiagnosticLimiter",
    "systemResources",        "gameDisplayObservations",  "rawMouseInput",
    "mouseKeySampler",        "passiveMouseHook",         "keyboardHook",
    "proxyContext",           "gameflowObservations",     "hpCapture"};

// Shared by the header and the state. It holds the full path of the data folder, so it must pass
// through the redaction before it is written.
Json program_record(const fs::path& data) {
    return Json::object(
        {{"app_version", program_version}, {"platform", "windows"}, {"arch", "x86_64"}, {"user_data", data.string()}});
}

Json header(const fs::path& data) {
    Json record = program_record(data);
    record.set("bundle_schema_version", schema);
    record.set("exported_at_unix_ms", system_clock().unix_ms_u64());
    record.set("runtime", "WebKitGTK");
    record.set("diagnostic_session_id", diagnostic_session_id());
    return record;
}

// A source that throws is reported by Snapshots::take and appears as null, so one failing area
// doesn't cost support the others.
Json state_of_all(const settings::Settings& settings, const Json& stored, const Snapshots& snapshots,
                  const Json& program_state, const fs::path& data) {
    // The OCR timeline is asked for under a different name than the one it gets here, which is why
    // it isn't among reported_areas.
    Json state = Json::object({{"diagnosticSession", write_diagnostic_session_record()},
                               {"runtime", program_record(data)},
                               {"runtime_diagnostics", program_state},
                               {"mayhemOcrTimeline", snapshots.take("mayhemOcrTimelineWithTitles")},
                               {"settings", with_reminders_summed_up(stored)}});
    // Added only here, so the header goes without the settings path.
    state.member("runtime").set("settings_path", settings.path().string());
    for (const std::string_view area : reported_areas) state.set(area, snapshots.take(area));
    return state;
}

// The path is kept as it was read and is redacted only when the section is written.
struct LogSection {
    std::string label;
    fs::path path;
    LogTail tail;
};

std::vector<LogSection> read_logs(const fs::path& folder) {
    std::vector<LogSection> sections;
    // Each listed log gets a section whatever came of reading it; the tail carries its existence
    // and any read error.
    for (const LogFileForSupport& file : log_files_for_support())
        sections.push_back({.label = fmt::format("logs/{} ({})", file.name, file.kind),
                            .path = folder / file.name,
                            .tail = read_log_tail(folder / file.name, file.most_bytes)});
    return sections;
}

// Where he wants his videos and has his game; what he calls these folders is his own affair.
void learn_folders(SupportRedaction& redaction, const Json& settings, const Json& client) {
    const Json& recordings = settings["recordingPreferences"];
    // Learns the folder above each one: for D:/Clips/Matches that is D:/Clips.
    for (const Json& folder : recordings["managedDirectories"].items())
        redaction.learn_chosen_folder(fs::path(text_of(folder)).parent_path().string());
    redaction.learn_chosen_folder(fs::path(text_of(recordings["directory"])).parent_path().string());
    // Learned as it stands, without going up to a parent.
    redaction.learn_chosen_folder(text_of(settings["lcuInstallPathOverride"]));
    // The path ends in the file itself, so the parent is the client's folder.
    redaction.learn_chosen_folder(fs::path(text_of(client["lockfilePath"])).parent_path().string());
}

// Writes the content as given, so callers must pass a document that has already been redacted.
void add_section(std::string& text, std::string_view title, const Json& content) {
    text += fmt::format("=== {} ===\n{}\n\n", title, content.to_pretty_text());
}

// Unlike the overload above, this one redacts the path and the log text itself.
void add_section(std::string& text, const LogSection& section, const SupportRedaction& redaction) {
    const LogTail& tail = section.tail;
    // The two sizes differ when only the tail was kept. A tail without a modification time says
    // "unknown".
    text += fmt::format("=== {} ===\npath: {}\nexists: {}\nbytes: {}\nexported_bytes: {}\nmodified_at_unix_ms: {}\n",
                        section.label, redaction.text(section.path.string()), tail.exists ? "yes" : "no", tail.bytes,
                        tail.kept_bytes, tail.modified_at_ms ? std::to_string(*tail.modified_at_ms) : "unknown");
    if (!tail.error.empty()) text += fmt::format("read_error: {}\n", tail.error);
    if (tail.truncated) text += "note: file too large, exported recent tail only\n";
    text += fmt::format("\n{}\n\n", redaction.log(tail.text));
}

}

Result<std::string> write_support_file(const settings::Settings& settings, const Snapshots& snapshots,
                                       const Json& program_state) {
    log::info(target, "client diagnostic bundle export requested",
              {{"diagnostic_session_id", diagnostic_session_id()}});
    // The only early return: without the data folder there is no place to look for logs and
    // nothing to put into the header.
    const fs::path data = TRY(app_data_dir());
    // Read once, so the redaction learns from the same settings that the state is made of.
    const Json stored = settings.document().to_json();
    const Json state = state_of_all(settings, stored, snapshots, program_state, data);
    const std::vector<LogSection> logs = read_logs(data / "logs");

    SupportRedaction redaction;
    redaction.learn(stored);
    // Taken from the state collected above and not asked for again, so what is learned matches
    // what is written.
    redaction.learn(std::as_const(state)["lcu_diagnostic"]);
    learn_folders(redaction, stored, std::as_const(state)["lcu_diagnostic"]);
    for (const LogSection& section : logs) redaction.learn_from_log(section.tail.text);

    std::string text;
    add_section(text, "Tarnivel Client Log Bundle", redaction.document(header(data)));
    add_section(text, "Diagnostics Snapshot", redaction.document(state));
    // This and the crash dumps are asked for apart from reported_areas, since each gets a section
    // of its own.
    add_section(text, "Diagnostic Session History", redaction.document(snapshots.take("diagnosticSessionHistory")));
    add_section(text, "Crash Dump Manifest", redaction.document(snapshots.take("crashDumps")));
    for (const LogSection& section : logs) add_section(text, section, redaction);
    return text;
}

Result<Json> support_upload(std::string content) {
    // An empty text is refused just like one over the limit; exactly the limit still passes.
    if (content.empty() || content.size() > most_upload_bytes()) return fail("client_log_size_invalid");
    // Size and hash describe exactly the bytes in content, so it must not be changed after they
    // are taken.
    return Json::object({{"success", true},
                         {"schemaVersion", schema},
                         {"fileName", support_file_name},
                         {"sizeBytes", content.size()},
                         {"sha256", sha256_hex(content)},
                         {"content", content}});
}

}
