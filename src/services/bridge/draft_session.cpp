/*
 * Keeps the state of one draft: its id, the player's answer to a training challenge, and the
 * Mayhem context and overlay. The id ties the first two together: ensure_draft_session_id makes
 * it, set_training_challenge_decision refuses a record for another id, and reset_draft_session
 * drops both at once. A Mayhem context comes from the caller, is stored only while its session is
 * still a stored one, and is cut down to the chosen champion by preserve_mayhem_ingame_champion.
 * The public functions work under the inner lock and return values, not references into the state.
 */
#include "services/bridge/draft_session.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/champ_select.hpp"

namespace tarnivel::bridge {

namespace {

constexpr std::string_view augments_presentation = "overlay_mayhem_augments";

Json or_empty_array(const Json& value) { return value.is_null() ? Json::array() : value; }

// The champion and session key may be views into the context, so the caller has to keep that alive
// until this returns.
Json preserved_context(const BridgeInner& inner, const Json& context, std::string_view champion,
                       std::optional<std::int64_t> champion_id, std::string_view session_key) {
    Json preserved = Json::object({
        {"isMayhem", true},
        {"queueId", inner.queue_id},
        {"localPlayerChampionId", champion_id},
        {"championRef", champion},
        {"teamHeroes", or_empty_array(context["teamHeroes"])},
        {"poolSource", "preserved-ingame-champion"},
        {"sessionKey", session_key},
    });
    for (const char* key : {"selectedChampionId", "lockedChampionId", "hoveredChampionId"})
        preserved.set(key, context[key]);
    // Nothing can be picked from these once the game runs. They are set to empty arrays, so a
    // reader still finds lists under the same keys.
    for (const char* key : {"benchChampionIds", "teambuilderSubsetChampionIds", "availableChampionPoolIds",
                            "benchHeroes", "poolHeroes", "draftSlotHeroes"})
        preserved.set(key, Json::array());
    return preserved;
}

bool shows_augments(const Json& overlay_data) {
    return overlay_data["presentation"].as_text() == augments_presentation &&
           !overlay_data["currentAugments"].items().empty();
}

}

// A blank id counts as none. At clock 1700000000000 the new one is "rift-bp-1700000000000"; the
// old challenge record goes at the same time, because it carries the key of another draft.
std::string ensure_draft_session_id(BridgeState& state) {
    auto inner = state.inner.lock();
    if (trim(inner->draft_session_id).empty()) {
        inner->draft_session_id = fmt::format("rift-bp-{}", state.clock().unix_ms());
        inner->draft_challenge = {};
    }
    return inner->draft_session_id;
}

std::string current_draft_session_id(const BridgeState& state) { return state.inner.lock()->draft_session_id; }

void reset_draft_session(BridgeState& state) {
    auto inner = state.inner.lock();
    inner->draft_session_id.clear();
    inner->draft_challenge = {};
}

Json draft_challenge_state(const BridgeState& state) { return state.inner.lock()->draft_challenge; }

// The role is compared trimmed and without regard to case, so " top " matches a stored "TOP"; the
// challenge id has to match exactly.
bool is_training_challenge_accepted(const BridgeState& state, std::string_view challenge_id, std::string_view role) {
    const auto inner = state.inner.lock();
    const Json& challenge = inner->draft_challenge;
    return text_of(challenge["decision"]) == "accepted" && text_of(challenge["challengeId"]) == challenge_id &&
           ascii_equal(text_of(challenge["role"]), trim(role));
}

std::string draft_challenge_decision(const BridgeState& state) {
    auto inner = state.inner.lock();
    return ascii_lower(trim(inner->draft_challenge["decision"].as_text().value_or("pending")));
}

Result<Json> set_training_challenge_decision(BridgeState& state, std::string_view session_key,
                                             std::string_view challenge_id, std::string_view decision,
                                             std::string_view role) {
    session_key = trim(session_key);
    challenge_id = trim(challenge_id);
    const std::string choice = ascii_lower(trim(decision));

    auto inner = state.inner.lock();
    // An empty key is refused first, since it would equal the empty id of a state without a draft.
    // This check comes before the one on the choice, so an outdated page is told that the draft
    // changed even if its decision is invalid too.
    if (session_key.empty() || session_key != inner->draft_session_id ||
        effective_phase(*inner) != GamePhase::champ_select)
        return fail("training_challenge_draft_changed");
    if (choice != "accepted" && choice != "skipped") return fail("invalid_training_challenge_decision");

    // Times strictly increase within a draft, also when the clock stands still or goes back.
    const std::uint64_t last = inner->draft_challenge["decidedAtMs"].as_u64().value_or(0);
    // With a last time of 1000, a clock at 900 gives 1001 and a clock at 5000 gives 5000.
    // UINT64_MAX isn't raised, as it would wrap to 0.
    const std::uint64_t decided_at = std::max(last == UINT64_MAX ? last : last + 1, state.clock().unix_ms_u64());
    constexpr std::string_view schema = "training_challenge_match_decision_v1";
    // Most fields stand under two spellings with the same value; change both together.
    inner->draft_challenge = Json::object({
        {"schemaVersion", schema},
        {"schema_version", schema},
        {"sessionKey", session_key},
        {"session_key", session_key},
        {"challengeId", challenge_id},
        {"challenge_id", challenge_id},
        {"decision", choice},
        {"role", ascii_upper(trim(role))},
        {"decidedAtMs", decided_at},
        {"decided_at_ms", decided_at},
    });
    return inner->draft_challenge;
}

bool set_mayhem_draft_context(BridgeState& state, const Json& session, Json context) {
    if (!is_filled_object(session)) return false;
    auto inner = state.inner.lock();
    // The caller worked without the lock, so the session may have been replaced meanwhile. It is
    // compared by content with both places where one can be stored.
    const bool still_stored = session == inner->champ_select_session || session == inner->team_builder_session;
    if (!still_stored || !is_mayhem_session(*inner, session)) return false;
    // Kept beside the context so that a gameflow session of another game can be recognised later
    // and the context dropped.
    inner->mayhem_context_game_id = session_game_id(session);
    inner->mayhem_draft_context = std::move(context);
    return true;
}

Json current_mayhem_draft_context(const BridgeState& state) { return state.inner.lock()->mayhem_draft_context; }

void preserve_mayhem_ingame_champion(BridgeState& state) {
    auto inner = state.inner.lock();
    // Moved out before the state is cleared: the champion and session key below are views into
    // this local and have to outlive the clearing.
    const Json context = std::move(inner->mayhem_draft_context);
    const std::string_view champion = trim(context["championRef"].as_text().value_or(""));
    const std::string_view session_key = trim(context["sessionKey"].as_text().value_or(""));
    auto champion_id = context["localPlayerChampionId"].as_i64();
    if (champion_id && *champion_id <= 0) champion_id.reset();

    const auto context_game_id = inner->mayhem_context_game_id;
    clear_mayhem_draft_state(*inner);
    // Without a name and without a positive id there is nothing to preserve, and the Mayhem state
    // stays cleared.
    if (champion.empty() && !champion_id) return;
    inner->mayhem_draft_context = preserved_context(*inner, context, champion, champion_id, session_key);
    inner->mayhem_context_game_id = context_game_id;
    inner->mayhem_session_key = session_key;
}

Json mayhem_overlay_data(const BridgeState& state) { return state.inner.lock()->mayhem_overlay_data; }

std::uint64_t request_mayhem_refresh(BridgeState& state) {
    // Taken before the inner lock, in the same order as in set_current_lcu_connection; the
    // opposite order could deadlock the two.
    std::lock_guard ordered(state.connection_update_lock);
    auto inner = state.inner.lock();
    const std::uint64_t generation = ++inner->mayhem_data_revision;
    inner->mayhem_ocr_panel = {};
    // Augments already on display stay there during the refresh; anything else gives way to an
    // empty augment panel.
    if (!shows_augments(inner->mayhem_overlay_data))
        inner->mayhem_overlay_data = Json::object(
            {{"mode", "aram_mayhem"}, {"presentation", augments_presentation}, {"currentAugments", Json::array()}});

    Json& runtime = inner->mayhem_overlay_data.member("runtime");
    // The member may be new or hold another type, and the fields below need an object.
    if (!runtime.is_object()) runtime = Json::object();
    runtime.set("stateSource", "shortcut_refresh");
    runtime.set("refreshGeneration", generation);
    runtime.set("refreshing", true);
    runtime.set("refreshRequestedAt", state.clock().unix_ms_u64());
    return generation;
}

}
