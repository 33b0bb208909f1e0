/*
 * Ties the stages of one delivery together by giving the caller a small context to hand to the
 * next stage. An offer yields a DeliveryContext, a request wraps that in a RequestContext for its
 * response, and a MayhemPublication goes from the start of a publication to the records of
 * publishing and geometry. The page's receipt comes back with bare numbers instead of a context.
 * The record methods take their time from the caller, while the state of the match and the list of
 * events stay in the one object between calls.
 */
#pragma once
#include <cstdint>
#include <deque>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/json.hpp"
#include "platform/system/bounds.hpp"

namespace tarnivel::diagnostics {

// One offer of augments: of which match, of whose data, in which appearance of the panel, and the how many-eth there.
struct DeliveryContext {
    std::uint64_t runtime_generation = 0, refresh_generation = 0, panel_episode = 0, offer_revision = 0;
};
// Carries the whole offer along with the number of the request, so that a response can be laid to
// the offer it was asked for even if another has come up since.
struct RequestContext {
    DeliveryContext delivery;
    std::uint64_t request_seq = 0;
};
struct MayhemPublication {
    std::optional<DeliveryContext> delivery;
    // Kept apart from the current pair below, because an offer may be published when the match or
    // the refresh has already moved on.
    std::uint64_t runtime_generation = 0, refresh_generation = 0;  // of the offer that is published
    std::uint64_t publish_seq = 0;
    std::uint64_t current_runtime_generation = 0, current_refresh_generation = 0;
};

// The way of offered augments from the game's screen to grades in the overlay, hand-over by hand-over, so that support
// sees where one got stuck. An area of the bridge's state; times are Unix milliseconds.
class MayhemDelivery {
public:
    struct Slots {
        std::uint64_t rendered = 0, actionable = 0, without_data = 0;
    };
    struct Offer {
        std::uint64_t recognised = 0, matched = 0;
        std::uint8_t slot_mask = 0;
        // Only a view: the caller's text must live at least until the call with this offer
        // returns.
        std::string_view slot_source;
        std::optional<double> ocr_elapsed_ms;
    };
    struct Response {
        std::string_view outcome;
        bool cache_hit = false;
        double elapsed_ms = 0;
        std::uint64_t recommendations = 0, without_data = 0;
        std::optional<std::string_view> stale_reason;
    };
    struct Published {
        std::string_view render_state, panel_status;
        Slots slots;
        double elapsed_ms = 0;
        std::optional<std::uint64_t> source_generation;
    };
    // Has its own copy of render_state, unlike Published, which only views its texts. It names its
    // publication by three numbers, as the sender has no MayhemPublication to give back.
    struct RenderReceipt {
        std::uint64_t runtime_generation = 0, refresh_generation = 0, publish_seq = 0;
        std::string render_state;
        bool visible = false;
        Slots slots;
        double duration_ms = 0;
    };

    void record_mayhem_panel_transition(std::uint64_t now_ms, std::uint64_t generation, std::uint64_t refresh,
                                        std::string_view status, std::uint64_t recognised, std::uint64_t slots);
    DeliveryContext record_mayhem_offer_eligible(std::uint64_t now_ms, std::uint64_t generation, std::uint64_t refresh,
                                                 const Offer& offer);
    RequestContext record_mayhem_choice_request(std::uint64_t now_ms, const DeliveryContext& delivery,
                                                std::string_view response_version, bool cache_hit);
    void record_mayhem_recommendation_diagnostic(std::uint64_t now_ms, const RequestContext& request,
                                                 const Response& response);
    // Comes before record_mayhem_publish and record_mayhem_overlay_geometry, which both want its
    // result. The delivery may be empty, so a publication needs no offer behind it.
    MayhemPublication begin_mayhem_publication(const std::optional<DeliveryContext>& delivery, std::uint64_t generation,
                                               std::uint64_t refresh);
    void record_mayhem_publish(std::uint64_t now_ms, const MayhemPublication& publication, const Published& published);
    void record_mayhem_overlay_geometry(std::uint64_t now_ms, const MayhemPublication& publication,
                                        const Json& geometry);
    // What the page said that it drew. Only the first word on each publication counts.
    void record_mayhem_render_ready(std::uint64_t now_ms, const RenderReceipt& receipt,
                                    std::uint64_t current_generation, std::uint64_t current_refresh);
    void record_mayhem_overlay_window(std::uint64_t now_ms, const std::optional<Bounds>& target,
                                      const std::optional<Bounds>& window, std::string_view reason,
                                      std::optional<double> scale);
    void record_mayhem_manual_refresh(std::uint64_t now_ms, std::uint64_t generation, std::uint64_t refresh,
                                      bool had_visible_panel, bool had_stable_cards);
    void record_mayhem_match_reset(std::uint64_t now_ms, std::uint64_t generation, std::uint64_t refresh, bool active,
                                   std::string_view reason, std::uint64_t cleared_answers);

    Json snapshot() const;

private:
    // What begins anew with each match
    struct Match {
        std::string panel_status = "unknown";
        std::optional<std::string> geometry, window;  // as last recorded
        std::uint64_t panel_episode = 0, offer_revision = 0, requests = 0, publications = 0;
    };
    void bind(std::uint64_t generation);
    void append(std::uint64_t now_ms, Json event);
    // The result may be null and is no copy. Whoever holds it must not use it after the event that
    // it points to has left the list.
    const Json* find_publish(std::uint64_t generation, std::uint64_t publish_seq, std::string_view phase) const;

    // Empty means that no generation is bound, which differs from being bound to generation 0.
    std::optional<std::uint64_t> generation_;
    std::uint64_t refresh_generation_ = 0;
    // All that belongs to a single match sits in this one value, so assigning a fresh Match sets
    // every part of it back at once. A new field for a match belongs in there, not beside it.
    Match match_;
    std::deque<Json> recent_;
};

}
