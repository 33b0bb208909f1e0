/*
 * Keeps callbacks by name and runs them outside the locks, so a slow one doesn't hold up
 * registration and one that throws doesn't stop the others.
 */
#include "services/diagnostics/snapshots.hpp"
#include "base/core/failures.hpp"

namespace tarnivel::diagnostics {

void Snapshots::add(std::string_view area, Source source) {
    // A second source for the same area replaces the first, whereas samplers of the same name add
    // up.
    sources_.lock()->insert_or_assign(std::string(area), std::move(source));
}

Json Snapshots::take(std::string_view area) const {
    Source source;
    {
        const auto sources = sources_.lock();
        const auto found = sources->find(area);
        if (found == sources->end()) return {};
        source = found->second;
    }
    try {
        return source();
    } catch (...) {
        report_current_failure(fmt::format("diagnostics of {}", area));
        return {};
    }
}

void Snapshots::add_sampler(std::string_view name, Sampler sampler) {
    samplers_.lock()->emplace_back(name, std::make_shared<const Sampler>(std::move(sampler)));
}

void Snapshots::sample(const SamplingMoment& moment) const {
    // Copies the list but shares the samplers, so what one keeps inside itself lasts from pass to
    // pass.
    const auto samplers = *samplers_.lock();
    for (const auto& [name, sampler] : samplers) try {
            (*sampler)(moment);
        } catch (...) {
            report_current_failure(fmt::format("sampling {}", name));
        }
}

}
