import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Guidance } from "./contract";

vi.hoisted(() => {
    vi.useFakeTimers();
    vi.stubGlobal("reportError", (error: unknown) => Promise.reject(error));
    vi.stubGlobal("window", { tarnivel: {}, setTimeout: (...of: Parameters<typeof setTimeout>) => setTimeout(...of) });
});
const asked = vi.hoisted(() => [] as string[]);
const refusal = vi.hoisted(() => ({ reason: "" }));
vi.mock("../shared/speaker", async () => {
    const { steadyNow } = await import("../shared/clock");
    const { Voice } = await import("../shared/voice");
    const sleep = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms));
    const voice = new Voice({
        claim: async (_, { text }) => (asked.push(text), { granted: !refusal.reason, ...refusal }),
        renew: async () => ({ granted: true }),
        release: async () => {},
        receipt: async () => {},
        speak: async () => ({ end: sleep(1500) }) as never,
        now: steadyNow,
        sleep,
    });
    return { voice, voiceControl: async () => ({}) };
});
vi.mock("./heard", () => ({ recordHearing: () => () => {} }));
vi.mock("./capture", () => ({ captureSound: async () => {} }));
const { Reader } = await import("./guidance");
const { voice } = await import("../shared/speaker");

const hour = 3_600_000;
let shown: (string | null)[];
beforeEach(() => {
    shown = [];
    asked.length = 0;
    refusal.reason = "";
});
afterEach(() => vi.clearAllTimers());

/** A reminder as the program sends it: its times are those of the machine's clock at that moment. */
const reminder = (text: string): Guidance => ({
    primaryTip: text,
    displayDurationMs: 4000,
    voiceContext: { gameId: "7001", role: "MID" },
    speech: { enabled: true, text, receiptId: text, semanticKey: text, startBeforeMs: null, expiresAtMs: Date.now() + 6000 },
});

test.each([
    ["back", -hour],
    ["ahead", hour],
])("reminders come and go as ever after the clock was set %s", async (_, by) => {
    const reader = new Reader(({ text }) => text !== shown.at(-1) && shown.push(text));
    reader.take(reminder("ward"));
    await vi.advanceTimersByTimeAsync(500);
    vi.setSystemTime(Date.now() + by);
    const looks = vi.spyOn(globalThis, "setTimeout");
    await vi.advanceTimersByTimeAsync(5000);
    reader.take(reminder("drake"));
    await vi.advanceTimersByTimeAsync(5000);
    expect(shown).toEqual([null, "ward", null, "drake", null]);
    expect(asked).toEqual(["ward", "drake"]);
    expect(looks.mock.calls.length).toBeLessThan(30); // it waits, and doesn't ask again and again
    looks.mockRestore();
});

test.each([
    ["", 1500], // heard to its end
    ["voice_disabled", 4000], // read to its end
    ["voice_expired", 4000],
    ["coach_surface_unavailable", Infinity],
])("a reminder whose voice is refused with \"%s\" counts as told after %s ms", async (reason, after) => {
    refusal.reason = reason;
    const told: number[] = [];
    const began = Date.now();
    const reader = new Reader(() => {});
    reader.told = () => told.push(Date.now() - began) > 0;
    reader.take(reminder("ward"));
    await vi.advanceTimersByTimeAsync(10_000);
    expect(told).toEqual(after < Infinity ? [after] : []);
});

test.each([
    ["the player skips", true, ["cut off at 1500"]],
    ["is cut off", false, ["cut off at 1500", "told at 4000"]],
])("a reminder that %s is told only when its text is still wanted", async (_, isSkipped, expected) => {
    const told: string[] = [];
    const began = Date.now();
    const reader = new Reader(() => {});
    reader.told = (_, isCutOff) => {
        told.push(`${isCutOff ? "cut off" : "told"} at ${Date.now() - began}`);
        return isSkipped;
    };
    reader.take(reminder("ward"));
    await vi.advanceTimersByTimeAsync(500);
    voice.interrupt();
    await vi.advanceTimersByTimeAsync(10_000);
    expect(told).toEqual(expected);
});
