import { expect, test, vi } from "vitest";

const answers: object[] = [];
vi.stubGlobal("reportError", () => {});
vi.stubGlobal("document", { hidden: false, addEventListener() {} });
vi.stubGlobal("window", { tarnivel: { invoke: async () => answers.shift(), listen: async () => async () => {} } });
const { matchFacts } = await import("./facts");

const facts = (ended: number, warnings: string[], more: object = {}) => ({
    payload: { core: { match: { game_creation: ended - 1_800_000, duration_s: 1800 }, quality: { warnings } } },
    ...more,
});

test("a match that has just ended is completed as its official record comes", async () => {
    vi.useFakeTimers();
    const now = Date.now();
    const missing = ["timeline_unavailable"];
    answers.push(facts(now, missing, { settlementOnly: true }), facts(now, missing), facts(now, []), facts(now, []));
    matchFacts("1").use(() => {});
    await vi.advanceTimersByTimeAsync(300_000);
    expect(answers).toHaveLength(1);
    expect(matchFacts("1").known.value?.payload.core.quality.warnings).toEqual([]);

    answers.splice(0, 1, facts(now - 86_400_000, missing), facts(now, []));
    matchFacts("2").use(() => {});
    await vi.advanceTimersByTimeAsync(300_000);
    expect(answers).toHaveLength(1); // what wasn't there after a day won't come any more
});
