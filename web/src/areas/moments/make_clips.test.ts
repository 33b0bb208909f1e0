import { beforeEach, expect, test, vi } from "vitest";

const asked: string[] = [];
let waiting: string[];
let gone: string[];
vi.stubGlobal("window", {
    tarnivel: {
        invoke: async (_command: string, { payload }: { payload: Record<string, any> }) => {
            const { action, id, skip } = payload;
            if (action === "next") {
                const next = waiting.find((each) => !skip.includes(each));
                return next ? { scope: "s", item: { id: next, url: next, start: 0, end: 12 }, pack: { frames: [], audio: [] } } : null;
            }
            if (action !== "list") asked.push(`${action} ${id}`);
            if (action === "finish") waiting = waiting.filter((each) => each !== id);
            return action === "current" && gone.includes(id) ? null : true;
        },
    },
});
vi.stubGlobal("reportError", (error: Error) => asked.push(error.message));
vi.mock("./clip", () => ({
    tracksOf: () => 1,
    makeClip: async (address: string) => {
        if (address === "broken") throw new Error("can't be read");
        return new Uint8Array(3);
    },
}));
const { makeClips } = await import("./make_clips");

beforeEach(() => {
    asked.length = 0;
    gone = [];
});

test("each missing clip is made once, and one that fails doesn't keep the others waiting", async () => {
    waiting = ["broken", "a", "deleted", "b"];
    gone = ["deleted"];
    await makeClips(new AbortController().signal);
    expect(asked).toEqual(["can't be read", "current a", "finish a", "current deleted", "current b", "finish b"]);
});

test("nothing is made once a match begins", async () => {
    waiting = ["a"];
    await makeClips(AbortSignal.abort());
    expect(asked).toEqual([]);
});
