import { beforeEach, expect, test, vi } from "vitest";
import { speak } from "./sound";

/** Like the engine's own: it holds a stream for as long as it has an address. */
class Player {
    static readonly all: Player[] = [];
    src = "";
    onended = () => {};
    onerror = () => {};
    constructor(address = "") {
        this.src = address;
        Player.all.push(this);
    }
    async play() {}
    pause() {}
    load() {}
    removeAttribute() {
        this.src = "";
    }
}
const openStreams = () => Player.all.filter(({ src }) => src).length;

beforeEach(() => {
    let made = 0;
    vi.stubGlobal("Audio", Player);
    vi.stubGlobal("fetch", async () => ({ ok: true, blob: async () => new Blob() }));
    vi.stubGlobal("URL", { createObjectURL: () => `blob:${++made}`, revokeObjectURL: () => {} });
});

test("a line leaves no stream open, whether it is heard to its end, cut off or fails", async () => {
    const stop = new AbortController();
    const ways = [
        () => Player.all.at(-1)!.onended(),
        () => Player.all.at(-1)!.onerror(),
        () => stop.abort(),
    ];
    for (const finish of ways) {
        const { end } = await speak("Ward river", "en-US", stop.signal);
        expect(openStreams()).toBe(1);
        finish();
        await end.catch(() => {});
        expect(openStreams()).toBe(0);
    }
});

test("a line that is cut off leaves the next one alone", async () => {
    const stop = new AbortController();
    const first = await speak("Ward river", "en-US", stop.signal);
    stop.abort();
    await speak("Back off", "en-US", new AbortController().signal);
    await first.end;
    expect(openStreams()).toBe(1);
});
