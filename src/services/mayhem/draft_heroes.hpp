#pragma once
#include <optional>
#include <string>
#include <vector>
#include "services/bridge/service_context.hpp"
#include "services/mayhem/backend_requests.hpp"
#include "services/mayhem/session_generation.hpp"

// Champion select of a Mayhem match: how good each champion is that the player could take.
namespace tarnivel::mayhem {

// What pages are told of the draft, as far as all who tell it agree
Json mayhem_draft_session(const bridge::BridgeState& state, const Json& client, const Json& draft);

std::string draft_signature(const Json& draft);  // equal while the same champions are on offer
Json draft_slot_heroes(const Json& draft);
std::optional<Json> hero_pool_entry(const Json& hero);  // as the backend is asked about it

// The heroes with their places and grades; those of the answer, where it knows them.
// Until there is an answer, a champion keeps the grade with which he is shown already.
Json pending_hero_slots(const Json& heroes, const Json& shown = {});
Json graded_hero_slots(const Json& heroes, const Json& recommendations);

// Tells pages of a draft that they don't know yet, first with the grades that it brings along, then with the backend's.
class MayhemDraft {
public:
    MayhemDraft(const bridge::ServiceContext& context, backend::Service& service);

    void handle_mayhem_draft_phase(const Json& draft, std::uint64_t generation);
    bool was_shown() const { return !signature_.empty(); }
    void forget();  // the next look tells it again

private:
    struct Question;
    void fetch_draft_hero_grades(const Scope& scope, const Question& question) const;
    bool is_draft_result_current(const Question& question) const;
    Json payload(const Json& session_key, Json slots, std::string_view source) const;

    const bridge::ServiceContext& context_;
    backend::Service& service_;
    MayhemTaskSlot grades_;
    std::string signature_;
};

}
