#pragma once
#include <optional>
#include <string>
#include "base/game/game_phase.hpp"
#include "services/draft/analysis_answer.hpp"
#include "services/draft/analysis_request.hpp"
#include "services/draft/client_rounds.hpp"
#include "services/draft/draft_outlook.hpp"
#include "services/draft/draft_results.hpp"
#include "services/draft/draft_source.hpp"
#include "services/draft/lineup_strategy.hpp"
#include "services/draft/local_pool_history.hpp"
#include "services/draft/public_draft_view.hpp"

namespace tarnivel::draft {

// Follows the draft, and in a match the line-up that is played: whenever something that advice depends on has changed,
// the backend is asked anew and everybody is told. One question at a time.
class DraftAlgorithm {
public:
    DraftAlgorithm(const bridge::ServiceContext& context, lcu::ClientLink& link, backend::Service& service,
                   DraftFollowers followers);

    void run(const Scope& scope);
    void pass(const Scope& scope);  // one look at the draft

private:
    // On whose behalf advice is asked for
    struct Client {
        std::optional<std::string> account, token;
        std::string api_base, locale;
        std::optional<std::int64_t> game_id;
        std::uint64_t transport = 0;
        bool available = false;
        bool operator==(const Client&) const = default;
    };
    struct Queue {
        std::optional<std::int64_t> id;  // none unless the backend knows its drafts
        Json pool;
        PendingPick pick;
        bool operator==(const Queue&) const = default;
    };
    struct Look {
        GamePhase phase{};
        bool is_mayhem = false, drafts = false;
        Client client;
        std::optional<DraftSource> source;

        bool in_match() const { return !drafts && source; }
        bool has_running_match() const;
    };
    struct Analysis {
        Client client;
        Queue queue;
        std::string key;  // equal for equal questions
        std::optional<std::string> focus_role;
        std::string own_role;
        DraftRequestInput input;
    };

    Client client() const;
    Queue queue_of(const Json& session) const;
    Look look() const;
    void follow_client(const Look& now);
    void follow_history(const Look& now);
    void leave_draft(const Look& now);
    void sign_out();
    void forget_choices() const;
    bool forget_questions();  // false when there were none
    std::optional<Analysis> prepare(Look now) const;
    bool is_current(const Analysis& analysis) const;
    void tell_followers(const Analysis& analysis);

    void analyse(const Scope& scope, const Analysis& analysis);
    void tell_beginning(const Analysis& analysis);
    void take(const Analysis& analysis, AnalysisAnswer answer, const Json& body);
    void report_failure(const Analysis& analysis, Json attempts);
    bool asks_in_vain(const Analysis& analysis) const;

    const bridge::ServiceContext& context_;
    backend::Service& service_;
    const DraftFollowers followers_;
    DraftResults results_;
    LineupStrategy lineup_;
    LocalPoolHistory history_;
    ClientRounds rounds_;

    Client client_;
    Queue queue_;
    std::shared_ptr<const Json> pool_inputs_, profile_;  // one history; the second without what only the pool needs
    std::optional<std::string> answered_, failed_;       // keys of the last questions
    TimePoint retry_at_;
    enum class Stage { idle, draft, match } stage_ = Stage::idle;
    bool followers_know_ = false;
};

// Whether the present analysis knows what the player has been playing: an area of the bridge's state
struct LineupProfile {
    bool is_known = false;
};

}
