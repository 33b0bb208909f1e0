import { beforeEach, expect, test } from "vitest";
import { type Action, type Asked, Lesson, type Narration } from "./lesson";

const queue = { cardId: "c1", revision: "r1", paragraphs: [{ id: "p1" }, { id: "p2" }] };
let told: string[];
let recorded: string[];
let parts: Record<string, string[]>;
let unheard: string[]; // cut off once
let lesson: Lesson;
let during: (text: string) => unknown; // what the player does while he hears it
let stopped: boolean;

const answer = ({ paragraphId, partIndex }: Asked): Narration => {
    const texts = parts[paragraphId];
    if (!texts) throw "narration_expired";
    return {
        nativeId: `${paragraphId}:${partIndex}`, paragraph: { id: paragraphId }, loading: false, partIndex,
        text: texts[partIndex]!,
        nextPartText: texts[partIndex + 1] ?? null,
        voiceContext: { gameId: "7001" },
        speech: { priority: 35, expiresAtMs: 0, locale: "en-US" },
    };
};

beforeEach(() => {
    told = [];
    recorded = [];
    unheard = [];
    during = () => {};
    parts = { p1: ["one", "two"], p2: ["three"] };
    lesson = new Lesson({
        ask: async (asked) => {
            if (asked.partIndex) expect(asked.resumeNativeId).toBe(`${asked.paragraphId}:${asked.partIndex - 1}`);
            return answer(asked);
        },
        tell: async ({ text }) => {
            stopped = false;
            told.push(text);
            await during(text);
            return stopped || unheard.splice(0, 1).length ? "requeued" : "heard";
        },
        stop: () => (stopped = true),
        record: (fate, { paragraph }) => void (fate === "delivered" ? told : recorded).push(`${fate === "delivered" ? "end of" : fate} ${paragraph.id}`),
        paused: (paused, cardId) => void recorded.push(`${paused ? "paused" : "resumed"} ${cardId}`),
    });
    lesson.take(queue);
});

test("each part follows the one before, and the same lesson isn't told again", async () => {
    await lesson.look();
    expect(told).toEqual(["one", "two", "end of p1", "three", "end of p2"]);
    lesson.take({ ...queue });
    await lesson.look();
    expect(told).toHaveLength(5);
    parts.p3 = ["four"];
    lesson.take({ ...queue, paragraphs: [{ id: "p1" }, { id: "p3" }, { id: "p2" }] });
    await lesson.look();
    expect(told.slice(5)).toEqual(["four", "end of p3"]);
    lesson.take({ ...queue, revision: "r2" });
    await lesson.look();
    expect(told[7]).toBe("one");
});

test("what isn't due yet waits until the player stands differently", async () => {
    const { p1 } = parts;
    delete parts.p1;
    await lesson.look();
    expect(told).toEqual(["three", "end of p2"]);
    parts.p1 = p1!;
    await lesson.look();
    expect(told.slice(2)).toEqual(["one", "two", "end of p1"]);
});

test("a part that was cut off is told once more, unless the player has skipped it", async () => {
    unheard = ["one"];
    await lesson.look();
    expect(told).toEqual(["one", "three", "end of p2"]);
    const second = lesson.look();
    lesson.skip();
    await second;
    await lesson.look();
    expect(told.slice(3)).toEqual(["one"]);
    expect(recorded).toEqual(["requeued p1", "skipped p1"]);
});

test("another match has its lesson told from the beginning, though it is the same one and was paused", async () => {
    lesson.take(queue, "7001");
    await lesson.look();
    lesson.steer("pause");
    told = [];
    lesson.take(queue, "7002");
    await lesson.look();
    expect(told).toEqual(["one", "two", "end of p1", "three", "end of p2"]);
});

test("the player steers it", async () => {
    const done: boolean[] = [];
    const once = (at: string, action: Action) => {
        during = (text) => {
            if (text !== at) return;
            during = () => {};
            done.push(lesson.steer(action));
        };
    };
    expect((["previous", "next", "resume"] as const).map((action) => lesson.steer(action))).toEqual([false, false, false]);
    lesson.take({ ...queue, reminderDelivery: true });
    expect(lesson.steer("pause")).toBe(false);
    lesson.take(queue);
    once("one", "pause");
    await lesson.look();
    await lesson.look();
    expect(told).toEqual(["one"]);
    once("one", "next");
    done.push(lesson.steer("resume"));
    await lesson.look();
    expect(told).toEqual(["one", "one", "three", "end of p2"]);
    expect(recorded).toEqual(["paused c1", "requeued p1", "resumed c1", "skipped p1"]);

    lesson.take({ ...queue, revision: "r2" });
    told = [];
    once("three", "previous");
    await lesson.look();
    await lesson.look();
    const first = ["one", "two", "end of p1"];
    expect(told).toEqual([...first, "three", ...first, "three", "end of p2"]);
    expect(done).toEqual([true, true, true, true]);
});
