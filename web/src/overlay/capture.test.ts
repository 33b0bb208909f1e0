import { beforeEach, expect, test, vi } from "vitest";

let told: Record<string, unknown>[];
let answers: Record<string, (payload: Record<string, any>) => unknown>;
vi.stubGlobal("window", {
    tarnivel: {
        invoke: async (_command: string, { payload }: { payload: Record<string, any> }) => {
            told.push(payload);
            return answers[payload.action]!(payload);
        },
    },
});
vi.useFakeTimers();
const { capturePictures } = await import("./capture");
const reminder = { gameId: "7001", fireId: "f", ruleId: "r" };

let looks: string;
const look = () => ({ text: looks, box: { x: 1, y: 2, width: 300, height: 40, vw: 1280, vh: 720 } });

/** What was told within so many pictures' time */
const capture = async (ms: number) => {
    const stop = new AbortController();
    const done = capturePictures(reminder, look, stop.signal);
    await vi.advanceTimersByTimeAsync(ms);
    stop.abort();
    await vi.advanceTimersByTimeAsync(1000);
    await done;
    return told.filter(({ action }) => action !== "check").map(({ action, sampled, tick }) => `${action} ${sampled ?? tick}`);
};

beforeEach(() => {
    told = [];
    looks = "Ward";
    let tick = 100;
    answers = {
        check: () => true,
        confirm: () => true,
        frame: ({ sampled }) => ((tick += 1), { tick, sampled: sampled || tick }),
    };
});

test("a picture that still holds is used again, and one that has changed isn't", async () => {
    const first = capture(700);
    await vi.advanceTimersByTimeAsync(0);
    expect(await first).toEqual(["frame 0", "confirm 101", "frame 101", "confirm 102"]);
});

test("what changed while the picture was taken isn't kept", async () => {
    answers.frame = () => ((looks += "!"), { tick: 5, sampled: 5 });
    expect(await capture(700)).toEqual(["frame 0", "frame 0"]);
});

test("nothing is taken of a reminder that the program doesn't keep", async () => {
    answers.check = () => null;
    expect(await capture(2000)).toEqual([]);
    expect(told).toHaveLength(1);
});
