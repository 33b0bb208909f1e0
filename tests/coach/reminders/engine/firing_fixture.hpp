#pragma once
#include <gtest/gtest.h>
#include "coach/reminders/engine/rule_firing.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {

// A rule whose conditions have just come true
struct FiringTest : testing::Test {
    static constexpr std::uint64_t moment = 1'000'000'000;

    ReminderEngineState state;
    Json snapshot, evidence, cycles, readings = Json::object(), rules = Json::array();
    Json entry = parsed(R"({"team": "ORDER", "championName": "Ahri"})");
    std::string_view role = "MID";
    std::vector<Json> notices;  // of the last pass

    FiringTest() {
        state.game_id = "7001";
        state.last_role = role;
    }

    static Json rule(std::string_view id, std::string_view more = "{}") {
        Json made = parsed(R"({"text": "Ward now.", "enabled": true, "cooldownSec": 30, "op": "and",
                               "conditions": [{"kind": "stat"}]})");
        made.set("id", id);
        const Json changes = parsed(more);
        for (const Json::Member& member : changes.members()) made.set(member.key, member.value);
        return made;
    }

    // All of them at the same moment of the match, in milliseconds after its beginning
    std::size_t fire(std::uint64_t after, const std::vector<Json>& firing, const RuleOutcome& outcome = {}) {
        const double game_time = static_cast<double>(after) / 1000;
        const ReminderPass pass{.snapshot = snapshot,
                                .evidence = evidence,
                                .objective_cycles = cycles,
                                .rules = rules,
                                .role = role,
                                .game_id = "7001",
                                .now_ms = moment + after,
                                .is_english = true,
                                .readings = readings};
        const PassPlayer player{entry, "ORDER", game_time};
        FiringPass all{state, pass, player, {}, {}};
        for (const Json& each : firing) {
            const std::string id(*each["id"].as_text()), version = each.to_text();
            const FiringRule one{each, id, version, outcome};
            const auto text = each["text"].as_text();
            if (may_fire(all, one)) fire_rule(all, one, text ? std::optional(std::string(*text)) : std::nullopt);
        }
        notices = std::move(all.notices);
        return notices.size();
    }

    // Why rules stayed silent
    std::vector<std::string> reasons() {
        std::vector<std::string> found;
        for (const Json& verdict : std::exchange(state.voice_verdicts, {}))
            found.emplace_back(verdict["reason"].as_text().value());
        return found;
    }
};

}
