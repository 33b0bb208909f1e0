import { expect, test, vi } from "vitest";

vi.stubGlobal("window", { tarnivel: {} });
const { fightsOf } = await import("./minute_strip");
const { linesOf } = await import("./minute_lines");
const { filmWithoutClock, matchTimeOf, placeIn, placeInMinute, videoTimeOf } = await import("./video_clock");
const { en } = await import("./minute_texts");
const { speakIn } = await import("../../shared/texts");
speakIn("en-US");

const player = (player_ref: string, kda: string, more: object = {}) => {
    const [kills, deaths, assists] = kda.split("/").map(Number);
    const champion = player_ref.split(":")[1]!;
    return { player_ref, champion, scores: { kills, deaths, assists }, ...more };
};
const item = <T>(seconds: number, data: T) => ({ game_time_ms: 1000 * seconds, data });
const said = (known: object) => linesOf({ start_ms: 60_000, states: [], decisions: [], notes: [], ...known }, undefined, en, (id) => (id === "r1" ? "Ward the river" : undefined)).map(({ at, text, by }) => `${at} ${by}: ${text}`);

test("what changes between two states is told, but nothing of the minute before", () => {
    const self = (kda: string, more: object = {}) => player("self:Ahri:1", kda, { level: 5, items: [{ item_id: 1056, count: 1 }], ...more });
    const states = [
        item(55, { players: [self("0/0/0", { level: 4 }), player("opponent:Zed:6", "0/0/0")] }),
        item(59, { players: [self("0/0/0"), player("opponent:Zed:6", "0/0/0")] }),
        item(63, { players: [self("1/0/0", { level: 6 }), player("opponent:Zed:6", "0/1/0")] }),
        item(70, { players: [self("1/1/0", { items: [{ item_id: 3020, count: 1 }] }), player("opponent:Zed:6", "0/1/0")] }),
        item(80, { players: [self("2/2/0"), player("opponent:Zed:6", "1/2/0")] }),
    ];
    expect(said({ states })).toEqual([
        "63 match: You killed Zed",
        "63 match: You reached level 6",
        "70 match: You died",
        "70 match: You bought Sorcerer's Shoes",
        "80 match: You died",
        "80 match: Zed died",
        "80 match: You got a kill",
        "80 match: You bought Doran's Ring",
    ]);
});

test("what happened since the minute before belongs to the first moment that is known", () => {
    const earlier = { players: [player("self:Ahri:1", "0/0/0"), player("opponent:Zed:6", "0/0/0")] };
    const states = [item(71, { players: [player("self:Ahri:1", "1/0/0", { items: [{ item_id: 1056, count: 1 }] }), player("opponent:Zed:6", "0/1/0")] })];
    const lines = linesOf({ start_ms: 60_000, states, decisions: [], notes: [] }, earlier, en, () => undefined);
    expect(lines.map(({ text }) => text)).toEqual(["You killed Zed"]);
});

test("what was taken is told once, at its own time and by whom", () => {
    const event = (event_id: number, seconds: number, event_name: string, more: object = {}) => ({ event_id, event_name, event_time_ms: 1000 * seconds, ...more });
    const before = event(1, 59, "DragonKill", { taken_by: "team" });
    const baron = event(2, 70, "BaronKill", { actor_ref: "self:Ahri:1", taken_by: "team" });
    const tower = event(3, 90, "TurretKilled", { taken_by: "opponent" });
    const elder = event(4, 119, "DragonKill", { taken_by: "team", dragon_type: "Elder" });
    const states = [item(61, { taken: [before] }), item(72, { taken: [before, baron] }), item(91, { taken: [baron, tower] }), item(121, { taken: [tower, elder] })];
    expect(said({ states })).toEqual(["70 match: You took Baron", "90 match: They took a tower", "119 match: Your team took the Elder Dragon"]);
});

test("the coach's words stand once, a reminder by its name, and what he kept to himself not at all", () => {
    const quest = (completed: boolean) => ({ event_kind: "quest_runtime_emitted", value: { questRuntimeState: { tasks: [{ task_id: "farm", progress: { completed } }] } } });
    const status = (delivery_status: string) => ({ event_kind: "status_decision", delivery_status, value: { status: { tone: "danger", label: "危险" } } });
    const decisions = [
        item(61, quest(false)),
        item(62, status("evaluated")),
        item(63, status("emitted")),
        item(64, { event_kind: "live_guidance_emitted", value: { guidance: { text: "Back off" } } }),
        item(65, quest(true)),
        item(66, quest(true)),
        item(67, { event_kind: "runtime_event", value: {} }),
        item(68, { event_kind: "reminder_fired", value: { ruleId: "x", logicalRuleId: "r1" } }),
        item(69, { event_kind: "reminder_fired", value: { ruleId: "gone" } }),
    ];
    expect(said({ decisions, notes: [item(64, { text: "Back off" }), item(65, { text: "Not now", displayed: false })] })).toEqual([
        "63 coach: Careful",
        "64 coach: “Back off”",
        "65 coach: You completed a task",
        "68 coach: Reminder: Ward the river",
        "69 coach: One of your reminders rang",
    ]);
});

test("a minute counts what happened since the one before, if that was recorded", () => {
    const bounds = { start_ms: 0, end_ms: 60_000 };
    const state = (own: string, friend: string) => ({ players: [player("self:Ahri:1", own), player("team:Vi:2", friend), player("opponent:Zed:6", "9/9/9")] });
    const before = { ...bounds, last_state: state("1/0/0", "0/0/0") };
    const minute = { ...bounds, first_state: state("2/0/0", "0/0/0"), last_state: state("2/1/1", "1/1/0") };
    expect(fightsOf(minute, before)).toEqual({ kills: { all: 2, own: 2 }, deaths: { all: 2, own: 1 } });
    expect(fightsOf(minute, bounds)).toEqual({ kills: { all: 1, own: 1 }, deaths: { all: 2, own: 1 } });
    expect(fightsOf(bounds, before)).toEqual({ kills: { all: 0, own: 0 }, deaths: { all: 0, own: 0 } });
});

test("the video is found by the game's clock, and the game's clock by the video", () => {
    const piece = (startSec: number, endSec: number, mediaStartSec: number) => ({ startSec, endSec, mediaStartSec, mediaEndSec: mediaStartSec + endSec - startSec });
    const stretches = [{ clockSegments: [piece(10, 20, 5), piece(20, 30, 15)] }, { clockSegments: [piece(60, 90, 25)] }];
    expect([12, 25, 40, 61, 90].map((second) => videoTimeOf(stretches, second))).toEqual([7, 20, 25, 26, undefined]);
    expect([7, 20, 26, 4, 55].map((second) => matchTimeOf(stretches, second))).toEqual([12, 25, 61, undefined, undefined]);
});

test("a match that was filmed on after a crash is found in each of its films", () => {
    const film = (url: string, startSec: number, endSec: number) => ({
        url, durationSec: endSec - startSec,
        alignedWindows: [{ clockSegments: [{ startSec, endSec, mediaStartSec: 0, mediaEndSec: endSec - startSec }] }],
    });
    const films = [film("first", 100, 600), film("second", 700, 900)];
    const found = [50, 599, 650, 720, 900].map((second) => placeIn(films, second)).map((place) => place && `${place.film.url} ${place.second}`);
    expect(found).toEqual(["first 0", "first 499", "second 0", "second 20", undefined]);

    // A minute of which a part was filmed plays that, and no other minute stands in for one without a film.
    const minutes = [0, 60, 540, 590, 600, 605, 645, 660, 719, 840].map((second) => placeInMinute(films, second));
    expect(minutes.map((place) => place && `${place.film.url} ${place.second}`)).toEqual([
        undefined, "first 0", "first 440", "first 490", undefined, undefined, undefined, "second 0", "second 19", "second 140",
    ]);

    // That one can be played, whichever minute he opens.
    expect(filmWithoutClock(films)).toBeUndefined();
    expect(filmWithoutClock([...films, { ...film("third", 0, 60), alignedWindows: [] }])?.url).toBe("third");
});
