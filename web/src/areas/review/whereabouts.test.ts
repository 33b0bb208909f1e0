import { expect, test, vi } from "vitest";

vi.stubGlobal("window", { tarnivel: { invoke: async () => {}, listen: async () => async () => {} } });
const { whereabouts } = await import("./whereabouts");

const ahri = 103, leeSin = 64;
const players = [
    { slot: "A1", championId: ahri, participantId: 3, team: "ALLY" },
    { slot: "E1", championId: leeSin, participantId: 7, team: "ENEMY" },
] as const;
const minute = (time: number, places: Record<string, [number, number]>, events: object[] = []) => ({
    timestamp: 1000 * time,
    participantFrames: Object.fromEntries(Object.entries(places).map(([id, [x, y]]) => [id, { participantId: Number(id), position: { x, y } }])),
    events,
});
const kill = (time: number, killerId: number, victimId: number, x: number, y: number) => ({
    type: "CHAMPION_KILL", timestamp: 1000 * time, killerId, victimId, position: { x, y },
});
const look = (time: number, ...detections: object[]) => ({ game_time_ms: 1000 * time, detections });
const icon = (champion: string, team: string, x: number, y: number, more: object = {}) => ({ champion, team, xy_valid: true, game_coord: { x, y }, ...more });

/** As "Ahri is dead at 5000 6000" */
const told = (match: { frames?: object[]; looks?: object[]; lives?: object }, second: number) =>
    whereabouts({
        payload: {
            core: { match: { roster: { players } } },
            postgame_authority: {
                players: [],
                coach_timeline_v1: { timeline: { frames: match.frames ?? [] } },
                coordinate_evidence: { user_perspective_minimap: { timeline: match.looks } },
            },
        },
        minimapEvents: match.lives,
    } as never)(second).map(({ player, x, y, isDead, isOld }) => `${player.slot} ${x} ${y}${isDead ? " dead" : ""}${isOld ? " old" : ""}`);

const died = (time: number, participantId = 3) => ({ participantId, timeMs: 1000 * time, kind: "death" });
const back = (time: number, participantId = 3) => ({ participantId, timeMs: 1000 * time, kind: "respawn" });
const quiet = [minute(60, { 3: [5000, 6000], 7: [9000, 9000] }), minute(120, { 3: [7000, 7000], 7: [8000, 8000] })];
/** She falls at 70 s, still lies there at 120 s, and is elsewhere at 180 s. */
const fight = [minute(60, { 3: [5000, 6000], 7: [9000, 9000] }), minute(120, { 3: [4000, 4100] }, [kill(70, 7, 3, 4000, 4100)]), minute(180, { 3: [2000, 2100] })];
const onLevel = (level: number) => [minute(60, {}, [{ type: "LEVEL_UP", timestamp: 50_000, participantId: 3, level }]), ...fight];
const fallen = { officialEvents: [died(70)], deadSpans: [] };

test.each<[string, Parameters<typeof told>[0], number, string[]]>([
    ["nobody is anywhere before he was seen", { frames: quiet }, 59, []],
    ["a place is new for ten seconds", { frames: quiet }, 70, ["A1 5000 6000", "E1 9000 9000"]],
    ["then it is old", { frames: quiet }, 71, ["A1 5000 6000 old", "E1 9000 9000 old"]],
    ["until the next one", { frames: quiet }, 120, ["A1 7000 7000", "E1 8000 8000"]],
    ["who dies lies where he fell, and his killer is there", { frames: fight, lives: fallen }, 75, ["A1 4000 4100 dead", "E1 4000 4100"]],
    ["soon she is back, and nobody has seen where", { frames: fight, lives: fallen }, 81, ["A1 4000 4100 old", "E1 4000 4100 old"]],
    ["on a high level it takes longer, and the timeline still sees the dead", { frames: onLevel(18), lives: fallen }, 122, ["A1 4000 4100 dead", "E1 4000 4100 old"]],
    [
        "who is seen elsewhere is back",
        { frames: onLevel(18), looks: [look(100, icon("Ahri", "ally", 100, 200))], lives: fallen }, 100,
        ["A1 100 200", "E1 4000 4100 old"],
    ],
    ["a recording knows when he came back: at his fountain", { frames: fight, lives: { ...fallen, transitions: [back(85)] } }, 86, ["A1 554 581", "E1 4000 4100 old"]],
    [
        "a return belongs to the death before it",
        { frames: fight, lives: { officialEvents: [died(70), died(100)], deadSpans: [], transitions: [back(112)] } }, 99,
        ["A1 4000 4100 old", "E1 4000 4100 old"],
    ],
    [
        "where the recording still saw him dead, he wasn't back",
        { frames: fight, looks: [look(90, icon("Ahri", "ally", 9000, 100))], lives: { ...fallen, deadSpans: [{ participantId: 3, startMs: 71000, endMs: 95000 }] } }, 94,
        ["A1 4000 4100 dead", "E1 4000 4100 old"],
    ],
    [
        "a kill after one's own death tells nothing of the killer",
        { frames: [minute(120, {}, [kill(70, 7, 3, 4000, 4100), kill(78, 3, 7, 9000, 9100)])], lives: { officialEvents: [died(70), died(78, 7)], deadSpans: [] } }, 79,
        ["A1 4000 4100 dead", "E1 9000 9100 dead"],
    ],
    [
        "who kills later has come back",
        { frames: [minute(120, {}, [kill(70, 7, 3, 4000, 4100), kill(85, 3, 7, 9000, 9100)])], lives: { officialEvents: [died(70), died(85, 7)], deadSpans: [] } }, 90,
        ["A1 9000 9100", "E1 9000 9100 dead"],
    ],
    ["the recording saw them meanwhile", { frames: quiet, looks: [look(90, icon("ahri", "ally", 100, 200), icon("LeeSin", "enemy", 300, 400))] }, 95, ["A1 100 200", "E1 300 400"]],
    [
        "what may be somebody else counts for nobody",
        { looks: [look(90, icon("Ahri", "enemy", 1, 2), icon("Ahri", "ally", 1, 2, { identityAmbiguous: true }), icon("Ahri", "ally", 1, 2, { xy_valid: false }))] }, 95,
        [],
    ],
])("%s", (_, match, second, expected) => expect(told(match, second)).toEqual(expected));
