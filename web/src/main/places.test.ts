import { expect, test, vi } from "vitest";

const page = () => Promise.reject(new Error("not loaded here"));
vi.mock("./areas", () => ({
    areas: [
        { pages: { "/matches/recorded": page, "/matches/:id/review": page, "/matches/:id/players": page } },
        { pages: { "/settings": page } },
    ],
}));
const { hereOf, lookUp, openPlaces } = await import("./places");
const { en } = await import("./texts");

test("a place appears with its first page", () => {
    expect(openPlaces).toEqual([
        { name: "home", address: "/" },
        { name: "matches", address: "/matches/recorded" },
        { name: "settings", address: "/settings" },
    ]);
});

test("an address gives its page what it needs", () => {
    expect(lookUp("/matches/5210/review?at=754")).toMatchObject({ pattern: "/matches/:id/review", props: { id: "5210", at: "754" } });
    expect(lookUp("/matches")).toMatchObject({ pattern: "/" }); // nobody has built it yet
    expect(lookUp("/matches/5210/review/x")).toMatchObject({ pattern: "/" });
});

test("a page knows those beside and above it", () => {
    expect(hereOf(lookUp("/matches/5210/players"), en)).toEqual({
        tabs: [
            { address: "/matches/5210/review", name: "Review", open: false },
            { address: "/matches/5210/players", name: "Players", open: true },
        ],
        parent: { address: "/matches/recorded", name: "Matches" },
    });
});
