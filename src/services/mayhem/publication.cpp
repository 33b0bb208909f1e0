/*
 * Brings overlay payloads to the clients, one at a time under the connection update lock. A result
 * that arrives late is first checked, under that lock, against the platform data it was begun
 * with. Then `publish` completes the payload with slot count, geometry and placeholders, stamps it
 * with the current generations, records it, stores it and tells everyone. A payload may be made
 * from the one stored before it, so reading, making and storing have to happen under the same
 * lock.
 */
#include "services/mayhem/publication.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "base/core/numbers.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/draft_session.hpp"
#include "services/bridge/ws_messages.hpp"
#include "services/mayhem/overlay_geometry.hpp"
#include "services/mayhem/overlay_payloads.hpp"
#include "services/settings/account_identity.hpp"

namespace tarnivel::mayhem {

namespace {

constexpr log::Target target{"tarnivel_app_lib::mayhem"};

auto delivery_timeline(const bridge::ServiceContext& context) {
    return context.bridge.area<diagnostics::MayhemDelivery>().lock();
}

// Anything else that stands under the key is replaced by an empty object, and its content is lost.
Json& runtime_of(Json& object) {
    Json& runtime = object.member("runtime");
    if (!runtime.is_object()) runtime = Json::object();
    return runtime;
}

void stamp_mayhem_source(Json& object, const PlatformSnapshot& platform) {
    // A choice payload need not be an object: the static prefetch passes on whatever answer it was
    // given.
    if (!object.is_object()) return;
    Json& runtime = runtime_of(object);
    runtime.set("mayhemServer", platform.server());
    runtime.set("mayhemSourceGeneration", platform.revision);
}

// All cards get their place, and those that were found and can't be read an entry too.
void add_cards_on_screen(Json& payload) {
    const Json &runtime = std::as_const(payload)["runtime"], &panel = std::as_const(payload)["ocrDetections"];
    const Json& augments = std::as_const(payload)["currentAugments"];
    // A hidden payload leaves here untouched and keeps the geometry that it already carries.
    if (runtime["panelVisible"].as_bool() != true) return;
    const OfferSlots slots = recognised_offer_slots(panel);
    // Measured over all cards that can be shown, while only those that were read can count as
    // covered below.
    Json geometry = build_overlay_geometry(display_slots(panel, slots));
    // During a refresh the entries are left alone, but the geometry is renewed all the same.
    if (runtime["refreshing"].as_bool() != true && panel_status(panel) == "visible" && augments.is_array()) {
        std::vector<std::uint64_t> covered;
        // A card that was read but whose entry is marked missing isn't covered, so it can still
        // get a placeholder.
        for (const MayhemOfferSlot& slot : slots)
            if (slot_not_marked_missing(slot, augments)) covered.push_back(slot.index);
        // Finished before the payload is changed, because `augments` and `panel` refer into it.
        Json merged = merge_missing_card_placeholders(augments, unrecognised_panel_cards(panel, covered));
        payload.set("card_footer_blocks", merged);
        payload.set("currentAugments", std::move(merged));
    }
    payload.member("runtime").set("debug", std::move(geometry));
}

diagnostics::MayhemPublication stamp(const bridge::ServiceContext& context, Json& payload,
                                     const std::optional<DeliveryContext>& delivery) {
    const SessionGeneration generation = mayhem_generation_snapshot(context.bridge);
    const PlatformSnapshot platform = mayhem_platform_snapshot(context.bridge);
    // Begun even if the payload turns out not to be an object, since the caller records the
    // publication in either case.
    const auto publication =
        delivery_timeline(context)->begin_mayhem_publication(delivery, generation.count, platform.data_revision);
    if (!payload.is_object()) return publication;

    // Asked first because `member` makes a key that isn't there, and a payload without an answer
    // should not gain one.
    if (payload.contains("choicePayload")) stamp_mayhem_source(payload.member("choicePayload"), platform);
    stamp_mayhem_source(payload, platform);
    Json& runtime = runtime_of(payload);
    runtime.set("mayhemIdentityGeneration", settings::account_binding_generation());
    // Replaces the generation that the payload was made for, so that one has to be read before
    // `stamp` is called.
    runtime.set("mayhemRuntimeGeneration", generation.count);
    runtime.set("deliveryDiagnostic", Json::object({{"schemaVersion", "mayhem_overlay_delivery_key_v1"},
                                                    {"mayhemRuntimeGeneration", publication.runtime_generation},
                                                    {"refreshGeneration", publication.refresh_generation},
                                                    {"publishSeq", publication.publish_seq}}));
    return publication;
}

// All or nothing: a single coordinate that is missing or not finite makes the result null, which
// `record` takes for no place. Unlike in the geometry itself, sizes aren't raised to 1 here.
Json whole_rect(const Json& rect) {
    Json whole = Json::object();
    for (const char* key : {"x", "y", "width", "height"}) {
        const auto number = rect[key].as_f64();
        if (!number || !std::isfinite(*number)) return {};
        whole.set(key, rounded_i64(*number));
    }
    return whole;
}

// Where the overlay and its cards lie, without what was read on them
Json summarize_geometry(const Json& geometry, std::size_t card_count) {
    const auto all = geometry["cards"].items();
    Json cards = Json::array();
    // `first` must not be asked for more cards than there are, and the offer's count can exceed
    // those that have a rectangle.
    for (const Json& card : all.first(std::min(all.size(), card_count))) {
        const std::string_view source = text_of(card["slotSource"]);
        cards.push(Json::object(
            {{"offeredIndex", card["offeredIndex"].as_u64()},
             {"absoluteRect", whole_rect(card["absoluteRect"])},
             {"slotSource", one_of(source, {fixed_region_source, detector_fallback_source}) ? source : "other"}}));
    }
    Json summary = Json::object({{"source", geometry["source"] == geometry_source ? geometry_source : "other"},
                                 {"interactive", geometry["interactive"].as_bool() == true},
                                 {"cards", std::move(cards)}});
    for (const char* key : {"viewportBounds", "overlayBounds", "overlayPhysicalBounds"})
        summary.set(key, whole_rect(geometry[key]));
    return summary;
}

std::string_view shown_status(const Json& payload) {
    const std::string_view status = text_of(payload["runtime"]["panelStatus"]);
    return one_of(status, {"hidden", "visible"}) ? status : "unknown";
}

void record(const bridge::ServiceContext& context, const diagnostics::MayhemPublication& publication,
            const Json& payload, std::optional<std::uint64_t> source_generation, Duration took) {
    const std::uint64_t now = context.bridge.clock().unix_ms_u64();
    const std::string_view status = shown_status(payload);
    const Json& geometry = payload["runtime"]["debug"];
    // Only a visible offer with complete physical bounds has a place. For the others null is
    // recorded as the geometry, so that an old one kept in a hidden payload isn't taken for
    // current.
    const bool has_place = payload["presentation"].as_text() == augments_presentation && status == "visible" &&
                           !whole_rect(geometry["overlayPhysicalBounds"]).is_null();
    const Json places = has_place ? summarize_geometry(geometry, mayhem_offer_slot_count(payload)) : Json();
    const auto timeline = delivery_timeline(context);
    timeline->record_mayhem_publish(now, publication,
                                    {.render_state = render_state(payload),
                                     .panel_status = status,
                                     .slots = count_cards(payload["currentAugments"]),
                                     .elapsed_ms = std::chrono::duration<double, std::milli>(took).count(),
                                     .source_generation = source_generation});
    timeline->record_mayhem_overlay_geometry(now, publication, places);
}

// With the publish lock held
void publish(const bridge::ServiceContext& context, Json payload, const std::optional<DeliveryContext>& delivery) {
    if (std::as_const(payload)["presentation"].as_text() == augments_presentation) {
        const Json& panel = std::as_const(payload)["ocrDetections"];
        // The panel decides about the count if there is one, otherwise the payload itself.
        payload.set("slotCount", mayhem_offer_slot_count(panel.is_object() ? panel : payload));
    }
    const TimePoint begun = context.bridge.clock().now();
    // Has to come before `stamp`. If the payload was made in generation 4 and the session is now
    // at 5, the record names 4 as its source while the payload goes out with 5.
    const auto source_generation = std::as_const(payload)["runtime"]["mayhemRuntimeGeneration"].as_u64();
    add_cards_on_screen(payload);
    const auto publication = stamp(context, payload, delivery);
    // The time taken covers completing and stamping the payload, but not handing it to the
    // clients.
    record(context, publication, payload, source_generation, context.bridge.clock().now() - begun);
    log::debug(target, "mayhem: overlay publish completed",
               {{"presentation", std::as_const(payload)["presentation"]}, {"render_state", render_state(payload)}});
    // Stored before it is told, so that whoever asks after the message finds this payload and not
    // the one before.
    set_mayhem_overlay_data(context.bridge, payload);
    bridge::tell_everyone(context, "mayhem-overlay-data", payload);
}

// Sends the bare answer as a message of its own. It is stamped as a copy; the one inside the
// payload gets its stamp in `publish`.
void emit_runtime_overlay(const bridge::ServiceContext& context, Json answer) {
    stamp_mayhem_source(answer, mayhem_platform_snapshot(context.bridge));
    bridge::emit_to_all(context.application, "mayhem-runtime-overlay", std::move(answer));
}

// True while the platform and its data revision are those the work began with and the caller's own
// test, if it gave one, agrees. It is asked with the publish lock held, so that no other
// publication comes between the check and its own.
bool holds(const bridge::ServiceContext& context, const LateResult& result) {
    const PlatformSnapshot now = mayhem_platform_snapshot(context.bridge);
    return now.is_riot == result.begun.is_riot && now.data_revision == result.begun.data_revision &&
           (!result.is_current || result.is_current());
}

bool shows_an_offer(const bridge::ServiceContext& context) {
    const Json panel =
        apply_panel_staleness(current_mayhem_ocr_panel(context.bridge), context.bridge.clock().unix_ms_u64());
    const std::string_view status = panel_status(panel);
    // A clear word from the panel outweighs the stored payload: if that one still says visible
    // while the panel is hidden, there is no offer. The stored one is asked only when the panel
    // says neither.
    if (status == "visible" || status == "hidden") return status == "visible";
    const Json shown = bridge::mayhem_overlay_data(context.bridge);
    return shown["runtime"]["panelVisible"].as_bool() == true && !shown["currentAugments"].items().empty();
}

}

// `make` gets the stored payload and runs under the lock, so nothing published meanwhile can be
// overwritten with older content. If it gives nothing, what is shown stays and the result is
// false.
bool publish_mayhem_overlay(const bridge::ServiceContext& context, const MakePayload& make,
                            const std::optional<DeliveryContext>& delivery) {
    const std::lock_guard publishing(context.bridge.connection_update_lock);
    auto payload = make(bridge::mayhem_overlay_data(context.bridge));
    if (payload) publish(context, *std::move(payload), delivery);
    // Moving the content out leaves the optional filled, so this still tells whether there was a
    // payload.
    return payload.has_value();
}

void publish_mayhem_overlay(const bridge::ServiceContext& context, const Json& payload) {
    publish_mayhem_overlay(context, [&](const Json&) { return payload; });
}

bool publish_draft_result(const bridge::ServiceContext& context, const LateResult& result, const Json& payload) {
    const std::lock_guard publishing(context.bridge.connection_update_lock);
    if (!holds(context, result)) return false;
    publish(context, payload, {});
    return true;
}

// `make` runs only if the result still holds; otherwise null comes back and nothing is sent. The
// returned payload is as `make` built it, because `publish` adds its stamps and placeholders to a
// copy.
Json publish_choice_result(const bridge::ServiceContext& context, const LateResult& result,
                           const std::function<Json()>& make, const DeliveryContext& delivery) {
    const std::lock_guard publishing(context.bridge.connection_update_lock);
    if (!holds(context, result)) return {};
    Json payload = make();
    emit_runtime_overlay(context, std::as_const(payload)["choicePayload"]);
    publish(context, payload, delivery);
    return payload;
}

bool publish_prefetch_result(const bridge::ServiceContext& context, const LateResult& result, const Json& payload,
                             std::string_view hero_key) {
    const std::lock_guard publishing(context.bridge.connection_update_lock);
    if (!holds(context, result)) return false;
    emit_runtime_overlay(context, payload["choicePayload"]);
    // The static payload is a hidden one and would take the cards off the screen, so it is held
    // back while an offer is shown. The answer itself has gone out by then, and the result is true
    // in both cases.
    if (shows_an_offer(context))
        log::debug(target, "mayhem: kept active augment surface while static pre-fetch completed",
                   {{"hero_key", hero_key}});
    else
        publish(context, payload, {});
    return true;
}

// Passes on that cards have moved without asking for a new answer. The entries stay, and `publish`
// measures the geometry anew from the panel set here.
bool refresh_ocr_detections(const bridge::ServiceContext& context, const OfferSlots& slots, const Json& panel,
                            std::string& signature) {
    std::string places = slot_rects_json(slots);
    if (places == signature) return false;
    return publish_mayhem_overlay(context, [&](Json shown) -> std::optional<Json> {
        if (std::as_const(shown)["runtime"]["panelVisible"].as_bool() != true) return {};
        // Taken over only once the payload is sure to go out. If the overlay isn't visible, the
        // old signature stays and the next call tries again with the same places.
        signature = std::move(places);
        shown.set("ocrDetections", panel);
        shown.set("updatedAt", context.bridge.clock().unix_ms_u64());
        return shown;
    });
}

diagnostics::MayhemDelivery::Slots count_cards(const Json& augments) {
    diagnostics::MayhemDelivery::Slots counts;
    for (const Json& card : augments.items()) {
        const bool lacks_data = card["no_data"].as_bool() == true;
        ++counts.rendered;
        // A truth value adds 0 or 1. Of three cards, one without data and one loading, 3 are
        // rendered, 1 is without data and 1 is actionable.
        counts.without_data += lacks_data;
        counts.actionable += !lacks_data && card["loading"].as_bool() != true;
    }
    return counts;
}

// The first state that fits wins, so a hidden panel stays "hidden" even if its old entries were
// still loading. After that, one loading card makes the whole offer "loading", and one card with
// data among others without makes it "ready".
std::string_view render_state(const Json& payload) {
    const Json& runtime = payload["runtime"];
    if (runtime["refreshing"].as_bool() == true) return "refreshing";
    if (runtime["panelStatus"].as_text() == "hidden") return "hidden";
    if (runtime["choiceUnavailable"].as_bool() == true) return "no_data";
    const auto augments = payload["currentAugments"].items();
    const auto says = [](const char* key) { return [key](const Json& entry) { return entry[key].as_bool() == true; }; };
    // The empty list has to be caught here, because `all_of` is true for it and would report
    // "no_data".
    if (augments.empty() || std::ranges::any_of(augments, says("loading"))) return "loading";
    return std::ranges::all_of(augments, says("no_data")) ? "no_data" : "ready";
}

}
