import { beforeEach, expect, test, vi } from "vitest";
import { speak } from "./sound";

/** Like the engine's own: it holds a stream until it is closed. */
class Context {
    static open = 0;
    static decode = async () => ({});
    destination = {};
    constructor() {
        ++Context.open;
    }
    decodeAudioData = () => Context.decode();
    async close() {
        --Context.open;
    }
}
class Line {
    static last: Line;
    onended = () => {};
    constructor() {
        Line.last = this;
    }
    connect = (next: object) => next;
    start() {}
}
class Gain {
    connect() {}
}

beforeEach(() => {
    Context.open = 0;
    Context.decode = async () => ({});
    vi.stubGlobal("AudioContext", Context);
    vi.stubGlobal("AudioBufferSourceNode", Line);
    vi.stubGlobal("GainNode", Gain);
    vi.stubGlobal("fetch", async () => ({ ok: true, arrayBuffer: async () => new ArrayBuffer() }));
});

test("a line leaves no stream open, whether it is heard to its end or cut off", async () => {
    const stop = new AbortController();
    for (const finish of [() => Line.last.onended(), () => stop.abort()]) {
        const { end } = await speak("Ward river", "en-US", stop.signal);
        expect(Context.open).toBe(1);
        finish();
        await end;
        expect(Context.open).toBe(0);
    }
});

test("what can't be played, or is cut off before it began, is no line and leaves no stream open", async () => {
    const stop = new AbortController();
    const failures = [
        async () => Promise.reject(new Error("no sound")),
        async () => (stop.abort(), {}),
    ];
    for (const decode of failures) {
        Context.decode = decode;
        await expect(speak("Ward river", "en-US", stop.signal)).rejects.toThrow();
        expect(Context.open).toBe(0);
    }
});

test("a line that is cut off leaves the next one alone", async () => {
    const stop = new AbortController();
    const first = await speak("Ward river", "en-US", stop.signal);
    stop.abort();
    await speak("Back off", "en-US", new AbortController().signal);
    await first.end;
    expect(Context.open).toBe(1);
});
