import { beforeEach, expect, test, vi } from "vitest";

// The program: each question waits until the test answers it.
const asked: { resolve: (answer: unknown) => void; reject: (error: string) => void }[] = [];
const heard = new Map<string, (payload: unknown) => void>();
vi.stubGlobal("reportError", (error: unknown) => {
    throw error;
});
vi.stubGlobal("document", { hidden: false, addEventListener() {} });
vi.stubGlobal("sessionStorage", (() => {
    const kept = new Map<string, string>();
    return {
        getItem: (key: string) => kept.get(key) ?? null,
        setItem: (key: string, value: string) => kept.set(key, value),
        removeItem: (key: string) => kept.delete(key),
    };
})());
vi.stubGlobal("window", {
    tarnivel: {
        invoke: () => new Promise((resolve, reject) => asked.push({ resolve, reject })),
        listen: async (event: string, handler: (payload: unknown) => void) => (heard.set(event, handler), async () => heard.delete(event)),
    },
});
const { followAccount, source, sources } = await import("./source");

const answer = async (index: number, value: unknown) => {
    asked[index]!.resolve(value);
    await vi.advanceTimersByTimeAsync(0);
};
const refuse = async (index: number, code: string) => {
    asked[index]!.reject(code);
    await vi.advanceTimersByTimeAsync(0);
};

beforeEach(() => {
    vi.useFakeTimers();
    asked.length = 0;
    heard.clear();
});

test("an event's value is newer than the answer on its way", async () => {
    const volume = source<number>({ ask: "volume", event: "changed", brings: "value" });
    volume.use(() => {});
    heard.get("changed")!([7]);
    await answer(0, 3);
    expect(volume.known).toEqual({ value: 7 });
});

test("several events can bring news, but not all that they say is news", async () => {
    const matches = source<string[]>({ ask: "matches", event: ["updated", "phase"], isNews: (said) => !said.warning });
    const stop = matches.use(() => {});
    await answer(0, []);
    heard.get("updated")!([{ warning: "nothing new" }]);
    expect(asked).toHaveLength(1);
    heard.get("phase")!(["Lobby"]);
    expect(asked).toHaveLength(2);
    stop();
    await answer(1, []);
    expect(heard.size).toBe(0);
});

test("news while an answer is on its way ask once more", async () => {
    const matches = source<string[]>({ ask: "matches", event: "news" });
    matches.use(() => {});
    heard.get("news")!([null]);
    heard.get("news")!([null]);
    await answer(0, ["old"]);
    expect(asked).toHaveLength(2);
    await answer(1, ["old", "new"]);
    expect(matches.known.value).toEqual(["old", "new"]);
    expect(asked).toHaveLength(2);
});

test("who asks as soon as he sees an answer gets another one", async () => {
    const matches = source<string>({ ask: "matches" });
    matches.use(() => queueMicrotask(() => asked.length === 1 && matches.again()));
    await answer(0, "old");
    expect(asked).toHaveLength(2);
    await answer(1, "new");
    expect(matches.known.value).toBe("new");
});

test("a failure keeps the last value, and a busy program is asked again, ever later", async () => {
    const matches = source<string>({ ask: "matches", retry: ["busy"] });
    matches.use(() => {});
    await answer(0, "there");
    void matches.again();
    await refuse(1, "reading matches: disk_full");
    expect(matches.known).toMatchObject({ value: "there", failure: { code: "disk_full" } });
    void matches.again();
    await refuse(2, "busy");
    await vi.advanceTimersByTimeAsync(500);
    await refuse(3, "busy");
    await vi.advanceTimersByTimeAsync(999);
    expect(asked).toHaveLength(4);
    await vi.advanceTimersByTimeAsync(1);
    await answer(4, "again");
    expect(matches.known).toEqual({ value: "again" });
});

test("unused, it hears nothing, keeps its value and asks anew", async () => {
    const matches = source<string>({ ask: "matches", event: "news" });
    const stop = matches.use(() => {});
    await answer(0, "there");
    stop();
    await vi.advanceTimersByTimeAsync(0);
    expect(heard.has("news")).toBe(false);
    matches.use(() => {});
    expect(matches.known.value).toBe("there");
    expect(asked).toHaveLength(2);
});

test("of two quick changes the first answer doesn't take back the second, and a failed one is undone", async () => {
    const visuals = source<{ a: number; b: number }>({ ask: "visuals", event: "changed", brings: "value" });
    visuals.use(() => {});
    await answer(0, { a: 0, b: 0 });
    const saved = [{ a: 1, b: 0 }, { a: 1, b: 1 }].map((wanted) =>
        visuals.save(wanted, () => new Promise((resolve, reject) => asked.push({ resolve: resolve as () => void, reject }))),
    );
    await answer(1, { a: 1, b: 0 });
    heard.get("changed")!([{ a: 1, b: 0 }]);
    expect(visuals.known.value).toEqual({ a: 1, b: 1 });
    await answer(2, { a: 1, b: 1 });
    await Promise.all(saved);
    const failing = visuals.save({ a: 5, b: 5 }, () => Promise.reject(new Error("disk full")));
    await expect(failing).rejects.toThrow("disk full");
    expect(visuals.known.value).toEqual({ a: 1, b: 1 });
});

test("a failed change doesn't take back the one after it", async () => {
    const visuals = source<{ a: number; b: number }>({ ask: "visuals" });
    visuals.use(() => {});
    await answer(0, { a: 0, b: 0 });
    const save = (wanted: { a: number; b: number }) =>
        visuals.save(wanted, () => new Promise((resolve, reject) => asked.push({ resolve: resolve as () => void, reject })));
    const failing = save({ a: 1, b: 0 }).catch((code) => code);
    const saving = save({ a: 1, b: 1 });
    await refuse(1, "disk full");
    expect([await failing, visuals.known.value]).toEqual(["disk full", { a: 1, b: 1 }]);
    await answer(2, { a: 0, b: 1 });
    await saving;
    expect(visuals.known.value).toEqual({ a: 0, b: 1 });
});

test("of many sources of one kind those in use stay, and of the others the latest", () => {
    const page = sources<number, string>((number) => ({ ask: "matches", args: { number } }));
    const use = (number: number) => {
        const used = page(number);
        used.use(() => {});
        return used;
    };
    const left = page(0);
    const numbers = Array.from({ length: 25 }, (_, index) => index + 1);
    const used = numbers.map(use);
    expect(numbers.map(page).findIndex((found, index) => found !== used[index])).toBe(-1);
    expect(page(0)).not.toBe(left);
});

test("a job is asked about while it runs", async () => {
    const job = source<{ running: boolean }>({ ask: "job", every: 1000, running: ({ running }) => running });
    job.use(() => {});
    await answer(0, { running: true });
    await vi.advanceTimersByTimeAsync(1000);
    await answer(1, { running: false });
    await vi.advanceTimersByTimeAsync(5000);
    expect(asked).toHaveLength(2);
});

test("another player finds nothing of the one before; what comes only once outlives a reload, but not him", async () => {
    void followAccount();
    await answer(0, { user: { id: 1 } });
    const plan = () => source<string>({ ask: "plan", keep: true });
    const first = plan();
    first.use(() => {});
    await answer(1, "his plan");
    expect(plan().known.value).toBe("his plan");
    heard.get("tarn:auth-session-updated")!([{ user: { id: 1 } }]);
    heard.get("tarn:token-updated")!(["a newer token"]);
    expect(first.known.value).toBe("his plan");
    heard.get("tarn:token-updated")!([""]);
    expect(first.known).toEqual({});
    expect(plan().known).toEqual({});
});
