/*
 * Turns the decision that a card carries into the speech object that says it. run() disables
 * speech, picks one decision and hands it to its builder, which checks it and returns a Line or
 * nothing. speak() tests length and expiry and fills in the common fields, adjust() overwrites
 * those that a kind of decision knows better, and finish() stores the result as both `speech` and
 * `tts`. A refusal at any step leaves the disabled speech in place. Lane returns take a path of
 * their own past speak().
 */
#include "coach/speech/decision_copy.hpp"
#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "coach/jungle/jungle_call.hpp"
#include "coach/speech/copy.hpp"

namespace tarnivel::coach {

namespace {

// The middle of the scale: companion lines get 20, answers 80 and urgent warnings 90.
constexpr int usual_priority = 40, pressing_priority = 60;

// What a builder hands to speak(). `key` becomes the speech's semanticKey and `receipt` its
// receiptId; `decision` is kept because speak() and adjust() read it again and the speech repeats
// it.
struct Line {
    std::string text, key, topic, receipt;
    std::uint64_t expires_at_ms = 0;
    bool urgent = false;
    Json decision;
};

// Rounds up, so that the estimate isn't shorter than the given length: 2.3451 s gives 2346 ms.
// Zero, negative and NaN lengths give 0.
std::uint64_t rounded_ms(double seconds) {
    return seconds > 0 ? static_cast<std::uint64_t>(std::ceil(seconds * 1000)) : 0;
}

// Empty when the entry has no duration, so that each caller picks its own default: 8000 ms for a
// lane return, 10000 for a resource.
std::optional<std::uint64_t> reference_duration(std::string_view key) {
    const auto seconds = copy_reference_entry(key)["durationSec"].as_f64();
    return seconds ? std::optional(rounded_ms(*seconds)) : std::nullopt;
}

bool is_live_answer(const Json& decision) {
    return one_of(decision["schemaVersion"], {"live_question_answer_v1", "live_question_answer_v2"});
}

// Serves one card for one run. The context is held by reference and must outlive the run, as it
// does in apply_voice_copy().
class DecisionCopy {
public:
    DecisionCopy(Json& card, const VoiceContext& context, std::uint64_t now_ms)
        : card_(card), read_(card), context_(context), now_(now_ms), english_(card["locale"].as_text() == "en-US") {}

    void run() {
        card_.set("voiceContext",
                  Json::object({{"gameId", context_.game_id}, {"role", context_.role}, {"planId", context_.plan_id}}));
        // Disabled before anything is judged: builders that refuse simply return, and speech left
        // on the card from before must not survive that.
        set_speech(Json::object({{"enabled", false}}));
        if (context_.game_id.empty() || read_["show"].as_bool() != true) return;

        // The first decision that the card carries is the one that is spoken.
        using Build = std::optional<Line> (DecisionCopy::*)(const Json&) const;
        constexpr std::pair<std::string_view, Build> builds[] = {
            {"companionVoiceDecision", &DecisionCopy::companion}, {"liveQuestionDecision", &DecisionCopy::answer},
            {"coachNoticeDecision", &DecisionCopy::notice},       {"advisorNoticeDecision", &DecisionCopy::advisor},
            {"wardNoticeDecision", &DecisionCopy::ward},          {"equipmentNoticeDecision", &DecisionCopy::equipment},
            {"countdownDecision", &DecisionCopy::countdown},      {"reminderDecision", &DecisionCopy::supply},
        };
        // Handled ahead of the table because it writes its speech itself instead of returning a
        // Line. A refused lane return ends the run; no other decision takes its place.
        if (read_["laneReturnDecision"].is_object()) return speak_lane_return(read_["laneReturnDecision"]);
        // The order of the table is the order of precedence. The first member present decides
        // alone: if its builder refuses, the card stays silent even when a later member could have
        // been spoken.
        for (const auto& [member, build] : builds)
            if (read_[member].is_object()) return speak((this->*build)(read_[member]));
        // Status evidence of whatever verdict shuts out the strategy. With "go", for instance,
        // danger() returns nothing and the card is silent.
        const Json& action = action_decision_evidence(read_);
        speak(action.is_null() ? strategy(read_["strategyDecision"]) : danger(action));
    }

private:
    std::string_view locale() const { return english_ ? "en-US" : "zh-CN"; }
    void set_speech(Json speech) {
        card_.set("speech", speech);
        card_.set("tts", std::move(speech));
    }
    // The order matters: attach_fixed_line() works on the speech already in the card, and `tts` is
    // copied last so that it carries the mark too.
    void finish(Json speech) {
        card_.set("speech", std::move(speech));
        attach_fixed_line(card_);
        card_.set("tts", read_["speech"]);
    }

    // Of this match and player, in the form that is expected
    bool is_own(const Json& decision, std::string_view schema) const {
        return decision["schemaVersion"].as_text() == schema && decision["gameId"].as_text() == context_.game_id &&
               decision["role"].as_text() == context_.role;
    }
    // The latest start must lie ahead and not after the expiry. At 5000 a `startBeforeMs` of 5000
    // is too late, and 5001 passes if the decision expires at 5001 or later. A missing expiry
    // counts as 0 and refuses.
    bool may_start(const Json& decision) const {
        const auto latest = decision["startBeforeMs"].as_u64();
        return latest && now_ < *latest && *latest <= decision["expiresAtMs"].as_u64().value_or(0);
    }
    // The common end of the builders. An empty text means that no copy was found for the decision,
    // and gives no line. Whether the expiry has passed is left to speak().
    static std::optional<Line> line(const Json& decision, std::string text, std::string key, std::string topic,
                                    std::string receipt) {
        const auto expires = decision["expiresAtMs"].as_u64();
        if (!expires || text.empty()) return {};
        return Line{.text = std::move(text),
                    .key = std::move(key),
                    .topic = std::move(topic),
                    .receipt = std::move(receipt),
                    .expires_at_ms = *expires,
                    .decision = decision};
    }

    void speak_lane_return(const Json& decision) {
        const std::string event(text_of(decision["eventKey"]));
        const std::string_view role = text_of(decision["targetRole"]);
        std::string text = return_copy_text(role, locale());
        if (!is_own(decision, "lane_return_decision_v1") || decision["expiresAtMs"].as_u64().value_or(0) <= now_ ||
            !may_start(decision) || !event.starts_with("lane-return:") || text.empty())
            return;
        const std::string reference = fmt::format("return_{}", role), key = "lane_return:" + event;
        // The times come from the decision and not from `now_`, because SpeechCheck later compares
        // them with it. Key and topic are both "lane_return:" plus the event, while the receipt is
        // the bare event.
        Json speech = Json::object({
            {"schemaVersion", "coach_short_speech_v1"},
            {"enabled", true},
            {"text", std::move(text)},
            {"semanticKey", key},
            {"topic", key},
            {"receiptId", event},
            {"queuePolicy", "lane_return"},
            {"urgent", false},
            {"priority", pressing_priority},
            {"locale", locale()},
            {"estimatedDurationMs", english_ ? 2500 : reference_duration(reference).value_or(8000)},
            {"generatedAtMs", decision["observedAtMs"]},
            {"expiresAtMs", decision["expiresAtMs"]},
            {"sourceExpiresAtMs", decision["expiresAtMs"]},
            {"startBeforeMs", decision["startBeforeMs"]},
            {"decision", decision},
        });
        if (const Json& entry = copy_reference_entry(reference); !english_ && !entry.is_null())
            speech.set("copyReference", build_copy_reference(entry));
        finish(std::move(speech));
    }

    // The kind must also stand in the event key: kind "greeting" needs "companion-event:greeting:"
    // in front, and is looked up as "companion:greeting". `grantsActionPermission` has to be false
    // outright; a missing one refuses.
    std::optional<Line> companion(const Json& decision) const {
        const std::string event(text_of(decision["eventKey"])), kind(text_of(decision["kind"]));
        if (!is_own(decision, "companion_voice_event_v1") || decision["grantsActionPermission"].as_bool() != false ||
            !event.starts_with(fmt::format("companion-event:{}:", kind)))
            return {};
        return line(decision, std::string(lookup_copy_text("companion:" + kind, locale())), event, event, event);
    }

    // The words are the decision's own, not looked up here, so speak() holds them to
    // `longest_spoken_answer`. The start is checked now because adjust() copies it into the
    // speech.
    std::optional<Line> answer(const Json& decision) const {
        const std::string event(text_of(decision["eventKey"]));
        const bool is_answer =
            is_own(decision, "live_question_answer_v1") || is_own(decision, "live_question_answer_v2");
        if (!is_answer || decision["grantsActionPermission"].as_bool() != false ||
            !event.starts_with("live-question:") || !may_start(decision))
            return {};
        return line(decision, std::string(text_of(decision["text"])), event, event, event);
    }

    // Opening notices on starter items and skills stay unspoken. Jungle calls share the topic
    // "jungle", where other notices use their event; SpeechCheck expects the same split. Only
    // calls need a valid latest start here; speak() asks it of custom sentences.
    std::optional<Line> notice(const Json& decision) const {
        const std::string event(text_of(decision["eventKey"]));
        const bool is_silent = decision["kind"].as_text() == "opening" &&
                               (event.starts_with("notice:starter:") || event.starts_with("notice:skills:"));
        const bool is_call = decision["jungleCall"].is_object();
        if (!is_own(decision, "coach_notice_v1") || is_silent || notice_speech_too_long(decision, english_) ||
            (is_call && !may_start(decision)))
            return {};
        return line(decision, std::string(text_of(decision["text"])), event, is_call ? "jungle" : event, event);
    }

    std::optional<Line> advisor(const Json& decision) const {
        const std::string event(text_of(decision["eventKey"]));
        if (!is_own(decision, "advisor_notice_v1") || !event.starts_with("objective:")) return {};
        // The key has the same "resource:" form as in countdown() and strategy(), so lines about
        // one window can be known as the same whichever decision they came from.
        return line(decision, advisor_notice_speech_text(decision, english_),
                    fmt::format("resource:{}", text_of(decision["windowKey"])), "resource", event);
    }

    std::optional<Line> ward(const Json& decision) const {
        constexpr std::int64_t control_ward = 2055;
        const std::string event(text_of(decision["eventKey"])), key = "ward:" + event;
        // A shrinking inventory shows that a ward is gone from it, not where it stands. The
        // decision must therefore deny all three claims outright; one that is missing refuses the
        // line.
        const bool claims_nothing =
            std::ranges::all_of(std::array{"placementConfirmed", "wardLocationKnown", "grantsActionPermission"},
                                [&](const char* claim) { return decision[claim].as_bool() == false; });
        if (!is_own(decision, "ward_notice_v1") || !event.starts_with("ward-use:") ||
            decision["itemId"].as_i64() != control_ward || decision["evidence"].as_text() != "inventory_decrease" ||
            !claims_nothing)
            return {};
        return line(decision, ward_notice_speech_text(decision, english_), key, key, event);
    }

    std::optional<Line> equipment(const Json& decision) const {
        const std::string event(text_of(decision["eventKey"])), key = "equipment:" + event;
        if (!is_own(decision, "equipment_notice_v1") || !event.starts_with("item-purchase:")) return {};
        return line(decision, equipment_notice_speech_text(decision, english_), key, key, event);
    }

    // The lead has to equal the reference entry's, or the line could name another time than the
    // decision means. Key and topic are per window, but the receipt adds the observation time, so
    // two countdowns of one window differ in receipt alone.
    std::optional<Line> countdown(const Json& decision) const {
        const std::string_view objective = text_of(decision["objective"]), window = text_of(decision["windowKey"]);
        if (!is_own(decision, "coach_resource_countdown_v1") || decision["planId"].as_text() != context_.plan_id ||
            decision["leadSeconds"] != copy_reference_entry(objective)["leadSeconds"] || window.empty())
            return {};
        return line(decision, resource_copy_text(objective, english_), fmt::format("resource:{}", window), "resource",
                    fmt::format("countdown:{}:{}", window, decision["observedAtMs"].to_text()));
    }

    std::optional<Line> supply(const Json& decision) const {
        const Json& facts = decision["facts"];
        const std::string id(text_of(decision["reminderId"]));
        // Takes what follows the last colon: "supply:g1:3" gives "3" and the key "supply:3".
        // Without a colon, rfind() returns npos, which plus one is 0, so the whole id is taken.
        // Anything that isn't a number above zero is refused below.
        const std::string number = id.substr(id.rfind(':') + 1);
        if (decision["gameId"].as_text() != context_.game_id || decision["role"].as_text() != context_.role ||
            decision["planId"].as_text() != "" || decision["kind"].as_text() != "supply_planning" ||
            facts["cause"].as_text() != "explicit" || facts["explicitSupplyNeed"].as_bool() != true ||
            parse_i64(number).value_or(0) <= 0)
            return {};
        return line(decision, std::string(supply_copy_text("explicit", english_)), "supply:" + number, "supply", id);
    }

    std::optional<Line> danger(const Json& action) const {
        struct Danger {
            std::string_view action, copy, id;
        };
        // Maps the action in question to the copy that warns of it and to the id in its key.
        // Trading and pushing share the line and key of backing off, so changing between them
        // isn't a new warning. An action not listed here stays unspoken.
        constexpr Danger dangers[] = {
            {"back_off", "back_off", "back_off"},          {"trade", "back_off", "back_off"},
            {"push_lane", "back_off", "back_off"},         {"gank", "no_engage", "engage_hold"},
            {"recall", "no_recall", "recall_hold"},        {"resource", "no_river", "river_hold"},
            {"resource_support", "no_river", "river_hold"}};
        const auto* found = std::ranges::find(dangers, text_of(action["candidateAction"]), &Danger::action);
        // Backing off is only called for when an enemy is the reason; the other warnings need no
        // such gate.
        if (action["verdict"].as_text() != "danger" || found == std::end(dangers) ||
            (found->id == "back_off" && !has_threat_gate(action)))
            return {};
        auto warning = line(action, std::string(lookup_copy_text(fmt::format("danger:{}", found->copy), locale())),
                            fmt::format("danger:{}", found->id), "status",
                            fmt::format("{}:{}", text_of(action["epoch"]), action["revision"].to_text()));
        if (warning) warning->urgent = true;
        return warning;
    }

    // Says "conditions，conclusion。fallback", with several conditions joined by "；". The conclusion
    // and the fallback may not both be missing, nor either of them: without one there is no line.
    std::optional<Line> strategy(const Json& decision) const {
        constexpr std::array triggers{"plan_deviation_strategy", "objective_strategy", "level_3_strategy",
                                      "level_6_strategy"};
        constexpr std::array monsters{"baron", "dragon", "herald", "voidgrubs"};
        constexpr std::size_t longest = 64;
        constexpr double longest_window = 30'000;
        if (!decision.is_object() || std::ranges::find(triggers, text_of(read_["trigger"])) == triggers.end())
            return {};

        std::vector<std::string> conditions;
        for (const Json& condition : decision["conditions"].items())
            if (condition.is_text()) conditions.emplace_back(text_of(condition));
        std::string main(text_of(decision["conclusion"])), joined = join(conditions, "；");
        if (!joined.empty()) main = fmt::format("{}，{}", joined, main);
        const std::string_view fallback = text_of(decision["fallback"]);
        const auto observed = read_["voiceObservedGameTime"].as_f64(), expires = decision["expiresAtGameTime"].as_f64();
        const std::string key(text_of(read_["voiceOpportunityKey"]));
        // The length is taken before the stops are trimmed and without the joining one: 40
        // characters and a fallback of 24 just fit.
        if (main.empty() || fallback.empty() || count_characters(main) + count_characters(fallback) > longest ||
            !observed || !expires || !std::isfinite(*expires) || *expires <= *observed || key.empty())
            return {};

        Line line{.key = "strategy:" + key, .topic = "strategy", .receipt = "strategy:" + key, .decision = decision};
        // A key that ends in a monster and a number, such as "x:dragon:2", becomes
        // "resource:dragon:2" with the topic "resource", which also raises its priority to 60. The
        // receipt keeps the full strategy key.
        const auto parts = split(key, ':');
        if (parts.size() >= 2 && std::ranges::find(monsters, parts[parts.size() - 2]) != monsters.end()) {
            line.key = fmt::format("resource:{}:{}", parts[parts.size() - 2], parts.back());
            line.topic = "resource";
        }
        while (main.ends_with("。") || main.ends_with('.')) main.resize(main.size() - (main.ends_with('.') ? 1 : 3));
        // Closing stops were trimmed from `main` so that only one stands at the join. "。" takes
        // three bytes in UTF-8, hence the 3 in the trimming.
        line.text = fmt::format("{}。{}", main, fallback);
        // Game times are in seconds and are used only for their difference: observed at 600 and
        // expiring at 612.5, the line lives 12500 ms from now. A longer window is cut to 30 s.
        line.expires_at_ms = now_ + static_cast<std::uint64_t>(std::min((*expires - *observed) * 1000, longest_window));
        return line;
    }

    // English is reckoned by words, 320 ms each, and Chinese by characters: 20 of them take 3800
    // ms, or 4400 in a custom notice. The result is held between 900 ms and a cap that depends on
    // the kind, so two English words count as 900 and not 640.
    std::uint64_t duration_of(const std::string& text, bool is_sentence, bool is_custom) const {
        const std::size_t characters = count_characters(text);
        const std::uint64_t most = is_sentence ? 28'000 : !is_custom ? 8000 : characters < 49 ? 11'500 : 20'000;
        const std::uint64_t estimate =
            english_ ? split_white_space(text).size() * 320 : characters * (is_custom ? 220 : 190);
        return std::clamp<std::uint64_t>(estimate, 900, most);
    }

    void speak(std::optional<Line> line) {
        if (!line) return;
        const Json& decision = line->decision;
        const bool is_sentence = is_custom_sentence_notice(decision);
        const bool is_custom =
            decision["schemaVersion"].as_text() == "coach_notice_v1" && decision["kind"].as_text() == "custom";
        // The order of the cases matters: a custom notice is measured by max_speech_chars() before
        // the fixed limits for sentences, answers and the rest are tried.
        const std::size_t most = is_custom                  ? max_speech_chars(decision, english_)
                                 : is_sentence              ? (english_ ? 200u : 120u)
                                 : is_live_answer(decision) ? longest_spoken_answer
                                                            : 96u;
        if (line->expires_at_ms <= now_ || count_characters(line->text) > most || (is_sentence && !may_start(decision)))
            return;
        // Done only after the checks above, so a refused line leaves the context as run() wrote
        // it.
        if (decision["kind"].as_text() == "supply_planning") card_.member("voiceContext").set("planId", "");

        // Members in braces are evaluated in the order written. The duration must stand before the
        // text is moved away, and the priority before the topic is, since each reads what the
        // later one empties.
        Json speech = Json::object({
            {"schemaVersion", "coach_short_speech_v1"},
            {"enabled", true},
            {"estimatedDurationMs", duration_of(line->text, is_sentence, is_custom)},
            {"text", std::move(line->text)},
            {"semanticKey", std::move(line->key)},
            {"receiptId", std::move(line->receipt)},
            {"urgent", line->urgent},
            {"priority", line->urgent                ? 90
                         : line->topic == "resource" ? pressing_priority
                                                     : usual_priority},
            {"topic", std::move(line->topic)},
            {"locale", locale()},
            {"generatedAtMs", now_},
            {"expiresAtMs", line->expires_at_ms},
            {"sourceExpiresAtMs", line->expires_at_ms},
            {"decision", decision},
        });
        adjust(speech, decision, is_sentence);
        finish(std::move(speech));
    }

    // What each kind of decision knows better than the rule for all.
    static void adjust_call(Json& speech, const Json& decision) {
        speech.set("priority", jungle_call_priority(text_of(decision["jungleCall"]["call"])));
        speech.set("startBeforeMs", decision["startBeforeMs"]);
    }
    // Runs after the common fields are set and overwrites them; its own later steps win over the
    // earlier ones too.
    void adjust(Json& speech, const Json& decision, bool is_sentence) const {
        const std::string_view schema = text_of(decision["schemaVersion"]);
        const bool is_answer = is_live_answer(decision), is_companion = schema == "companion_voice_event_v1",
                   is_advisor = schema == "advisor_notice_v1", is_notice = schema == "coach_notice_v1";
        // These decisions date from their observation, not from the writing of the speech;
        // SpeechCheck compares that time for several of them.
        if (is_notice || schema == "ward_notice_v1" || schema == "equipment_notice_v1" || is_answer || is_companion ||
            is_advisor)
            speech.set("generatedAtMs", decision["observedAtMs"]);
        if (is_sentence || is_answer || is_companion || is_advisor)
            speech.set("startBeforeMs", decision["startBeforeMs"]);
        if (is_notice && decision["jungleCall"].is_object()) adjust_call(speech, decision);
        if (is_answer) speech.set("priority", 80);
        if (is_companion) speech.set("priority", 20);

        const std::string_view objective = text_of(decision["objective"]);
        const Json& entry = copy_reference_entry(objective);
        // Only countdowns, and advisor notices whose objective has a reference entry, go on. The
        // entry's measured duration then replaces the estimate of duration_of().
        if (schema != "coach_resource_countdown_v1" && !(is_advisor && !entry.is_null())) return;
        if (!english_) speech.set("copyReference", build_copy_reference(entry));
        speech.set("startBeforeMs", decision["startBeforeMs"]);
        speech.set("estimatedDurationMs", reference_duration(objective).value_or(10'000));
    }

    Json& card_;
    // A const view of the same card: what is written through `card_` is seen here, which finish()
    // relies on.
    const Json& read_;
    const VoiceContext& context_;
    // One time for the whole run, so that the checks and the stamps agree.
    const std::uint64_t now_;
    const bool english_;
};

}

// The result points into the card, or to a static null that outlives every call; don't keep it
// longer than the card. `statusBubble` wins where both spellings hold an action.
const Json& action_decision_evidence(const Json& card) {
    static const Json none;
    for (const char* bubble : {"statusBubble", "status_bubble"})
        if (const Json& action = card[bubble]["evidence"]["actionDecision"]; action.is_object()) return action;
    return none;
}

// One matching gate is enough, whatever else is blocked. danger() asks this before it says to back
// off.
bool has_threat_gate(const Json& evidence) {
    constexpr std::array<std::string_view, 4> threats{"enemy_key_level_first", "uncovered_local_threat",
                                                      "enemy_bot_key_level_first",
                                                      "observed_outnumbered_without_cover"};
    return std::ranges::any_of(evidence["blockedGates"].items(), [&](const Json& gate) {
        return std::ranges::find(threats, text_of(gate)) != threats.end();
    });
}

// Used both to write the speech and to check it in SpeechCheck, so the two can't drift apart.
int jungle_call_priority(std::string_view call) {
    return is_pressing_jungle_call(call) ? pressing_priority : usual_priority;
}

void apply_voice_copy(Json& card, const VoiceContext& context, std::uint64_t now_ms) {
    DecisionCopy(card, context, now_ms).run();
}

}
