#include "base/core/observers.hpp"
#include "base/core/failures.hpp"

namespace tarnivel {

void ShutdownSteps::add(std::string name, std::function<void()> step) {
    std::lock_guard lock(mutex_);
    steps_.emplace_back(std::move(name), std::move(step));
}

void ShutdownSteps::run() {
    std::call_once(once_, [this] {
        std::vector<std::pair<std::string, std::function<void()>>> steps;
        {
            std::lock_guard lock(mutex_);
            steps.swap(steps_);
        }
        // A step that fails must not keep the later ones from saving what they have.
        for (const auto& [name, step] : steps) {
            try {
                step();
            } catch (...) {
                report_current_failure("shutdown step " + name);
            }
        }
    });
}

}
