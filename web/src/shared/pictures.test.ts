import { beforeEach, expect, test, vi } from "vitest";

const asked: string[] = [];
let running = 0;
let mostAtOnce = 0;
let isClientOpen = true;
let refused: string[] = [];

vi.stubGlobal("window", {
    tarnivel: {
        invoke: async (command: string, { url, payload }: { url?: string; payload?: Record<string, unknown> }) => {
            if (command !== "assets_cache_remote_image") {
                const [id] = Object.values(payload!);
                const local = "http://tarn-overlay.localhost/lcu";
                return { success: true, localUrl: `${local}/${id}`, remoteUrl: `https://a/${id}`, cdragonUrl: `https://b/${id}` };
            }
            asked.push(url!);
            if (refused.some((host) => url!.startsWith(host))) return { success: false, error: "http_404" };
            return { success: true, localUrl: url!.replace("https:/", "http://tarn-overlay.localhost/asset_cache") };
        },
    },
});
vi.stubGlobal("fetch", async (url: string) => {
    mostAtOnce = Math.max(mostAtOnce, ++running);
    await new Promise((done) => setTimeout(done));
    running -= 1;
    asked.push(url);
    return { ok: isClientOpen || !url.includes("/lcu/"), blob: async () => url };
});
vi.stubGlobal("URL", { createObjectURL: (blob: unknown) => `shown ${blob}` });
const { pictureAddress } = await import("./pictures");

beforeEach(() => {
    asked.length = 0;
    isClientOpen = true;
    refused = [];
});

test("a picture is loaded once, however many show it", async () => {
    const shown = await Promise.all(Array.from({ length: 20 }, () => pictureAddress("champion", 103)));
    expect(new Set(shown)).toEqual(new Set(["shown tarn-overlay://localhost/lcu/103"]));
    expect(asked).toHaveLength(1);
});

test("only a few are loaded at a time", async () => {
    const shown = await Promise.all(Array.from({ length: 20 }, (_, id) => pictureAddress("player", id + 1)));
    expect(new Set(shown).size).toBe(20);
    expect(mostAtOnce).toBe(4);
});

test("without the client the public hosts have it, one after the other", async () => {
    isClientOpen = false;
    refused = ["https://a"];
    expect(await pictureAddress("champion", "Ahri")).toBe("shown tarn-overlay://localhost/asset_cache/b/Ahri");
    expect(asked).toEqual([
        "tarn-overlay://localhost/lcu/Ahri",
        "https://a/Ahri",
        "https://b/Ahri",
        "tarn-overlay://localhost/asset_cache/b/Ahri",
    ]);
});

test("what was nowhere is looked for again the next time", async () => {
    isClientOpen = false;
    refused = ["https://a", "https://b"];
    expect(await pictureAddress("champion", 1)).toBeUndefined();
    isClientOpen = true;
    expect(await pictureAddress("champion", 1)).toBe("shown tarn-overlay://localhost/lcu/1");
});
