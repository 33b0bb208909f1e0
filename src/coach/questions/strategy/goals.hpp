#pragma once
#include "coach/facts/damage_kinds.hpp"
#include "coach/facts/objective_timers.hpp"
#include "coach/facts/team_power.hpp"
#include "coach/questions/objectives/objective_verdict.hpp"
#include "coach/questions/scoreboard/score_question.hpp"

// For what, and with whom, a team plays on
namespace tarnivel::coach::strategy {

std::uint64_t now_ms(const ScoreQuestion& question);  // when the match was read

double wait_for(const ObjectiveTimer& timer, double now);  // seconds; 0 while it is there
// The great monster to play for: the first to be had, where one that decides the match may take a little longer
const ObjectiveTimer* next_goal(const ObjectiveTimerSet& timers, double now);
const ObjectiveTimer* goal_at_once(const ObjectiveTimerSet& timers, double now);  // or the next one
// Elder, Baron, and a dragon that makes a soul
bool decides_match(const ObjectiveTimerSet& timers, std::string_view monster);
MonsterCall call_for(const ScoreQuestion& question, const ObjectiveTimer& timer);
// The same without one that he would be told to leave
const ObjectiveTimer* goal_worth_fighting_for(const ScoreQuestion& question, const ObjectiveTimerSet& timers);
std::string timer_text(const ScoreQuestion& question, const ObjectiveTimer& timer);
// A text about its pit, and when it appears
LiveAnswer at_pit(const ScoreQuestion& question, const ObjectiveTimer& monster, std::string_view key);
// With when it appears, unless it is there
LiveAnswer with_wait_for(const ScoreQuestion& question, const ObjectiveTimer& monster, LiveAnswer answer);

// Who looks after a lane's wave or tower while lanes last: first who plays there, then the jungler
LivePlayers keepers_of(std::string_view lane, const LiveMatch& match);
std::string resistance_to(const ScoreQuestion& question, DamageKind kind);  // armor or magic resist, as he calls it

bool fights_close(const LivePlayer& player);  // at the range of a sword; false where that isn't known
// Whoever is made for it begins a fight; else who fights at close range
bool begins_better(const LivePlayer& one, const LivePlayer& other);
const LivePlayer* friend_who_begins(const LiveMatch& match);  // of those who are there and made for it; else none

}
