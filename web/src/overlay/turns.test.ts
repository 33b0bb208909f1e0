import { beforeEach, expect, test } from "vitest";
import { answerRank, noticeRank, type Text, Turns } from "./turns";

let turns: Turns;
beforeEach(() => void (turns = new Turns()));

const reminder = (text: string, more: Partial<Text> = {}): Text => ({ text, rank: 1, showMs: 8000, holdsUntil: 60_000, ...more });
const readAt = (...times: number[]) => times.map((time) => turns.at(time).text);

test("two texts that come at once are both read", () => {
    turns.add(reminder("ward"), 0);
    turns.add(reminder("drake"), 0);
    expect(readAt(0, 1999, 2000, 9999, 10_000)).toEqual(["ward", "ward", "drake", "drake", null]);
});

test("a notice comes only when there is nothing better, and nothing appears too late", () => {
    turns.add(reminder("notice", { rank: noticeRank }), 0);
    turns.add(reminder("late", { rank: noticeRank, holdsUntil: 9000 }), 0);
    turns.add(reminder("ward"), 0);
    expect(readAt(0, 7999, 8000, 16_000)).toEqual(["ward", "ward", "notice", null]);
});

test("an answer comes at once, makes room for what falls due meanwhile, and has its rest afterwards", () => {
    turns.add(reminder("notice", { rank: noticeRank }), 0);
    turns.replace(reminder("answer", { rank: answerRank, panel: "voice-caption", showMs: 38_000 }));
    expect(readAt(0, 9999)).toEqual(["answer", "answer"]);
    turns.add(reminder("ward", { showMs: 10_000 }), 10_000);
    expect(readAt(10_000, 19_999, 20_000)).toEqual(["ward", "ward", "answer"]);
    turns.add(reminder("drake", { showMs: 10_000 }), 25_000);
    expect(readAt(25_000, 34_999, 35_000, 37_999, 38_000)).toEqual(["drake", "drake", "answer", "answer", "notice"]);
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
