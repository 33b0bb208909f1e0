/*
 * Tells pages which champions a Mayhem draft offers and how they are graded.
 * handle_mayhem_draft_phase reacts once to each new signature: it sends the session, publishes
 * slots with the grades known so far and starts a task for the backend's grades. That task turns
 * the answer into slots again and publishes them only while the draft is still the one it asked
 * about. The signature ties these steps together, both against telling a draft twice and against
 * late results.
 */
#include "services/mayhem/draft_heroes.hpp"
#include <algorithm>
#include <map>
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "platform/system/panel_scale.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/draft_session.hpp"
#include "services/bridge/game_window.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/lcu_payload.hpp"
#include "services/mayhem/hero_slot_strip.hpp"
#include "services/mayhem/publication.hpp"

namespace tarnivel::mayhem {

namespace {

constexpr log::Target target{"tarnivel_app_lib::mayhem"};

// Reported as draftSlotCount whatever the number of heroes in the list.
constexpr int places = 10;

// How far the champions of the row stand apart
std::optional<double> slot_gap(const bridge::BridgeState& state) {
    const auto client = bridge::followed_league_client(state);
    const auto monitors = list_monitors_for_panels();
    if (!client) return {};
    // Without a list of monitors the scale is taken as 1. The gap stays empty if the client's
    // window isn't known or no strip fits its bounds.
    const auto strip =
        mayhem_hero_slot_strip(client->bounds, monitors ? monitor_for(*monitors, client->bounds).scale : 1);
    return strip ? std::optional(strip->unit) : std::nullopt;
}

// The defaults mean "not graded"; pending_hero_slots looks for exactly this "?".
struct Grade {
    std::string text = "?";
    std::optional<std::int64_t> tier;
};

Grade grade_of(const Json& hero) {
    const Json* value = first_member(hero, {"display_grade", "hm_grade", "hero_grade"});
    const std::string_view text = value ? trim(text_of(*value)) : "";
    // Blank text and "-" count as no grade, and a tier beside them is dropped too. Otherwise " a "
    // becomes "A".
    if (text.empty() || text == "-") return {};
    const Json* tier = first_member(hero, {"display_tier", "tier"});
    return {to_upper(text), tier ? tier->as_i64() : std::nullopt};
}

// Puts a slot together from two sources: key and name are the hero's own where they are text, else
// those of the graded entry, while the grade comes from the graded entry alone. Callers without an
// answer pass the hero as both.
Json slot_of(const Json& hero, std::size_t position, const Json& graded) {
    const auto own_or_graded = [&](const char* key) {
        return hero[key].is_text() ? hero[key] : graded[key].is_text() ? graded[key] : Json("");
    };
    const Grade grade = grade_of(graded);
    // An index that is no integer is replaced by the position in the list, which counts from zero.
    const Json* index = hero.find("offeredIndex");
    return Json::object({{"id", json_first_integer({hero["id"], graded["id"]}).value_or(0)},
                         {"key", own_or_graded("key")},
                         {"name", own_or_graded("name")},
                         {"display_grade", grade.text},
                         {"display_tier", grade.tier},
                         {"offeredIndex", index && index->as_i64() ? *index : Json(position)}});
}

// By id first, then by any of the names
std::vector<std::string> champion_reference_keys(const Json& hero) {
    std::vector<std::string> keys;
    if (const auto id = positive(hero["id"].as_i64())) keys.push_back(fmt::format("id:{}", *id));
    for (const char* name : {"key", "alias", "name", "cn_name", "championName"})
        if (const std::string_view text = trim(text_of(hero[name])); !text.empty())
            keys.push_back("ref:" + to_lower(text));
    // Sorting keeps the id in front, since "id:" comes before "ref:"; the names follow in
    // alphabetical order, not in the order of the fields.
    std::ranges::sort(keys);
    return keys;
}

}

Json mayhem_draft_session(const bridge::BridgeState& state, const Json& client, const Json& draft) {
    Json session = Json::object({{"gamePhase", "ChampSelect"},
                                 {"isMayhem", true},
                                 {"modeKind", "mayhem"},
                                 {"mayhem", draft},
                                 {"sessionKey", text_of(draft["sessionKey"])},
                                 {"queueId", bridge::current_game_facts(state).queue},
                                 {"partialBpReady", false}});
    // Copies only the fields that the client's payload has, so that an absent one stays absent.
    for (const char* key : {"rawGamePhase", "myTeam", "enemyTeam", "theirTeam", "localPlayerCellId", "laneAuthority",
                            "laneAuthorityReason", "matchContext"})
        if (const Json* value = client.find(key)) session.set(key, *value);
    return session;
}

// Ids 12 and 40 with championRef "x" give "draft|12,40|x". The order counts, so the same champions
// in other places are a new draft; a hero without an integer id leaves no trace in it.
std::string draft_signature(const Json& draft) {
    std::vector<std::int64_t> ids;
    // Held in a variable because the loop runs over a view of it, and a temporary could be gone by
    // then.
    const Json heroes = draft_slot_heroes(draft);
    for (const Json& hero : heroes.items())
        if (const auto id = hero["id"].as_i64()) ids.push_back(*id);
    return fmt::format("draft|{}|{}", fmt::join(ids, ","), text_of(draft["championRef"]));
}

// The first list that isn't empty is taken whole; the lists are never merged.
Json draft_slot_heroes(const Json& draft) {
    for (const char* list : {"draftSlotHeroes", "benchHeroes", "poolHeroes"})
        if (!draft[list].items().empty()) return draft[list];
    return Json::array();
}

// Prefers the key, then a positive id, then the name. A hero with none of them gives nothing and
// is left out of the question, though he keeps his slot.
std::optional<Json> hero_pool_entry(const Json& hero) {
    const std::string_view key = trim(text_of(hero["key"])), name = trim(text_of(hero["name"]));
    if (!key.empty()) return key;
    if (const auto id = positive(hero["id"].as_i64())) return *id;
    return name.empty() ? std::nullopt : std::optional<Json>(name);
}

Json pending_hero_slots(const Json& heroes, const Json& shown) {
    Json slots = Json::array();
    for (const Json& hero : heroes.items()) {
        Json slot = slot_of(hero, slots.size(), hero);
        const auto known =
            std::ranges::find_if(shown.items(), [&](const Json& other) { return other["id"] == hero["id"]; });
        // Only a slot still at "?" borrows from what is shown, so a grade that the draft brings
        // along wins. Grade and tier are taken together, lest they come from different sources.
        if (std::as_const(slot)["display_grade"] == Json("?") && known != shown.items().end())
            for (const char* key : {"display_grade", "display_tier"}) slot.set(key, (*known)[key]);
        slots.push(std::move(slot));
    }
    return slots;
}

Json graded_hero_slots(const Json& heroes, const Json& recommendations) {
    // Points into the recommendations, which therefore must stay unchanged until the slots are
    // built.
    std::map<std::string, const Json*> known;
    for (const Json& recommendation : recommendations.items()) {
        const Json* named = recommendation.find("hero");
        // An entry may wrap its champion in "hero" or be the champion itself.
        const Json& hero = named ? *named : recommendation;
        // try_emplace keeps the first entry for a key, so an earlier recommendation wins over a
        // later one with the same id or name.
        for (std::string& key : champion_reference_keys(hero)) known.try_emplace(std::move(key), &hero);
    }
    Json slots = Json::array();
    for (const Json& hero : heroes.items()) {
        const auto keys = champion_reference_keys(hero);
        // The hero's id is tried first; a shared name only helps if the id isn't known. Without a
        // match the slot is built from the hero's own fields.
        const auto found = std::ranges::find_if(keys, [&](const std::string& key) { return known.contains(key); });
        Json slot = slot_of(hero, slots.size(), found == keys.end() ? hero : *known[*found]);
        // Set only where the answer named the hero, and then it may still be "?".
        if (found != keys.end()) slot.set("hm_grade", std::as_const(slot)["display_grade"]);
        slots.push(std::move(slot));
    }
    return slots;
}

// What the task needs, fixed when the draft was told. The draft may change during the request, so
// the result is held against this and not against newer state.
struct MayhemDraft::Question {
    std::string signature;
    Json session_key, heroes, pending;
    std::uint64_t generation = 0;
    PlatformSnapshot platform;
};

MayhemDraft::MayhemDraft(const bridge::ServiceContext& context, backend::Service& service)
    : context_(context), service_(service), grades_(context.tasks, "Mayhem champions") {}

// Pending and graded slots go out in the same shape; stateSource is what tells them apart.
Json MayhemDraft::payload(const Json& session_key, Json slots, std::string_view source) const {
    return Json::object({{"mode", "aram_mayhem"},
                         {"presentation", "overlay_mayhem_draft_heroes"},
                         {"sessionKey", text_of(session_key)},
                         {"queueId", bridge::current_game_facts(context_.bridge).queue},
                         {"currentHeroes", std::move(slots)},
                         {"runtime", Json::object({{"stateSource", source},
                                                   {"draftSlotCount", places},
                                                   {"draftSlotGapPx", slot_gap(context_.bridge)},
                                                   {"overlayMode", "draft_hero_slots"}})},
                         {"updatedAt", context_.bridge.clock().unix_ms_u64()}});
}

void MayhemDraft::handle_mayhem_draft_phase(const Json& draft, std::uint64_t generation) {
    std::string signature = draft_signature(draft);
    if (signature == signature_) return;
    // Remembered before anything is sent, so the next look at the same draft does nothing, even if
    // this one had no heroes to show.
    signature_ = signature;

    const Json client = bridge::build_lcu_update_payload(context_.bridge);
    Json session = mayhem_draft_session(context_.bridge, client, draft);
    session.set("autoOpen", true);
    // Counts the team members who have a champion; an id of 0 is none.
    session.set("allyVisibleCount", std::ranges::count_if(client["myTeam"].items(), [](const Json& member) {
                    return positive(member["championId"].as_i64()).has_value();
                }));
    bridge::emit_to_all(context_.application, "draft-session-update", std::move(session));
    bridge::emit_to_all(
        context_.application, "overlay-presentation-update",
        Json::object({{"presentation", "draft_mayhem"}, {"reason", "mayhem_draft_phase"}, {"show", true}}));

    Json heroes = draft_slot_heroes(draft);
    // Without heroes the session has been told, but there is nothing to show in the overlay or to
    // ask.
    if (heroes.empty()) return;
    Question question{
        .signature = signature,
        .session_key = draft["sessionKey"],
        .pending = pending_hero_slots(heroes, bridge::mayhem_overlay_data(context_.bridge)["currentHeroes"]),
        .generation = generation,
        .platform = mayhem_platform_snapshot(context_.bridge)};
    // Moved only now, because the pending slots above are built from the same list.
    question.heroes = std::move(heroes);
    // Goes out before the request, so that the overlay has its slots while the backend is still
    // working.
    publish_mayhem_overlay(context_, payload(question.session_key, question.pending, "draft_hero_slots_pending"));
    // The task owns its question but uses this object, which has to outlive it.
    grades_.start(std::move(signature), [this, question = std::move(question)](const Scope& scope) {
        fetch_draft_hero_grades(scope, question);
    });
}

// A draft's signature is never empty, so after clearing it the next draft differs in any case and
// was_shown is false until then.
void MayhemDraft::forget() {
    grades_.abort();
    signature_.clear();
}

// Generation and phase alone wouldn't notice a swap of champions within the same selection; the
// signature, formed anew from the current draft, does.
bool MayhemDraft::is_draft_result_current(const Question& question) const {
    return is_mayhem_generation_current(context_.bridge, question.generation) &&
           bridge::current_gameflow_phase(context_.bridge) == GamePhase::champ_select &&
           draft_signature(bridge::current_mayhem_draft_context(context_.bridge)) == question.signature;
}

void MayhemDraft::fetch_draft_hero_grades(const Scope& scope, const Question& question) const {
    Json pool = Json::array();
    for (const Json& hero : question.heroes.items())
        if (auto entry = hero_pool_entry(hero)) pool.push(*std::move(entry));

    Json recommendations;
    // These hold too when no hero could be named: nothing is asked then, but the warning is logged
    // and the pending slots are published.
    bool is_news = true, is_offered = true;
    if (!pool.empty()) {
        // One recommendation for each hero, within 1 to 20: 3 heroes ask for 3, 25 for 20.
        const std::size_t limit = std::clamp<std::size_t>(question.heroes.size(), 1, 20);
        Json body = Json::object(
            {{"pool", std::move(pool)}, {"current_team", Json::array()}, {"exclude", Json::array()}, {"limit", limit}});
        const auto answer = fetch_static_with_retry(scope, service_,
                                                    {.endpoint = backend::endpoint::champion_grades,
                                                     .query = {{"server", std::string(question.platform.server())}},
                                                     .body = std::move(body)});
        if (answer) recommendations = (*answer)["recommendations"];
        is_news = answer || answer.error().is_news;
        is_offered = answer || answer.error().kind != backend::not_offered;
    }
    // A stopped task must not log or publish, whatever came back.
    if (scope.stopping()) return;
    if (recommendations.items().empty() && is_news)
        log::warn(target, "mayhem: draft batch grade request failed, keeping pending grades",
                  {{"hero_count", question.heroes.size()}});

    // An empty or failed answer would wipe the grades already shown, so the pending slots are sent
    // again under the final source.
    Json slots =
        recommendations.items().empty() ? question.pending : graded_hero_slots(question.heroes, recommendations);
    Json graded = payload(question.session_key, std::move(slots), "draft_hero_slots");
    if (!is_offered) graded.member("runtime").set("unavailableReason", backend::not_offered);
    // The check is handed over as a function, so that it can be asked when publishing and not only
    // beforehand.
    if (!publish_draft_result(context_, {question.platform, [&] { return is_draft_result_current(question); }},
                              std::move(graded)))
        log::debug(target, "mayhem: discarding stale draft grade result",
                   {{"mayhem_runtime_generation", question.generation}});
}

}
