import { beforeEach, expect, test, vi } from "vitest";
import { type Line, type Ports, Voice } from "./voice";

const ward: Line = {
    decision: {}, text: "Ward river", gameId: "7001", receiptId: "n1", semanticKey: "7001:MID:n1",
    startBeforeMs: 1000,
    captionMs: 900,
};
const sound = { sound: {} as AudioBuffer, volume: 1 };
let time: number;
let happened: string[];
let answers: { granted: boolean; reason: string }[];
let renewals: boolean[];
let speak: Ports["speak"];

const ports = (): Ports => ({
    claim: async () => answers.shift() ?? { granted: true, reason: "granted" },
    renew: async () => ({ granted: renewals.shift() ?? true }),
    release: async () => happened.push("release"),
    receipt: async (_line, phase, _token, reason = "", playbackMode = "") =>
        happened.push([phase, reason, playbackMode === "caption_only" && playbackMode].filter(Boolean).join(" ")),
    speak: (text, locale, signal) => speak(text, locale, signal),
    now: () => time,
    sleep: async (ms) => {
        time += ms;
        await new Promise((resolve) => setTimeout(resolve));
    },
});

beforeEach(() => {
    [time, happened, answers, renewals] = [0, [], [], []];
    speak = async () => ({ ...sound, end: Promise.resolve() });
});

const busy = { granted: false, reason: "audio_busy" };
const untilStopped: Ports["speak"] = async (_text, _locale, signal) => ({
    ...sound,
    end: new Promise((resolve) => signal.addEventListener("abort", () => resolve())),
});

test("a line waits for its turn and reports its beginning and end", async () => {
    answers = [busy, busy];
    await new Voice(ports()).say(ward);
    expect(happened).toEqual(["started", "ended", "release"]);
});

test("a line that can't speak in time says so", async () => {
    answers = Array(9).fill(busy);
    await new Voice(ports()).say(ward);
    expect(happened).toEqual(["skipped voice_expired", "release"]);
});

test("of lines that come together the most pressing one speaks first, and none is cut off", async () => {
    const line = (text: string, priority: number) => ({ ...ward, text, priority, startBeforeMs: 60_000 });
    let holder: { token: string; priority: number } | null = null;
    const voice = new Voice({
        ...ports(),
        claim: async (token, { priority = 0 }) => {
            if (!holder) holder = { token, priority };
            else if (priority > holder.priority) {
                voice.interrupt(holder.token); // it has to ask again
                holder = null;
            }
            return { granted: holder?.token === token, reason: "audio_busy" };
        },
        release: async (token) => (holder = holder?.token === token ? null : holder),
        receipt: async ({ text }, phase) => happened.push(`${text} ${phase}`),
    });
    speak = async () => ({ ...sound, end: new Promise((resolve) => setTimeout(resolve, 20)) });
    await Promise.all([voice.say(line("ward", 40)), voice.say(line("hello", 20)), voice.say(line("dragon", 60))]);
    expect(happened).toEqual(["dragon", "ward", "hello"].flatMap((text) => [`${text} started`, `${text} ended`]));
});

test("a line can be interrupted while the one before it still reports its end", async () => {
    let reported = () => {};
    const voice = new Voice({
        ...ports(),
        receipt: async (_line, phase) => {
            happened.push(phase);
            if (happened.length === 2) await new Promise<void>((resolve) => (reported = resolve));
        },
    });
    speak = untilStopped;
    const first = voice.say(ward);
    await vi.waitFor(() => expect(happened).toEqual(["started"]));
    voice.interrupt();
    await vi.waitFor(() => expect(happened).toEqual(["started", "interrupted"]));
    const second = voice.say(ward);
    await vi.waitFor(() => expect(happened).toEqual(["started", "interrupted", "started"]));
    reported();
    await first;
    voice.interrupt();
    await second;
    expect(happened).toEqual(["started", "interrupted", "started", "release", "interrupted", "release"]);
});

test("a refusal is final", async () => {
    answers = [{ granted: false, reason: "player_busy" }];
    await new Voice(ports()).say(ward);
    expect(happened).toEqual(["skipped player_busy", "release"]);
});

test("the line stops when its lease isn't renewed", async () => {
    speak = untilStopped;
    renewals = [true, false];
    await new Voice(ports()).say(ward);
    expect(happened).toEqual(["started", "interrupted", "release"]);
});

test("without sound the caption stands alone, and the program hears so", async () => {
    speak = () => Promise.reject("no voice");
    await new Voice(ports()).say(ward);
    expect(happened).toEqual(["started caption_only", "ended caption_only", "release"]);
});

test("a line that is neither heard nor shown has failed", async () => {
    speak = () => Promise.reject("no voice");
    await new Voice(ports()).say({ ...ward, captionMs: 0 });
    expect(happened).toEqual(["failed no_sound caption_only", "release"]);
});

test("an interrupted line ends at once, also when it is only a caption", async () => {
    const voice = new Voice({ ...ports(), sleep: () => new Promise(() => {}) });
    speak = () => Promise.reject("no voice");
    const line = voice.say(ward);
    await vi.waitFor(() => expect(happened).toEqual(["started caption_only"]));
    voice.interrupt();
    await line;
    expect(happened).toEqual(["started caption_only", "interrupted caption_only", "release"]);
});

test("a sound that breaks off has failed", async () => {
    speak = async () => ({ ...sound, end: Promise.reject("broken") });
    await new Voice(ports()).say(ward);
    expect(happened).toEqual(["started", "failed broken", "release"]);
});

test("who wants to know how long a line was heard isn't told of captions", async () => {
    const heard: string[] = [];
    const line = { ...ward, heard: (phase: string) => heard.push(phase) };
    await new Voice(ports()).say(line);
    speak = () => Promise.reject("no voice");
    await new Voice(ports()).say(line);
    expect(heard).toEqual(["started", "ended"]);
});
