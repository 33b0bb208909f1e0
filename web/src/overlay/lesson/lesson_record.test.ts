import { beforeEach, expect, test, vi } from "vitest";
import type { Guidance } from "../contract";

const recorded = vi.hoisted(() => [] as [string, object][]);
vi.mock("../heard", () => ({ recordTeaching: (gameId: string, event: object) => recorded.push([gameId, event]) }));
const { LessonRecord } = await import("./lesson_record");

const lesson = { cardId: "c1", paragraphs: [{ id: "p1", text: "Stay back" }, { id: "p2", text: "Then push" }] };
const card = (text: string, gameId = "7001"): Guidance => ({
    teachingSubtitle: text,
    speech: { receiptId: text },
    coachNoticeDecision: { observedAtGameTime: 31 },
    voiceContext: { gameId },
});
const told = (text: string, paragraphId: string) => ({ event: "delivered", eventId: `${text}:delivered`, paragraphId, gameTime: 31 });

let record: InstanceType<typeof LessonRecord>;
beforeEach(() => {
    recorded.length = 0;
    record = new LessonRecord();
});

test("what was told before the page knew the lesson is recorded once it does", () => {
    record.addCard(card("Stay back"), false);
    record.take({ cardId: "c0", paragraphs: [{ id: "line-ups", text: "They engage" }] }, "7001");
    record.addCard(card("Then push"), false);
    expect(recorded).toEqual([]);
    record.take(lesson, "7001");
    record.take(lesson, "7001");
    expect(recorded).toEqual([["7001", told("Stay back", "p1")], ["7001", told("Then push", "p2")]]);
});

test("another match's lesson isn't the one that was told", () => {
    record.take(lesson, "7000");
    record.addCard(card("Stay back"), false);
    record.take(lesson, "");
    expect(recorded).toEqual([]);
    record.take(lesson, "7001");
    expect(recorded).toHaveLength(1);
});

test("of what was cut off, only what the player has skipped is over", () => {
    record.take(lesson, "7001");
    record.addCard(card("Stay back"), true);
    record.skips();
    record.addCard(card("Then push"), true);
    expect(recorded).toMatchObject([["7001", { event: "skipped", paragraphId: "p2" }]]);
});
