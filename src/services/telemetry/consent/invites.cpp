/*
 * Decides when a player may be invited to telemetry, and gathers what that decision rests on. The
 * two observers write finished games and questions to the coach into the account's preference
 * record through `update_account_preference`; `may_invite` later judges that record together with
 * the present moment. Both observers take the player's identity first and compare it again just
 * before they write, so that nothing lands in the record of an account that has changed meanwhile.
 * A failed write is ignored.
 */
#include "services/telemetry/consent/invites.hpp"
#include <algorithm>
#include "base/core/async.hpp"
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "base/game/match_queues.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/recording/replay/recorded_game.hpp"
#include "services/settings/account_identity.hpp"
#include "services/telemetry/consent/preference_store.hpp"

namespace tarnivel::telemetry {

namespace {

constexpr std::uint64_t day_ms = 86'400'000;

// A time after `now_ms`, as when the clock was set back, isn't long ago. That is tested first
// because the unsigned subtraction would wrap to a huge number and pass.
bool is_long_ago(std::uint64_t then_ms, std::uint64_t pause_ms, std::uint64_t now_ms) {
    return then_ms <= now_ms && now_ms - then_ms >= pause_ms;
}

// Both results are known, and one of them is a win.
bool has_recent_win(const AccountPreference& record) {
    // Looks at the last two games in the order they are stored. A loss and then a win will do; a
    // win and then a game of unknown result won't.
    const auto& games = record.observed_games;
    if (games.size() < 2) return false;
    const auto last = games.end()[-1].won, before = games.end()[-2].won;
    return last && before && (*last || *before);
}

// Whether a stored question belongs to the game stored last. Questions about earlier games don't
// count.
bool asked_in_latest_game(const AccountPreference& record) {
    return !record.observed_games.empty() &&
           std::ranges::find(record.observed_questions, record.observed_games.back().game_id,
                             &ObservedQuestion::game_id) != record.observed_questions.end();
}

// Two of the triggers need proof from the record: "games_10" at least 10 finished games and a
// recent win, "live_qa_used" at least 3 questions, one of them in the latest game, and a recent
// win.
bool has_reason(const AccountPreference& record, std::string_view trigger) {
    constexpr std::uint64_t enough_games = 10, enough_questions = 3;
    if (trigger == "games_10") return record.counters.finished_games >= enough_games && has_recent_win(record);
    if (trigger == "live_qa_used")
        return record.counters.live_questions >= enough_questions && asked_in_latest_game(record) &&
               has_recent_win(record);
    // The other known triggers are reason enough by themselves; an unknown word is refused here.
    return is_invite_trigger(trigger);
}

// The one element for which this holds; nothing where there are several
template <class Test>
const Json* only(const Json& list, Test test) {
    const Json* found = nullptr;
    for (const Json& item : list.items()) {
        if (!test(item)) continue;
        // A second match makes the answer ambiguous, so it counts like none at all.
        if (found) return nullptr;
        found = &item;
    }
    return found;
}

}

bool is_invite_trigger(std::string_view trigger) {
    return one_of(trigger, {"review_read", "live_qa_used", "feedback_sent", "games_10"});
}

// Every condition has to hold. An install time of 0 means it isn't known, and then nobody is
// asked. The install must be 2 days back and the last invitation, if there was one, 7 days. After
// three invitations, or one that was declined, there is no further one.
bool may_invite(const AccountPreference& record, std::string_view trigger, const InviteMoment& moment) {
    constexpr int most_invites = 3;
    const Invite& before = record.invite;
    return moment.channel == "stable" && before.shown_count < most_invites && !before.declined &&
           record.consent.enabled != true && moment.install_seen_at_ms != 0 &&
           is_long_ago(moment.install_seen_at_ms, 2 * day_ms, moment.now_ms) &&
           (!before.last_shown_at_ms || is_long_ago(*before.last_shown_at_ms, 7 * day_ms, moment.now_ms)) &&
           one_of(moment.phase, {GamePhase::none, GamePhase::lobby, GamePhase::matchmaking, GamePhase::end_of_game,
                                 GamePhase::waiting_for_stats}) &&
           has_reason(record, trigger);
}

void observe_finished_game_for_invites(const bridge::ServiceContext& context, const std::filesystem::path& recording,
                                       const Json& official_record) {
    const auto player = telemetry_identity_scope(context.settings);
    if (!player) return;
    // Collecting the sources takes a while, so the account is compared once more below. The
    // recording and the official record must also name the same game.
    const auto recorded = recording::collect_recorded_game_sources(recording, player->account, player->session.user, 0);
    const auto game_id = official_record["gameId"].as_u64();
    if (!recorded || !game_id || recorded->telemetry_identity["gameId"].as_u64() != game_id ||
        telemetry_identity_scope(context.settings) != player)
        return;
    const ObservedGame game{*game_id, recorded->started_at_ms,
                            match_won_for_account(official_record["detail"], player->account)};
    // Without it there is at worst no invitation.
    static_cast<void>(update_account_preference(context.settings, player->session.user,
                                                context.tasks.clock().unix_ms_u64(),
                                                [&](AccountPreference& record) -> Result<> {
                                                    record.add_observed_game(game);
                                                    return {};
                                                }));
}

void observe_question_for_invites(const bridge::ServiceContext& context, std::string_view game_key,
                                  std::string_view event_key) {
    constexpr std::size_t longest_key = 256;
    const Json data = bridge::current_gameflow_session(context.bridge)["gameData"];
    const auto game_id = parse_u64(game_key);
    // A session without a queue id is looked up as queue 0.
    const bool is_usual_match = has_queue(queues_before_swift_play, data["queue"]["id"].as_i64().value_or(0));
    const auto player = telemetry_identity_scope(context.settings);
    if (game_id.value_or(0) == 0 || event_key.empty() || event_key.size() > longest_key || !is_usual_match ||
        data["gameId"].as_u64() != game_id || !player)
        return;
    // The zero byte keeps the parts apart: without it, game 12 with key "3x" and game 123 with key
    // "x" would give the same hash.
    const std::string key = fmt::format("{}", *game_id) + '\0' + std::string(event_key);
    // The task keeps its own copies of player and question, but only a reference to `context`,
    // which must outlive it.
    context.tasks.start("question for invites", [&context, player,
                                                 question = ObservedQuestion{*game_id, sha256_hex(key)}](Scope& scope) {
        if (telemetry_identity_scope(context.settings) != player) return;
        static_cast<void>(update_account_preference(context.settings, player->session.user, scope.clock().unix_ms_u64(),
                                                    [&](AccountPreference& record) -> Result<> {
                                                        record.add_observed_question(question);
                                                        return {};
                                                    }));
    });
}

std::optional<bool> match_won_for_account(const Json& detail, std::string_view account_key) {
    const std::string_view puuid = settings::puuid_of_account(account_key);
    if (puuid.empty()) return {};
    const Json &participants = detail["participants"], &identities = detail["participantIdentities"];
    const Json* participant = nullptr;
    // Without a list of identities the participants carry the puuid themselves. With one, the
    // identity gives a number, say 7, and the participant with `participantId` 7 is meant.
    if (identities.items().empty()) {
        participant = only(participants, [&](const Json& one) { return one["puuid"].as_text() == puuid; });
    } else if (const Json* identity =
                   only(identities, [&](const Json& one) { return one["player"]["puuid"].as_text() == puuid; })) {
        const auto id = (*identity)["participantId"].as_u64();
        // Without the test of `id`, an identity lacking its number would match a participant
        // lacking his.
        participant = only(participants, [&](const Json& one) { return id && one["participantId"].as_u64() == id; });
    }
    if (!participant) return {};
    // A result in `stats` goes before one on the participant himself.
    const Json* in_stats = (*participant)["stats"].find("win");
    return (in_stats ? *in_stats : (*participant)["win"]).as_bool();
}

}
