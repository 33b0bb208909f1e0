/*
 * Builds a combo fight for tests from a game snapshot in JSON, an attacker and a target, and runs
 * it through the evaluation. The setters change the JSON or the private fields and return the
 * object, so that they can be chained before play or dealt. Each call of fight or match reads the
 * JSON anew and overwrites match_, so a later call changes what an earlier reference shows, and
 * the TestFight has to outlive it.
 */
#pragma once
#include <sstream>
#include "coach/combo/combo_evaluation.hpp"
#include "coach/combo/profile_values.hpp"
#include "support/live_match.hpp"

namespace tarnivel::coach {

// Splits at whitespace, so "Q AA R" gives three actions and an empty text gives none.
inline std::vector<std::string> actions_of(std::string_view text) {
    std::istringstream words{std::string(text)};
    return {std::istream_iterator<std::string>(words), {}};
}

// One player's combo against a target without resistances, with everything that the game tells of them.
class TestFight {
public:
    // Members are initialized in the order of their declaration, so champion_ is ready when
    // combo_profile reads it. The parameter of nearly the same name has been moved from by then.
    explicit TestFight(std::string champion, std::string_view combo)
        : champion_(std::move(champion)), actions_(actions_of(combo)), profile_(combo_profile(champion_)) {
        target.armor = target.magic = Penetration();
        target.target.health = 2000;
        attacker.set("championName", champion_);
    }

    // Of Q, W, E and R
    TestFight& ranks(int q, int w, int e, int r) {
        Json& abilities = snapshot.member("activePlayer").member("abilities");
        const std::pair<const char*, int> levels[] = {{"Q", q}, {"W", w}, {"E", e}, {"R", r}};
        for (const auto& [slot, level] : levels) abilities.member(slot).set("abilityLevel", level);
        return *this;
    }
    TestFight& own(std::string_view stat, Json value) {
        snapshot.member("activePlayer").member("championStats").set(stat, std::move(value));
        return *this;
    }
    // Replaces the stats as a whole: a field that the caller leaves out gets the default of
    // AttackerStats, not the 100 attack damage or the level 18 set below.
    TestFight& with(AttackerStats stats) {
        stats_ = stats;
        return *this;
    }
    TestFight& items(std::initializer_list<int> ids) {
        Json::Items list;
        // The size is read before the item is added, so three ids get the slots 0, 1 and 2.
        for (const int id : ids) list.push_back(Json::object({{"itemID", id}, {"slot", list.size()}, {"count", 1}}));
        attacker.set("items", std::move(list));
        return *this;
    }
    // Only the profile changes; the fight still goes by the champion's name from the constructor.
    TestFight& profile(std::string_view text) {
        profile_ = parsed(text);
        return *this;
    }
    TestFight& combo(std::vector<std::string> actions) {
        actions_ = std::move(actions);
        return *this;
    }

    // As long as nothing is changed
    ComboFight fight() const {
        const LiveMatch& now = match();
        // front() relies on match() having put the attacker into the list as its one player.
        return {now.own, now.players.front(), champion_, profile_, actions_, is_players_own, stats_, target};
    }
    const LiveMatch& match() const {
        // Works on a copy, so the snapshot itself never holds a player list and a changed attacker
        // is picked up at the next call.
        Json document = snapshot;
        document.set("allPlayers", Json::array({attacker}));
        return match_ = live_match(document);
    }
    std::optional<ComboCombat> play(std::initializer_list<std::string_view> conditions = {}) const {
        // Unless a test sets health, the target starts at its full health, also where the test has
        // changed that.
        ComboScenario scenario = new_combo_scenario(health.value_or(target.target.health));
        for (const std::string_view key : conditions) apply_scenario_condition(scenario, key);
        return evaluate_combo(fight(), scenario);
    }
    // What each action dealt, in order: "Q 250, 普攻 60"
    std::string dealt(std::initializer_list<std::string_view> conditions = {}) const {
        const auto combat = play(conditions);
        // A text of its own keeps a failed evaluation apart from a combo without actions, which
        // gives an empty text.
        if (!combat) return "no result";
        std::string text;
        // An action that has no damage is still listed, with 0, so the places in the text match
        // the actions. Six significant digits are shown: 1234.567 becomes 1234.57.
        for (const CombatAction& action : combat->actions)
            text += fmt::format("{}{} {:.6g}", text.empty() ? "" : ", ", action.label,
                                action.dealt.value_or(DamageParts()).total());
        return text;
    }

    Json snapshot = parsed(R"({
        "activePlayer": {"abilities": {"Q": {"abilityLevel": 5}, "W": {"abilityLevel": 5}, "E": {"abilityLevel": 5},
                                       "R": {"abilityLevel": 3}},
                         "championStats": {"critChance": 0.0, "attackSpeed": 0.8, "physicalLethality": 0.0,
                                           "maxHealth": 2800.0, "armor": 150.0, "magicResist": 90.0, "resourceType": "MANA", "resourceMax": 1000.0},
                         "fullRunes": {"keystone": {"id": 8005}, "generalRunes": [{"id": 8005}, {"id": 9111}]}},
        "gameData": {"mapNumber": 11, "gameMode": "CLASSIC"}})");
    Json attacker = parsed(R"({"level": 18, "items": [], "team": "ORDER",
        "summonerSpells": {"summonerSpellOne": {"displayName": "Flash"}, "summonerSpellTwo": {"displayName": "Ghost"}}})");
    MitigationProfile target;
    std::optional<double> health;  // before the combo, where it isn't the whole
    bool is_players_own = true;

private:
    std::string champion_;
    std::vector<std::string> actions_;
    Json profile_;
    // Mutable because the const methods refresh it, and a member because match() returns a
    // reference to it.
    mutable LiveMatch match_;
    // The level is held twice, here and in the attacker's JSON; with() changes only this one.
    AttackerStats stats_{.attack_damage = 100, .ability_power = 0, .bonus_attack_damage = 0, .level = 18};
};

}
