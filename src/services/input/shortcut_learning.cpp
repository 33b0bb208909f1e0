#include "services/input/shortcut_learning.hpp"
#include <algorithm>
#include "base/core/text.hpp"

namespace tarnivel::input {

namespace {

constexpr std::string_view leased_prefix = "recording-setup:";
constexpr std::size_t most_leases = 64;
constexpr std::chrono::seconds lease_length = 35s, kept_for = 120s;

bool is_leased(std::string_view id) { return id.starts_with(leased_prefix); }

Result<std::string> read_learning_session_id(const Json& payload) {
    const std::string_view id = trim(payload["sessionId"].as_text().value_or(""));
    if (id.empty()) return fail("shortcut_learning_session_id_required");
    const auto is_allowed = [](char letter) {
        return (letter >= 'a' && letter <= 'z') || (letter >= 'A' && letter <= 'Z') ||
               (letter >= '0' && letter <= '9') || letter == '-' || letter == '_' || letter == ':';
    };
    if (id.size() > 96 || !std::ranges::all_of(id, is_allowed)) return fail("shortcut_learning_session_id_invalid");
    return std::string(id);
}

Json learning_status(std::string_view id, bool active) {
    return Json::object({{"schemaVersion", "tarnivel_shortcut_learning_state_v1"},
                         {"active", active},
                         {"sessionId", id},
                         {"ordinaryRoutingBypassed", active},
                         {"rawKeyRelay", active}});
}

}

Result<> ShortcutLearning::take_lease(State& state, const std::string& id) const {
    const TimePoint now = tasks_.clock().now();
    std::erase_if(state.leases, [&](const auto& lease) { return now - lease.second > kept_for; });
    if (state.leases.contains(id)) return fail("shortcut_learning_session_reused");
    if (state.leases.size() >= most_leases) return fail("shortcut_learning_session_capacity");
    state.leases[id] = now + lease_length;
    return {};
}

Result<Json> ShortcutLearning::start_shortcut_learning(const Json& payload) {
    const std::string id = TRY(read_learning_session_id(payload));
    Json status = learning_status(id, true);
    {
        const auto state = state_.lock();
        if (is_leased(id)) TRY(take_lease(*state, id));
        status.set("replacedPreviousSession", state->session && state->session != id);
        state->session = id;
    }
    if (is_leased(id)) {
        status.set("expiresAfterMs", std::chrono::milliseconds(lease_length).count());
        tasks_.start("shortcut-learning-lease", [this, id](const Scope& scope) {
            if (scope.sleep(lease_length)) end(id);
        });
    }
    changed_("shortcut_learning_started");
    return status;
}

Result<Json> ShortcutLearning::stop_shortcut_learning(const Json& payload) {
    const std::string id = TRY(read_learning_session_id(payload));
    const bool stopped = end(id);
    Json status = learning_status(id, !stopped);
    status.set("stopped", stopped);
    if (is_leased(id)) {
        const TimePoint now = tasks_.clock().now();
        const auto state = state_.lock();
        const auto lease = state->leases.find(id);
        status.set("leaseExpired",
                   lease != state->leases.end() && now >= lease->second && now - lease->second <= kept_for);
    }
    return status;
}

void ShortcutLearning::abandon() {
    if (const auto id = session()) end(*id);
}

bool ShortcutLearning::end(std::string_view id) {
    {
        const auto state = state_.lock();
        if (state->session != id) return false;
        state->session.reset();
    }
    changed_("shortcut_learning_stopped");
    return true;
}

}
