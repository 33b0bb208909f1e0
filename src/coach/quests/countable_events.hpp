#pragma once
#include <memory>
#include <vector>
#include "base/core/json.hpp"

namespace tarnivel::coach {

using DomainEvents = std::shared_ptr<const std::vector<Json>>;

// Of a match's events, in their order, those that a task can ask about. What others do to others is most of a late
// match, and each task goes through all of them on each tick.
class CountableEvents {
public:
    const DomainEvents& of(const DomainEvents& all);

private:
    DomainEvents all_, countable_;
};

}
