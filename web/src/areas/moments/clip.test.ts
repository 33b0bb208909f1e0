import { expect, test } from "vitest";
import { frameAt, type Tracks, tracksOf } from "./clip";

test("a reminder's picture stays until the next one, or until it was gone", () => {
    const frames = [2, 2.35, 2.7, 6].map((at): Tracks["frames"][number] => ({ at, rect: [0, 0, 1, 1], image: 0 }));
    const cases = [[1.9, -1], [2, 0], [2.34, 0], [2.8, 2], [3.2, -1], [6.3, 3], [7, -1]] as const;
    for (const [at, expected] of cases) expect(frameAt(frames, at), `${at}`).toBe(expected);
});

test("a clip names what it shows beside the match", () => {
    const frames = [{ at: 0, rect: [0, 0, 1, 1], image: 0 }] satisfies Tracks["frames"];
    const sound = (speech: boolean) => ({ at: 0, data: "", volume: 1, speech });
    expect(tracksOf({ frames, images: [], audio: [] })).toBe(1);
    expect(tracksOf({ frames: [], images: [], audio: [sound(false)] })).toBe(2);
    expect(tracksOf({ frames, images: [], audio: [sound(true), sound(false)] })).toBe(7);
});
