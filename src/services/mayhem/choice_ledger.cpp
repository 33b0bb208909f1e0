/*
 * Hands every caller the same ledger, created by the first call of choice_ledger(); its two
 * operations ignore their arguments and pass on what missing() gives.
 */
#include "services/mayhem/choice_ledger.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::mayhem {

namespace {

struct NoLedger final : ChoiceLedger {
    Result<std::vector<std::int64_t>> select_unconfirmed_mayhem_games(std::string_view,
                                                                      std::span<const std::int64_t>) override {
        return missing<"mayhem: ledger of choices">();
    }
    Result<> confirm_mayhem_choices_from_history(std::string_view, std::int64_t,
                                                 std::span<const std::int64_t>) override {
        return missing<"mayhem: ledger of choices">();
    }
};

}

ChoiceLedger& choice_ledger() {
    // Creation is thread-safe by the rules for local statics, and the reference stays valid until
    // the program ends.
    static NoLedger ledger;
    return ledger;
}

}
