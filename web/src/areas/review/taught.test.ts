import { expect, test } from "vitest";
import { lessonsOf } from "./taught";

test("A paragraph that was cut off and told later is one lesson, and a pause is none", () => {
    const told = (event: string, paragraphId: string, gameTime: number | null = 60) => ({ event, paragraphId, gameTime, text: `Text of ${paragraphId}` });
    const events = [
        told("start", "a", null),
        told("requeued", "a", null),
        { event: "pause_start", gameTime: 50 },
        told("resume", "a"),
        told("delivered", "a"),
        told("start", "b", 90),
        told("skipped", "b", 95),
        told("start", "c", 100),
    ];
    expect(lessonsOf({ events, pauses: null, questPhases: null })).toEqual([
        { at: null, text: "Text of a" },
        { at: 90, text: "Text of b", fate: "skipped" },
        { at: 100, text: "Text of c", fate: "cutOff" },
    ]);
});
