/*
 * Compares two players point by point and gives each finding a score, a text in both languages and
 * its source. Scores above 0 favour the player and those below 0 the enemy. collect runs the
 * checks in a fixed order, and a check adds nothing when its data is missing or has nothing to
 * say. The order carries meaning, because strength_lines.cpp keeps it between factors of equal
 * weight.
 */
#include "coach/questions/duels/strength_factors.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/chinese_numbers.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/native_texts.hpp"
#include "base/core/numbers.hpp"
#include "base/game/summoner_spells.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::string_view chinese = "zh-CN", english = "en-US";
// Must stay ascending: add_spikes uses the number of levels reached as an index into this list.
constexpr std::int64_t ultimates[] = {6, 11, 16};

class Factors {
public:
    explicit Factors(const DuelSides& sides) : s_(sides) {}

    // Moves the list out, so it is meant to be called once per object, as strength_factors does.
    std::vector<StrengthFactor> collect() {
        add_levels();
        add_spikes();
        add_equipment();
        add_health();
        add_phase();
        add_matchup();
        // Ignite and Flash count only in a fight to the kill, so a trade is judged without them.
        if (s_.mode == "kill") add_spells();
        return std::move(factors_);
    }

private:
    // Writes both languages at once from the same arguments. The locale is chosen later, by
    // StrengthFactor::text.
    template <class... Parts>
    void add(int score, std::string_view kind, std::string_view key, Json source, const Parts&... parts) {
        factors_.push_back({score, kind, std::string(native_text(chinese, key, parts...)),
                            std::string(native_text(english, key, parts...)), std::move(source)});
    }
    static std::string_view side(int score) { return score > 0 ? "ours" : "theirs"; }

    Json level_source() const {
        return Json::object({{"field", "players.level"}, {"own", s_.own_level()}, {"opponent", s_.target_level()}});
    }

    void add_levels() {
        constexpr std::int64_t most = 3;
        // The score is held to 3 either way, while the text names the true lead: level 11 against
        // 6 scores 3 and says five levels.
        const std::int64_t lead = s_.own_level() - s_.target_level();
        // Equal levels are still reported, with score 0, because find_reason can fall back on them
        // when neither side has a clear edge.
        if (lead == 0) return add(0, "level", "duel.level.even", level_source(), fmt::arg("level", s_.own_level()));
        const auto size = static_cast<std::uint64_t>(std::abs(lead));
        const std::string_view count = size == 1 ? "duel.levels.one" : "duel.levels.many",
                               key = lead > 0 ? "duel.level.up" : "duel.level.down";
        const std::string word = chinese_count_word(size);
        // The phrase for the number of levels is itself translated and then put into the sentence.
        // add passes the same arguments to both languages, so it can't be used here.
        const auto text = [&](std::string_view locale) {
            const std::string levels = native_text(locale, count, fmt::arg("count", word), fmt::arg("number", size));
            return native_text(locale, key, fmt::arg("levels", levels));
        };
        factors_.push_back(
            {static_cast<int>(std::clamp(lead, -most, most)), "level", text(chinese), text(english), level_source()});
    }

    void add_spikes() {
        const auto reached = [](std::int64_t level) {
            return std::ranges::count_if(ultimates, [&](std::int64_t ultimate) { return level >= ultimate; });
        };
        const auto own = reached(s_.own_level()), other = reached(s_.target_level());
        // Both counts equal means no difference in ultimate ranks, as at 9 against 7. Past this
        // line the larger count is at least 1, which keeps the index below in range.
        if (own == other) return;
        const int score = own > other ? 1 : -1;
        // Level 6 against 5 scores 1 here on top of the 1 for the level itself, enough for a clear
        // total if nothing speaks against it. At 11 against 5 the score is still 1 and the text
        // names 11.
        add(score, "resource_level", fmt::format("duel.spike.{}", side(score)), level_source(),
            fmt::arg("level", ultimates[std::max(own, other) - 1]));
    }

    void add_equipment() {
        constexpr double some = 500, much = 1000, unit = 50;
        const auto own = s_.own["itemGold"].as_f64(), other = s_.target["itemGold"].as_f64();
        // One unknown value drops the factor, since taking it as 0 would invent a large lead.
        if (!own || !other) return;
        const double lead = *own - *other, size = std::abs(lead);
        // Each threshold reached adds a point: 499 gives 0, 500 gives 1 and 1000 gives 2, with the
        // sign of the lead.
        const int points = (size >= some) + (size >= much), score = lead < 0 ? -points : points;
        // Rounds to steps of 50 for the text only. A lead of 640 is said as 650, and one of 20
        // becomes 0 and takes the "even" text. A lead of 300 is named but scores 0.
        const std::int64_t gold = rounded_i64(size / unit) * 50;
        Json source = Json::object({{"field", "players.itemGold"},
                                    {"origin", "item_price_catalog"},
                                    {"own", s_.own["itemGold"]},
                                    {"opponent", s_.target["itemGold"]},
                                    {"difference", lead}});
        // Marks in the evidence that the spoken amount is rounded, while "difference" keeps the
        // exact one.
        if (score != 0) source.set("rounding", 50);
        add(score, "equipment",
            gold == 0  ? "duel.gold.even"
            : lead > 0 ? "duel.gold.more"
                       : "duel.gold.less",
            std::move(source), fmt::arg("gold", gold));
    }

    void add_health_of(std::string_view kind, std::string_view key, int score, double health, std::string_view field) {
        const HealthWords words = health_words(health);
        add(score, kind, key, Json::object({{"field", field}, {"ratio", health}}), fmt::arg("percent", words.percent),
            fmt::arg("tenths", words.tenths));
    }

    void add_health() {
        constexpr double hurt = 0.6, badly_hurt = 0.4;
        // Both limits are strict: 0.6 costs nothing, 0.5 one point and 0.35 two.
        const auto points = [](double health) { return (health < hurt) + (health < badly_hurt); };
        // The player's known health is reported even when it scores 0. The enemy's appears only
        // when it is low enough to score.
        if (s_.health)
            add_health_of("health", *s_.health < hurt ? "duel.health.low" : "duel.health.fine", -points(*s_.health),
                          *s_.health, "activePlayer.championStats");
        const auto other = s_.context["enemyHealthRatio"].as_f64();
        if (other && points(*other) > 0)
            add_health_of("enemy_health", "duel.health.theirs", points(*other), *other, "bound_visual_hero_health");
    }

    void add_phase() {
        constexpr double lanes_end = 840;
        const auto band = s_.context["laneBandScore"].as_i64();
        const bool is_by_lane = s_.mode == "trade" && s_.game_time < lanes_end && band;
        const Json &own = s_.own["phaseStrength"], &other = s_.target["phaseStrength"];
        const std::int64_t mine = own.as_i64().value_or(0), theirs = other.as_i64().value_or(0);
        // In a trade before 840 seconds a known lane score decides alone. If it is 0, nothing is
        // said, and the champions' general strength isn't asked instead. Elsewhere one side must
        // be at 1 or more and the other below 0, so 2 against 1 gives no factor, nor does a
        // missing value, which counts as 0.
        const int score = is_by_lane                ? static_cast<int>(std::clamp<std::int64_t>(*band, -1, 1))
                          : mine >= 1 && theirs < 0 ? 1
                          : mine < 0 && theirs >= 1 ? -1
                                                    : 0;
        if (score == 0) return;
        add(score, "phase", fmt::format("duel.phase.{}", side(score)),
            is_by_lane ? s_.context["laneBandEvidence"]
                       : Json::object({{"field", "players.phaseStrength"},
                                       {"source", "champion_phase_strength.json"},
                                       {"own", own},
                                       {"opponent", other}}));
    }

    void add_matchup() {
        const Json& prior = s_.context["matchupPrior"];
        const std::string_view tier = text_of(prior["tier"]);
        // Tiers other than these two give 0 and add no factor.
        const int score = (tier == "favored") - (tier == "unfavored");
        if (score != 0) add(score, "matchup_prior", fmt::format("duel.matchup.{}", side(score)), prior);
    }

    void add_spells() {
        const auto own = has_ignite(s_.own), other = has_ignite(s_.target);
        // Both players' spells must be known, and Ignite on both sides cancels out.
        if (own && other && *own != *other)
            add(*own ? 1 : -1, "ignite", *own ? "duel.ignite.ours" : "duel.ignite.theirs",
                Json::object({{"field", "players.summonerSpells"}}));
        // Counts separately from Ignite, so the two together can add 2.
        if (s_.context["flashDown"].as_bool() == true) add(1, "flash", "duel.flash", s_.context["flashEvidence"]);
    }

    const DuelSides& s_;
    std::vector<StrengthFactor> factors_;
};

}

Json StrengthFactor::to_json() const {
    return Json::object({{"score", score},
                         {"direction", score > 0   ? "favorable"
                                       : score < 0 ? "unfavorable"
                                                   : "neutral"},
                         {"kind", kind},
                         {"zh", zh},
                         {"en", en},
                         {"source", source}});
}

std::vector<StrengthFactor> strength_factors(const DuelSides& sides) { return Factors(sides).collect(); }

std::optional<bool> has_ignite(const Json& player) { return player_has_spell(player, "ignite"); }

// Rounds to tenths but never below one, so 0.02 becomes 10% rather than nothing. 0.64 gives 60%.
// Number and word come from the same tenths and can't disagree.
HealthWords health_words(double health) {
    const std::uint64_t tenths = std::max<std::uint64_t>(rounded_u64(health * 10), 1);
    return {tenths * 10, chinese_count_word(tenths)};
}

}
