#pragma once
#include <atomic>
#include <map>
#include <memory>
#include "services/diagnostics/mayhem_delivery.hpp"
#include "services/mayhem/backend_requests.hpp"
#include "services/mayhem/choice_request.hpp"
#include "services/mayhem/ledger/choice_recorder.hpp"
#include "services/mayhem/overlay_payloads.hpp"
#include "services/mayhem/session_generation.hpp"

// In a Mayhem match: which of the offered augments to take.
namespace tarnivel::mayhem {

// Follows the offer that the recognition sees. New cards are shown as being worked out, and the backend is asked; its
// answer is kept for the match, so that the same offer is answered at once when it returns. Used by one task, but for
// the questions that it starts.
class AugmentAdvice {
public:
    AugmentAdvice(const bridge::ServiceContext& context, backend::Service& service);

    void run_mayhem_ingame_pass(const Json& draft, std::uint64_t generation);

    // Another match, another user or new data: nothing counts any more. Returns how many answers that were.
    std::size_t forget();
    void stop_and_keep();       // neither draft nor match: what was answered still counts
    void enter_champ_select();  // what was asked during a match isn't wanted any more

private:
    struct Look;
    struct Question;

    Look look(std::string_view hero_key, std::uint64_t generation) const;
    bool keeps_overlay(const Look& now);
    void note_panel(const Look& now) const;
    void show_waiting(const Look& now);
    Json cards_without_grades(const Look& now, const Json& shown) const;
    void show_cards_being_read(const Look& now, const OfferSlots& panel_cards);
    void show_offer(const Look& now, const std::optional<MayhemOfferObservation>& observation);
    void show_hidden(const Look& now);
    bool serve_known_answer(const Look& now, Question& question);
    void ask(const Look& now, Question question);
    void settle();  // what was begun is shown

    // The questions' own tasks
    void fetch_augment_choice(const Scope& scope, const Question& question);
    Answered<Json> ask_backend(const Scope& scope, const Question& question) const;
    bool is_choice_result_current(const Question& question) const;
    void deliver(const Question& question, const Answered<Json>& answer, TimePoint asked_at);
    std::string_view why_stale(const Question& question) const;
    void record_answer(const Question& question, const diagnostics::MayhemDelivery::Response& response) const;
    void keep_answer(const Question& question, const OfferSlots& slots, const Json& answer);
    void prefetch_champion_detail(const Scope& scope, const Question& question) const;
    void warm_backend_connection();

    const bridge::ServiceContext& context_;
    backend::Service& service_;
    MayhemChoiceRecorder recorder_;
    MayhemTaskSlot choice_, detail_;
    Guarded<std::map<std::string, Json>> answers_;
    std::atomic<std::uint64_t> epoch_ = 0;     // of the newest question; older ones have nothing to say
    std::atomic<bool> asked_in_vain_ = false;  // its answer came while other cards seemed to lie there

    diagnostics::DeliveryContext offer_;  // that is shown, as the timeline of deliveries knows it
    std::string published_, in_flight_;   // keys of what is shown, and of what is being begun
    std::string champion_;                // whose detail was asked for
    std::string places_;                  // where the cards were
    std::optional<TimePoint> unresolved_asked_at_, warmed_at_;
};

}
