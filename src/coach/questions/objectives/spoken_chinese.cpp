/*
 * Rewrites a finished objective answer as one short Chinese sentence. ShortChinese picks the parts
 * by the answer's stance, then by the last piece of its copy_id and by the numbers in the
 * question; speak_short_chinese joins them and replaces conclusion and spoken. The other fields
 * stay as they were, and so does the whole answer if the stance has no short form. One reason is
 * cut out of the longer spoken line, so this must run once, on the line as it was first written.
 */
#include "coach/questions/objectives/spoken_chinese.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/native_texts.hpp"
#include "coach/questions/answer_phrases.hpp"
#include "coach/questions/objectives/objective_answer.hpp"
#include "coach/questions/objectives/objective_lines.hpp"

namespace tarnivel::coach {

namespace {

// An empty why means that the sentence ends after what to do.
struct Sentence {
    std::string what, what_to_do, why;
};

class ShortChinese {
public:
    // An objective outside these five gets the "other" name, so no text key is built from an
    // unexpected word.
    ShortChinese(const LiveAnswer& answer, const ObjectiveQuestion& question)
        : answer_(answer),
          q_(question),
          monster_(say(fmt::format("spoken.monster.{}",
                                   one_of(question.objective, {"elder", "baron", "grubs", "dragon", "herald"})
                                       ? question.objective
                                       : "other"))) {}

    // Nothing for an unlisted stance, which tells the caller to keep the full wording.
    std::optional<Sentence> sentence() const {
        const std::string_view stance = answer_.stance;
        if (stance == "gone") return Sentence{about("spoken.too_late"), trade(), say("spoken.is_gone")};
        if (stance == "late") return late();
        if (stance == "take") return take();
        if (stance == "even") return even();
        if (stance == "skip") return skip();
        if (stance == "early") return early();
        if (stance == "contest") return contest();
        if (stance == "build_lead") return build_lead();
        return {};
    }

private:
    static std::string say(std::string_view key) { return std::string(native_text("zh-CN", key)); }
    std::string about(std::string_view key) const { return native_text("zh-CN", key, fmt::arg("monster", monster_)); }
    // Compares what follows the last dot: a copy_id ending in ".veto" has the code "veto". Without
    // a dot the whole id is compared, as npos + 1 is 0.
    bool has_code(std::string_view code) const {
        return answer_.copy_id.substr(answer_.copy_id.rfind('.') + 1) == code;
    }
    std::string trade() const { return objective_trade(q_).action; }

    Sentence late() const {
        if (has_code("single_grub")) return {say("spoken.grubs_partly"), say("spoken.one_grub"), say("spoken.not_all")};
        return {about("spoken.too_late"), trade(), say("spoken.leaves")};
    }

    // The first case that fits wins. With an eta of 45 it says to push, even if the team is
    // weaker; with 30 or less, or no eta, a negative score comes before the advice for Baron.
    Sentence take() const {
        constexpr double time_to_push = 30;
        const bool is_weaker = q_.odds.score() < 0;
        const std::string_view then = q_.eta.value_or(0) > time_to_push
                                          ? (q_.is_lower() ? "spoken.push_lower" : "spoken.push_upper")
                                      : is_weaker     ? "spoken.quickly_without_chase"
                                      : q_.is_baron() ? "spoken.then_towers"
                                                      : "spoken.quickly";
        return {q_.is_baron() ? say("spoken.take_baron") : about("spoken.take"), say(then),
                has_code("scoreboard") ? say("spoken.more_of_us") : strength_line(q_)};
    }

    Sentence even() const {
        return {about("spoken.even"), say("spoken.depends"),
                q_.arrival.is_scoreboard_only
                    ? say("objective.unseen")
                    : native_text("zh-CN", "objective.counts", fmt::arg("allies", q_.estimated_allies()),
                                  fmt::arg("enemies", q_.most_enemies()))};
    }

    // What follows the first comma of the full line, up to its end
    std::string reason_in_full() const {
        // Both marks are full-width and take several bytes, hence the step by comma.size(). From
        // "A，B。C" it takes "B"; without a comma it gives nothing, and without a full stop
        // everything up to the end.
        constexpr std::string_view comma = "，", stop = "。";
        const std::string_view line = answer_.spoken;
        const std::size_t begin = line.find(comma);
        if (begin == line.npos) return {};
        const std::string_view rest = line.substr(begin + comma.size());
        return std::string(rest.substr(0, rest.find(stop)));
    }

    // The waiting codes come first, as they advise holding vision instead of a trade. A veto on a
    // critical monster waits too, with the reason from the full line or, if that is empty, one
    // drawn from the numbers.
    Sentence skip() const {
        const std::string too_few = q_.sure_allies() < q_.most_enemies() ? say("spoken.too_few") : say("spoken.weaker");
        const auto wait = [&](std::string why) {
            return Sentence{about("spoken.critical"), say("objective.hold_vision"), std::move(why)};
        };
        if (has_code("critical_wait")) return wait(too_few);
        if (has_code("scoreboard_critical_wait")) {
            const std::string_view reason = text_of(answer_.evidence["criticalWaitReason"]);
            return wait(say(reason == "odds"    ? "spoken.weaker"
                            : reason == "short" ? "spoken.too_few"
                                                : "spoken.numbers_unseen"));
        }
        const std::string reason = reason_in_full();
        if (has_code("veto") && answer_.evidence["critical"].as_bool() == true)
            return wait(reason.empty() ? too_few : reason);
        // For these two vetoes the advice is to wait for allies; otherwise it is the trade.
        const bool waits = one_of(answer_.evidence["veto"], {"V1", "V2"});
        return {q_.is_baron() ? say("spoken.no_baron") : about("spoken.skip"),
                waits ? say("spoken.wait_for_allies") : trade(),
                has_code("scoreboard") ? say("spoken.more_of_them") : reason};
    }

    // Unknown gold counts as 0 and so leads to pushing, not to shopping.
    Sentence early() const {
        constexpr double worth_shopping = 1300;
        return {native_text("zh-CN", "spoken.early", fmt::arg("monster", monster_),
                            fmt::arg("time", timing_phrase(q_.eta.value_or(0), "zh-CN"))),
                say(q_.gold.value_or(0) >= worth_shopping ? "spoken.early_shop" : "spoken.early_push"), ""};
    }

    // The Herald is given up for a dragon under its own code. Otherwise a negative score means
    // letting the enemies start first.
    Sentence contest() const {
        if (has_code("dragon_first"))
            return {say("spoken.leave_herald"), say("objective.dragon_first.do"), say("spoken.near_soul")};
        return {about("spoken.must"), say(q_.odds.score() < 0 ? "spoken.after_they_start" : "spoken.vision_first"),
                say(q_.gives_them_soul() ? "spoken.their_soul" : "spoken.key_monster")};
    }

    // Takes the first option's action, or an empty text if there are no options.
    Sentence build_lead() const {
        if (has_code("herald_followup"))
            return {say("objective.label.herald_first"), say("spoken.push_for_herald"), say("spoken.ram_first")};
        return {about("spoken.not_yet"), answer_.options.empty() ? "" : answer_.options.front().action, ""};
    }

    const LiveAnswer& answer_;
    const ObjectiveQuestion& q_;
    const std::string monster_;
};

}

// Counts characters and not bytes, punctuation included: at 36 the reason is still said, at 37 it
// is dropped. The sentence owns its strings, so overwriting the answer below can't change them.
void speak_short_chinese(LiveAnswer& answer, const ObjectiveQuestion& question) {
    constexpr std::size_t too_long = 37;
    const auto sentence = ShortChinese(answer, question).sentence();
    if (!sentence) return;
    const auto& [what, what_to_do, why] = *sentence;
    const std::string with_reason = fmt::format("{}，{}，{}。", what, what_to_do, why);
    answer.conclusion = what;
    answer.spoken = why.empty() || count_characters(with_reason) >= too_long ? fmt::format("{}，{}。", what, what_to_do)
                                                                             : with_reason;
}

}
