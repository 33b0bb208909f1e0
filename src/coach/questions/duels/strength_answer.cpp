/*
 * Answers whether the player can beat one enemy, with a spoken line, a caption and the evidence
 * behind them. Cases that settle or prevent the comparison come first: an unseen or unclear
 * target, the player's death or low health, missing levels, a dead enemy. Only then does compare
 * add up the scores from strength_factors and hand the verdict to strength_lines. The object keeps
 * references to the caller's Json, so it must not outlive the call that made it.
 */
#include "coach/questions/duels/strength_answer.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/native_texts.hpp"
#include "base/core/numbers.hpp"
#include "coach/questions/duels/strength_lines.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::string_view source = "native_strength_assessment";

class Strength {
public:
    // The initialisers depend on each other: find reads facts_, and find_mode reads plan_ and
    // game_time_.
    Strength(const Json& facts, const Json& plan, const Json& duel, std::string_view locale)
        : facts_(facts),
          plan_(plan),
          duel_(duel),
          locale_(locale),
          own_(find([](const Json& player) { return player["self"].as_bool() == true; })),
          game_time_(facts["gameTimeSec"].as_f64().value_or(0)),
          mode_(find_mode()),
          health_(find_health()) {}

    // The first of these that applies
    StrengthAnswer answer() const {
        // Order matters here: the player's own death or low health is reported before an unclear
        // target is asked about, so that no name is needed for it.
        constexpr double too_low = 0.3;
        const Json& seen = plan_["targetEvidence"];
        if (seen["reason"].as_text() == "other_damage_recipient")
            return fixed("duel.unseen_target", {{"target", seen}});
        if (own_["dead"].as_bool() == true) return about_self(say("duel.self_dead"), "dead", true, "allPlayers.isDead");
        // Unknown health counts as full and never triggers this answer, so health_ holds a value
        // inside the branch. With 300 of 1500 the ratio is 0.2, and the words say 20%.
        if (health_.value_or(1) < too_low) {
            const HealthWords words = health_words(*health_);
            return about_self(native_text(locale_, "duel.self_low", fmt::arg("percent", words.percent),
                                          fmt::arg("tenths", words.tenths)),
                              "health", *health_, "activePlayer.championStats");
        }
        // Target evidence for other reasons still means that no one enemy is settled, so the
        // answer asks who is meant. Its caption has a text of its own.
        if (seen.is_object()) {
            StrengthAnswer unclear = fixed("duel.who", {{"target", seen}});
            unclear.caption = say("duel.who.caption");
            return unclear;
        }
        const Json& reference = plan_["targetRef"];
        // The reference must be text before it is compared, or a missing one could match a player
        // whose id is missing too.
        const Json& target = find([&](const Json& player) {
            return player["side"].as_text() == "enemy" && reference.is_text() && player["id"] == reference;
        });
        if (own_.is_null() || target.is_null()) return without_levels("vsYou");
        // Death is looked at before the levels, so a dead enemy gets this answer even when a level
        // is unknown.
        if (target["dead"].as_bool() == true) return target_is_dead(target);
        if (!own_["level"].as_i64() || !target["level"].as_i64()) return without_levels("levels");
        return compare(target);
    }

private:
    template <class Test>
    const Json& find(Test test) const {
        // Gives the function something to refer to when nobody matches. Callers test the result
        // with is_null, and own_ can stay bound to it.
        static const Json none = Json();
        const auto players = facts_["players"].items();
        const auto found = std::ranges::find_if(players, test);
        return found == players.end() ? none : *found;
    }

    // An explicit "trade" holds at any time and an explicit "kill" does too. Without either the
    // clock decides: 839 seconds gives "trade", 840 gives "kill".
    std::string_view find_mode() const {
        constexpr double lanes_end = 840;
        if (plan_["duelMode"].as_text() == "trade") return "trade";
        return plan_["duelMode"].as_text() == "kill" || game_time_ >= lanes_end ? "kill" : "trade";
    }

    // Nothing comes back unless both numbers are known and the maximum is above 0, which also
    // rules out a division by zero. The ratio is kept within 0 to 1.
    std::optional<double> find_health() const {
        const auto health = facts_["selfStats"]["health"].as_f64(), most = facts_["selfStats"]["maxHealth"].as_f64();
        return health && most && *most > 0 ? std::optional(std::clamp(*health / *most, 0.0, 1.0)) : std::nullopt;
    }

    std::string say(std::string_view key) const { return std::string(native_text(locale_, key)); }

    // Speaks and shows the same text. The source is set after the caller's evidence, so each such
    // answer carries it.
    StrengthAnswer fixed(std::string_view key, std::initializer_list<Json::Field> evidence) const {
        StrengthAnswer answer{say(key), say(key), Json::object(evidence)};
        answer.evidence.set("source", source);
        return answer;
    }
    StrengthAnswer without_levels(const char* unknown) const {
        return fixed("duel.no_levels", {{"unknowns", Json::array({unknown})}});
    }

    // Wraps a single fact in the same "reasons" list that compare fills from the factors, though
    // without a score.
    Json with_reason(std::string_view kind, Json value, std::string_view field) const {
        return Json::object(
            {{"reasons",
              Json::array({Json::object({{"kind", kind}, {"value", std::move(value)}, {"source", field}})})}});
    }

    // The texts used here come without a full stop, so the one of the locale is added.
    StrengthAnswer about_self(const std::string& text, std::string_view kind, Json value,
                              std::string_view field) const {
        const std::string line = text + (locale_ == "en-US" ? "." : "。");
        return {line, line,
                Json::object(
                    {{"source", source}, {"duelMode", mode_}, {"vsYou", with_reason(kind, std::move(value), field)}})};
    }

    StrengthAnswer target_is_dead(const Json& target) const {
        const double respawn = target["respawnSec"].as_f64().value_or(0);
        // A missing or non-positive respawn time leaves this empty, and the text then says only
        // that the enemy is dead. 12.4 seconds becomes 12 in both the text and the evidence.
        const auto seconds = respawn > 0 ? std::optional(rounded_i64(respawn)) : std::nullopt;
        const std::string text =
            seconds ? native_text(locale_, "duel.target_back", fmt::arg("seconds", *seconds)) : say("duel.target_dead");
        return {text, text,
                Json::object({{"source", source},
                              {"duelMode", mode_},
                              {"targetDead", true},
                              {"respawnSec", seconds},
                              {"vsYou", with_reason("enemy_dead", true, "allPlayers.isDead")}})};
    }

    StrengthAnswer compare(const Json& target) const {
        // Must equal the constant of the same name in strength_lines.cpp. The verdict is chosen
        // with this one and its reason with the other, so different values could pair an "even"
        // verdict with a one-sided reason.
        constexpr int clear = 2;
        // Filled by position: the context comes before the facts, and as both are Json references,
        // swapping them would still compile.
        const DuelSides sides{own_, target, duel_, facts_, mode_, game_time_, health_};
        const std::vector<StrengthFactor> factors = strength_factors(sides);
        int total = 0;
        Json reasons = Json::array();
        // Two levels ahead (+2) against an Ignite that only the enemy has (-1) leaves 1, which is
        // "even". Factors of score 0 don't move the total but stay in the evidence.
        for (const StrengthFactor& factor : factors) {
            total += factor.score;
            reasons.push(factor.to_json());
        }
        // Builds the text key from mode and verdict, such as "duel.trade.strong", so each mode
        // needs a text for all three verdicts.
        const std::string verdict = say(fmt::format("duel.{}.{}", mode_,
                                                    total >= clear    ? "strong"
                                                    : total <= -clear ? "weak"
                                                                      : "even"));
        SpokenAndShown lines = strength_lines(verdict, factors, total, sides, plan_, locale_);
        return {std::move(lines.voice_line), std::move(lines.caption),
                Json::object({{"source", source},
                              {"targetRef", plan_["targetRef"]},
                              {"duelMode", mode_},
                              {"vsYou", Json::object({{"score", total},
                                                      {"reasons", std::move(reasons)},
                                                      {"levels", Json::object({{"self", sides.own_level()},
                                                                               {"opponent", sides.target_level()}})},
                                                      {"mode", mode_}})},
                              {"actionEvidence", duel_}})};
    }

    // Members are initialised in this order, whatever the constructor's list says. The three
    // references and game_time_ have to stay ahead of the members computed from them.
    const Json &facts_, &plan_, &duel_;
    const std::string_view locale_;
    const Json& own_;
    const double game_time_;
    const std::string_view mode_;
    const std::optional<double> health_;
};

}

StrengthAnswer assess_strength(const Json& facts, const Json& plan, const Json& duel, std::string_view locale) {
    return Strength(facts, plan, duel, locale).answer();
}

}
