#pragma once
#include "coach/reminders/library/reminder_runtime.hpp"
#include "coach/reminders/library/rule_saving.hpp"

namespace tarnivel::coach {

// Where a reminder goes that the player has made by a sentence: into his plan, or into the one that he chose. The
// caller holds the library_command_lock.
class RuleDestination {
public:
    // Fails with "reminders_changed" when he chose from a library that has changed since.
    static Result<RuleDestination> of(const bridge::ServiceContext& context, const Json& request);

    Result<> save(const Json& rules, const Json& seen);
    void tell(Json& reply) const;  // adds the destination to a preview, and what else he must know

private:
    RuleDestination(const bridge::ServiceContext& context, const Json& request, SharedLibrary library)
        : context_(context), request_(request), library_(std::move(library)) {}

    Result<> save_into(DeckId deck, const Json& rules, const Json& seen);

    const bridge::ServiceContext& context_;
    const Json& request_;
    SharedLibrary library_;
    std::string key_;
    std::optional<std::string> own_deck_;  // that changes go to unless he chose one
    std::optional<DeckId> chosen_deck_;
    std::optional<ReviewSource> review_source_;
    bool has_changed_library_ = false;
};

}
