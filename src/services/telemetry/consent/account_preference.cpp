/*
 * Reads a player's telemetry record from JSON, applies his choices and observations to it, and
 * turns it back into JSON. Revoking and asking for deletion each raise a pending flag and the
 * operation generation. While a flag stands, telemetry is off and can't be switched on, until
 * acknowledge comes with the generation that is still current. Additions look for duplicates and
 * keep the lists within their bounds, while the counters go on. Nothing here locks or writes a
 * file.
 */
#include "services/telemetry/consent/account_preference.hpp"
#include <algorithm>
#include <limits>
#include <tuple>
#include "base/core/codecs.hpp"
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/record_reader.hpp"

namespace tarnivel::telemetry {

namespace {

constexpr auto either_form = RecordReader::Form::object_or_array;
// These bounds apply when something is added; reading a record doesn't check them.
constexpr std::size_t most_uncertain = 3, most_oversized = 128, most_observed = 512;
constexpr std::uint64_t week_ms = 604'800'000;

// Stays at the largest value instead of wrapping to 0, where a generation could equal one of long
// ago.
void count(std::uint64_t& counter) {
    if (counter != std::numeric_limits<std::uint64_t>::max()) ++counter;
}

std::unexpected<Error> refused() { return fail(std::string(unavailable)); }

// In the order in which the values stand in an array
Consent read_consent(RecordReader& read) {
    Consent consent;
    consent.enabled = read.find_boolean("enabled");
    consent.source = read.find_text("source");
    consent.changed_at_ms = read.find_u64("changedAtMs");
    consent.revocation_pending = read.find_boolean("revocationPending").value_or(false);
    consent.deletion_pending = read.find_boolean("deletionPending").value_or(false);
    return consent;
}

Result<OversizedGame> read_oversized(const Json& record) {
    RecordReader read(record, either_form);
    OversizedGame game;
    game.game_id = read.u64("gameId");
    game.observed_at_ms = read.u64("observedAtMs");
    game.event_id = read.find_text("eventId");
    game.reported = read.find_boolean("reported").value_or(false);
    game.max_bytes = read.find_u64("maxBytes");
    TRY(read.result());
    return game;
}

Result<ObservedGame> read_observed_game(const Json& record) {
    RecordReader read(record, either_form);
    ObservedGame game;
    game.game_id = read.u64("gameId");
    game.finished_at_ms = read.u64("finishedAtMs");
    game.won = read.find_boolean("won");
    TRY(read.result());
    return game;
}

Result<ObservedQuestion> read_observed_question(const Json& record) {
    RecordReader read(record, either_form);
    ObservedQuestion question;
    question.game_id = read.u64("gameId");
    question.event_hash = read.text("eventHash");
    TRY(read.result());
    return question;
}

Result<Invite> read_invite(const Json& record) {
    RecordReader read(record, either_form);
    Invite invite;
    // Read in full width and checked before the cast, which would turn 256 into 0 and make the
    // invite look as if it had never been shown.
    const std::uint64_t shown = read.find_u64("shownCount").value_or(0);
    if (shown > std::numeric_limits<std::uint8_t>::max()) read.refuse("shownCount");
    invite.shown_count = static_cast<std::uint8_t>(shown);
    invite.last_shown_at_ms = read.find_u64("lastShownAtMs");
    invite.declined = read.find_boolean("declined").value_or(false);
    invite.last_trigger = read.find_text("lastTrigger");
    TRY(read.result());
    return invite;
}

Result<Counters> read_counters(const Json& record) {
    RecordReader read(record, either_form);
    Counters counters;
    counters.finished_games = read.find_u64("finishedGames").value_or(0);
    counters.live_questions = read.find_u64("liveQuestions").value_or(0);
    TRY(read.result());
    return counters;
}

// A missing list is an empty one, but something else than a list is an error, and so is a single
// bad entry: the whole list then fails, and with it the record.
template <class T>
Result<std::vector<T>> read_list(const Json* list, Result<T> (*read)(const Json&)) {
    std::vector<T> found;
    if (!list) return found;
    if (!list->is_array()) return fail("expected a list");
    for (const Json& item : list->items()) found.push_back(TRY(read(item)));
    return found;
}

template <class T>
Json list_of(const std::vector<T>& records, Json (*write)(const T&)) {
    Json list = Json::array();
    for (const T& record : records) list.push(write(record));
    return list;
}

Json write_oversized(const OversizedGame& game) {
    return Json::object({{"gameId", game.game_id},
                         {"observedAtMs", game.observed_at_ms},
                         {"eventId", game.event_id},
                         {"reported", game.reported},
                         {"maxBytes", game.max_bytes}});
}
Json write_observed_game(const ObservedGame& game) {
    return Json::object({{"gameId", game.game_id}, {"finishedAtMs", game.finished_at_ms}, {"won", game.won}});
}
Json write_observed_question(const ObservedQuestion& question) {
    return Json::object({{"gameId", question.game_id}, {"eventHash", question.event_hash}});
}
Json write_invite(const Invite& invite) {
    return Json::object({{"shownCount", invite.shown_count},
                         {"lastShownAtMs", invite.last_shown_at_ms},
                         {"declined", invite.declined},
                         {"lastTrigger", invite.last_trigger}});
}
Json write_counters(const Counters& counters) {
    return Json::object({{"finishedGames", counters.finished_games}, {"liveQuestions", counters.live_questions}});
}

}

Result<Consent> Consent::read(const Json& record) {
    RecordReader read(record);
    Consent consent = read_consent(read);
    TRY(read.result());
    return consent;
}

// The first comparison turns away times in the future, for which the unsigned subtraction would
// wrap to a huge age. An age of exactly 604'800'000 ms is no longer recent.
bool OversizedGame::is_recent(std::uint64_t now_ms) const {
    return observed_at_ms <= now_ms && now_ms - observed_at_ms < week_ms;
}

Result<AccountPreference> AccountPreference::read(const Json& record) {
    RecordReader read(record, either_form);
    // The consent comes first and the rest follows in the order of to_json, because a record may
    // also be an array, where only the position tells what a value is. A new field has to go to
    // the end in both places.
    AccountPreference preference{.consent = read_consent(read)};
    preference.operation_generation = read.find_u64("operationGeneration").value_or(0);
    preference.uncertain_request_ids = read.texts_if_any("uncertainRequestIds");
    preference.too_large = TRY(read_list(read.find("tooLarge"), read_oversized));
    preference.observed_games = TRY(read_list(read.find("observedGames"), read_observed_game));
    preference.observed_questions = TRY(read_list(read.find("observedQuestions"), read_observed_question));
    if (const Json* invite = read.find("invite")) preference.invite = TRY(read_invite(*invite));
    if (const Json* counters = read.find("counters")) preference.counters = TRY(read_counters(*counters));
    TRY(read.result());
    return preference;
}

Json AccountPreference::to_json() const {
    return Json::object({{"enabled", consent.enabled},
                         {"source", consent.source},
                         {"changedAtMs", consent.changed_at_ms},
                         {"revocationPending", consent.revocation_pending},
                         {"deletionPending", consent.deletion_pending},
                         {"operationGeneration", operation_generation},
                         {"uncertainRequestIds", uncertain_request_ids},
                         {"tooLarge", list_of(too_large, write_oversized)},
                         {"observedGames", list_of(observed_games, write_observed_game)},
                         {"observedQuestions", list_of(observed_questions, write_observed_question)},
                         {"invite", write_invite(invite)},
                         {"counters", write_counters(counters)}});
}

Result<> AccountPreference::set_enabled(bool enabled, std::string_view source, std::uint64_t now_ms) {
    // An invite can only switch telemetry on; switching it off is left to the settings.
    if (source != "settings" && !(source == "invite" && enabled)) return refused();
    // Switching on has to wait until the service has confirmed an earlier revocation or deletion.
    // Switching off is possible at any time, and doing it again starts a new generation.
    if (enabled && !consent.is_settled()) return refused();
    consent.enabled = enabled;
    consent.source = source;
    date_choice(now_ms);
    if (enabled) return {};
    consent.revocation_pending = true;
    begin_operation();
    return {};
}

// Leaves the choice itself as it is: the pending flag alone stops telemetry, and once the deletion
// is acknowledged that choice counts again, unless a revocation is pending too.
void AccountPreference::request_deletion(std::uint64_t now_ms) {
    consent.deletion_pending = true;
    date_choice(now_ms);
    begin_operation();
}

// After all that he has chosen and played, also by a clock that was a few hours ahead and set back meanwhile. What lies
// further ahead only comes from a clock that was wrong altogether: until then nothing of his would be sent.
void AccountPreference::date_choice(std::uint64_t now_ms) {
    constexpr std::uint64_t day_ms = 86'400'000;
    std::uint64_t date = now_ms;
    // With now_ms at 1'000, a last choice at 1'000 and a match that ended at 4'000, the date
    // becomes 1'001 and then 4'001. The limit is measured from now_ms and not from the growing
    // date, so the order of the calls doesn't matter.
    const auto follow = [&](std::uint64_t earlier) {
        if (earlier <= now_ms + day_ms) date = std::max(date, earlier + 1);
    };
    // Must look at the old date before it is overwritten below, or two choices within one
    // millisecond would get the same one.
    follow(consent.changed_at_ms.value_or(0));
    for (const ObservedGame& game : observed_games) follow(game.finished_at_ms);
    consent.changed_at_ms = date;
}

// What was to be said of earlier matches isn't said any more.
void AccountPreference::begin_operation() {
    count(operation_generation);
    // The entries stay in the list, but without an id first_unreported_oversized_game passes over
    // them and mark_oversized_reported can't find them.
    for (OversizedGame& game : too_large) game.event_id = {};
}

void AccountPreference::acknowledge(Operation operation, std::uint64_t generation) {
    // If a revocation began generation 4 and a deletion then began 5, an answer for 4 changes
    // nothing. An answer for 5 clears just the flag of its own operation, and as the generation
    // stays at 5, the other one can still be confirmed under it.
    if (generation != operation_generation) return;
    (operation == Operation::deletion ? consent.deletion_pending : consent.revocation_pending) = false;
    uncertain_request_ids.clear();
}

Result<> AccountPreference::add_uncertain_request(std::string_view id, std::span<const std::string> in_queue) {
    // A known id succeeds even when the list is full, so a request may be noted again before it is
    // repeated.
    if (std::ranges::find(uncertain_request_ids, id) != uncertain_request_ids.end()) return {};
    // Cleans up only when there is no room. If all three ids still stand in the queue, none is
    // given up and the new one is refused, so the caller must not send as though it had been
    // noted.
    if (uncertain_request_ids.size() >= most_uncertain)
        std::erase_if(uncertain_request_ids,
                      [&](const std::string& known) { return std::ranges::find(in_queue, known) == in_queue.end(); });
    if (uncertain_request_ids.size() >= most_uncertain) return refused();
    uncertain_request_ids.emplace_back(id);
    return {};
}

void AccountPreference::remove_uncertain_request(std::string_view id) { std::erase(uncertain_request_ids, id); }

Result<> AccountPreference::add_oversized_game(std::uint64_t game_id, std::uint64_t max_bytes, std::string_view channel,
                                               std::uint64_t now_ms) {
    if (!consent.allows_telemetry(channel)) return refused();
    // A match that is seen again loses its old entry and goes to the end with a new time, not yet
    // reported. Because of that the front is the entry noted longest ago, which is the one to go
    // when the list is full.
    std::erase_if(too_large,
                  [&](const OversizedGame& known) { return known.game_id == game_id || !known.is_recent(now_ms); });
    if (too_large.size() >= most_oversized) too_large.erase(too_large.begin());
    // Outside the beta there is no event id, so such an entry is kept but never offered for
    // reporting.
    too_large.push_back({.game_id = game_id,
                         .observed_at_ms = now_ms,
                         .event_id = channel == "beta" ? std::optional(random_uuid()) : std::nullopt,
                         .max_bytes = max_bytes});
    return {};
}

// The pointer leads into too_large and holds only until that list changes; null when nothing is
// left to report. Copy the event id before calling anything that adds entries.
const OversizedGame* AccountPreference::first_unreported_oversized_game() const {
    const auto found =
        std::ranges::find_if(too_large, [](const OversizedGame& game) { return game.event_id && !game.reported; });
    return found == too_large.end() ? nullptr : &*found;
}

void AccountPreference::mark_oversized_reported(std::string_view event_id) {
    // Compared as an optional, so that entries without an id never match, not even an empty
    // event_id.
    const auto found = std::ranges::find(too_large, std::optional<std::string>(event_id), &OversizedGame::event_id);
    if (found != too_large.end()) found->reported = true;
}

// Takes each match once, by its id. A repeat can only fill in a result that was unknown; the time,
// the place in the list and the counter stay.
void AccountPreference::add_observed_game(const ObservedGame& game) {
    if (game.game_id == 0 || game.finished_at_ms == 0) return;
    const auto known = std::ranges::find(observed_games, game.game_id, &ObservedGame::game_id);
    if (known != observed_games.end()) {
        if (!known->won) known->won = game.won;
        return;
    }
    // A match no later than the first of a full list is left out before it is counted. It may be
    // one that was dropped earlier, and would otherwise raise the counter each time it is told
    // again.
    if (observed_games.size() >= most_observed && game.finished_at_ms <= observed_games.front().finished_at_ms) return;
    count(counters.finished_games);
    observed_games.push_back(game);
    // Matches may be told out of order. Sorting by end, and by id where the ends are equal, keeps
    // the earliest in front, on which the check above and the removal below rely.
    std::ranges::stable_sort(observed_games, {},
                             [](const ObservedGame& one) { return std::tuple(one.finished_at_ms, one.game_id); });
    if (observed_games.size() > most_observed) observed_games.erase(observed_games.begin());
}

// The hash alone tells questions apart, whatever their match. A hash that isn't 64 lower-case hex
// digits is dropped silently and not counted. Unlike the matches, questions stay in the order in
// which they were added, so the one added first makes room.
void AccountPreference::add_observed_question(ObservedQuestion question) {
    constexpr std::size_t digest_length = 64;
    if (question.game_id == 0 || !is_lower_hex(question.event_hash, digest_length) ||
        std::ranges::find(observed_questions, question.event_hash, &ObservedQuestion::event_hash) !=
            observed_questions.end())
        return;
    count(counters.live_questions);
    observed_questions.push_back(std::move(question));
    if (observed_questions.size() > most_observed) observed_questions.erase(observed_questions.begin());
}

}
