#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include "base/core/async.hpp"
#include "base/core/json.hpp"

namespace tarnivel::updates {

// The program around the updater, which knows neither windows nor the way out.
class UpdateHost {
public:
    virtual ~UpdateHost() = default;

    virtual bool is_match_running() const = 0;        // from champion select to the end
    virtual void tell_pages(const Json& status) = 0;  // the payload of the event "update-status"

    // While the program starts, its small window shows what happens.
    virtual bool is_starting() const = 0;
    enum class Step { delta, full, installing, reinstall };
    struct Progress {
        Step step;
        std::string version;
        std::uint64_t downloaded = 0;
        std::optional<std::uint64_t> content_length;
    };
    virtual void show(const Progress& progress) = 0;  // nothing once the program has started
    // Counts down there, for "network", "package" or "installer". True when the player wants another try.
    virtual bool wait_for_retry(const Scope& scope, std::string_view reason) = 0;

    // The way out belongs to whoever asks for it first. The next four come after a claim, in this order.
    virtual bool is_leaving() const = 0;
    virtual bool claim_exit() = 0;
    virtual void shut_down(const Scope& scope) = 0;
    virtual Result<> end_other_processes(const Scope& scope) = 0;  // those that run from the program's folder
    virtual void end_at_once() = 0;                                // an installer is waiting
    virtual void start_again() = 0;                                // instead of that

    virtual void restart(std::string_view reason) = 0;  // claims and does all of it
};

}
