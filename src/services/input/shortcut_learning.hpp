#pragma once
#include <functional>
#include <map>
#include <optional>
#include <string>
#include "base/core/async.hpp"
#include "base/core/json.hpp"

namespace tarnivel::input {

// While the user presses the keys of a new shortcut, the main window's page hears of every key, and no shortcut works.
// There is one such session at a time; a new one takes the place of the old.
class ShortcutLearning {
public:
    // Told on each beginning and end, with its name
    using Changed = std::function<void(std::string_view reason)>;
    ShortcutLearning(TaskPool& tasks, Changed changed) : tasks_(tasks), changed_(std::move(changed)) {}

    // Both take the page's payload, whose `sessionId` names the session, and answer with the state as pages know it. A
    // session of the recording's first steps ends by itself after 35 seconds, and its name can't be used again.
    Result<Json> start_shortcut_learning(const Json& payload);
    Result<Json> stop_shortcut_learning(const Json& payload);

    // The page can't stop it any more, or the user has turned to something else.
    void abandon();

    std::optional<std::string> session() const { return state_.lock()->session; }

private:
    struct State {
        std::optional<std::string> session;
        std::map<std::string, TimePoint, std::less<>> leases;  // when they end
    };
    Result<> take_lease(State& state, const std::string& id) const;
    bool end(std::string_view id);

    TaskPool& tasks_;
    const Changed changed_;
    Guarded<State> state_;
};

}
