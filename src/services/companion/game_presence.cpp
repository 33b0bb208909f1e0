#include "services/companion/game_presence.hpp"
#include "base/core/numbers.hpp"
#include "base/core/text.hpp"
#include "platform/system/process_snapshot.hpp"

namespace tarnivel::companion {

namespace {

using Status = GameProcessRecord::Status;
using Processes = std::vector<CompanionGameProcessSnapshot>;
constexpr std::size_t most_records = 32, most_events = 24;

// The processes that the catalogue knows, with what it says of them, in the order of their ids.
Processes known_processes(Processes seen, const GameCatalog& catalog) {
    std::erase_if(seen, [&](CompanionGameProcessSnapshot& process) {
        const auto match = catalog.find(process.process_name);
        if (process.process_id == 0 || !match) return true;
        process.game_key = match->game.game_key;
        process.game_display_name = match->game.display_name;
        process.visual_supported = match->game.visual_supported;
        process.process_role = match->rule.role;
        process.selection_priority = match->rule.selection_priority;
        return false;
    });
    std::ranges::stable_sort(seen, {}, &CompanionGameProcessSnapshot::process_id);
    const auto repeated = std::ranges::unique(seen, {}, &CompanionGameProcessSnapshot::process_id);
    seen.erase(repeated.begin(), repeated.end());
    return seen;
}

// One look at the processes, and what follows from it for each that is remembered.
class ProcessReconciliation {
public:
    ProcessReconciliation(PresenceState& presence, const Processes& seen, std::string_view reason, std::uint64_t now_ms)
        : presence_(presence), seen_(seen), reason_(trim(reason)), now_ms_(now_ms) {}

    void run() {
        for (const CompanionGameProcessSnapshot& process : seen_) note_seen(process);
        const auto live = collect_live_process_keys(seen_);
        for (GameProcessRecord& record : presence_.processes)
            if (!live.contains({record.process.process_id, ascii_lower(record.process.process_name)}))
                note_missed(record);
        if (presence_.events.size() > most_events)
            presence_.events.erase(presence_.events.begin(), presence_.events.end() - most_events);
    }

private:
    void note_seen(const CompanionGameProcessSnapshot& process) {
        const auto known = std::ranges::find_if(presence_.processes, [&](const GameProcessRecord& record) {
            return record.process.process_id == process.process_id &&
                   ascii_equal(record.process.process_name, process.process_name);
        });
        if (known != presence_.processes.end() && known->status != Status::ended) {
            if (known->status == Status::stop_pending)
                tell("stop_cancelled", process, "process_visible_on_debounce_recheck");
            known->process = process;
            known->status = Status::running;
            known->last_seen_at_ms = now_ms_;
            return;
        }
        GameProcessRecord record{.process = process, .first_seen_at_ms = now_ms_, .last_seen_at_ms = now_ms_};
        if (known != presence_.processes.end())
            *known = std::move(record);
        else
            presence_.processes.push_back(std::move(record));
        tell("start", process, reason_);
    }

    // A game counts as ended when it is missed twice: lists of processes have gaps.
    void note_missed(GameProcessRecord& record) {
        if (record.status == Status::running) {
            record.status = Status::stop_pending;
            record.missed_at_ms = now_ms_;
            tell("stop_pending", record.process, reason_);
        } else if (record.status == Status::stop_pending &&
                   has_passed(record.missed_at_ms, now_ms_, PresenceState::stop_debounce_ms)) {
            record.status = Status::ended;
            record.ended_at_ms = now_ms_;
            const bool runs_again = std::ranges::any_of(seen_, [&](const CompanionGameProcessSnapshot& process) {
                return ascii_equal(process.process_name, record.process.process_name);
            });
            if (runs_again)
                tell("stop_ignored_same_name", record.process, "same_name_instance_still_running");
            else
                tell("stop_confirmed", record.process, reason_);
        }
    }

    void tell(std::string_view kind, const CompanionGameProcessSnapshot& process, std::string_view reason) {
        presence_.events.push_back({kind, process.process_id, process.process_name, now_ms_, std::string(reason)});
    }

    PresenceState& presence_;
    const Processes& seen_;
    std::string_view reason_;
    std::uint64_t now_ms_;
};

void keep_the_newest(std::vector<GameProcessRecord>& records) {
    std::ranges::stable_sort(records, {}, [](const GameProcessRecord& record) {
        return std::tuple(record.status == Status::ended, !is_game_client(record.process), ~record.last_seen_at_ms,
                          record.process.process_id);
    });
    if (records.size() > most_records) records.resize(most_records);
}

// The one in front of the player, else the one that matters most.
const GameProcessRecord* choose_current(const PresenceState& presence) {
    const std::uint32_t in_front = presence.foreground ? presence.foreground->process_id : 0;
    const auto rank = [&](const GameProcessRecord& record) {
        return std::tuple(record.status, in_front == 0 || record.process.process_id != in_front,
                          record.process.selection_priority, ~record.last_seen_at_ms, record.process.process_id);
    };
    const auto best = std::ranges::min_element(presence.processes, {}, rank);
    return best == presence.processes.end() || best->status == Status::ended ? nullptr : &*best;
}

void reconcile_game_processes(PresenceState& presence, Processes processes, std::string_view reason,
                              std::uint64_t now_ms) {
    const Processes seen = known_processes(std::move(processes), *presence.catalog);
    ProcessReconciliation(presence, seen, reason, now_ms).run();
    keep_the_newest(presence.processes);

    presence.running_names.clear();
    presence.detected_game_keys.clear();
    for (const CompanionGameProcessSnapshot& process : seen) {
        presence.running_names.push_back(process.process_name);
        presence.detected_game_keys.push_back(process.game_key);
    }
    const GameProcessRecord* const current = choose_current(presence);
    presence.current_process = current ? std::optional(current->process) : std::nullopt;
    if (!seen.empty()) presence.last_seen_game_at_ms = now_ms;
    presence.last_scan_reason = trim(reason);
    presence.updatedAtMs = now_ms;
}

// The companion's own window in front says nothing about the game behind it: then the last other one counts.
void note_foreground(PresenceState& presence, std::optional<ForegroundWindow> window, std::uint64_t now_ms) {
    const bool is_own = window && window->process_id == own_process_id();
    if (!presence.desktop_session.is_interactive) {
        presence.last_external_foreground.reset();
        presence.last_external_foreground_at_ms.reset();
    } else if (window && !is_own) {
        presence.last_external_foreground = window;
        presence.last_external_foreground_at_ms = now_ms;
    }
    const bool remembers = is_own && presence.last_external_foreground;
    presence.fullscreen_mode = classify_fullscreen_mode(remembers ? presence.last_external_foreground : window);
    presence.foreground = std::move(window);
}

}

std::set<ProcessKey> collect_live_process_keys(std::span<const CompanionGameProcessSnapshot> processes) {
    std::set<ProcessKey> keys;
    for (const CompanionGameProcessSnapshot& process : processes)
        if (process.process_id != 0) keys.emplace(process.process_id, ascii_lower(process.process_name));
    return keys;
}

void apply_presence_observation(PresenceState& presence, PresenceObservation seen, std::string_view reason,
                                std::uint64_t now_ms) {
    presence.desktop_session = seen.desktop_session;
    presence.desktop_session.observed_at_ms = now_ms;
    note_foreground(presence, std::move(seen.foreground), now_ms);
    presence.event_poll_count += 1;
    presence.last_event_poll_at_ms = now_ms;
    presence.last_scan_kind = "event_poll";
    reconcile_game_processes(presence, std::move(seen.processes), reason, now_ms);
}

void apply_process_watchdog_scan(PresenceState& presence, Processes processes, std::string_view reason,
                                 std::uint64_t now_ms) {
    presence.watchdog_count += 1;
    presence.last_watchdog_at_ms = now_ms;
    presence.last_scan_kind = "watchdog";
    reconcile_game_processes(presence, std::move(processes), reason, now_ms);
}

void apply_game_catalog(PresenceState& presence, SharedGameCatalog catalog, std::string_view reason,
                        std::uint64_t now_ms) {
    presence.catalog = std::move(catalog);
    presence.processes.clear();
    presence.events.clear();
    presence.running_names.clear();
    presence.detected_game_keys.clear();
    presence.current_process.reset();
    presence.last_scan_reason = trim(reason);
    presence.updatedAtMs = now_ms;
}

FullscreenMode classify_fullscreen_mode(const std::optional<ForegroundWindow>& window) {
    constexpr int tolerance = 8;  // frames may stand out
    if (!window || window->is_desktop || window->monitor.width <= 0 || window->monitor.height <= 0)
        return FullscreenMode::windowed;
    const Bounds &inner = window->bounds, &outer = window->monitor;
    const auto near = [](std::int64_t a, std::int64_t b) { return std::abs(a - b) <= tolerance; };
    const auto end = [](int start, int length) { return std::int64_t{start} + length; };
    const bool fills = near(inner.x, outer.x) && near(inner.y, outer.y) &&
                       near(end(inner.x, inner.width), end(outer.x, outer.width)) &&
                       near(end(inner.y, inner.height), end(outer.y, outer.height));
    return fills ? FullscreenMode::borderless_fullscreen : FullscreenMode::windowed;
}

}
