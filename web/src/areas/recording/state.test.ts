import { expect, test, vi } from "vitest";

vi.stubGlobal("window", { tarnivel: {} });
const { stateOf } = await import("./state");

test("a failure counts while the player wants recordings and the match has loaded", () => {
    const cases = [
        ["recording", null, "recording"],
        ["recording", "no space left", "broken"],
        ["idle", "liveclient snapshot fetch failed", "idle"],
        ["disabled", "no space left", "disabled"],
        ["something new", null, undefined],
    ] as const;
    for (const [status, lastError, expected] of cases) expect(stateOf({ status, lastError }), status).toBe(expected);
});

test("a match that isn't being filmed is called one", () => {
    const of = (status: string, video?: string) => stateOf({ status, playbackVideo: video ? { status: video } : null });
    expect(of("recording")).toBe("recording");
    expect(of("recording", "waiting_for_window")).toBe("recording");
    for (const none of ["unavailable", "unsupported", "failed", "ready"]) expect(of("recording", none), none).toBe("telemetry_only");
    expect(of("idle", "unavailable")).toBe("idle");
});
