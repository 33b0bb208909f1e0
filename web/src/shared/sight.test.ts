import { expect, test, vi } from "vitest";

vi.stubGlobal("window", { tarnivel: {} });
const { sightOf } = await import("./sight");

test("a picture counts for as long as it is fresh", () => {
    const running = { status: "running", visual_ready: true, observedAtMs: 5000, freshForMs: 1200 };
    expect(sightOf(running, 6200)).toBe("sees");
    expect(sightOf(running, 6201)).toBe("blind");
    expect(sightOf({ ...running, visual_ready: false }, 5000)).toBe("blind");
});

test("what fails has the same words, whatever the program calls it", () => {
    for (const status of ["error", "unavailable", "failed"]) expect(sightOf({ status })).toBe("broken");
});
