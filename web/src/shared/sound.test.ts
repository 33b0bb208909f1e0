import { beforeEach, expect, test, vi } from "vitest";

const invoke = vi.fn(async () => null);
vi.stubGlobal("window", { tarnivel: { invoke } });
vi.stubGlobal("reportError", console.error);
const { speak } = await import("./sound");

const lineSec = 2;

/** Like the engine's own: it holds a stream until it is closed. */
class Context {
    static open = 0;
    static isHeard = true; // time stands still without a sound server
    destination = {};
    private time = 0;
    constructor() {
        ++Context.open;
    }
    get currentTime() {
        return Context.isHeard ? ++this.time : this.time;
    }
    async close() {
        --Context.open;
    }
}
class Decoder {
    static decode = async (): Promise<object> => ({ duration: lineSec });
    decodeAudioData = () => Decoder.decode();
}
class Line {
    static last: Line;
    onended = () => {};
    constructor() {
        Line.last = this;
    }
    connect = (next: object) => next;
    disconnect() {}
    start() {}
}
class Gain {
    connect() {}
}

beforeEach(() => {
    Context.open = 0;
    Context.isHeard = true;
    Decoder.decode = async () => ({ duration: lineSec });
    vi.stubGlobal("AudioContext", Context);
    vi.stubGlobal("OfflineAudioContext", Decoder);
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
        await vi.waitFor(() => expect(Context.open).toBe(0));
    }
});

test("what can't be played, or is cut off before it began, is no line and leaves no stream open", async () => {
    const stop = new AbortController();
    const failures = [
        async () => Promise.reject(new Error("no sound")),
        async () => (stop.abort(), {}),
    ];
    for (const decode of failures) {
        Decoder.decode = decode;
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
    await vi.waitFor(() => expect(Context.open).toBe(1));
});

test("a line whose sound server goes away ends in time; its page isn't held up, but asks for another one", async () => {
    vi.useFakeTimers();
    Context.isHeard = false;
    const { end } = await speak("Ward river", "en-US", new AbortController().signal);
    const ended = vi.fn();
    void end.then(ended);
    await vi.advanceTimersByTimeAsync(lineSec * 1000);
    expect(ended).not.toHaveBeenCalled();
    await vi.advanceTimersByTimeAsync(3000);
    expect(ended).toHaveBeenCalled();
    expect(Context.open).toBe(1);
    expect(invoke).toHaveBeenCalledWith("runtime_report_renderer_diagnostic", { payload: { kind: "sound_lost" } });
    vi.useRealTimers();
});
