/*
 * Checks the gate that lets strategic requests through one at a time, with a pause between them,
 * no repeated keys and at most six in a match. A request is admitted by try_admit and closed by
 * finish or rollback, and the way it ends decides what it gives back.
 */
#include "coach/backend/strategic_gate.hpp"
#include <gtest/gtest.h>
#include <functional>

namespace tarnivel::coach {
namespace {

using Answer = StrategicGate::Answer;
using Outcome = StrategicGate::Outcome;
constexpr std::uint64_t start = 1'000'000, pause = 90'000;

TEST(StrategicGate, OneRequestAtATimeSixInAMatch) {
    StrategicGate gate;
    EXPECT_EQ(gate.try_admit("a", start), Answer::admitted);
    // A running request blocks the next one even after the pause is over.
    EXPECT_EQ(gate.try_admit("b", start + pause), Answer::busy);
    gate.finish("a", Outcome::used);
    // The pause runs from the admission at start, as finish is given no time: one millisecond
    // before start + pause is still too early.
    EXPECT_EQ(gate.try_admit("b", start + pause - 1), Answer::cooldown);
    EXPECT_EQ(gate.try_admit("a", start + pause), Answer::duplicate);
    // Together with the first request, these five use up the six places, and no waiting brings one
    // back.
    for (std::uint64_t number = 1; number < 6; ++number) {
        const std::string key = std::to_string(number);
        EXPECT_EQ(gate.try_admit(key, start + number * pause), Answer::admitted) << number;
        gate.finish(key, Outcome::used);
    }
    EXPECT_EQ(gate.try_admit("c", start + 60 * pause), Answer::limit);
}

TEST(StrategicGate, AClockThatIsSetBackKeepsNobodyWaiting) {
    StrategicGate gate;
    EXPECT_EQ(gate.try_admit("a", start), Answer::admitted);
    gate.finish("a", Outcome::used);
    // A check against start + pause would keep this request waiting for two whole pauses.
    EXPECT_EQ(gate.try_admit("b", start - pause), Answer::admitted);
}

// What each kind of end gives back: the key, the place among the six, and the pause.
TEST(StrategicGate, AnEndGivesBackWhatWasNotUsed) {
    struct Case {
        const char* name;
        std::function<void(StrategicGate&)> end;
        // True means that this part is given back.
        bool key, place, pause;
    };
    const Case cases[] = {
        {"used", [](auto& gate) { gate.finish("last", Outcome::used); }, false, false, false},
        {"unasked", [](auto& gate) { gate.finish("last", Outcome::unasked); }, false, true, false},
        {"withdrawn", [](auto& gate) { gate.finish("last", Outcome::withdrawn); }, true, true, false},
        {"cancelled before it was sent", [](auto& gate) { gate.rollback("last"); }, true, true, true},
        {"cancelled on its way",
         [](auto& gate) {
             gate.mark_sent("last");
             gate.rollback("last");
         },
         false, false, false},
    };
    for (const Case& c : cases) {
        StrategicGate gate;
        // Five places are used up, so last takes the sixth, and whether its place comes back shows
        // at once as limit or another answer.
        for (std::uint64_t number = 0; number < 5; ++number) {
            gate.try_admit(std::to_string(number), start + number * pause);
            gate.finish(std::to_string(number), Outcome::used);
        }
        const std::uint64_t last = start + 10 * pause;
        ASSERT_EQ(gate.try_admit("last", last), Answer::admitted);
        // An end reported under a key that is not running must leave the gate busy.
        gate.mark_sent("other");
        gate.rollback("other");
        EXPECT_EQ(gate.try_admit("new", last + pause), Answer::busy) << "another request's end is none of its business";

        c.end(gate);
        // Each question goes to a copy of the gate, since an admission would change the answer to
        // the next one. The limit is reported ahead of the pause.
        const Answer at_once = StrategicGate(gate).try_admit("new", last + 1);
        EXPECT_EQ(at_once, !c.place ? Answer::limit : c.pause ? Answer::admitted : Answer::cooldown) << c.name;
        // The pause is over by now, so only place and key matter. Where the place is lost, limit
        // hides whether the key came back.
        const Answer again = StrategicGate(gate).try_admit("last", last + pause);
        EXPECT_EQ(again, !c.place ? Answer::limit : c.key ? Answer::admitted : Answer::duplicate) << c.name;
    }
}

}
}
