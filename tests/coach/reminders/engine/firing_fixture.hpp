/*
 * Puts rules through may_fire and then fire_rule, against a watched match and an engine state that
 * both live as long as the test. A test builds its rules, fires them at chosen offsets, and looks
 * at the notices or at the reasons for silence. What one pass leaves in the state is still there
 * for the next, so the order of calls matters.
 */
#pragma once
#include <gtest/gtest.h>
#include "coach/reminders/conditions/watched_match.hpp"
#include "coach/reminders/engine/rule_firing.hpp"
#include "coach/reminders/engine/state.hpp"

namespace tarnivel::coach {

// A rule whose conditions have just come true
struct FiringTest : testing::Test {
    static constexpr std::uint64_t moment = WatchedMatch::moment;

    ReminderEngineState state;
    WatchedMatch match;
    std::vector<Json> notices;  // of the last pass

    FiringTest() {
        state.game_id = "7001";
        state.last_role = match.role;
    }

    static Json rule(std::string_view id, std::string_view more = "{}") {
        Json made = parsed(R"({"text": "Ward now.", "enabled": true, "cooldownSec": 30, "op": "and",
                               "conditions": [{"kind": "stat"}]})");
        made.set("id", id);
        return changed(std::move(made), more);
    }

    // All of them at the same moment of the match, in milliseconds after its beginning
    std::size_t fire(std::uint64_t after, const std::vector<Json>& firing, const RuleOutcome& outcome = {}) {
        // Both clocks move by the same offset: 1500 gives a game time of 1.5 s and a now_ms of
        // moment + 1500.
        match.game_time = static_cast<double>(after) / 1000;
        match.now_ms = moment + after;
        match.ask([&](const ConditionContext& context) { fire(context, firing, outcome); });
        return notices.size();
    }

    // Why rules stayed silent
    std::vector<std::string> reasons() {
        std::vector<std::string> found;
        // Reading empties the verdicts, so a second call tells only what was added since.
        for (const Json& verdict : std::exchange(state.voice_verdicts, {}))
            found.emplace_back(verdict["reason"].as_text().value());
        return found;
    }

private:
    void fire(const ConditionContext& context, const std::vector<Json>& firing, const RuleOutcome& outcome) {
        // The rules share one pass, and each is judged after those before it in the list have
        // fired.
        FiringPass all{state, context.pass, context.player, {}, {}};
        for (const Json& each : firing) {
            const std::string id(*each["id"].as_text()), version = each.to_text();
            FiringRule one{.rule = each, .id = id, .version = version, .outcome = outcome};
            if (const auto text = each["text"].as_text())
                one.line = replace_all(std::string(*text), "{place}", "the river");
            one.merged = each["_packSuppressed"];
            if (may_fire(all, one)) fire_rule(all, one);
        }
        notices = std::move(all.notices);
    }
};

}
