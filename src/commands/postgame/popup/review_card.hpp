#pragma once
#include <optional>
#include <set>
#include <string>
#include "base/game/game_phase.hpp"
#include "commands/postgame/request/reviews.hpp"

namespace tarnivel::backend {
class Service;
}

// The card that comes up after a match: in a few sentences what to do better next time. One managed object; usable from
// any thread.
namespace tarnivel::commands {

class ReviewCard {
public:
    ReviewCard(const bridge::ServiceContext& context, backend::Service& service, Reviews& reviews)
        : context_(context), service_(service), reviews_(reviews) {}

    // Each pass of the overlays, ten times a second: once after a match it starts the review, or takes the one that
    // there is.
    void follow(GamePhase phase, bool is_allowed, bool is_wanted);
    bool is_ready(GamePhase phase) const;  // the window has something to show
    void retry_after_sign_in();            // a review that waited for it

    // What the card's page says
    void answer_ready();                 // tells it what it shows
    void dismiss(std::int64_t game_id);  // 0: whatever there is
    void report_action(std::string_view action);

    bool is_active(std::string_view account, std::int64_t game_id) const;  // the player still looks at this match
    // Which text of a review the player sees just now, as its hash; nothing for another one.
    std::optional<std::string> shown_text_hash(std::string_view account, std::int64_t game_id,
                                               std::string_view locale) const;

private:
    friend class DebriefRun;
    struct State {
        std::set<std::int64_t> begun, dismissed, reported;  // matches
        std::optional<std::int64_t> pending, shown;
        Json record;
        bool is_new = false;  // the page hasn't been told
    };
    struct Run {
        std::int64_t game_id = 0;
        std::string account, token, locale;
    };

    void begin(GamePhase phase);
    void start(Run run, std::optional<GamePhase> ended_in);
    bool take_stored(const Run& run);
    std::optional<Json> stored_debrief(const Run& run, std::string_view locale) const;
    void publish(const Run& run, Json record);
    void show(const Run& run, const Json& record);
    Json send(const Json& record);  // returns what the page shows: in another language, that there is a review
    Run current_run(std::int64_t game_id) const;
    void report(std::string event, std::string trigger, Json details) const;

    bridge::ServiceContext context_;
    backend::Service& service_;
    Reviews& reviews_;
    Guarded<State> state_;
};

}
