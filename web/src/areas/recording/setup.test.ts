import { expect, test, vi } from "vitest";

vi.stubGlobal("window", { tarnivel: {} });
const { afresh, payloadOf } = await import("./setup");

test("what is saved holds the player's choices alone, and nothing that he wasn't shown", () => {
    const sent = (chosen: object) => JSON.parse(JSON.stringify(payloadOf({ ...afresh.settings, directory: "/v/Tarnivel", ...chosen }, true)));
    const usual = { quality: "720p30", directory: "/v/Tarnivel", maxStorageGiB: 20, autoCleanup: true };
    expect(sent({})).toEqual({ preferences: usual, enabled: true });
    const all = { audioEnabled: false, telemetryEnabled: false };
    expect(sent({ ...all, engine: "native", recordingEnabled: true })).toEqual({ preferences: { ...usual, ...all }, enabled: true });
});
