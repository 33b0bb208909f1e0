import { execFileSync } from "node:child_process";
import { expect, test } from "vitest";
import { pointsOf } from "./picture_size";

const made = (kind: string, coder: string, size: string) =>
    new Uint8Array(execFileSync("ffmpeg", ["-loglevel", "error", "-f", "lavfi", "-i", `color=red:s=${size}`, "-frames:v", "1", "-c:v", coder, "-f", kind, "-"]));

const patience = 30_000; // it takes seconds to start on a busy machine

test.each([
    ["PNG", "image2pipe", "png"],
    ["JPEG", "image2pipe", "mjpeg"],
    ["GIF", "gif", "gif"],
    ["WebP", "webp", "libwebp"],
])("a %s tells its size before it is decoded", (_, kind, coder) => {
    const picture = made(kind, coder, "300x170");
    expect(pointsOf(picture)).toBe(300 * 170);
    expect(pointsOf(picture.slice(0, 9))).toBeUndefined();
}, patience);

test("a frame counts that is larger than the GIF says", () => {
    const picture = made("gif", "gif", "300x170");
    picture.set([1, 0, 1, 0], 6);
    expect(pointsOf(picture)).toBe(300 * 170);
}, patience);

test("what is no picture has no size", () => {
    for (const text of ["", "<svg/>", "RIFF....WAVEfmt "]) expect(pointsOf(new TextEncoder().encode(text))).toBeUndefined();
});
