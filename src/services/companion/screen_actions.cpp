/*
 * Queues actions for the page that streams the screen and lets one run at a time. An action moves
 * from pending_ to active_ when claimed and on to completed_ when finished; cancelling can send a
 * waiting one straight to completed_. Each of these steps passes through note, so last_ and
 * last_error_ tell of the latest change. add_to writes the state out as JSON. Nothing here locks,
 * so calls on the same object must not overlap.
 */
#include "services/companion/screen_actions.hpp"
#include <array>
#include "base/core/text.hpp"

namespace tarnivel::companion {

namespace {

using Kind = ScreenAction::Kind;
using Status = ScreenAction::Status;

constexpr std::size_t most_actions = 12;

// Indexed by Kind, and the parser turns a position back into a Kind, so the order must be that of
// the enum: "offer_retry" is at 6, as is Kind::offer_retry.
constexpr std::array<std::string_view, 13> kind_texts{
    "unknown",   "configure_source", "start",        "mark_streaming", "stop",      "gate_update", "offer_retry",
    "reconnect", "keyframe_request", "source_ended", "restart",        "signal_up", "signal_down"};

constexpr std::pair<std::string_view, Kind> other_names[] = {
    {"source", Kind::configure_source},   {"source_change", Kind::configure_source},
    {"request_start", Kind::start},       {"streaming", Kind::mark_streaming},
    {"gate", Kind::gate_update},          {"gates", Kind::gate_update},
    {"retry_offer", Kind::offer_retry},   {"restart_signaling", Kind::reconnect},
    {"keyframe", Kind::keyframe_request}, {"ended", Kind::source_ended},
    {"offer", Kind::signal_up},           {"answer", Kind::signal_down},
    {"candidate", Kind::signal_down}};

std::string_view status_text(Status status) {
    constexpr std::array<std::string_view, 5> texts{"queued", "running", "completed", "failed", "cancelled"};
    return texts[static_cast<std::size_t>(status)];
}

// The newest is at the back. With 1 to 12 in the list, adding 13 drops 1. An action pushed out of
// pending_ this way is not finished and never reaches completed_.
void keep(std::vector<ScreenAction>& list, ScreenAction action) {
    list.push_back(std::move(action));
    if (list.size() > most_actions) list.erase(list.begin());
}

Json list_json(const std::vector<ScreenAction>& actions) {
    Json list = Json::array();
    for (const ScreenAction& action : actions) list.push(action.to_json());
    return list;
}

}

std::string_view to_text(Kind kind) { return kind_texts[static_cast<std::size_t>(kind)]; }

// Case and surrounding space don't matter. A text in neither table gives unknown, just as
// "unknown" itself does.
Kind parse_main_screen_action_kind(std::string_view text) {
    const std::string wanted = ascii_lower(trim(text));
    for (const auto& [name, kind] : other_names)
        if (wanted == name) return kind;
    const auto* const found = std::ranges::find(kind_texts, wanted);
    return found == kind_texts.end() ? Kind::unknown : static_cast<Kind>(found - kind_texts.begin());
}

bool needs_open_gates(Kind kind) {
    using enum Kind;
    return kind != unknown && kind != configure_source && kind != stop && kind != gate_update && kind != source_ended;
}

// An action without an error clears last_error_, so a complaint from complete lasts only until the
// next action is queued, claimed or finished.
void ScreenActions::note(const ScreenAction& action) {
    last_ = action;
    last_error_ = action.error;
}

void ScreenActions::queue(Kind kind, Change change) {
    keep(pending_, {.sequence = ++sequence_,
                    .kind = kind,
                    .reason = std::string(trim_or(change.reason, "main_screen_action_queued")),
                    .queued_at_ms = change.now_ms});
    note(pending_.back());
}

void ScreenActions::claim(Change change) {
    // A second claim changes nothing until the running action is completed or cancelled.
    if (active_ || pending_.empty()) return;
    active_ = std::move(pending_.front());
    pending_.erase(pending_.begin());
    active_->status = Status::running;
    active_->reason = trim_or(change.reason, "main_screen_action_claimed");
    active_->started_at_ms = change.now_ms;
    note(*active_);
}

void ScreenActions::finish(ScreenAction action, Status status, std::string_view error, Change change) {
    action.status = status;
    action.reason = change.reason;
    action.finished_at_ms = change.now_ms;
    action.error = error;
    note(action);
    keep(completed_, std::move(action));
}

// A wrong id, or an answer when nothing runs, only sets last_error_. So a late answer for action 3
// can't finish action 4, which goes on running.
void ScreenActions::complete(std::string_view id, bool succeeded, std::string_view error, Change change) {
    if (!active_) {
        last_error_ = "main_screen_action_missing_active";
    } else if (!trim(id).empty() && trim(id) != active_->id()) {
        last_error_ = "main_screen_action_id_mismatch";
    } else {
        finish(*std::exchange(active_, {}), succeeded ? Status::completed : Status::failed, trim(error),
               {trim_or(change.reason, "main_screen_action_completed"), change.now_ms});
    }
}

template <class F>
void ScreenActions::cancel_if(F matches, std::string_view error, Change change) {
    if (active_ && matches(active_->kind)) finish(*std::exchange(active_, {}), Status::cancelled, error, change);
    // Those that don't match go back in their old order. The active action is finished before the
    // waiting ones, so when cancel_all meets one active and 12 waiting, 13 are finished and
    // completed_ keeps the 12 that waited.
    for (ScreenAction& action : std::exchange(pending_, {}))
        if (matches(action.kind))
            finish(std::move(action), Status::cancelled, error, change);
        else
            pending_.push_back(std::move(action));
}

void ScreenActions::cancel_all(std::string_view error, Change change) {
    cancel_if([](Kind) { return true; }, error, change);
}

void ScreenActions::cancel_live(Change change) {
    cancel_if(needs_open_gates, "main_screen_action_cancelled_by_gate",
              {trim_or(change.reason, "main_screen_gate_blocked"), change.now_ms});
}

Json ScreenAction::to_json() const {
    return Json::object({{"actionId", id()},
                         {"sequence", sequence},
                         {"kind", to_text(kind)},
                         {"status", status_text(status)},
                         {"reason", reason},
                         {"queuedAtMs", queued_at_ms},
                         {"startedAtMs", started_at_ms},
                         {"finishedAtMs", finished_at_ms},
                         {"error", error}});
}

void ScreenActions::add_to(Json& stream) const {
    // Before the first action a default one gives kind "unknown" and status "queued". Its id is
    // written as empty, for id() would name an action 0 and sequences start at 1.
    const ScreenAction last = last_.value_or(ScreenAction());
    stream.set("actionSequence", sequence_);
    stream.set("pendingActions", list_json(pending_));
    stream.set("activeAction", active_ ? active_->to_json() : Json());
    stream.set("completedActions", list_json(completed_));
    stream.set("lastActionId", last_ ? last.id() : "");
    stream.set("lastActionKind", to_text(last.kind));
    stream.set("lastActionStatus", status_text(last.status));
    stream.set("lastActionReason", last.reason);
    stream.set("lastActionError", last_error_);
}

}
