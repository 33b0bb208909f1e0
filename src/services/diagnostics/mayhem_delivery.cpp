/*
 * Keeps a short timeline of JSON events that follows an offer from the panel through request,
 * answer and publication to the drawn overlay. An eligible offer yields a DeliveryContext, which
 * the caller carries on into requests and publications; their numbers let later events be matched
 * with earlier ones. A publication is begun first, to get its number, and recorded afterwards; a
 * render receipt then looks up that record in the timeline. The counters and the last seen states
 * belong to one runtime generation and start anew with another, while the events stay.
 */
#include "services/diagnostics/mayhem_delivery.hpp"
#include <algorithm>
#include <cmath>
#include <ranges>
#include "base/core/numbers.hpp"
#include "services/diagnostics/session_identity.hpp"

namespace tarnivel::diagnostics {

namespace {

// The 129th event pushes out the first. A publish event that has gone this way can no longer be
// matched with its receipt.
constexpr std::size_t capacity = 128;
constexpr std::string_view delivery_event = "mayhem_overlay_delivery", publish_phase = "publish",
                           render_phase = "render_ready";

Json event_head(std::string_view event, const DeliveryContext& delivery) {
    return Json::object({{"event", event},
                         {"mayhemRuntimeGeneration", delivery.runtime_generation},
                         {"refreshGeneration", delivery.refresh_generation},
                         {"panelEpisodeSeq", delivery.panel_episode},
                         {"offerRevision", delivery.offer_revision}});
}

void add(Json& event, std::initializer_list<Json::Field> members) {
    for (const Json::Field& member : members) event.set(member.key, std::move(member.value));
}

void add(Json& event, const MayhemDelivery::Slots& slots) {
    add(event, {{"renderedSlotCount", slots.rendered},
                {"actionableSlotCount", slots.actionable},
                {"noDataCount", slots.without_data}});
}

double elapsed(double ms) { return ms > 0 ? ms : 0; }  // also of what is no number

Json rectangle(const std::optional<Bounds>& area) {
    if (!area) return {};
    return Json::object({{"x", area->x}, {"y", area->y}, {"width", area->width}, {"height", area->height}});
}

}

// Another generation, be it higher or lower, clears all of match_: panel status, episode, offer
// revision, the request and publish counters and both fingerprints. Numbers therefore repeat
// between generations and mean something only together with theirs. The same generation changes
// nothing, so each recorder can call this first without harm to a running match.
void MayhemDelivery::bind(std::uint64_t generation) {
    if (generation_ == generation) return;
    generation_ = generation;
    match_ = {};
}

// Adds time and session to an event at this one place, so the recorders leave them out. Events
// stand in the order of their recording, oldest first.
void MayhemDelivery::append(std::uint64_t now_ms, Json event) {
    event.set("occurredAtUnixMs", now_ms);
    event.set("diagnosticSessionId", diagnostic_session_id());
    recent_.push_back(std::move(event));
    if (recent_.size() > capacity) recent_.pop_front();
}

void MayhemDelivery::record_mayhem_panel_transition(std::uint64_t now_ms, std::uint64_t generation,
                                                    std::uint64_t refresh, std::string_view status,
                                                    std::uint64_t recognised, std::uint64_t slots) {
    bind(generation);
    refresh_generation_ = refresh;
    // By now the generation and refresh number are already taken over, even when no event follows.
    // "unknown" isn't remembered: visible, unknown, visible is one episode with a single event,
    // while visible, hidden, visible opens a second one.
    if (status == "unknown" || status == match_.panel_status) return;
    if (status == "visible") {
        // Counted before the event is built, so the change to "visible" already carries the number
        // of the new episode. Offers start again in it, the first with revision 1.
        ++match_.panel_episode;
        match_.offer_revision = 0;
    }
    append(now_ms, Json::object({{"event", "mayhem_panel_transition"},
                                 {"mayhemRuntimeGeneration", generation},
                                 {"refreshGeneration", refresh},
                                 {"panelEpisodeSeq", match_.panel_episode},
                                 {"fromStatus", match_.panel_status},
                                 {"toStatus", status},
                                 {"recognizedCount", recognised},
                                 {"panelSlotCount", slots}}));
    // Only now, as the event above still needs the old status for fromStatus.
    match_.panel_status = status;
}

DeliveryContext MayhemDelivery::record_mayhem_offer_eligible(std::uint64_t now_ms, std::uint64_t generation,
                                                             std::uint64_t refresh, const Offer& offer) {
    bind(generation);
    refresh_generation_ = refresh;
    // An offer can come before the panel was reported visible. It then belongs to episode 1
    // instead of 0, and the next change to "visible" opens episode 2.
    match_.panel_episode = std::max<std::uint64_t>(match_.panel_episode, 1);
    const DeliveryContext delivery{generation, refresh, match_.panel_episode, ++match_.offer_revision};
    Json event = event_head("mayhem_offer_eligible", delivery);
    // The smaller number is subtracted because the counts are taken as unsigned: with 2 recognised
    // and 3 matched the unknown count is 0, not a huge number after an underflow.
    add(event, {{"recognizedSlotCount", offer.recognised},
                {"matchedSlotCount", offer.matched},
                {"unknownSlotCount", offer.recognised - std::min(offer.matched, offer.recognised)},
                {"slotMask", offer.slot_mask},
                {"slotSource", offer.slot_source},
                {"ocrElapsedMs", offer.ocr_elapsed_ms}});
    append(now_ms, std::move(event));
    return delivery;
}

RequestContext MayhemDelivery::record_mayhem_choice_request(std::uint64_t now_ms, const DeliveryContext& delivery,
                                                            std::string_view response_version, bool cache_hit) {
    // The generation comes from the delivery, and the refresh generation of the snapshot isn't
    // touched. Binding has to precede the count below, or the request would go on with the numbers
    // of another generation.
    bind(delivery.runtime_generation);
    const RequestContext request{delivery, ++match_.requests};
    Json event = event_head("mayhem_choice", delivery);
    add(event, {{"phase", "request"},
                {"requestSeq", request.request_seq},
                {"responseVersion", response_version},
                {"cacheHit", cache_hit}});
    append(now_ms, std::move(event));
    return request;
}

// Doesn't bind: an answer can arrive when another generation already runs, and binding to the old
// one would clear the state of the current match. The event is filed under the numbers of the
// request, and requestSeq joins the two.
void MayhemDelivery::record_mayhem_recommendation_diagnostic(std::uint64_t now_ms, const RequestContext& request,
                                                             const Response& response) {
    Json event = event_head("mayhem_choice", request.delivery);
    add(event, {{"phase", "response"},
                {"requestSeq", request.request_seq},
                {"outcome", response.outcome},
                {"cacheHit", response.cache_hit},
                {"elapsedMs", elapsed(response.elapsed_ms)},
                {"recommendationCount", response.recommendations},
                {"noDataCount", response.without_data},
                {"staleResultReason", response.stale_reason}});
    append(now_ms, std::move(event));
}

// Gives out the number under which the overlay's receipt is later found, and notes both the origin
// of the data and what is current now. A delivery of generation 4 published in generation 5 keeps
// 4 as runtime_generation and gets 5 as current_runtime_generation, so the mismatch can be seen.
// Without a delivery both are the same.
MayhemPublication MayhemDelivery::begin_mayhem_publication(const std::optional<DeliveryContext>& delivery,
                                                           std::uint64_t generation, std::uint64_t refresh) {
    bind(generation);
    refresh_generation_ = refresh;
    return {.delivery = delivery,
            .runtime_generation = delivery ? delivery->runtime_generation : generation,
            .refresh_generation = delivery ? delivery->refresh_generation : refresh,
            .publish_seq = ++match_.publications,
            .current_runtime_generation = generation,
            .current_refresh_generation = refresh};
}

void MayhemDelivery::record_mayhem_publish(std::uint64_t now_ms, const MayhemPublication& publication,
                                           const Published& published) {
    Json event = event_head(delivery_event,
                            publication.delivery.value_or(DeliveryContext{
                                publication.runtime_generation, publication.refresh_generation, match_.panel_episode}));
    // The context made up above has no real offer, and whatever number it holds would look like a
    // revision; null says that there was none.
    if (!publication.delivery) event.set("offerRevision", {});
    // What the caller names as source goes before the generation of the delivery. With neither,
    // the source is null and so is runtimeGenerationMatched: not known is kept apart from false.
    std::optional<std::uint64_t> source = published.source_generation;
    if (!source && publication.delivery) source = publication.delivery->runtime_generation;
    add(event, {{"phase", publish_phase},
                {"publishSeq", publication.publish_seq},
                {"sourceRuntimeGeneration", source},
                {"currentRuntimeGeneration", publication.current_runtime_generation},
                {"currentRefreshGeneration", publication.current_refresh_generation},
                {"runtimeGenerationMatched", source ? Json(*source == publication.current_runtime_generation) : Json()},
                {"refreshGenerationMatched", publication.refresh_generation == publication.current_refresh_generation},
                {"renderState", published.render_state},
                {"panelStatus", published.panel_status},
                {"elapsedMs", elapsed(published.elapsed_ms)}});
    add(event, published.slots);
    append(now_ms, std::move(event));
}

void MayhemDelivery::record_mayhem_overlay_geometry(std::uint64_t now_ms, const MayhemPublication& publication,
                                                    const Json& geometry) {
    // Once another generation is bound, match_ describes that one. Late geometry would get a wrong
    // episode and overwrite the fingerprint of the current match, so it is dropped.
    if (!geometry.is_object() || generation_ != publication.current_runtime_generation) return;
    // The episode is part of the fingerprint, so unchanged geometry is recorded once more for a
    // newly opened panel. Only the last one is remembered: A, A, B, A leaves three events.
    std::string fingerprint = fmt::format("{}|{}", match_.panel_episode, geometry.to_text());
    if (match_.geometry == fingerprint) return;
    match_.geometry = std::move(fingerprint);
    Json event = Json::object({{"event", "mayhem_overlay_geometry"},
                               {"mayhemRuntimeGeneration", publication.runtime_generation},
                               {"refreshGeneration", publication.refresh_generation},
                               {"panelEpisodeSeq", match_.panel_episode},
                               {"publishSeq", publication.publish_seq}});
    for (const Json::Member& member : geometry.members()) event.set(member.key, member.value);
    append(now_ms, std::move(event));
}

// Goes from the newest event back, so the latest one wins. The result is null when none fits or
// when it was already pushed out. The pointer leads into recent_ and must not be used after the
// next append(), which may remove that very event.
const Json* MayhemDelivery::find_publish(std::uint64_t generation, std::uint64_t publish_seq,
                                         std::string_view phase) const {
    for (const Json& event : recent_ | std::views::reverse)
        if (event["event"] == delivery_event && event["phase"] == phase && event["publishSeq"] == publish_seq &&
            event["mayhemRuntimeGeneration"] == generation)
            return &event;
    return nullptr;
}

void MayhemDelivery::record_mayhem_render_ready(std::uint64_t now_ms, const RenderReceipt& receipt,
                                                std::uint64_t current_generation, std::uint64_t current_refresh) {
    // A second receipt for the same publication is ignored for as long as the first is still in
    // the timeline.
    if (find_publish(receipt.runtime_generation, receipt.publish_seq, render_phase)) return;
    static const Json nothing;
    const Json* found = find_publish(receipt.runtime_generation, receipt.publish_seq, publish_phase);
    // A receipt whose publish event isn't found is recorded all the same, with publishMatched
    // false. The empty value lets the lines below read their fields in one way for both cases.
    const Json& publish = found ? *found : nothing;
    const auto published_at = publish["occurredAtUnixMs"].as_u64();
    // Kept as it was at publishing, so a null stays visible in sourceRuntimeGenerationMatched. The
    // overall runtimeGenerationMatched is stricter: it needs a true here and a receipt of the
    // current generation, so null counts as false there.
    const Json& source_matched = publish["runtimeGenerationMatched"];
    // The current numbers are only compared, not bound, so a late receipt leaves the running match
    // alone. The refresh matches only if receipt, publish event and current number agree: 7, 7 and
    // 8 give false.
    Json event =
        Json::object({{"event", delivery_event},
                      {"phase", render_phase},
                      {"mayhemRuntimeGeneration", receipt.runtime_generation},
                      {"refreshGeneration", receipt.refresh_generation},
                      {"panelEpisodeSeq", publish["panelEpisodeSeq"]},
                      {"offerRevision", publish["offerRevision"]},
                      {"publishSeq", receipt.publish_seq},
                      {"publishMatched", found != nullptr},
                      {"sourceRuntimeGeneration", publish["sourceRuntimeGeneration"]},
                      {"currentRuntimeGeneration", current_generation},
                      {"runtimeGenerationMatched",
                       receipt.runtime_generation == current_generation && source_matched.as_bool() == true},
                      {"sourceRuntimeGenerationMatched", source_matched},
                      {"currentRefreshGeneration", current_refresh},
                      {"refreshGenerationMatched", receipt.refresh_generation == current_refresh &&
                                                       publish["refreshGeneration"] == receipt.refresh_generation},
                      {"renderState", receipt.render_state},
                      {"visible", receipt.visible},
                      {"renderDurationMs", elapsed(receipt.duration_ms)},
                      {"publishToRenderElapsedMs", published_at ? Json(ms_since(*published_at, now_ms)) : Json()},
                      {"rendererSurface", "overlay-mayhem"}});
    add(event, receipt.slots);
    append(now_ms, std::move(event));
}

void MayhemDelivery::record_mayhem_overlay_window(std::uint64_t now_ms, const std::optional<Bounds>& target,
                                                  const std::optional<Bounds>& window, std::string_view reason,
                                                  std::optional<double> scale) {
    // Holds just the places and the scale until the fingerprint is taken. Event name, episode and
    // reason come in afterwards, so a new reason or episode alone makes no event. There is no
    // generation among the arguments; the event belongs to the one bound last, and binding another
    // forgets the fingerprint.
    Json places = Json::object({{"targetPhysicalBounds", rectangle(target)},
                                {"windowPhysicalBounds", rectangle(window)},
                                {"windowScaleFactor", scale}});
    std::string fingerprint = places.to_text();
    if (match_.window == fingerprint) return;
    match_.window = std::move(fingerprint);
    add(places, {{"event", "mayhem_overlay_window"},
                 {"mayhemRuntimeGeneration", generation_},
                 {"panelEpisodeSeq", match_.panel_episode},
                 {"reason", reason}});
    append(now_ms, std::move(places));
}

// Leaves episode and offer revision as they are, as a refresh starts no new match. If revision 3
// stands here as the previous one, the next offer in this episode gets 4.
void MayhemDelivery::record_mayhem_manual_refresh(std::uint64_t now_ms, std::uint64_t generation, std::uint64_t refresh,
                                                  bool had_visible_panel, bool had_stable_cards) {
    bind(generation);
    refresh_generation_ = refresh;
    append(now_ms, Json::object({{"event", "mayhem_manual_refresh"},
                                 {"mayhemRuntimeGeneration", generation},
                                 {"refreshGeneration", refresh},
                                 {"panelEpisodeSeq", match_.panel_episode},
                                 {"previousOfferRevision", match_.offer_revision},
                                 {"hadVisiblePanel", had_visible_panel},
                                 {"hadStableCards", had_stable_cards}}));
}

void MayhemDelivery::record_mayhem_match_reset(std::uint64_t now_ms, std::uint64_t generation, std::uint64_t refresh,
                                               bool active, std::string_view reason, std::uint64_t cleared_answers) {
    // Read before bind() overwrites it. If the generation is the same as before, bind() clears
    // nothing and the event shows equal numbers in both fields.
    const auto previous = generation_;
    bind(generation);
    refresh_generation_ = refresh;
    append(now_ms, Json::object({{"event", "mayhem_match_reset"},
                                 {"mayhemRuntimeGeneration", generation},
                                 {"refreshGeneration", refresh},
                                 {"previousGeneration", previous},
                                 {"active", active},
                                 {"resetReason", reason},
                                 {"clearedCacheEntries", cleared_answers}}));
}

Json MayhemDelivery::snapshot() const {
    // The events are copied, so the result stays as it is when more are recorded. The numbers
    // beside them are those of the moment and may be newer than the last event, since beginning a
    // publication already changes the generations.
    return Json::object({{"schemaVersion", "mayhem_delivery_diagnostic_timeline_v1"},
                         {"diagnosticSessionId", diagnostic_session_id()},
                         {"currentRuntimeGeneration", generation_},
                         {"currentRefreshGeneration", refresh_generation_},
                         {"currentPanelEpisodeSeq", match_.panel_episode},
                         {"currentOfferRevision", match_.offer_revision},
                         {"recent", Json::Items(recent_.begin(), recent_.end())}});
}

}
