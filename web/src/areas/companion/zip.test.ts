import { execFileSync } from "node:child_process";
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { afterAll, expect, test } from "vitest";
import { DamagedZip, readZip } from "./zip";

const folder = mkdtempSync(`${tmpdir()}/look-`);
afterAll(() => rmSync(folder, { recursive: true }));

const packed = () => {
    const zip = `${folder}/owl.zip`;
    execFileSync("../scripts/pack-look", ["../looks/night-owl", zip]);
    return readFileSync(zip);
};

test("the look that the program brings can be unpacked", async () => {
    const entries = await readZip(new Blob([packed()]));
    const manifest = JSON.parse(new TextDecoder().decode(await entries.find(({ path }) => path === "manifest.json")!.read()));
    const pictures = manifest.assets.map(({ path }: { path: string }) => path);
    expect(entries.map(({ path }) => path).sort()).toEqual([...pictures, "manifest.json"].sort());
});

test("a damaged ZIP says so, wherever it is damaged", async () => {
    const whole = packed();
    const unpack = async (data: Uint8Array) => {
        for (const { read } of await readZip(new Blob([data as BlobPart]))) await read();
        return "whole";
    };
    expect(await unpack(whole)).toBe("whole");
    for (const size of [0, 21, whole.length >> 1, whole.length - 30]) await expect(unpack(whole.subarray(0, size))).rejects.toBeInstanceOf(DamagedZip);
    let found = 0;
    const step = 997;
    for (let at = 0; at < whole.length; at += step) {
        const damaged = Uint8Array.from(whole);
        damaged[at]! ^= 0x55;
        // Names, times and the like aren't covered by the sums.
        found += await unpack(damaged).then(
            () => 0,
            (error) => (expect(error).toBeInstanceOf(DamagedZip), 1),
        );
    }
    expect(found).toBeGreaterThan(whole.length / step / 2);
});
