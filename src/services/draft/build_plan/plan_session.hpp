#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"

// One match's adaptive item plan: what it was made for, when it must be asked for anew, and what the overlay is told.
// All times are seconds since the program began to plan. Nothing here waits; the owner holds a lock.
namespace tarnivel::draft {

// The player's gold against the next item, while a plan stands that says what it costs
struct GoldObservation {
    std::uint64_t generation = 0;
    std::int64_t item = 0;
    bool affordable = false;
    bool operator==(const GoldObservation&) const = default;
};

class BuildPlanSession {
public:
    // What belonged to a request when it was sent
    struct Request {
        std::uint64_t generation = 0, revision = 0, inventory = 0, lock = 0, input = 0;
        bool operator==(const Request&) const = default;
    };
    struct Ask {
        Request request;
        Json body;
    };

    // --- What happens ---
    void speak(std::string_view locale) { locale_ = locale; }  // the player's, also while nothing is known of his match
    void hide(std::string_view status, std::string_view reason);
    void bind_to(const std::string& session_key);  // another user, game or backend ends the plan
    void expire(double now);
    // The state in between, if the picture is of another match: it must be told before the new one.
    std::optional<Json> observe(Json picture, const std::string& session_key, double now);
    void lose_sight(std::string_view reason, bool has_live_data);  // there is no picture, for this reason
    bool is_other_identity(const Json& identity) const;

    // --- Requests ---
    std::optional<Ask> take_request(double now);
    void apply_response(const Request& request, const Json& body, const Json& response, double now);
    void apply_failure(const Request& request, std::string_view code, double now);

    // --- What it says ---
    std::optional<Json> take_news();  // the whole payload, if anything in it is new
    Json payload() const;
    // Nothing while there is no such plan; is_refreshing tells whether that only lasts for a moment.
    std::optional<GoldObservation> auto_gold_observation(double now) const;
    bool is_refreshing() const { return refreshing_since_.has_value(); }
    Json purchase_context(double now) const;  // what the player should buy, for reminders; null while nobody knows
    const std::optional<std::string>& session_key() const { return session_key_; }
    std::string_view status() const { return status_; }
    bool has_surface() const;  // something to say over the game, if only why there is no plan yet

private:
    Json header() const;
    bool has_plan() const { return plan_.is_object(); }
    bool refreshes_too_long(double now) const;
    std::optional<GoldObservation> gold_for_target(double now) const;
    bool shows_plan() const { return status_ == "ready" || status_ == "complete"; }
    bool crosses_threshold(const Json& before, const Json& after) const;
    void set_status(std::string_view status, std::optional<std::string> reason);
    void set_plan(Json plan);
    void drop_plan(std::string_view status, std::string_view reason);
    void await_plan(std::string_view reason);
    void invalidate(std::string_view reason);
    void change_input();
    void begin_refresh(double now);
    bool close_request(const Request& request, double now);  // false when it isn't of this plan any more
    bool inputs_changed(const Request& request) const;
    void fail(std::string_view code, double now);
    void accept(const Json& body, const Json& response, double now);
    void change_basis(std::string_view basis);
    void pace_unavailable(const Json& response, double now);

    std::string locale_ = "zh-CN";
    std::string status_ = "hidden";
    std::optional<std::string> reason_ = "not_in_game";
    std::optional<std::string> session_key_;
    std::optional<Json> identity_;
    std::uint64_t generation_ = 0, inventory_revision_ = 0, request_revision_ = 0, lock_revision_ = 0;
    std::uint64_t input_revision_ = 0, plan_revision_ = 0, sequence_ = 0;

    Json live_;  // the last picture; null without one
    double live_at_ = 0;
    bool has_live_data_ = false;
    Json stable_input_;  // what of it calls for another plan

    Json plan_, shown_plan_;  // the whole answer, and what of it the overlay gets
    std::string basis_;
    Json previous_state_;  // goes back to the backend
    std::vector<double> gold_thresholds_;

    std::optional<Request> in_flight_;
    bool needs_refresh_ = false;
    std::optional<std::string> stopped_;  // why nobody will plan for this match
    std::optional<double> refreshing_since_, scheduled_refresh_;
    double failure_pause_until_ = 0, unavailable_pause_until_ = 0;
    std::size_t failures_ = 0, unavailable_answers_ = 0;

    Json told_header_;
    std::uint64_t told_plan_revision_ = 0;
};

// Whether an answer is one to this request
bool build_plan_response_matches(const Json& response, const BuildPlanSession::Request& request, const Json& body);
std::vector<double> build_plan_gold_thresholds(const Json& response, const Json& body);
std::optional<double> usable_amount(const Json& value);  // of gold: not negative

}
