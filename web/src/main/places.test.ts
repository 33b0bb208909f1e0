import { expect, test, vi } from "vitest";

const page = () => Promise.reject(new Error("not loaded here"));
vi.mock("./areas", () => ({
    areas: [
        { pages: { "/matches/recorded": page, "/matches/:id/review": page, "/matches/:id/scenes": page, "/matches/:id/players": page } },
        { pages: { "/champions": page, "/settings": page } },
    ],
}));
const { hereOf, lookUp, openPlaces } = await import("./places");
vi.stubGlobal("window", {});
const { addressAfter } = await import("./led_by_events");
const { momentAfter } = await import("./moment");
const { en } = await import("./texts");

test("a place appears with its first page", () => {
    expect(openPlaces).toEqual([
        { name: "home", address: "/" },
        { name: "matches", address: "/matches/recorded" },
        { name: "champions", address: "/champions" },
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
            { address: "/matches/5210/scenes", name: "Scenes", open: false },
            { address: "/matches/5210/players", name: "Players", open: true },
        ],
        parent: { address: "/matches/recorded", name: "Matches" },
    });
});

test.each([
    ["tarn:postgame-popup-action", { action: "open-review", gameId: 5210 }, "/matches/5210/review"],
    ["tarn:postgame-popup-action", { action: "open-review", gameId: 5210, at: 388.4 }, "/matches/5210/scenes?at=388"],
    ["tarn:postgame-popup-action", { action: "close", gameId: 5210 }, undefined],
    ["tarn:postgame-popup-action", { action: "login" }, undefined], // no group for accounts yet
    ["tarn:bp-pool-upgrade", {}, "/champions"],
    ["tarn:overlay-open-live-workspace", { championId: 103 }, "/?champion=103"],
])("%s %o leads to %s", (event, payload, address) => expect(addressAfter(event, payload)).toBe(address));

test("a match's end lasts until the next lobby", () => {
    const phases = ["None", "Lobby", "ChampSelect", "InProgress", "WaitingForStats", "EndOfGame", "None", "Lobby", "None"];
    let moment = momentAfter("quiet", "");
    expect(phases.map((phase) => (moment = momentAfter(moment, phase)))).toEqual(
        ["quiet", "lobby", "draft", "match", "end", "end", "end", "lobby", "quiet"],
    );
});
