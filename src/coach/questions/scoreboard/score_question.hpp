#pragma once
#include <string>
#include <vector>
#include "base/core/native_texts.hpp"
#include "coach/facts/coach_live_context.hpp"
#include "coach/questions/answer_phrases.hpp"
#include "coach/questions/live_answer.hpp"

namespace tarnivel::coach {

// A question about the match's numbers, with whom and what the player has named in it
struct ScoreQuestion {
    const CoachLiveContext& context;
    const Json& facts;  // of the match, for who is where
    const Json& plan;   // {about, targetRef, allyRef, side, item, category, spell}
    std::string_view locale;

    const LiveMatch& match() const { return context.match(); }
    const LivePlayer* enemy() const { return player(plan["targetRef"]); }
    const LivePlayer* ally() const { return player(plan["allyRef"]); }
    const LivePlayer* named() const { return enemy() ? enemy() : ally(); }
    const LivePlayer* named_or_opponent() const { return named() ? named() : match().lane_opponent(); }
    std::vector<const LivePlayer*> named_together() const;  // empty where he names one alone
    bool is_about_own_team() const { return plan["side"].as_text() == "ally"; }
    Team team() const { return is_about_own_team() ? match().own_team : other_team(match().own_team); }

    // Of what is above zero for the own team: whether it is so for those whom he asks about ("are they ahead?")
    bool holds_for_subject(std::int64_t lead) const { return plan["isAboutThem"] == Json(true) ? lead < 0 : lead > 0; }

    std::string name_of(const LivePlayer& player) const;
    std::string called(const LivePlayer& player) const;         // the same, and himself "You"
    std::string called_within(const LivePlayer& player) const;  // "you", where that doesn't begin the sentence
    std::string list(const std::vector<std::string>& entries) const;

    template <class... Parts>
    std::string text(std::string_view key, const Parts&... parts) const {
        return std::string(native_text(locale, key, parts...));
    }
    template <class... Parts>
    LiveAnswer say(std::string_view key, const Parts&... parts) const {
        return plain_answer("scoreboard", key, text(key, parts...), locale);
    }
    // With when somebody is back, for who would else go to the dead
    LiveAnswer with_return_of(const LivePlayer& player, LiveAnswer answer) const;
    // "score.item" of one side: "score.item.ours" or "score.item.theirs"
    std::string of_side(std::string_view key) const {
        return fmt::format("{}.{}", key, is_about_own_team() ? "ours" : "theirs");
    }

private:
    const LivePlayer* player(const Json& id) const;
};

}
