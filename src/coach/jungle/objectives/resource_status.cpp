/*
 * Turns the verdict on a great monster into what the jungler sees: a style, a wording, review
 * questions, alternatives and a package for the log. evaluate_jungle_resources obtains the
 * decision first, and the rest follows from its verdict and reasons. For a verify verdict the
 * wording names a single gap, picked in a fixed order from presence through lanes to the other
 * missing codes. jungle_resource_review then flattens the finished result into JSON without
 * judging again.
 */
#include "coach/jungle/objectives/resource_status.hpp"
#include <algorithm>
#include "base/core/json_spellings.hpp"
#include "coach/jungle/objectives/decision_package.hpp"
#include "coach/jungle/objectives/enemy_jungler_relation.hpp"

namespace tarnivel::coach {

namespace {

// The strings are read elsewhere by value: the note compares the tone with "danger" and "stable"
// to decide on trade options. Verify stands after the switch, so a value outside the enum gets the
// cautious style too, and without a default the compiler can warn about an unhandled verdict.
ObjectiveVerdictStyle style_of(ObjectiveVerdict verdict) {
    switch (verdict) {
        case ObjectiveVerdict::risk:
            return {"danger", "objective_resource_risk", "important", "trade_or_drop", "risk_confirmed", 4};
        case ObjectiveVerdict::commit:
            return {"go", "objective_resource_commit", "normal", "commit_resource", "commit_confirmed", 8};
        case ObjectiveVerdict::skip:
            return {"stable", "objective_resource_skip", "normal", "skip_and_cycle", "verification_closed_skip", 5};
        case ObjectiveVerdict::verify:
            break;
    }
    return {"prepare", "objective_resource_verify", "important", "verify_before_commit", "needs_verification", 6};
}

// Returns views of string literals, which live as long as the program. For a commit the second
// question depends on whether the enemy jungler was on the monster's side: it asks either about
// using strength and lane control against him or about whether he stayed ruled out.
std::vector<std::string_view> review_questions(const ObjectiveResourceDecision& decision) {
    switch (decision.verdict) {
        case ObjectiveVerdict::risk:
            return {"资源前是否及时识别队友阵亡/回家/状态差？", "是否用对侧营地、反野、抓线或回城换掉这波风险？"};
        case ObjectiveVerdict::commit:
            return {"开资源前是否先站住河道口并让相关路保持线权？",
                    decision.enemy_jungler_on_objective_side
                        ? "敌方打野同侧时，是否利用我方阵容强势期和线权先手逼他接不舒服的团？"
                        : "开资源时敌方打野是否仍被排除在目标半区外？"};
        case ObjectiveVerdict::skip:
            return {"两条相关路都看过后，是什么证据让这波不直接开？",
                    "回野区或换图后，下一次资源窗口是否能更早补齐人数和敌野信息？"};
        case ObjectiveVerdict::verify:
            break;
    }
    return {"资源前是否补看相关路线和敌方打野位置？", "证据不足时是否避免直接硬开资源？"};
}

std::string_view commit_copy(const ObjectiveResourceDecision& decision, std::string_view key) {
    // Tested before the monster's name, so a jungler close by changes the wording for a dragon as
    // much as for a baron. The {objective} part stays literal here; the monster's key is handed
    // over with it at lookup_status_copy.
    if (decision.enemy_jungler_on_objective_side) return "objective_resource_commit.{objective}.entrance_first";
    if (key.starts_with("dragon")) return "objective_resource_commit.dragon";
    if (key.starts_with("voidgrubs")) return "objective_resource_commit.voidgrubs";
    if (key.starts_with("herald")) return "objective_resource_commit.herald";
    return key.starts_with("baron") ? "objective_resource_commit.baron" : "objective_resource_commit.other";
}

// For lanes that the camera hasn't seen yet; empty for other groups of them.
std::string_view remaining_copy(const ObjectiveLaneCoverage& lanes) {
    const auto& left = lanes.remaining;
    // Empty also when the camera isn't tracked, since lanes left over then say nothing about where
    // it still has to look.
    if (!lanes.tracks_camera || left.empty()) return {};
    const bool has_mid = std::ranges::find(left, "mid") != left.end();
    const bool has_top = std::ranges::find(left, "top") != left.end();
    if (left.size() == 1)
        return has_top   ? "objective_resource_verify.remaining_top"
               : has_mid ? "objective_resource_verify.remaining_mid"
                         : "objective_resource_verify.remaining_bot";
    // With more than one lane left, top decides: top and mid give the first wording, mid and bot
    // the second.
    return has_top ? "objective_resource_verify.remaining_top_mid" : "objective_resource_verify.remaining_mid_bot";
}

// What is missing, the most important first, and which of the side's wordings says so
std::string_view missing_copy(const std::vector<std::string>& missing, std::string_view key) {
    struct Lack {
        std::string_view code;
        int variant;
    };
    constexpr Lack lacks[] = {
        {"objective_not_spawned_yet", 0},      {"remaining_lanes:", 1},          {"unknown_lanes:", 1},
        {"enemy_jungler_position_unknown", 2}, {"team_numbers_unknown", 3},      {"baron_entry_support_missing", 4},
        {"baron_ally_positions", 5},           {"baron_gold_context_unknown", 6}};
    // Compared by prefix because lane codes carry their lanes after the colon. A code that isn't
    // in the table has no wording, and if no entry matches the result is empty.
    for (const Lack& lack : lacks)
        if (std::ranges::any_of(missing, [&](const std::string& each) { return each.starts_with(lack.code); }))
            return lookup_status_label(objective_side(key).copy_group, lack.variant);
    return {};
}

// Names one gap at a time, the one the player has to close first: place, own readiness, roster,
// help, numbers, and then the lanes. The tests follow is_clear, so the lane wordings are reached
// only with clear presence, and a monster that hasn't spawned is mentioned only after that.
std::string_view verify_copy(const ObjectiveResourceDecision& decision, const ObjectiveLaneCoverage& lanes,
                             std::string_view key) {
    const ObjectivePresence& presence = decision.presence;
    const auto not_ready = [](int variant) {
        return lookup_status_label("objective_resource_verify.presence_not_ready.{objective}", variant);
    };
    // Variant 0 says he is known to be away, variant 1 that his position is unknown. Readiness
    // below is split the same way.
    if (presence.self_near != true)
        return lookup_status_label("objective_resource_verify.self_not_near.{objective}", presence.self_near ? 0 : 1);
    if (presence.self_ready != true) return not_ready(presence.self_ready ? 0 : 1);
    if (!presence.roster_complete) return not_ready(2);
    if (!presence.has_help()) return not_ready(3);
    if (!presence.covers_enemies()) return not_ready(4);
    const std::string_view remaining = remaining_copy(lanes);
    return remaining.empty() ? missing_copy(decision.reasons.missing, key) : remaining;
}

std::string_view copy_key_of(const ObjectiveResourceDecision& decision, const ObjectiveLaneCoverage& lanes,
                             std::string_view key) {
    // Verify leaves the switch because it alone needs the lanes and the presence to choose its
    // wording.
    switch (decision.verdict) {
        case ObjectiveVerdict::risk:
            return "objective_resource_risk.{objective}";
        case ObjectiveVerdict::commit:
            return commit_copy(decision, key);
        case ObjectiveVerdict::skip:
            return "objective_resource_skip.{objective}";
        case ObjectiveVerdict::verify:
            break;
    }
    return verify_copy(decision, lanes, key);
}

// Whether one look at one lane is all that the jungler still needs
bool only_lane_left(const ObjectiveResourceDecision& decision, const ObjectiveLaneCoverage& lanes) {
    // Two lanes still to see form one code, such as "remaining_lanes:top,mid", so a single missing
    // code isn't enough and the lanes are counted as well. The size is tested before the first
    // element is read.
    const auto& missing = decision.reasons.missing;
    return decision.verdict == ObjectiveVerdict::verify && decision.presence.is_clear() && missing.size() == 1 &&
           missing[0].starts_with("remaining_lanes:") && lanes.remaining.size() == 1;
}

}

JungleResourceDecision evaluate_jungle_resources(const ObjectiveView& view, const ObjectiveLaneCoverage& lanes) {
    JungleResourceDecision result;
    // A reference into the result, so the decision is filled in place and the steps below read
    // what was just stored.
    ObjectiveResourceDecision& grounds = result.grounds;
    grounds = decide_objective_resource(view, lanes, enemy_jungler_objective_relation(view));
    result.style = style_of(grounds.verdict);
    result.copy_key = copy_key_of(grounds, lanes, view.key);
    result.copy = lookup_status_copy(result.copy_key, {.objective = view.key});
    // A key without a wording, such as the empty one from missing_copy, may find no copy; label
    // and short text then keep their initial values while the style still tells the verdict.
    if (result.copy) {
        result.label = result.copy->label;
        result.short_text = join(result.copy->options, " · ");
    }
    result.review_questions = review_questions(grounds);
    result.fallback_options = objective_side(view.key).alternatives;
    // Takes the short text, so it has to be built after the wording is known. Presence and the
    // single-lane flag are then added to the finished package, and the review and the note both
    // carry them along.
    result.package =
        build_jungle_resource_decision_tree_package(view.key, view.game_time, grounds.reasons, result.short_text);
    result.package.set("objectivePresence", objective_presence_json(grounds.presence));
    result.package.set("objectiveOnlyLaneLeft", only_lane_left(grounds, lanes));
    return result;
}

// Reads a finished decision and changes nothing. The counts of the living may be null, which
// stands for unknown and not for zero.
Json jungle_resource_review(const JungleResourceDecision& decision) {
    const ObjectiveResourceDecision& grounds = decision.grounds;
    const ObjectiveReasons& reasons = grounds.reasons;
    Json review = in_both_spellings({{"tone", decision.style.tone},
                                     {"label", decision.label},
                                     {"short", decision.short_text},
                                     {"stateKey", decision.style.state_key},
                                     {"decision", decision.style.decision},
                                     {"confidenceMode", decision.style.confidence_mode},
                                     {"stableEvidence", reasons.stable},
                                     {"missingEvidence", reasons.missing},
                                     {"riskReasons", reasons.risks},
                                     {"reviewQuestions", decision.review_questions},
                                     {"fallbackOptions", decision.fallback_options},
                                     {"userAction", decision.short_text},
                                     {"jungleResourceDecisionTreePackage", decision.package},
                                     {"enemyJungle", grounds.enemy_jungle},
                                     {"teamPower", grounds.team_power},
                                     {"junglePower", grounds.jungle_power},
                                     {"allyAliveCount", grounds.allies_alive},
                                     {"enemyAliveCount", grounds.enemies_alive}});
    // These keys are added after in_both_spellings has run, so copyId exists in this one spelling.
    // Without a wording they are absent, and a reader must allow for that.
    if (decision.copy) {
        // A quest's light shows the wording as it was chosen here.
        review.set("copyId", decision.copy->copy_id);
        review.set("situation", decision.copy->label);
        review.set("options", decision.copy->options);
    }
    return review;
}

}
