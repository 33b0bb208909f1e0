#pragma once
#include <atomic>
#include "base/core/async.hpp"
#include "services/bridge/service_context.hpp"
#include "services/match_store/gank_profiles.hpp"

namespace tarnivel::match_history {

// Where ganks catch the player, and where his own succeed, over his latest matches. Those that nobody has read for it
// yet are read in the background; all windows hear when that is done.
class GankGrowth {
public:
    GankGrowth(Application& application, TaskPool& tasks) : application_(application), tasks_(tasks) {}

    struct Options {
        bool backfill = false;        // read the matches that are missing
        bool reset_failures = false;  // with that: also those that couldn't be read before
    };
    // With "backfillPending". Fails with "current account unavailable", and with "current account changed" or "growth
    // backfill request changed" when the answer would come too late.
    Result<Json> summary(Options options);

private:
    // A new request ends what was begun for the one before.
    struct Request {
        std::string account_key;
        std::uint64_t generation = 0;
        match_store::GankProfileFailures failures;
    };
    Request begin(const std::string& account_key, bool anew);
    bool is_current(const Request& request) const;
    void read_missing(const Scope& scope, const Request& request,
                      const std::vector<match_store::UnprofiledMatch>& matches);
    bool read_match(const Request& request, const match_store::UnprofiledMatch& match) const;

    Application& application_;
    TaskPool& tasks_;
    Guarded<Request> latest_;
    std::atomic_bool is_reading_ = false;
};

}
