#pragma once
#include <functional>
#include <map>
#include <memory>
#include "base/core/async.hpp"
#include "base/core/failures.hpp"

namespace tarnivel::match_history {

// Pages ask for the same part of the match list at the same time, and again with every event. Equal requests share one
// read, two reads run at once, and of more than eight different ones the rest is refused. Nothing is kept: who asks
// after a read has ended gets a new one.
template <class Key, class Value>
class HistoryReadGate {
public:
    using Outcome = Result<std::shared_ptr<const Value>>;

    Outcome read(const Scope& scope, const Key& key, const std::function<Value()>& load) {
        const auto [running, is_own] = TRY(join(key));
        if (!is_own) {
            auto reader = running->reader();
            if (const auto outcome = running->get()) return *outcome;
            const auto outcome = reader.next(scope);
            return outcome ? **outcome : fail("local_matches_cache_unavailable");
        }
        const Outcome outcome = run(scope, load);
        reads_.lock()->erase(key);  // first, so that nobody joins a read that has ended
        running->send(outcome);
        return outcome;
    }

private:
    using Running = std::shared_ptr<Latest<std::optional<Outcome>>>;

    Result<std::pair<Running, bool>> join(const Key& key) {
        auto reads = reads_.lock();
        if (const auto found = reads->find(key); found != reads->end()) return std::pair(found->second, false);
        if (reads->size() >= most_reads) return fail("local_matches_cache_busy");
        auto running = std::make_shared<Latest<std::optional<Outcome>>>();
        reads->emplace(key, running);
        return std::pair(std::move(running), true);
    }

    Outcome run(const Scope& scope, const std::function<Value()>& load) {
        const auto permit = permits_.acquire(scope);
        if (!permit) return fail("local_matches_cache_unavailable");
        try {
            return std::make_shared<const Value>(load());
        } catch (...) {
            report_current_failure("reading the match list");
            return fail("local_matches_cache_task_failed");
        }
    }

    static constexpr std::size_t most_reads = 8;
    Guarded<std::map<Key, Running>> reads_;
    Semaphore permits_{2};
};

}
