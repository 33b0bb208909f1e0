#include "services/diagnostics/health_session.hpp"
#include <algorithm>
#include <set>
#include <vector>
#include "base/core/file_times.hpp"
#include "base/core/hashing.hpp"
#include "base/core/numbers.hpp"
#include "base/core/text.hpp"
#include "platform/system/crash_dumps.hpp"
#include "platform/system/runtime_env.hpp"
#include "services/diagnostics/health_state.hpp"
#include "services/diagnostics/session_archive.hpp"
#include "services/diagnostics/session_identity.hpp"

namespace tarnivel::diagnostics {

namespace {

constexpr std::uint64_t panic_counts_for_ms = 24 * 60 * 60 * 1000;

// A dump that was written anew is a new one.
std::vector<std::string> names_of(const std::vector<CrashDump>& dumps) {
    std::vector<std::string> names;
    names.reserve(dumps.size());
    for (const CrashDump& dump : dumps)
        names.push_back(fmt::format("{}:{}:{}", dump.path.filename().string(), dump.written_at_ms, dump.bytes));
    return names;
}

std::uint64_t count_new(const std::vector<std::string>& dumps, const std::vector<std::string>& seen) {
    constexpr std::ptrdiff_t most = 20;
    const std::set<std::string_view> known(seen.begin(), seen.end());
    return static_cast<std::uint64_t>(
        std::min(most, std::ranges::count_if(dumps, [&](const std::string& dump) { return !known.contains(dump); })));
}

// Whether a panic belongs to the run before, or to one that nobody has heard of yet.
bool is_of_last_run(const PanicMarker& panic, const std::optional<SessionMarker>& session, std::uint64_t now_ms) {
    if (session && panic.session_id == session->session_id) return true;
    if (session && panic.occurred_at_ms < session->started_at_ms) return false;
    return ms_since(panic.occurred_at_ms, now_ms) <= panic_counts_for_ms;
}

std::string_view uptime_bucket(std::uint64_t uptime_ms) {
    constexpr std::pair<std::uint64_t, std::string_view> buckets[] = {
        {10'000, "lt_10s"}, {60'000, "10s_60s"}, {600'000, "1m_10m"}, {3'600'000, "10m_60m"}};
    for (const auto& [below, bucket] : buckets)
        if (uptime_ms < below) return bucket;
    return "gt_60m";
}

struct LastRun {
    const std::optional<SessionMarker>& session;
    const std::optional<PanicMarker>& panic;
    const Json& checkpoint;                     // the last one of that very run; null when it wrote none
    std::optional<std::uint64_t> last_sign_ms;  // the date of the state file
};

StartupReport describe(const LastRun& run) {
    constexpr std::uint64_t most_failures = 100, start_takes_ms = 30'000;
    StartupReport report{.previous_exit = run.panic ? "program_panic" : "first_run", .previous_uptime = "none"};
    if (run.panic) {
        report.panic_location = run.panic->location;
        report.panic_signature = run.panic->signature;
    }
    if (!run.session) return report;

    const auto checkpoint_ms = run.checkpoint["checkpointAtUnixMs"].as_u64();
    const std::uint64_t started_ms = run.session->started_at_ms;
    std::uint64_t ended_ms = std::max(checkpoint_ms.value_or(0), run.last_sign_ms.value_or(0));
    if (run.panic) ended_ms = std::max(ended_ms, run.panic->occurred_at_ms);
    const std::uint64_t uptime_ms = ms_since(started_ms, ended_ms);

    report.previous_version = sanitize_app_version(run.session->version);
    if (started_ms > 0 && ended_ms >= started_ms) report.previous_uptime = uptime_bucket(uptime_ms);
    report.webview_failures =
        std::min(most_failures,
                 run.checkpoint.at_pointer("/diagnostics/webviewProcessFailures/failureCount").as_u64().value_or(0));
    if (run.session->clean_exit || run.checkpoint["finalCheckpoint"].as_bool().value_or(false))
        report.previous_exit = "clean";
    else if (!run.panic)
        report.previous_exit = !checkpoint_ms || uptime_ms < start_takes_ms ? "unclean_startup" : "unclean_runtime";
    return report;
}

}

Json StartupReport::to_json() const {
    return Json::object({{"previous_exit", previous_exit},
                         {"previous_app_version", previous_version},
                         {"previous_uptime_bucket", previous_uptime},
                         {"new_crash_dumps", new_crash_dumps},
                         {"crash_dumps_configured", crash_dumps_configured},
                         {"prev_webview_failures", webview_failures},
                         {"panic_location", panic_location},
                         {"panic_signature", panic_signature},
                         {"os_arch", "x86_64"}});
}

// Whoever changes the file. A panic may come from the very thread that is changing it, and nobody may try to take a
// mutex that he holds.
struct HealthSession::Turn {
    explicit Turn(std::atomic<bool>& is_busy) : is_busy_(is_busy) {}
    ~Turn() {
        if (!has_it_) return;
        is_busy_ = false;
        is_busy_.notify_one();
    }
    bool try_take() { return has_it_ = !is_busy_.exchange(true); }
    Turn& take() {
        while (!try_take()) is_busy_.wait(true);
        return *this;
    }

private:
    std::atomic<bool>& is_busy_;
    bool has_it_ = false;
};

HealthSession::HealthSession(std::optional<Place> place, Clock& clock) : place_(std::move(place)), clock_(clock) {
    if (!place_) return;
    std::error_code unknown;
    const auto last_sign = fs::last_write_time(place_->logs / health_state_file, unknown);
    if (!unknown) last_run_seen_ms_ = unix_ms_of(last_sign);
}

std::optional<HealthSession::Place> HealthSession::place_of_program() {
    const auto data = app_data_dir();
    const auto sessions = diagnostic_sessions_dir();
    const auto crash_dumps = crash_dump_dir();
    if (!data || !sessions || !crash_dumps) return {};
    return Place{.logs = *data / "logs",
                 .sessions = *sessions,
                 .crash_dumps = *crash_dumps,
                 .session_id = diagnostic_session_id()};
}

void HealthSession::begin(std::string_view version, bool crash_dumps_configured) {
    if (!place_) return;
    const std::uint64_t now_ms = clock_.unix_ms_u64();
    std::vector<std::string> dumps = names_of(list_crash_dumps(place_->crash_dumps));

    Turn turn(is_busy_);
    turn.take();
    HealthState state = load_health_state(place_->logs);
    // This run may have failed already; that is for the next start to tell.
    const bool is_own = state.panic && state.panic->session_id == place_->session_id;
    const std::optional<PanicMarker> own_panic = is_own ? std::exchange(state.panic, {}) : std::nullopt;
    if (state.panic && !is_of_last_run(*state.panic, state.session, now_ms)) state.panic.reset();

    const Json checkpoint = state.session ? stored_checkpoint(place_->sessions, state.session->session_id) : Json();
    report_ = describe(
        {.session = state.session, .panic = state.panic, .checkpoint = checkpoint, .last_sign_ms = last_run_seen_ms_});
    report_->new_crash_dumps = count_new(dumps, state.seen_dumps);
    report_->crash_dumps_configured = crash_dumps_configured;

    constexpr std::size_t remembered_dumps = 32;
    if (dumps.size() > remembered_dumps) dumps.resize(remembered_dumps);
    save_health_state(place_->logs, {.session = SessionMarker{.session_id = place_->session_id,
                                                              .version = sanitize_app_version(version),
                                                              .started_at_ms = now_ms},
                                     .seen_dumps = std::move(dumps),
                                     .panic = own_panic});
    show_sign_of_life();
}

void HealthSession::record_panic(const Failure& failure) {
    Turn turn(is_busy_);
    if (!place_ || !turn.try_take()) return;
    const std::string location = sanitize_panic_location(failure.file, failure.line, failure.column);
    HealthState state = load_health_state(place_->logs);
    // A task that fails again and again mustn't keep the disk busy beside a game.
    const bool is_first = !state.panic || state.panic->session_id != place_->session_id;
    state.panic = {.session_id = place_->session_id,
                   .location = location,
                   .signature = sha256_hex(location.empty() ? "unknown_panic_location" : location).substr(0, 16),
                   .occurred_at_ms = clock_.unix_ms_u64()};
    save_health_state(place_->logs, state, {.flushes = is_first});
    show_sign_of_life();
}

void HealthSession::show_sign_of_life() {
    std::error_code nobody_cares;
    if (place_) fs::last_write_time(place_->logs / health_state_file, file_time_of(clock_.unix_ms_u64()), nobody_cares);
}

void HealthSession::mark_clean_exit() {
    if (!place_) return;
    Turn turn(is_busy_);
    turn.take();
    HealthState state = load_health_state(place_->logs);
    if (!state.session || state.session->session_id != place_->session_id || state.session->clean_exit) return;
    state.session->clean_exit = true;
    save_health_state(place_->logs, state);
    show_sign_of_life();
}

std::string sanitize_panic_location(std::string_view file, unsigned line, unsigned column) {
    constexpr std::string_view project = "/tarnivel/", sources = "/src/";
    constexpr std::size_t most_bytes = 96;
    const std::string whole = replace_all(std::string(trim(file)), "\\", "/");
    std::string_view path = whole;
    if (const auto own = path.find("/tarnivel/src/"); own != path.npos)
        path.remove_prefix(own + project.size());
    else if (const auto inside = path.find(sources); inside != path.npos)
        path.remove_prefix(inside + 1);
    else if (!path.starts_with("src/"))
        path.remove_prefix(path.rfind('/') + 1);  // npos + 1 is the beginning

    const auto without_slashes = [&] { path.remove_prefix(std::min(path.find_first_not_of('/'), path.size())); };
    without_slashes();
    if (path.contains("..") || path.starts_with("Users/")) return {};
    if (path.size() > most_bytes) {
        path.remove_prefix(path.size() - most_bytes);
        while (!path.empty() && (static_cast<unsigned char>(path.front()) & 0xC0) == 0x80) path.remove_prefix(1);
        without_slashes();
    }
    if (path.empty()) return {};
    return column == 0 ? fmt::format("{}:{}", path, line) : fmt::format("{}:{}:{}", path, line, column);
}

std::string sanitize_app_version(std::string_view version) {
    version = trim(version);
    if (version.empty() || version.size() > 64) return {};
    const bool is_version =
        is_ascii_digit(static_cast<unsigned char>(version.front())) && version.contains('.') &&
        std::ranges::all_of(version, [](char c) {
            const auto byte = static_cast<unsigned char>(c);
            return is_ascii_letter(byte) || is_ascii_digit(byte) || std::string_view("+-.").contains(c);
        });
    return std::string(is_version ? version : "unknown");
}

}
