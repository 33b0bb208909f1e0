/*
 * Weighs the lanes against each other and answers with the best one to gank. For each lane it
 * takes the expected fight there, then adds points for a wave the enemies have pushed and for
 * enemies whose Flash is down. The reasons gathered along the way become the spoken line, so a
 * lane without a reason can't be chosen.
 */
#include "coach/questions/ganks/best_gank.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/native_texts.hpp"
#include "coach/questions/answer_phrases.hpp"
#include "coach/questions/fights/group_fight.hpp"
#include "coach/questions/ganks/gank_sightings.hpp"
#include "coach/questions/known_answers.hpp"
#include "coach/questions/question_scene.hpp"

namespace tarnivel::coach {

namespace {

struct Gank {
    // The score holds points for wave and Flash; the odds are the fight's own score and only break
    // ties.
    int score = 0, odds = 0;
    std::string_view lane;
    std::vector<std::string> why;
};

}

LiveAnswer answer_best_gank(const CoachLiveContext& context, const Json& facts, const Json& plan,
                            std::string_view locale, std::uint64_t now_ms) {
    constexpr std::string_view kind = "participation_brief";
    const QuestionScene scene(context);
    Gank best;
    const auto asked = plan["lanes"].items();
    for (const std::string_view lane : {"top", "mid", "bot"}) {
        // An empty list of lanes leaves all three in the running.
        if (!asked.empty() && std::ranges::find(asked, Json(lane)) == asked.end()) continue;
        const Json there = Json::object({{"destination", lane}});
        const FightQuestion question{context, facts, there, locale, now_ms};
        const ExpectedFight fight = fight_there(question, KnownPlaces(question)).value_or(ExpectedFight());
        if (!fight.is_even() && fight.score < 0) continue;  // who asks about that lane alone is told not to go
        Gank gank{.score = 0, .odds = fight.score, .lane = lane, .why = {}};
        const LaneWaveReading& wave = scene.wave(lane);
        // A wave at the allied tower gives 2 points, one pushed less far 1, and each enemy without
        // Flash 2 more: a wave at the tower and one missing Flash make 4.
        if (wave.push == "enemy") {
            const bool is_at_tower = wave.at == LaneWaveReading::At::ally_turret;
            gank.score += is_at_tower ? 2 : 1;
            gank.why.emplace_back(native_text(locale, is_at_tower ? "best_gank.at_tower" : "best_gank.pushed"));
        }
        bool is_anybody_there = false;
        for (const Json& player : facts["players"].items()) {
            if (player["side"].as_text() != "enemy" || !may_be_in_lane(player, lane, context.game_time)) continue;
            is_anybody_there = true;
            if (!flash_down_for(context, player, now_ms)) continue;
            gank.score += 2;
            gank.why.push_back(
                native_text(locale, "best_gank.no_flash", fmt::arg("name", champion_in(player, locale).value_or(""))));
        }
        // With no points the fight itself must supply the reason. An even fight supplies none,
        // which rules the lane out below.
        if (gank.score == 0 && !fight.is_even()) gank.why.push_back(fight.why);
        // Pairs compare by score first, then by odds. On a full tie the lane tried earlier stays,
        // and since the empty best starts at 0 and 0, a lane without points needs odds above 0.
        const auto worth = [](const Gank& each) { return std::pair(each.score, each.odds); };
        if (is_anybody_there && !gank.why.empty() && worth(gank) > worth(best)) best = std::move(gank);
    }
    if (best.why.empty())
        return plain_answer(kind, "unknown",
                            std::string(native_text(locale, asked.empty() ? "best_gank.none" : "best_gank.neither")),
                            locale);
    return plain_answer(kind, "gank",
                        native_text(locale, "best_gank", fmt::arg("lane", ascii_lower(lane_phrase(best.lane, locale))),
                                    fmt::arg("why", join(best.why, native_text(locale, "duel.comma")))),
                        locale);
}

}
