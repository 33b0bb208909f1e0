/*
 * Compares the present state of the client with what earlier passes have stored and decides from
 * the difference what to clear and whether to ask. A pass first drops what no longer holds, then
 * leaves early when there is no draft, no token or a mayhem game, and at last builds an Analysis
 * and compares its key with the last questions. While a request runs, is_current builds the same
 * Analysis afresh to see whether the question still stands. answered_, failed_, retry_at_ and
 * stage_ carry the outcome from one pass to the next.
 */
#include "services/draft/draft_algorithm.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/coach_documents.hpp"
#include "services/bridge/draft_choices.hpp"
#include "services/bridge/draft_session.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/draft/analysis_key.hpp"
#include "services/draft/champion_pool.hpp"
#include "services/draft/draft_champions.hpp"
#include "services/draft/lane_corrections.hpp"
#include "services/lcu/client_data.hpp"
#include "services/settings/client_locale.hpp"
#include "services/settings/runtime_auth.hpp"

// What has changed since the last look, and whether the backend must be asked. The question itself: draft_analysis.cpp.
namespace tarnivel::draft {

namespace {

constexpr log::Target target{"tarnivel_app_lib::algo"};
constexpr Duration between_looks = 500ms;

}

DraftAlgorithm::DraftAlgorithm(const bridge::ServiceContext& context, lcu::ClientLink& link, backend::Service& service,
                               DraftFollowers followers)
    : context_(context),
      service_(service),
      followers_(std::move(followers)),
      results_(context),
      lineup_(context, service, results_),
      history_(link),
      rounds_(link, between_looks) {}

void DraftAlgorithm::run(const Scope& scope) {
    while (rounds_.wait(scope)) pass(scope);
}

bool DraftAlgorithm::Look::has_running_match() const { return is_loading_or_playing(phase); }

// follow_client compares the whole struct, so a new token, backend address, locale, game or
// transport generation makes even an unchanged draft a new question.
DraftAlgorithm::Client DraftAlgorithm::client() const {
    const auto transport = bridge::lcu_transport_status(context_.bridge);
    return {.account = draft_account_digest(context_),
            .token = settings::runtime_auth_token(context_.settings),
            .api_base = service_.first_address(),
            .locale = std::string(settings::client_locale_from_settings(context_.settings)),
            .game_id = bridge::current_game_id(context_.bridge),
            .transport = transport.generation,
            .available = transport.available};
}

// An unsupported queue gives an empty Queue. The pick is read only if there is a pool; without
// one, a change of pick leaves the Queue equal.
DraftAlgorithm::Queue DraftAlgorithm::queue_of(const Json& session) const {
    const auto queue = bridge::supported_draft_queue(context_.bridge);
    if (!queue.supported) return {};
    Json pool = draft_pool_context(context_);
    const PendingPick pick = pool.is_null() ? PendingPick() : draft_local_player_pick(session);
    return {queue.queue, std::move(pool), pick};
}

// A mayhem game gets no source, so in_match() is false for it and a pass goes beyond leave_draft
// only while it drafts.
DraftAlgorithm::Look DraftAlgorithm::look() const {
    const bool is_mayhem = bridge::is_current_session_mayhem(context_.bridge);
    return {.phase = bridge::current_raw_gameflow_phase(context_.bridge),
            .is_mayhem = is_mayhem,
            .drafts = is_drafting(context_.bridge),
            .client = client(),
            .source = is_mayhem ? std::nullopt : draft_source_payload(context_)};
}

// With both keys gone the next pass asks again even if the draft is the same. retry_at_ may stay,
// as it counts only together with failed_.
bool DraftAlgorithm::forget_questions() {
    const bool asked = answered_ || failed_;
    answered_.reset();
    failed_.reset();
    return asked;
}

// The focused role and the lane corrections belong to one draft and go with it; the style
// preference stays.
void DraftAlgorithm::forget_choices() const {
    const auto choices = context_.bridge.area<bridge::DraftChoices>().lock();
    choices->draft_focus_role.reset();
    choices->lane_correction = {};
}

// Outside a draft or match nothing is published here: leave_draft clears the result later in the
// same pass. It then goes by stage_, because the keys are already gone.
void DraftAlgorithm::follow_client(const Look& now) {
    if (now.client == client_) return;
    client_ = now.client;
    forget_questions();
    if (now.drafts || now.source) results_.publish({});
}

void DraftAlgorithm::follow_history(const Look& now) {
    const bool wanted = !now.is_mayhem && (now.drafts || is_in_lobby(now.phase));
    std::optional<HistoryOwner> owner;
    if (const auto client = bridge::current_lcu_connection(context_.bridge); wanted && client && now.client.account) {
        const Json summoner = bridge::current_summoner(context_.bridge);
        owner = HistoryOwner{*now.client.account, *client, std::string(trim(text_of(summoner["puuid"])))};
    }
    auto history = history_.current(owner);
    if (history) set_pool_inputs(context_, *history);
    // Pointers are compared, not contents: the same document leaves profile_ alone, and a new one
    // rebuilds it.
    if (history == pool_inputs_) return;
    pool_inputs_ = std::move(history);
    profile_.reset();
    if (!pool_inputs_) return;
    Json profile = *pool_inputs_;
    profile.erase("_bp_pool_recent");
    profile_ = std::make_shared<const Json>(std::move(profile));
}

void DraftAlgorithm::leave_draft(const Look& now) {
    // forget_questions stands first, since behind the || it could be skipped and leave old keys.
    // Once stage_ is idle and no key is left, later passes don't clear again.
    if (forget_questions() || stage_ != Stage::idle) {
        if (now.has_running_match()) {
            results_.publish({});
        } else {
            // The lock is a temporary and is released before clear_game_caches runs.
            context_.bridge.area<bridge::DraftChoices>().lock()->algo_result = {};
            bridge::clear_game_caches(context_.bridge);
        }
        forget_choices();
    }
    stage_ = Stage::idle;
    if (!now.has_running_match()) bridge::reset_draft_session(context_.bridge);
}

// Runs in each pass that has a draft or a source but no token. stage_ is left as it is, so
// leave_draft still clears up when the draft ends.
void DraftAlgorithm::sign_out() {
    if (forget_questions()) log::info(target, "algo: clearing BP state while unauthenticated");
    lcu::clear_match_context_caches(context_.bridge);
    forget_choices();
    bridge::reset_draft_session(context_.bridge);
}

// Serves both pass, to form the question, and is_current, to form it again for comparison.
// Whatever decides the question has to be derived here, or a change to it goes unnoticed while a
// request runs. Nothing is returned when there is nothing to ask about yet.
std::optional<DraftAlgorithm::Analysis> DraftAlgorithm::prepare(Look now) const {
    const bridge::DraftChoices choices = context_.bridge.area<bridge::DraftChoices>().copy();
    const bool in_match = now.in_match();
    const Json correction = in_match ? Json() : choices.lane_correction;

    Analysis analysis{.client = std::move(now.client)};
    // An empty focus role counts as none, and in a match neither the focus role nor a lane
    // correction applies.
    if (!in_match && !choices.draft_focus_role.value_or("").empty()) analysis.focus_role = choices.draft_focus_role;
    DraftRequestInput& input = analysis.input;
    input.session = std::move(now.source->session);
    input.in_match = in_match;
    input.locale = analysis.client.locale;
    input.style = choices.style_preference;
    input.teams = draft_team_context(input.session);
    correct_lanes(input.teams, correction);
    // Comes after the corrections, so that lanes set by them are also dropped if their champion
    // isn't among the picks.
    retain_lanes_of_picks(input.teams.allies);
    retain_lanes_of_picks(input.teams.enemies);
    input.bans = draft_bans(input.session);
    input.public_view = build_public_draft_view(input.session);
    // own_role ignores the focus role, whereas input.role gives way to it; the line-up plan later
    // needs the former.
    analysis.own_role = requested_draft_role(input.session);
    input.role = analysis.focus_role.value_or(analysis.own_role);
    input.first_pick = build_first_pick_context(input.session, analysis.focus_role, input.public_view);
    // Before the first ally pick there is still something to ask about during a ban or when a
    // first-pick context exists.
    if (input.teams.allies.champions.empty() && input.public_view["action_type"].as_text() != "BAN" &&
        input.first_pick.is_null())
        return {};

    input.history = profile_;
    input.own_pick = local_player_selected_context(input.session);
    if (!in_match) input.matchup_preview = draft_matchup_preview(input.session, correction);
    analysis.queue = queue_of(input.session);
    input.queue = analysis.queue.id;
    input.pool = analysis.queue.pool;
    // Of the history only its presence goes into the key: the first one to arrive can change it, a
    // newer one by itself can't.
    analysis.key = strategy_request_fingerprint(
        {input.session, analysis.focus_role, input.style, correction, profile_ != nullptr}, MatchupPreview::included);
    return analysis;
}

// Compares with a fresh look and not with client_ and queue_, which are set in pass and stand
// still while analyse holds it up. The step from draft to match also ends a question.
bool DraftAlgorithm::is_current(const Analysis& analysis) const {
    Look now = look();
    if (!now.source || now.in_match() != analysis.input.in_match) return false;
    const auto present = prepare(std::move(now));
    return present && present->client == analysis.client && present->queue == analysis.queue &&
           present->key == analysis.key;
}

void DraftAlgorithm::tell_followers(const Analysis& analysis) {
    Json team = Json::array();
    const DraftRequestInput& input = analysis.input;
    // The team stays an empty array until both sides have all their champions.
    if (input.teams.are_complete())
        for (const std::string& champion : input.teams.allies.champions)
            team.push(champion_reference(context_.bridge, champion));
    const std::string draft = bridge::ensure_draft_session_id(context_.bridge);
    // The stored result may belong to an earlier question, so it is handed on only under its own
    // key. A new question is told with a null result, and a pass after its answer tells the
    // result.
    const Json result = analysis.key == answered_ ? results_.current() : Json();
    followers_.draft_analysed({draft, analysis.key, input.locale, input.session, result, team});
    followers_know_ = true;
}

// A failed question is held back until retry_at_, and beyond that for as long as the service lacks
// the endpoint. If it fails at 10 s with a pause of 8 s, it is asked again from 18 s on; a
// different key needn't wait.
bool DraftAlgorithm::asks_in_vain(const Analysis& analysis) const {
    return analysis.key == answered_ || (analysis.key == failed_ && (context_.bridge.clock().now() < retry_at_ ||
                                                                     service_.lacks(backend::endpoint::draft_advice)));
}

void DraftAlgorithm::pass(const Scope& scope) {
    Look now = look();
    const bool counts = now.client.token && !now.is_mayhem;
    const bool in_champ_select = counts && now.phase == GamePhase::champ_select;
    if (!in_champ_select && !(counts && now.has_running_match())) lineup_.forget();
    // The exchange lets followers hear of the end once, and only if they had been told of a draft.
    if (!in_champ_select && std::exchange(followers_know_, false)) followers_.draft_over();
    // Both run before the early returns, and the history before prepare, which reads profile_.
    follow_client(now);
    follow_history(now);
    // Shared drafts read it at any time, so it is never wrong for a moment.
    context_.bridge.area<LineupProfile>().lock()->is_known = now.drafts && profile_;

    if (!now.drafts && !now.source) return leave_draft(now);
    // Has to precede the change of stage_, which limits it to the first pass of the match.
    if (now.in_match() && stage_ == Stage::draft) forget_choices();
    stage_ = now.drafts ? Stage::draft : Stage::match;
    if (!now.client.token) return sign_out();
    if (now.is_mayhem) return bridge::reset_draft_session(context_.bridge);

    const auto analysis = prepare(std::move(now));
    if (!analysis) return;
    // The pool isn't handed to the fingerprint, so a change of it is caught here and the same key
    // may be asked again.
    if (analysis->queue != queue_) {
        queue_ = analysis->queue;
        forget_questions();
    }
    // Followers are told first because analyse blocks until the request has ended or is out of
    // date.
    if (in_champ_select) tell_followers(*analysis);
    if (!asks_in_vain(*analysis)) analyse(scope, *analysis);
}

}
