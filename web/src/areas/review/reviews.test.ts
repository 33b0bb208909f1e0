import { expect, test, vi } from "vitest";

const written = { success: true, data: { debrief: { headline: "You played it safe" } } };
const stored = { tier: "basic", cachedAt: 1, data: written };
let isNamed = false;
const heard = new Map<string, (payload: unknown) => void>();
const answers: Record<string, () => unknown> = {
    postgame_get_payload_by_game_id: () => ({ success: true, payload: {} }),
    postgame_analyze: () => written,
    postgame_get_cached_review: () => ({ success: true, data: isNamed ? stored : null }),
};
vi.stubGlobal("reportError", (error: unknown) => {
    throw error;
});
vi.stubGlobal("document", { hidden: false });
vi.stubGlobal("window", {
    tarnivel: {
        invoke: async (command: string) => answers[command]!(),
        listen: async (event: string, handler: (payload: unknown) => void) => (heard.set(event, handler), async () => heard.delete(event)),
    },
});
const { requestReview, storedReview } = await import("./reviews");

test("a written review is shown although the client names nobody yet, and looked for once it does", async () => {
    const review = storedReview("7001");
    review.use(() => {});
    await vi.waitFor(() => expect(review.known.value?.data).toBeNull());
    await requestReview("7001", "basic");
    expect(review.known.value?.data?.data).toEqual(written);

    isNamed = true;
    heard.get("tarn:lcu-profile-update")!([{ puuid: "p-1" }]);
    await vi.waitFor(() => expect(review.known.value?.data).toEqual(stored));
});
