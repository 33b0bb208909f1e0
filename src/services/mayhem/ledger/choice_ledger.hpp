#pragma once
#include <filesystem>
#include <span>
#include <vector>
#include "services/mayhem/ledger/choice_recorder.hpp"

namespace tarnivel::mayhem {

// What the player was offered and what he was advised in Mayhem matches. What he took isn't seen: the finished match
// tells it. Each account of each user has its own rows (settings::account_scope_hash). Every call opens the file anew,
// and another one's write fails it after a moment.
class ChoiceLedger {
public:
    explicit ChoiceLedger(std::filesystem::path file) : file_(std::move(file)) {}
    static Result<ChoiceLedger> of_this_user();

    // New evidence about a match undoes what was concluded about it. A damaged file is put aside and a new one begun.
    enum class Kind { sighting, choice };
    Result<> store(Kind kind, const MayhemOfferObservation& observation, const Json& payload) const;

    // At most ten of the matches, in their order: those with a choice that nothing has confirmed yet
    Result<std::vector<std::int64_t>> list_games_with_pending_choices(std::string_view account_scope,
                                                                      std::span<const std::int64_t> game_ids) const;

    // The augments that the player ended up with tell which one he took of each offer, where only one can be meant.
    struct FinishedMatch {
        std::string_view account_scope;
        std::int64_t game_id = 0;
        std::span<const std::int64_t> augments;
        std::uint64_t binding_generation = 0;  // fails when somebody else has signed in since
    };
    Result<> reconcile_choices(const FinishedMatch& match) const;

private:
    Result<> write(Kind kind, const MayhemOfferObservation& observation, const Json& payload) const;

    std::filesystem::path file_;
};

}
