import { beforeEach, expect, test, vi } from "vitest";

type Payload = { action: string };
const asked: string[] = [];
let answers: Partial<Record<string, object>>;
const events = new Map<string, (payload: unknown) => void>();
vi.stubGlobal("window", {
    tarnivel: {
        invoke: async (_command: string, { payload }: { payload: Payload }) => {
            asked.push(payload.action);
            return answers[payload.action] ?? { granted: true };
        },
        listen: async (event: string, handler: (payload: unknown) => void) => (events.set(event, handler), async () => {}),
    },
});
let sound: { end: Promise<void> };
vi.mock("../../shared/sound", () => ({
    speak: async (text: string, locale: string, signal: AbortSignal, voice: string) => {
        asked.push(`${voice} says "${text}" in ${locale}`);
        return sound ?? { end: new Promise<void>((done) => signal.addEventListener("abort", () => done())) };
    },
    setVolume: () => {},
    setVoice: () => {},
}));
const { hear } = await import("./hear");

const spoken = 'didi says "Hello" in en-US';

beforeEach(() => {
    vi.useFakeTimers();
    asked.length = 0;
    answers = { request: { token: "t", text: "Hello", locale: "en-US" } };
});

test("a voice is heard until its end, and then lets others speak", async () => {
    sound = { end: new Promise((done) => setTimeout(done, 2500)) };
    const heard = hear("didi");
    await vi.advanceTimersByTimeAsync(2500);
    await heard;
    expect(asked).toEqual(["request", "claim", spoken, "renew", "renew", "release"]);
});

test("a line of the coach cuts it off", async () => {
    sound = undefined!;
    const heard = hear("didi");
    await vi.advanceTimersByTimeAsync(0);
    events.get("tarn:voice-playback-interrupt")!({ token: "another" });
    events.get("tarn:voice-playback-interrupt")!({ token: "t" });
    await heard;
    expect(asked.at(-1)).toBe("release");
});

test("the player learns why he can't hear it", async () => {
    answers.claim = { granted: false, reason: "audio_busy" };
    await expect(hear("didi")).rejects.toMatchObject({ code: "audio_busy" });
    answers.claim = undefined;
    sound = { end: Promise.reject(new Error("no speech: 503")) };
    await expect(hear("didi")).rejects.toMatchObject({ code: "no_voice" });
    expect(asked.at(-1)).toBe("release");
});
