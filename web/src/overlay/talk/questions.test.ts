import { beforeEach, expect, test } from "vitest";
import type { Line } from "../../shared/lines";
import { wordsOf } from "../contract";
import { fitting, type QuestionAnswer, Questions, shownOf } from "./questions";

let enabled: boolean;
let remindsHim: boolean; // whatever he says
let controls: [string, any][];
let shown: string[]; // what can be read, with a line for each of its parts
let spoken: object[];
let refusal: string | null;
let questions: Questions;
let time: number;
let whenTaken: (requestId: string) => Promise<void>;

beforeEach(() => {
    enabled = true;
    remindsHim = false;
    controls = [];
    shown = [];
    spoken = [];
    refusal = null;
    time = 1_000_000;
    whenTaken = async () => {};
    questions = new Questions({
        control: async <T>(op: string, payload: any) => {
            controls.push([op, payload]);
            if (op === "live_question") await whenTaken(payload.requestId);
            return { enabled, handled: remindsHim } as T;
        },
        show: (text) => shown.push(typeof text === "string" ? text : wordsOf(text)),
        speak: async (card, { begins, sounds }) => {
            spoken.push(card);
            time += 300;
            if (!refusal) begins();
            if (!refusal) sounds();
            return refusal;
        },
        trouble: (reason) => `trouble: ${reason}`,
        now: () => time,
        machineTime: (at) => at,
    });
});

const byKey: Line = { text: "when is dragon", by: "ptt", endedAt: 999_000, inputRequestId: 4 };
const ops = () => controls.map(([op]) => op);
const payload = (op: string) => controls.find(([name]) => name === op)?.[1];
const answerTo = (requestId: string, result: Partial<QuestionAnswer["result"]>) =>
    questions.answer({ requestId, result: { answered: false, ...result } });
const dragon = {
    answered: true,
    entry: { liveQuestionDecision: { eventKey: "live-question:x" }, speech: { text: "dragon in 50 seconds." } },
    answer: { heardText: "when is dragon", voiceLine: "dragon in 50 seconds.", caption: "dragon in 50 seconds." },
    timingsMs: { gather: 3 },
};

test("a question shows what was heard, then its answer, and tells how long that took", async () => {
    expect(await questions.ask(byKey)).toBe(true);
    const { requestId, ...rest } = payload("live_question");
    expect(rest).toEqual({ rawText: "when is dragon", questionStartedAtMs: 1_000_000 });
    expect(requestId).toMatch(/^lq-\d+-\d+$/);
    time += 2000;
    await answerTo(requestId, dragon);
    expect(shown).toEqual(["when is dragon", "when is dragon\ndragon in 50 seconds"]);
    expect(payload("live_question_report").report).toMatchObject({
        requestId,
        eventKey: "live-question:x",
        inputToTextMs: 1000,
        textToOfferMs: 2000,
        offerToStartMs: 300,
        stagesMs: { gather: 3 },
    });
    expect(payload("live_question_attempt_report").report).toMatchObject({ requestId, inputKind: "ptt", textLength: 14 });
});

test("an answer counts that comes before the word that the question was taken", async () => {
    whenTaken = (requestId) => answerTo(requestId, dragon);
    await questions.ask(byKey);
    expect(shown).toEqual(["when is dragon", "when is dragon\ndragon in 50 seconds"]);
    expect(spoken).toHaveLength(1);
});

test("where the voice is refused, the text stays and nothing counts as heard", async () => {
    refusal = "voice_disabled";
    await questions.ask(byKey);
    await answerTo(payload("live_question").requestId, dragon);
    expect(shown).toHaveLength(2);
    expect(ops()).not.toContain("live_question_report");
});

test("an answer to an older question is dropped", async () => {
    await questions.ask(byKey);
    const { requestId } = payload("live_question");
    await questions.ask({ ...byKey, text: "push mid?" });
    await answerTo(requestId, dragon);
    expect(shown).toEqual(["when is dragon", "push mid?"]);
    expect(spoken).toEqual([]);
});

test("nobody answers while questions are off", async () => {
    enabled = false;
    expect(await questions.ask(byKey)).toBe(false);
    expect(ops()).toEqual(["live_question_gate"]);
});

test("whoever asks is told why there is no answer; talk that was overheard gets none", async () => {
    for (const by of ["automatic", "text", "ptt"] as const) {
        controls = [];
        await questions.ask({ ...byKey, by });
        await answerTo(payload("live_question").requestId, { reason: "not_question" });
    }
    expect(shown).toEqual(["trouble: not_question", "when is dragon", "trouble: not_question"]);

    remindsHim = true;
    await questions.ask({ ...byKey, text: "at 1300 gold say back", by: "text" });
    await answerTo(controls.at(-1)![1].requestId, { reason: "not_question" });
    expect(shown.length).toBe(3);
});

test("what was typed isn't repeated above its answer", async () => {
    await questions.ask({ ...byKey, by: "text" });
    await answerTo(payload("live_question").requestId, dragon);
    expect(shown).toEqual(["dragon in 50 seconds"]);
});

test("an answer is shown in parts", () => {
    const worded = (voiceLine: string, caption: string) => Object.values(shownOf({ voiceLine, caption }));
    expect(worded("Even.", "Even. Both are level 9.")).toEqual(["Even", "Both are level 9."]);
    expect(worded("五五开。", "你们都是9级。")).toEqual(["五五开", "你们都是9级。"]);
    expect(worded("Even.", "Even.")).toEqual(["Even", ""]);
    expect(worded("推中路线。", "推中路线。局面：兵线在中间 / 选项: 1. 推中路线（附近没人）；2. 回城（钱够了）")).toEqual([
        "推中路线",
        "局面：兵线在中间 / 选项: 1.\u00a0推中路线（附近没人）；2.\u00a0回城（钱够了）",
    ]);
    expect(worded("能压他。争取先到6级。", "能压他。装备领先800金。争取先到6级。")).toEqual(["能压他。争取先到6级。", "装备领先800金。"]);
});

test.each([
    ["a long answer ends with a sentence", `Against Dr. Mundo, Q: 16.2 damage. ${"x".repeat(280)}. ${"y".repeat(40)}.`, `Against Dr. Mundo, Q: 16.2 damage. ${"x".repeat(280)}.`],
    ["a Chinese letter takes twice the room", `${"一".repeat(100)}。${"二".repeat(100)}。`, `${"一".repeat(100)}。`],
    ["one sentence is never cut", "z".repeat(400), "z".repeat(400)],
    ["what fits stays as it is", "Push the wave.\nThen back off", "Push the wave.\nThen back off"],
])("%s", (_, text, shown) => expect(fitting(text)).toBe(shown));
