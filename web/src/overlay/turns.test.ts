import { beforeEach, expect, test } from "vitest";
import { answerRank, noticeRank, type Text, Turns } from "./turns";

let turns: Turns;
beforeEach(() => void (turns = new Turns()));

const reminder = (text: string, more: Partial<Text> = {}): Text => ({ text, rank: 1, showMs: 8000, holdsUntil: 60_000, ...more });
const readAt = (...times: number[]) => times.map((time) => turns.at(time).text);

const long = "ward the river, their jungler comes from above"; // takes 5220 ms to read

test.each<[string, Partial<Text>, Partial<Text>, number]>([
    ["another reminder waits until the first is read", {}, {}, 5220],
    ["it waits no longer than the first is meant to be there", { showMs: 4000 }, {}, 4000],
    ["it waits two seconds in any case", { showMs: 1000 }, {}, 2000],
    ["what an enemy buys waits for what another has bought", { rank: noticeRank }, { rank: noticeRank }, 5220],
    ["what an enemy buys waits for all of a reminder's time", {}, { rank: noticeRank }, 8000],
    ["a reminder waits until an answer is read", { rank: answerRank }, {}, 5220],
    ["an answer doesn't wait", {}, { rank: answerRank }, 2000],
    ["what is urgent doesn't wait", {}, { isUrgent: true }, 2000],
    ["what is urgent doesn't wait for an answer", { rank: answerRank }, { isUrgent: true }, 2000],
    ["what would be outdated by then doesn't wait", {}, { holdsUntil: 5000 }, 2000],
])("%s", (_, first, second, begins) => {
    turns.add(reminder(long, first), 0);
    expect(readAt(0)).toEqual([long]);
    turns.add(reminder("drake", second), 500);
    expect(turns.at(500).changesAt).toBe(begins);
    expect(readAt(begins - 1, begins)).toEqual([long, "drake"]);
});

test("what is urgent passes what can wait", () => {
    for (const text of [reminder(long), reminder("drake"), reminder("gank", { isUrgent: true })]) turns.add(text, 0);
    expect(readAt(0, 2000, 4279, 4280)).toEqual([long, "gank", "gank", "drake"]);
});

test("a text has been read once it was there long enough", () => {
    const read: string[] = [];
    const noted = (text: string, more?: Partial<Text>) => reminder(text, { read: () => read.push(text), ...more });
    turns.add(noted(long), 0);
    turns.at(0);
    turns.add(noted("gank", { isUrgent: true }), 0);
    turns.add(noted("drake"), 0);
    expect(readAt(2000, 4280, 12_279, 12_280)).toEqual(["gank", "drake", "drake", null]);
    expect(read).toEqual(["gank", "drake"]);
});

test("a notice comes only when there is nothing better, and nothing appears too late", () => {
    turns.add(reminder("notice", { rank: noticeRank }), 0);
    turns.add(reminder("late", { rank: noticeRank, holdsUntil: 9000 }), 0);
    turns.add(reminder("ward"), 0);
    expect(readAt(0, 7999, 8000, 16_000)).toEqual(["ward", "ward", "notice", null]);
});

test("an answer comes at once, makes room for what can't wait, and has its rest afterwards, until it is old", () => {
    const answer = long.repeat(12); // takes 40 s to read
    turns.add(reminder("notice", { rank: noticeRank, holdsUntil: 70_000 }), 0);
    turns.replace(reminder(answer, { rank: answerRank, panel: "voice-caption", showMs: 38_000 }));
    expect(readAt(0, 9999)).toEqual([answer, answer]);
    const interrupt = (text: string, at: number) => turns.add(reminder(text, { showMs: 2000, holdsUntil: 30_000 }), at);
    interrupt("ward", 10_000);
    expect(readAt(10_000, 11_999, 12_000)).toEqual(["ward", "ward", answer]);
    interrupt("drake", 15_000);
    expect(readAt(15_000, 16_999, 17_000, 19_999, 20_000)).toEqual(["drake", "drake", answer, answer, "notice"]);
});

test("an answer that has been read doesn't come back", () => {
    turns.replace(reminder("saved", { rank: answerRank, panel: "voice-caption" }));
    turns.at(0);
    turns.add(reminder("ward"), 0);
    expect(readAt(2349, 2350, 10_350)).toEqual(["saved", "ward", null]);
});

test("a short answer comes back, too, but not once it is old", () => {
    const makeRoom = () => {
        turns = new Turns();
        turns.replace(reminder(long, { rank: answerRank, panel: "voice-caption", showMs: 5000 }));
        turns.at(0);
        turns.add(reminder("gank", { isUrgent: true, showMs: 10_000 }), 1000);
        expect(readAt(1999, 2000)).toEqual([long, "gank"]);
    };
    makeRoom();
    expect(readAt(11_999, 12_000, 14_999, 15_000)).toEqual(["gank", long, long, null]);
    makeRoom();
    turns.add(reminder("ward", { showMs: 15_000 }), 11_000);
    expect(readAt(11_000, 25_999, 26_000)).toEqual(["ward", "ward", null]);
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
    expect([0, 2280, 12_000].map((time) => turns.at(time).decision)).toEqual([undefined, decision, undefined]);
});

test("it says when to look again", () => {
    expect(turns.at(0).changesAt).toBe(Infinity);
    turns.add(reminder("ward"), 0);
    expect(turns.at(0).changesAt).toBe(8000);
    turns.add(reminder("ward"), 1000); // the same once more
    expect(turns.at(1000).changesAt).toBe(9000);
    turns.add(reminder("drake"), 1000);
    expect(turns.at(1000).changesAt).toBe(2280);
});
