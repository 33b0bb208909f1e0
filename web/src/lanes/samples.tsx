import { clickOn, type Samples } from "../../gallery/sample";
import type { AlgoResult } from "../overlay/draft/advice";
import { LanesPanel } from "./lanes";
import { type Correction, lineupOf, type Session } from "./lineup";

const positions = ["top", "jungle", "middle", "bottom", "utility"];
const team = (champions: number[], known: boolean) =>
    champions.map((championId, cellId) => ({ cellId, championId, assignedPosition: known ? positions[cellId] : "" }));
const picking: Session = {
    myTeam: team([86, 64, 0, 21, 412], true),
    theirTeam: team([122, 103, 145, 0, 0], false),
    localPlayerCellId: 2,
    actions: [[{ type: "pick" }]],
};
const whole: Session = { ...picking, myTeam: team([86, 64, 4, 21, 412], true), theirTeam: team([122, 62, 134, 145, 223], false) };
const expected: AlgoResult = {
    match_forecast: {
        lanes: { TOP: { enemy_key: "Darius" }, JUNGLE: { enemy_key: "MonkeyKing" }, MID: { enemy_key: "Syndra" }, ADC: { enemy_key: "Kaisa" }, SUPPORT: { enemy_key: "TahmKench" } },
    },
};
const panel = (session: Session, advice: AlgoResult | null, correction: Correction = {}): Samples[string] => ({
    style: "lanes",
    size: [320, 300],
    show: () => <LanesPanel lineup={lineupOf(session, advice, correction)} correction={correction} correct={() => {}} reset={() => {}} drag={() => {}} fold={() => {}} />,
});

export default {
    "before the first pick": panel({ ...picking, myTeam: team([0, 0, 0, 0, 0], true), theirTeam: team([0, 0, 0, 0, 0], false) }, null),
    "while they pick": panel(picking, null),
    folded: {
        style: "lanes",
        size: [320, 40],
        show: () => <LanesPanel folded lineup={lineupOf(picking, null, {})} correction={{}} correct={() => {}} reset={() => {}} drag={() => {}} fold={() => {}} />,
    },
    "all have picked": panel(whole, expected),
    "corrected, and about to be again": {
        ...panel(whole, expected, { enemyLaneAssignments: { TOP: "62", JUNGLE: "122" } }),
        after: clickOn(".lanes .enemy"),
    },
} satisfies Samples;
