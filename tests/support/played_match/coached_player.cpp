/*
 * Plays a match to the real coach, second by second, and collects what the player would hear and
 * see. CoachedPlayer builds the coach's services around a manual clock and scripted HTTP answers,
 * tells them what the client, the game and the minimap show, and runs one coach tick per second.
 * The cards that come out are put aside until the jobs have ended, then go to Lights and
 * OverlayVoice, which act as the overlay page would. The functions at the end wrap this for plain
 * listening, for reminders and for questions. Time moves only when play_second advances the clock.
 */
#include "support/played_match/coached_player.hpp"
#include <algorithm>
#include <thread>
#include "base/core/atomic_file.hpp"
#include "base/core/json_fields.hpp"
#include "coach/reminders/authoring/reminder_voice.hpp"
#include "coach/reminders/library/library_command.hpp"
#include "coach/reminders/library/reminder_runtime.hpp"
#include "coach/reminders/library/stored_library.hpp"
#include "coach/runtime/coach_runtime.hpp"
#include "coach/runtime/coach_tick.hpp"
#include "coach/runtime/phase_notice_voice.hpp"
#include "coach/runtime/questions/live_question.hpp"
#include "coach/runtime/questions/question_moment.hpp"
#include "coach/runtime/reminder_phases.hpp"
#include "coach/runtime/reminder_rules_change.hpp"
#include "coach/runtime/sighting_forwarder.hpp"
#include "coach/runtime/sighting_pass.hpp"
#include "coach/runtime/voice_control_runtime.hpp"
#include "coach/speech/coach_voice.hpp"
#include "coach/speech/voice_receipts.hpp"
#include "coach/voice/voice_control.hpp"
#include "platform/web_view/application.hpp"
#include "service/answers.hpp"
#include "services/backend/service.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/game_window.hpp"
#include "services/settings/release_channel.hpp"
#include "services/settings/settings.hpp"
#include "services/sidecar/frame_ingest.hpp"
#include "services/sidecar/sidecar_manager.hpp"
#include "support/captured.hpp"
#include "support/certificates.hpp"
#include "support/net/scripted_http.hpp"
#include "support/parsed.hpp"
#include "support/patience.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::test {

namespace {

constexpr std::string_view played_version = "16.15.1";  // old matches follow its rules
constexpr std::string_view match_data = "GET https://127.0.0.1:2999/liveclientdata/allgamedata",
                           overlay = "overlay-main";

// The main overlay's voice: each line waits for its turn, asks for it, and reports what became of it.
class OverlayVoice {
public:
    // Keeps references, so the control and the clock must outlive it.
    OverlayVoice(const coach::VoiceControl& control, Clock& clock) : control_(control), clock_(clock) {}

    // Cards whose speech is off, suppressed or without text are passed over. The others wait in
    // order of arrival, under tokens line-1, line-2 and so on, by which the voice control tells
    // them apart.
    void take(const Json& card, double game_time) {
        const Json& speech = card["speech"];
        if (speech["enabled"].as_bool() != true || !text_of(speech["suppressionReason"]).empty() ||
            text_of(speech["text"]).empty())
            return;
        // Stands in when the card has no startBeforeMs. With neither the limit is 0, and the line
        // gets one try without waiting.
        const std::uint64_t expires = speech["expiresAtMs"].as_u64().value_or(0);
        lines_.push_back({.card = card,
                          .token = fmt::format("line-{}", ++count_),
                          .priority = speech["priority"].as_u64().value_or(0),
                          .start_before_ms = speech["startBeforeMs"].as_u64().value_or(expires),
                          .came_at = game_time});
    }

    // Four times a second
    void go_on(double game_time, std::vector<CoachLine>& heard) {
        // Lines marked as done stay until the loop is over, so that the indexes hold. A line that
        // ends gives the voice back before the lines behind it ask, so one of them can begin in
        // the same pass.
        for (std::size_t i = 0; i < lines_.size(); ++i)
            if (lines_[i].began_ms)
                play(lines_[i], heard);
            else
                ask(lines_[i], game_time, heard);
        std::erase_if(lines_, [](const Line& line) { return line.is_done; });
    }

private:
    // A line waits while began_ms is 0 and plays afterwards. Only then does heard count: it is the
    // line's place in the list of what was heard, kept as an index because that list grows and may
    // move.
    struct Line {
        Json card;
        std::string token;
        std::uint64_t priority = 0, start_before_ms = 0;
        double came_at = 0;
        std::uint64_t began_ms = 0, renewed_ms = 0;
        std::size_t heard = 0;
        bool is_done = false;
    };

    // A failed call gives null, which the callers read as not granted.
    Json control(std::string_view op, const Line& line, std::string_view key = "", Json value = {}) const {
        Json payload = Json::object({{"op", op}, {"token", line.token}});
        if (!key.empty()) payload.set(key, std::move(value));
        if (op == "claim" && line.priority) payload.set("priority", line.priority);
        return control_.coach_voice_control(overlay, payload, Scope(clock_)).value_or(Json());
    }
    // Repeats the card's own ids, so that the coach can match the receipt to what it sent. The
    // semantic key is joined from three parts: game 77, role MID and key ward give "77:MID:ward".
    void report(const Line& line, std::string_view phase, std::string_view reason = "") const {
        const Json &context = line.card["voiceContext"], &speech = line.card["speech"];
        control("receipt", line, "receipt",
                Json::object({{"schemaVersion", "coach_voice_receipt_v1"},
                              {"phase", phase},
                              {"gameId", context["gameId"]},
                              {"receiptId", speech["receiptId"]},
                              {"semanticKey", fmt::format("{}:{}:{}", text_of(context["gameId"]),
                                                          text_of(context["role"]), text_of(speech["semanticKey"]))},
                              {"text", speech["text"]},
                              {"reason", reason},
                              {"leaseToken", line.token},
                              {"playbackMode", "audio"}}));
    }

    // Also ends lines that were never granted the voice. The receipt goes first, while the token
    // hasn't been released yet; go_on removes the line afterwards.
    void end(Line& line, std::string_view phase, std::string_view reason = "") {
        report(line, phase, reason);
        control("release", line);
        line.is_done = true;
    }

    void ask(Line& line, double game_time, std::vector<CoachLine>& heard) {
        // Yields only to a waiting line of strictly higher priority; equals go in order of
        // arrival. With priorities 1 and 5 waiting, the first doesn't ask and the second claims in
        // the same pass. A line that is playing doesn't count here: the answer to the claim tells
        // of it.
        const bool must_yield = std::ranges::any_of(lines_, [&](const Line& other) {
            return !other.began_ms && !other.is_done && other.priority > line.priority;
        });
        const Json answer = must_yield ? Json() : control("claim", line, "coachDecision", line.card);
        const std::uint64_t now = clock_.unix_ms_u64();
        if (answer["granted"].as_bool() == true) {
            line.began_ms = line.renewed_ms = now;
            line.heard = heard.size();
            heard.push_back(told(line, CoachLine::Kind::spoken, game_time));
            // A wait of up to a second isn't worth a word. A line that came at 100.4 and begins at
            // 103.4 gets " after 3 s".
            if (game_time - line.came_at > 1)
                heard.back().about += fmt::format(" after {:.0f} s", game_time - line.came_at);
            return report(line, "started");
        }
        const std::string_view reason = must_yield ? "audio_busy" : text_of(answer["reason"]);
        // These two reasons may pass with time; with another one the line is given up at once, and
        // that reason is reported.
        const bool may_wait = one_of(reason, {"audio_busy", "teaching_wait"});
        // 250 ms is the time until the next try. With a limit of 10'250, a line waits on at 9'750,
        // but at 10'000 it ends as expired, because the next try would no longer be before the
        // limit.
        if (may_wait && now + 250 < line.start_before_ms) return;
        end(line, "skipped", may_wait ? "voice_expired" : reason);
        heard.push_back(told(line, CoachLine::Kind::unspoken, game_time));
        heard.back().about += fmt::format(" {}", may_wait ? "voice_expired" : reason);
    }

    // The length is brought up to date in each pass, so it is also right for a line that is cut
    // off or still playing when the match ends.
    void play(Line& line, std::vector<CoachLine>& heard) {
        const std::uint64_t now = clock_.unix_ms_u64(),
                            lasts = line.card["speech"]["estimatedDurationMs"].as_u64().value_or(4000);
        heard[line.heard].lasted = static_cast<double>(now - line.began_ms) / 1000;
        if (now >= line.began_ms + lasts) return end(line, "ended");
        // The lease is renewed once a second: a line that began at 10'000 asks again at 11'000,
        // then at 12'000. Without a grant it stops there, and the entry made as spoken turns into
        // cut.
        if (now < line.renewed_ms + 1000) return;
        line.renewed_ms = now;
        if (control("renew", line)["granted"].as_bool() == true) return;
        heard[line.heard].kind = CoachLine::Kind::cut;
        end(line, "interrupted");
    }

    static CoachLine told(const Line& line, CoachLine::Kind kind, double time);

    const coach::VoiceControl& control_;
    Clock& clock_;
    std::vector<Line> lines_;
    int count_ = 0;
};

// Names the decision behind a card. A coach notice comes first, as its kind and rule id; then the
// first decision present in this order counts, and without one the trigger. listen_to_reminders
// splits this text to find the rule, so kind and id must stay the first two words.
std::string source_of(const Json& card) {
    if (const Json& notice = card["coachNoticeDecision"]; notice.is_object())
        return fmt::format("{} {}", text_of(notice["kind"]), text_of(notice["ruleId"]));
    for (const char* key :
         {"companionVoiceDecision", "advisorDecision", "advisorNoticeDecision", "equipmentNoticeDecision",
          "wardNoticeDecision", "laneReturnDecision", "reminderDecision", "lineupCueDecision"})
        if (const Json& decision = card[key]; decision.is_object())
            return fmt::format("{} {}", key, text_of(decision["kind"]));
    return std::string(text_of(card["trigger"]));
}

// Stands below the class because it needs source_of. The length isn't known yet; play fills it in.
CoachLine OverlayVoice::told(const Line& line, CoachLine::Kind kind, double time) {
    return {.time = time,
            .kind = kind,
            .text = std::string(text_of(line.card["speech"]["text"])),
            .about = source_of(line.card)};
}

// The one status that is on, and the reminders' lights
class Lights {
public:
    // Takes two sorts of cards: one with show false ends the status, but only if it is a
    // status_only card; another begins one, but only if its bubble has a tone. The rest leave the
    // status as it is.
    void take_status(const Json& card, double time, std::vector<CoachLine>& seen) {
        const Json& bubble = card["statusBubble"];
        const std::string_view tone = text_of(bubble["tone"]);
        const bool is_end = card["show"].as_bool() == false;
        if (is_end ? card["displayMode"] != "status_only" : tone.empty()) return;
        std::string text = is_end ? "" : fmt::format("{}: {}", tone, text_of(bubble["label"]));
        // As the page does, which lets him read it.
        const double read_until = now_.empty() || now_.starts_with("go") ? time : since_ + 3;
        // A status that doesn't begin with "go" stays for 3 s unless danger replaces it. One that
        // came at 10.4 and would last until 18.4 gets an end at 11.4: until_ becomes 13.4, and
        // look takes it away then. A different status at 11.4 is dropped, and the old one keeps
        // its 18.4.
        if (text != now_ && tone != "danger" && time < read_until) {
            until_ = std::max(is_end ? 0 : until_, read_until);
            return;
        }
        // The same text again gets this far too: it moves the end, while change leaves the entry
        // and its beginning alone.
        until_ = is_end ? time : time + card["displayDurationMs"].as_f64().value_or(8000) / 1000;
        change(std::move(text), text_of(bubble["stateKey"]), time, seen);
    }
    void look(double time, std::vector<CoachLine>& seen) {
        if (time >= until_) change("", "", time, seen);
    }

private:
    // Writes the length of the old status into its entry before the new one is added. So the list
    // must be the same in each call and must not be sorted meanwhile. A status still on when
    // listening ends gets no length from here.
    void change(std::string text, std::string_view about, double time, std::vector<CoachLine>& seen) {
        if (text == now_) return;
        if (!now_.empty()) seen[shown_].lasted = time - since_;
        now_ = std::move(text);
        since_ = time;
        if (now_.empty()) return;
        shown_ = seen.size();
        seen.push_back({.time = time, .kind = CoachLine::Kind::status, .text = now_, .about = std::string(about)});
    }

    std::string now_;  // empty while none is on
    double since_ = 0, until_ = 0;
    std::size_t shown_ = 0;
};

// A question can be answered if it has an id and offers choices or asks for numbers; otherwise
// remind stops asking.
bool offers_something(const Json& question) {
    return question["clarificationId"].is_text() && !(question["choices"].empty() && question["missing"].empty());
}

// Answers as a player would who accepts what is offered: the first choice if there are choices,
// else a value for each missing number.
Json first_offer(const Json& question) {
    Json answer = Json::object({{"clarificationId", question["clarificationId"]}});
    if (!question["choices"].empty()) {
        answer.set("choiceId", question["choices"][0]["id"]);
        return answer;
    }
    Json numbers = Json::object();
    for (const Json& number : question["missing"].items()) {
        const std::uint64_t condition = number["conditionIndex"].as_u64().value_or(0);
        const Json& usual = number["suggestions"][0];
        // The first suggestion wins, then the smallest value allowed. The key joins condition and
        // field: condition 0 and field seconds give "0.seconds".
        numbers.set(fmt::format("{}.{}", condition, text_of(number["field"])), usual.is_null() ? number["min"] : usual);
    }
    answer.set("values", std::move(numbers));
    return answer;
}

// Status lights are on for all five roles, so that it doesn't matter which one the seat plays. The
// path of the certificate lets the coach accept the local game's address.
Json settings_for(const Seat& seat, const fs::path& authority) {
    Json features = Json::object();
    for (const char* role : {"TOP", "JUNGLE", "MID", "ADC", "SUPPORT"})
        features.set(role, Json::object({{"statusLights", true}}));
    return Json::object(
        {{"authSession", Json::object({{"token", "t"}, {"user", "listener"}})},
         {"clientLocale", seat.locale},
         {"activeVisualConfig", Json::object({{"coachVoiceEnabled", true}, {"liveQuestionAnswersEnabled", true}})},
         {"betaCoachFeatures", std::move(features)},
         {"betaCoachFeaturesMigrations", Json::object({{"statusLights", true}})},
         {"liveClientAuthority", authority.string()}});
}

// Serves one match: listen hands its lines away, and the state of the coach stays afterwards,
// which is what ask builds on.
class CoachedPlayer {
public:
    CoachedPlayer(const Seat& seat, const Listening& how) : seat_(seat), how_(how) {
        const fs::path authority = folder_.path() / "authority.pem";
        // The certificate is written before the settings name its path.
        replace_file(authority, local_certificate().certificate).value();
        settings_.emplace(folder_.path() / "settings.json", settings::SettingsDocument(settings_for(seat, authority)));
        services_.emplace(bridge::ServiceContext{application_, bridge_, *settings_, tasks_});
        start_coach();
    }
    ~CoachedPlayer() {
        // The tasks work with the members, so they end before the first member goes. The voice
        // state lies outside this object and is emptied for the next player.
        tasks_.stop_all();
        *coach::coach_voice_state().lock() = {};
    }

    // Ends at the limit or with the match, whichever is earlier. The client goes on to EndOfGame
    // only if the match was heard to its end, so a shorter listening leaves the coach in the
    // middle of the game, ready for questions.
    std::vector<CoachLine> listen(const std::function<void(double time)>& before_second = {}) {
        begin_match();
        const double until = std::min(how_.until, seat_.match.length());
        // Seconds are taken at .4: from 90.7 gives 90.4, 91.4 and so on.
        for (double time = std::floor(how_.from) + 0.4; time < until; ++time) {
            if (before_second) before_second(time);
            play_second(time);
        }
        if (until >= seat_.match.length()) enter("EndOfGame", until);
        return std::move(told_);
    }

    // Reminders that are meant for none of his plans go into this one; the page makes it for the first of them.
    void begin_plan() {
        for (Json step :
             {Json::object({{"action", "create"}, {"name", "Mine"}}), Json::object({{"action", "apply"}})}) {
            step.set("deckId", "mine");
            // Read anew for each step, because creating the plan may change the revision that
            // applying it has to name.
            step.set("expectedRevision", coach::current_reminder_library(*services_).value()->revision);
            coach::reminder_library_command(*services_, step).value();
        }
    }

    // Follows the steps of the page: begin, let the service read the sentence if a ticket comes
    // back, answer what is still asked, confirm. A wish with a time above 0 is spoken to the
    // overlay, others are typed in the main window.
    Reminded remind(const Wish& wish) {
        constexpr int most_questions = 6;
        // A failed operation becomes a reply with nothing but a message. It has neither a kind nor
        // a preview id, so the steps below fall through to the return that passes the message on.
        const auto say = [&](std::string_view op, Json words) {
            words.set("op", op);
            if (wish.said_at > 0) words.set("source", "voice");
            auto reply = control_->coach_voice_control(wish.said_at > 0 ? overlay : "main", words, Scope(clock_));
            return reply ? *std::move(reply) : Json::object({{"message", reply.error().text()}});
        };
        Json reply = say("reminders_parse_begin", Json::object({{"text", wish.sentence}}));
        // A reference, not a copy: it shows the newest reply after each assignment below.
        const Json& answer = reply;
        if (text_of(answer["kind"]) == "parse_ticket") {
            // The ticket is copied, because the assignment that follows replaces the reply it came
            // in.
            const Json ticket = answer["ticket"], read = say("reminders_parse_ask", Json::object({{"ticket", ticket}}));
            // What came back counts as read only with a schema version; otherwise the preview is
            // asked for with parseFailed, and the coach has to do without the service.
            reply = say("reminders_parse_preview", read["schemaVersion"].is_text()
                                                       ? Json::object({{"ticket", ticket}, {"spec", read}})
                                                       : Json::object({{"ticket", ticket}, {"parseFailed", true}}));
        }
        // The limit keeps a question that comes back again and again from running on forever.
        for (int asked = 0; asked < most_questions && offers_something(answer); ++asked)
            reply = say("reminders_answer", first_offer(answer));
        // Without a preview there is nothing to confirm. The message tells why, and the rule is
        // the one that the reply says was applied, if it names one.
        if (!answer["previewId"].is_text()) return {std::string(text_of(answer["message"])), answer["appliedRule"], {}};
        const Json saved =
            say("reminders_confirm",
                Json::object({{"previewId", answer["previewId"]}, {"accept", true}, {"confirmPartial", true}}));
        const bool is_saved = text_of(saved["kind"]) == "saved";
        // A saved reminder comes with the words and the rule of its preview. If saving failed, the
        // message is that of the confirmation and the rule stays null, so no line will be matched
        // to it. The lines are filled in by listen_to_reminders.
        return {std::string(text_of((is_saved ? answer : saved)["message"])),
                is_saved ? answer["preview"]["rule"] : Json(),
                {}};
    }

    // Forgets what a follow-up could refer to, so that an answer doesn't depend on the question
    // before it.
    Json ask(std::string_view question) {
        coach_->live.lock()->questions.follow_up = {};
        const Json request = Json::object({{"requestId", "lq-1-1"}, {"rawText", question}});
        auto reply = coach::answer_live_question(coach_->services, coach_->live, Scope(clock_), request);
        return reply ? *std::move(reply) : coach::not_answered(reply.error().cause());
    }

private:
    void start_coach() {
        auto& managed = application_.managed();
        // The callback uses coach_, which is set further down, so no rules may change before
        // start_coach is through.
        managed.manage(std::make_shared<coach::ReminderRuntime>(
            [this](const Json& rules) { coach::change_reminder_rules(coach_->services, coach_->live, rules); }));
        managed.get<coach::ReminderRuntime>().shows_lessons = true;
        managed.manage(std::make_shared<coach::ReminderTalk>());
        // Only puts the messages aside, under a lock because jobs send from other threads.
        // take_news reads them when the jobs of that moment have ended.
        managed.manage(std::make_shared<bridge::AllWindowEventTap>(
            bridge::AllWindowEventTap{[this](std::string_view channel, const Json& value) {
                if (one_of(channel, {"live-guidance-update", "reminder-light-update"}))
                    news_.lock()->emplace_back(channel, value);
            }}));
        const std::string service = settings::effective_api_base_url(*settings_);
        // The service's own functions answer within this process, without a network. A body that
        // can't be parsed reaches them as null.
        for (const auto& [path, answer] : {std::pair("live-question", &service::answer_to_question),
                                           std::pair("reminder-parse", &service::answer_to_reminder)})
            http_.answer_with(fmt::format("POST {}/api/coach/{}", service, path), [answer](const HttpRequest& request) {
                return answer(parse_json(request.body).value_or(Json()));
            });
        poll_.emplace(http_, bridge_, *settings_);
        sidecar_.emplace(*services_, http_);
        backend_.emplace(http_, *settings_);
        // Comes after the poll, the sidecar and the backend, which it is given to work with.
        coach_ = std::make_shared<coach::CoachRuntime>(*services_, *sidecar_, *poll_, *backend_);
        managed.manage(coach_);
        // These two pointers lead to a part of the runtime but share its ownership, so whoever
        // holds one keeps the whole runtime alive.
        managed.manage(std::shared_ptr<coach::GuardedLiveState>(coach_, &coach_->live));
        managed.manage(std::shared_ptr<coach::LineSource>(coach_, &coach_->line_source));
        *coach::coach_voice_state().lock() = {};
        // All windows count as present and visible, so that no line is refused for want of one.
        // What the control tells windows is dropped: OverlayVoice learns the outcome from the
        // answers to its own calls.
        control_.emplace(*services_, coach::VoiceWindows{.exists = [](auto) { return true; },
                                                         .is_visible = [](auto) { return true; },
                                                         .tell = [](auto, auto, auto) {},
                                                         .tell_all = [](auto, auto) {},
                                                         .show_companion = [] {},
                                                         .open_captions = [] { return false; },
                                                         .close_captions = [] {}});
        coach::add_live_coach_operations(*control_);
        voice_.emplace(*control_, clock_);
    }

    // Reminders may be about the phases of the client, too.
    void enter(std::string_view phase, double time) {
        // The bridge shows the new phase before the coach handles the change. Notices that this
        // causes are noted as spoken at once; they don't queue in OverlayVoice, so they get no
        // length and can't be cut.
        bridge_.inner.lock()->raw_gameflow_phase = phase;
        coach::handle_reminder_phase_change(coach_->services, coach_->live, game_phase_named(phase));
        const Json notices = coach::phase_notices_for_voice(coach_->services, coach_->live);
        for (const Json& notice : notices.items())
            told_.push_back({.time = time,
                             .kind = CoachLine::Kind::spoken,
                             .text = std::string(text_of(notice["text"])),
                             .about = fmt::format("custom {}", text_of(notice["ruleId"]))});
    }

    void begin_match() {
        // The session, the queue and the player are in place before the phases change. It is a
        // function of its own so that its lock on the bridge is gone when enter takes the same
        // one.
        tell_client();
        for (const char* phase : {"ChampSelect", "InProgress"}) enter(phase, 0);
    }
    void tell_client() {
        const auto inner = bridge_.inner.lock();
        inner->lcu_connected = inner->lcu_transport_available = inner->lcu_transport_ever_ready = true;
        inner->gameflow_session = told_by_client(seat_);
        inner->gameflow_game_id = seat_.match.detail()["gameId"].as_i64();
        inner->lcu_runtime_catalog = Json::object({{"gameVersion", played_version}});
        const PlayedMode& mode = seat_.match.mode();
        inner->queue_id = mode.queue;
        inner->map_id = mode.map;
        inner->game_mode = mode.name;
        const OfficialPlayer& self = seat_.match.player(seat_.player);
        inner->gameflow_local_puuid = self.puuid;
        // The summoner id is 30 more than the player's number in the match: player 4 gets 34.
        inner->current_summoner = Json::object(
            {{"puuid", self.puuid}, {"gameName", self.name}, {"tagLine", "EUW"}, {"summonerId", 30 + self.id}});
        bridge_.area<bridge::TrackedWindow>().lock()->latest = WindowInfo{.process_id = 4242,
                                                                          .process_name = "League of Legends.exe",
                                                                          .kind = "game",
                                                                          .is_foreground = true,
                                                                          .bounds = {0, 0, 1920, 1080}};
        const auto state = sidecar_->core().state.lock();
        state->status = "running";
        state->wanted = state->external = true;
        state->capture_target_status = "ready";
        record_capabilities(state->freshness.generation());
    }

    // Takes the generation as an argument, since tell_client still holds the lock on the state
    // that it comes from.
    void record_capabilities(std::uint64_t generation) {
        sidecar::record_sidecar_capabilities(*sidecar_->core().match.lock(), generation,
                                             parsed(R"({"service": "der-izurud", "matchContextVersion": 1,
                                                        "partialMatchRosterVersion": 1,
                                                        "minimapAllyDeathsVersion": 1})"));
    }

    // The game's answer and the minimap come first, as the tick works with both. Then four
    // quarters move the clock by exactly one second: for 12.4 they are 12.4, 12.65, 12.9 and
    // 13.15.
    void play_second(double time) {
        http_.answer(match_data, told_by_game(seat_, time));
        if (how_.sees_map) see(time);
        coach::run_coach_tick(*coach_, {Scope(clock_), tracker_, std::make_shared<std::atomic<bool>>(true)}).value();
        for (int quarter = 0; quarter < 4; ++quarter) {
            // In each quarter the jobs end before the news is taken, and the news is taken before
            // the voice goes on, so a line can begin in the same quarter in which its card came.
            finish_jobs();
            take_news(time + 0.25 * quarter);
            voice_->go_on(time + 0.25 * quarter, told_);
            take_verdicts(time);
            lights_.look(time + 0.25 * quarter, told_);
            clock_.advance(250ms);
        }
    }

    // A frame of the sidecar, before the tick
    void see(double time) {
        sidecar::SidecarCore& core = sidecar_->core();
        Json match = sidecar::sidecar_match_context_active(*core.match.lock(), clock_.unix_ms_u64());
        // Without an active match there is nothing a frame could belong to, so none is sent.
        if (match.is_null()) return;
        match.set("status", "active");
        const Json id = std::as_const(match)["contextId"];
        Json icons = seen_on_minimap(seat_, time);
        // The icons carry the same context id as the frame around them, which ties both to the
        // current match.
        for (Json& icon : icons.items()) icon.set("matchContextId", id);
        const std::uint64_t now = clock_.unix_ms_u64();
        Json frame = Json::object({{"heroes", Json::array()},
                                   {"minions", Json::array()},
                                   {"degraded", false},
                                   {"minimap_champions", std::move(icons)},
                                   {"teammate_hud", seen_of_teammates(seat_, time)},
                                   {"matchContextId", id},
                                   {"matchContext", std::move(match)},
                                   {"sourceInstanceId", "map"},
                                   {"sourceGeneration", 1},
                                   {"sourceTargetFps", 1.0}});
        // One number serves as the id, the sequence and the times. It still grows from frame to
        // frame, because the clock moves on by 1000 ms between them.
        for (const char* stamp :
             {"frame_id", "observationSeq", "captureStartedAtMs", "capturedAtMs", "sourcePublishedAtMs"})
            frame.set(stamp, now);
        const std::uint64_t generation = core.state.lock()->freshness.generation();
        sidecar::ingest_observation_frame(core, std::move(frame), {generation, 8787});
        // The sightings are gone through only if this frame has passed some on.
        if (coach::forward_sidecar_sightings(coach_->services, coach_->live))
            coach::run_sighting_pass(coach_->services, coach_->live, Scope(clock_));
    }

    // What a tick has set going ends before the next second.
    void finish_jobs() {
        // This job is a marker: it is added after those of the tick, and when it runs they have
        // had their turn.
        Signal reached;
        coach_->services.jobs.add([&](const Scope&) { reached.raise(); });
        // Measured in real time. The manual clock stands still here, so a limit by it would never
        // be reached.
        if (!reached.wait(Scope().within(patience))) throw std::runtime_error("the coach's jobs don't end");
        // Jobs may have started tasks, so these are waited for as well, until at most one is left.
        for (const Scope limit = Scope().within(patience); tasks_.running().size() > 1; std::this_thread::yield())
            if (!limit.check()) throw std::runtime_error("a task doesn't end: " + join(tasks_.running(), ", "));
    }

    void take_news(double time) {
        // Empties the list in one step and lets go of the lock, so the messages are worked through
        // without holding up a sender.
        const auto news = std::exchange(*news_.lock(), {});
        for (const auto& [channel, value] : news) {
            if (channel == "reminder-light-update") {
                // A message that clears a light leaves no line; only lights that go on are noted.
                if (value["clear"].as_bool() != true)
                    told_.push_back({.time = time,
                                     .kind = CoachLine::Kind::light,
                                     .text = fmt::format("{}: {}", text_of(value["color"]), text_of(value["label"])),
                                     .about = std::string(text_of(value["sourceKey"]))});
                continue;
            }
            // One card may give a status, a shown text and a spoken line: the three are looked at
            // independently.
            lights_.take_status(value, time, told_);
            const std::string_view text = text_of(first_present_key(value, {"teachingSubtitle", "primaryTip"}));
            if (value["show"].as_bool() != false && value["displayMode"] != "voice_only" && !text.empty())
                told_.push_back({.time = time,
                                 .kind = CoachLine::Kind::shown,
                                 .text = std::string(text),
                                 .about = source_of(value)});
            voice_->take(value, time);
        }
    }

    // Why a reminder whose moment has come isn't told
    void take_verdicts(double time) {
        // The whole history is read again in each quarter, so verdicts_ remembers which ids have
        // been told.
        const Json history = coach::coach_voice_alert_history(*services_);
        for (const Json& line : history["alerts"].items()) {
            const std::string_view id = text_of(line["receiptId"]);
            // The id holds the rule in second place: "merged:r7:3" gives r7, and the line is then
            // about "custom r7", the form in which listen_to_reminders looks for it.
            if (!id.starts_with("merged:") || !verdicts_.emplace(id).second) continue;
            told_.push_back({.time = time,
                             .kind = CoachLine::Kind::left_out,
                             .text = std::string(text_of(line["text"])),
                             .about = fmt::format("custom {} {}: {}", split(id, ':')[1], text_of(line["reason"]),
                                                  text_of(line["otherText"]))});
        }
    }

    // The order matters: members are built downwards and destroyed upwards, so the clock, the
    // folder and the bridge outlive what works with them. The optional ones are filled in the
    // constructor's body, since they need the settings and certificate prepared there.
    const Seat seat_;
    const Listening how_;
    ManualClock clock_;
    CapturedLog log_{log::Level::error};
    TemporaryFolder folder_;
    Application application_{ApplicationOptions()};
    bridge::BridgeState bridge_{clock_};
    std::optional<settings::Settings> settings_;
    ScriptedHttp http_;
    Guarded<std::vector<std::pair<std::string, Json>>> news_;
    TaskPool tasks_{clock_};
    std::optional<bridge::ServiceContext> services_;
    std::optional<live_client::LiveClientPoll> poll_;
    std::optional<sidecar::SidecarManager> sidecar_;
    std::optional<backend::Service> backend_;
    std::shared_ptr<coach::CoachRuntime> coach_;
    std::optional<coach::VoiceControl> control_;
    std::optional<OverlayVoice> voice_;
    coach::CoachTickStageTracker tracker_;
    Lights lights_;
    std::vector<CoachLine> told_;
    std::set<std::string, std::less<>> verdicts_;
};

}

// The kind is the index, so the names must keep the order of the enumerators, and a new kind needs
// its name at the same place.
std::string_view name_of(CoachLine::Kind kind) {
    constexpr std::string_view names[] = {"spoken", "cut", "unspoken", "left out", "shown", "status", "light"};
    return names[static_cast<std::size_t>(kind)];
}

std::vector<CoachLine> listen_to_coach(const Seat& seat, const Listening& how) {
    std::vector<CoachLine> lines = CoachedPlayer(seat, how).listen();
    // Lines aren't noted strictly by time: a verdict taken in the second quarter bears 12.4,
    // though a voice line of 12.65 may stand before it. The sort keeps the order of lines of the
    // same moment.
    std::ranges::stable_sort(lines, {}, &CoachLine::time);
    return lines;
}

// The results stand in the order of the wishes. One whose time doesn't fall into the seconds
// listened to isn't said, and its result stays empty.
std::vector<Reminded> listen_to_reminders(const Seat& seat, const Listening& how, std::span<const Wish> wishes) {
    CoachedPlayer player(seat, how);
    player.begin_plan();
    std::vector<Reminded> reminded(wishes.size());
    const auto take_wishes = [&](double from, double until) {
        for (std::size_t i = 0; i < wishes.size(); ++i)
            if (wishes[i].said_at > from && wishes[i].said_at <= until) reminded[i] = player.remind(wishes[i]);
    };
    // Wishes with a time of 0 are made before the match begins, when the plan is already there.
    take_wishes(-1, 0);
    // Each second takes the wishes since the one before: at 12.4 those after 11.4 and up to 12.4.
    // The first, at 0.4, starts from 0, so that a wish made before the match isn't made twice.
    for (CoachLine& line : player.listen([&](double time) { take_wishes(std::max(time - 1, 0.0), time); })) {
        const auto source = split(line.about, ' ');
        // A line belongs to a wish if it is about "custom" and that wish's rule id. Lines of the
        // coach's own, and those of other rules, are dropped.
        const auto its = std::ranges::find_if(reminded, [&](const Reminded& each) {
            return source.size() > 1 && source[0] == "custom" && each.rule["id"].as_text() == source[1];
        });
        if (its != reminded.end()) its->lines.push_back(std::move(line));
    }
    return reminded;
}

// Listens first, so that the questions meet the coach as it is at the end of the listening; the
// lines heard on the way are dropped. The clock then stands still, and the replies keep the order
// of the questions.
std::vector<Json> ask_coach(const Seat& seat, const Listening& how, std::span<const std::string> questions) {
    CoachedPlayer player(seat, how);
    player.listen();
    std::vector<Json> replies;
    for (const std::string& question : questions) replies.push_back(player.ask(question));
    return replies;
}

}
