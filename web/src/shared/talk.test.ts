import { beforeEach, expect, test } from "vitest";
import { type Hearing, listen, type Ports, Talk } from "./talk";

const failure = (code: string, answer?: object) => () => {
    throw { code, answer };
};

let asked: string[];
let answers: Record<string, unknown>;
let shown: Hearing[];
let failed: string[];
let listens: boolean;
let ports: Ports;

beforeEach(() => {
    asked = [];
    shown = [];
    failed = [];
    listens = false;
    answers = {
        companion_voice_capture_stop: { audioBase64: "UklGR", durationMs: 2000 },
        companion_local_asr_transcribe: { text: "enemy mid no flash" },
        companion_voice_activity_get_status: { modelInstalled: false },
    };
    ports = {
        ask: async <T>(command: string, args: object) => {
            const { payload, deviceKey } = args as { payload?: { op: string }; deviceKey?: string };
            const name = payload?.op ?? command.replace(/^companion_(voice|local)_/, "");
            asked.push(name);
            const answer = answers[payload?.op ?? command] ?? {};
            return (typeof answer === "function" ? answer(deviceKey) : answer) as T;
        },
        language: () => "en",
        microphone: () => "system_default",
        listens: () => listens,
        take: async ({ text }) => (asked.push(text), true),
        now: () => 0,
        show: (hearing) => shown.push(hearing),
        fail: ({ code }) => failed.push(code),
        sleep: () => Promise.resolve(),
    };
});

const hold = async (reason: string) => {
    const talk = new Talk(ports);
    const turn = talk.hold({ down: true, reason: "pressed" });
    await talk.hold({ down: false, reason }); // before the start has been answered
    await turn;
};

test("what is said while the key is held becomes a line for the coach", async () => {
    await hold("released");
    expect(asked).toEqual(["capture_start", "capture_stop", "asr_transcribe", "enemy mid no flash", "capture_complete"]);
    expect(shown).toEqual(["hears", "reads", null]);
});

test("a key that was only tapped, or held as the game was left, says nothing", async () => {
    for (const reason of ["tap", "game_left"]) {
        asked = [];
        await hold(reason);
        expect(asked).toEqual(["capture_start", "capture_cancel", "capture_complete"]);
    }
    answers.companion_voice_capture_start = failure("no microphone");
    await hold("tap");
    expect(failed).toEqual([]);
    await hold("released");
    expect(failed).toEqual(["no microphone"]);
});

test("who is always heard needs no key, and it doesn't take the microphone from the listening", async () => {
    listens = true;
    await hold("released");
    expect(asked).toEqual([]);
});

test("without the key, sentence follows sentence, also after one that wasn't clear", async () => {
    const stop = new AbortController();
    const say = (text: string) => () => ({ available: true, text });
    const sentences = [say("one"), failure("unclear", { available: true }), say("two")];
    answers.companion_voice_activity_transcribe_next = () => {
        const next = sentences.shift();
        if (next) return next();
        stop.abort();
        return { available: false };
    };
    await listen(ports, stop.signal);
    expect(asked).toEqual([
        "activity_get_status", "activity_install", "activity_start", "activity_transcribe_next", "one",
        "activity_transcribe_next", "activity_transcribe_next", "two", "activity_transcribe_next", "activity_stop",
    ]);
    expect(failed).toEqual([]);
});

test("a microphone that is lost while listening is told of once, until there is one again", async () => {
    const stop = new AbortController();
    const errors = ["", "lost", "lost", "", "lost"];
    answers.companion_voice_activity_get_status = () => {
        const lastError = errors.shift();
        if (!errors.length) setTimeout(() => stop.abort());
        return { modelInstalled: true, lastError };
    };
    answers.companion_voice_activity_transcribe_next = { available: false };
    ports.sleep = () => new Promise((resolve) => setTimeout(resolve));
    await listen(ports, stop.signal);
    expect(failed).toEqual(["lost", "lost"]);
});

test("who chooses another microphone is heard by it at once", async () => {
    const stop = new AbortController();
    const heardBy: string[] = [];
    let chosen = "headset";
    ports.microphone = () => chosen;
    ports.sleep = async (ms) => expect(ms).toBeLessThan(1000);
    answers.companion_voice_activity_start = (deviceKey: string) => heardBy.push(deviceKey);
    answers.companion_voice_activity_transcribe_next = () => {
        if (chosen === "desk") stop.abort();
        chosen = "desk";
        return { available: false };
    };
    await listen(ports, stop.signal);
    expect(heardBy).toEqual(["headset", "desk"]);
});
