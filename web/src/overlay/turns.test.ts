import { beforeEach, expect, test } from "vitest";
import { type Text, Turns } from "./turns";

let turns: Turns;
beforeEach(() => void (turns = new Turns()));

const reminder = (text: string, more: Partial<Text> = {}): Text => ({ text, rank: 1, showMs: 8000, holdsUntil: 60_000, ...more });
const readAt = (...times: number[]) => times.map((time) => turns.at(time).text);

test("two texts that come at once are both read", () => {
    turns.add(reminder("ward"), 0);
    turns.add(reminder("drake"), 0);
    expect(readAt(0, 1999, 2000, 9999, 10_000)).toEqual(["ward", "ward", "drake", "drake", null]);
});

test("an answer goes first, a notice only when there is nothing better, and nothing appears too late", () => {
    turns.add(reminder("notice", { rank: 3 }), 0);
    turns.add(reminder("late", { rank: 3, holdsUntil: 9000 }), 0);
    turns.add(reminder("ward"), 0);
    turns.add(reminder("answer", { rank: 0 }), 0);
    expect(readAt(0, 7999, 8000, 16_000, 24_000)).toEqual(["answer", "answer", "ward", "notice", null]);
});

test("the text that is spoken is the one that is shown, for as long as that takes", () => {
    const [ward, drake] = [reminder("ward", { voiced: true }), reminder("drake", { voiced: true })];
    turns.add(ward, 0);
    turns.add(drake, 0);
    expect(readAt(0)).toEqual([null]); // until the voice begins
    expect(turns.speak(ward, 100)).toBe(0);
    expect(readAt(100, 9000)).toEqual(["ward", "ward"]);
    turns.silence(ward);
    expect(turns.speak(drake, 9000)).toBe(0);
    expect(readAt(9000)).toEqual(["drake"]);
});

test("a purchase is said, and what matters more stays on the screen", () => {
    const [baron, sword] = [reminder("take Baron", { voiced: true }), reminder("a sword", { rank: 4, voiced: true })];
    turns.add(baron, 0);
    turns.speak(baron, 0);
    expect(readAt(0)).toEqual(["take Baron"]);
    turns.silence(baron);
    turns.add(sword, 3000);
    expect(turns.speak(sword, 3000)).toBe(0);
    expect(readAt(3000, 7999)).toEqual(["take Baron", "take Baron"]);
    turns.silence(sword);
    expect(readAt(8000, 16_000)).toEqual(["a sword", null]);
    const dragon = reminder("take the dragon", { voiced: true });
    turns.add(dragon, 17_000);
    turns.speak(dragon, 17_000);
    expect(readAt(17_000)).toEqual(["take the dragon"]);
});

test("what he must do stays while it is true, and comes back after an answer", () => {
    const baron = reminder("take Baron", { showMs: 60_000, stays: true, reminderId: "b" });
    turns.add(baron, 0);
    turns.add(reminder("ward", { rank: 2, holdsUntil: 22_000 }), 0);
    expect(readAt(0, 30_000)).toEqual(["take Baron", "take Baron"]);
    turns.replace(reminder("answer", { rank: 0, panel: "voice-caption" }));
    expect(readAt(30_000, 37_999, 38_000)).toEqual(["answer", "answer", "take Baron"]);
    turns.withdraw("b"); // it is taken
    expect(readAt(38_000)).toEqual([null]);
    turns.add(baron, 40_000);
    turns.add(reminder("end it"), 41_000);
    expect(readAt(40_000, 42_000, 50_000)).toEqual(["take Baron", "end it", null]);
});

test("what stays for long makes room for a reminder once it has been read", () => {
    turns.add(reminder("take Baron", { showMs: 60_000, stays: true }), 0);
    turns.add(reminder("lesson", { rank: 3, holdsUntil: 22_000 }), 0);
    turns.add(reminder("ward", { rank: 2, holdsUntil: 22_000 }), 0);
    expect(turns.at(0).changesAt).toBe(8000);
    expect(readAt(7999, 8000, 15_999, 16_000, 59_999, 60_000)).toEqual(["take Baron", "ward", "ward", "take Baron", "take Baron", null]);
    turns.add(reminder("take Baron", { showMs: 60_000, stays: true, holdsUntil: 130_000 }), 70_000);
    expect(readAt(70_000)).toEqual(["take Baron"]);
    turns.add(reminder("ward", { rank: 2, holdsUntil: 99_000 }), 78_000);
    expect(readAt(78_000, 86_000)).toEqual(["ward", "take Baron"]);
    turns.add(reminder("end it", { holdsUntil: 99_000 }), 88_000);
    expect(readAt(88_000, 96_000)).toEqual(["end it", null]);
});

test("the voice waits until the text before can have been read", () => {
    turns.add(reminder("ward"), 0);
    expect(readAt(0)).toEqual(["ward"]);
    const drake = reminder("drake", { voiced: true });
    turns.add(drake, 500);
    expect(turns.speak(drake, 500)).toBe(1500);
    expect(readAt(500, 1999, 2000)).toEqual(["ward", "ward", "drake"]);
});

test("what the voice doesn't take is read all the same", () => {
    const ward = reminder("ward", { voiced: true });
    turns.add(ward, 0);
    turns.silence(ward);
    expect(readAt(0)).toEqual(["ward"]);
});

test("a withdrawn text goes at once, or never comes", () => {
    const [ward, drake] = [reminder("ward", { reminderId: "a" }), reminder("drake", { reminderId: "b", voiced: true })];
    turns.add(ward, 0);
    turns.add(drake, 0);
    turns.at(0);
    turns.withdraw("b");
    turns.speak(drake, 0);
    expect(readAt(2000)).toEqual(["ward"]);
    turns.withdraw("a");
    expect(readAt(2000)).toEqual([null]);
    turns.add(ward, 3000);
    turns.withdraw();
    expect(readAt(3000)).toEqual([null]);
});

test("a decision is told of while its text can be read", () => {
    const decision = { recordId: "r1" };
    turns.add(reminder("ward"), 0);
    turns.add(reminder("roam", { decision }), 0);
    expect([0, 2000, 12_000].map((time) => turns.at(time).decision)).toEqual([undefined, decision, undefined]);
});

test("it says when to look again", () => {
    expect(turns.at(0).changesAt).toBe(Infinity);
    turns.add(reminder("ward"), 0);
    expect(turns.at(0).changesAt).toBe(8000);
    turns.add(reminder("ward"), 1000); // the same once more
    expect(turns.at(1000).changesAt).toBe(9000);
    turns.add(reminder("drake"), 1000);
    expect(turns.at(1000).changesAt).toBe(2000);
});
