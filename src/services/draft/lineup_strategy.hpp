#pragma once
#include <optional>
#include <string>
#include <vector>
#include "base/core/async.hpp"
#include "services/backend/service.hpp"
#include "services/draft/draft_results.hpp"

namespace tarnivel::draft {

struct Lineup {
    std::vector<std::string> allies, enemies;
    std::string role;    // of the player
    std::string locale;  // that the plan is written in
};

// The plan for ten known champions. The backend takes up to two minutes for it, so it is asked for by itself, once for
// each line-up, and may arrive when the match has begun.
class LineupStrategy {
public:
    LineupStrategy(const bridge::ServiceContext& context, backend::Service& service, DraftResults& results)
        : context_(context), service_(service), results_(results) {}

    // Puts the line-up's plan into a result that comes without one.
    void add_known_plan(Json& result, const Lineup& lineup);

    // Asks for the plan with the body of the advice's own request. A result that brings one spares the question.
    void request(const Json& result, const Json& body, const Lineup& lineup);

    void forget();  // there is neither a draft nor a match that a plan could be for

private:
    struct Known {
        std::string key;
        Json answer;
    };
    struct State {
        std::optional<std::string> asking;
        std::optional<Known> known;
        Task task;
    };
    struct Question;

    std::optional<std::string> key_of(const Lineup& lineup) const;
    std::optional<Json> ask(const Scope& scope, const Question& question) const;
    bool still_counts(const Question& question) const;
    void run(const Scope& scope, const Question& question);
    void take(const Question& question, const Json& answer);
    void release(const std::string& key);

    const bridge::ServiceContext& context_;
    backend::Service& service_;
    DraftResults& results_;
    Guarded<State> state_;
};

}
