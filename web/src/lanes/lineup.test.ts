import { expect, test } from "vitest";
import { roles } from "../shared/champion_pool";
import { lineupOf, moved } from "./lineup";

const session = {
    myTeam: [
        { cellId: 0, championId: 103, championKey: "Ahri", assignedPosition: "middle" },
        { cellId: 1, championId: 86, championKey: "Garen", assignedPosition: "top" },
        { cellId: 2, championId: 0, assignedPosition: "jungle" },
    ],
    theirTeam: [{ cellId: 5, championId: 122, championKey: "Darius" }, { cellId: 6, championId: 64, championKey: "LeeSin" }],
    localPlayerCellId: 1,
};
const withPicks = { ...session, actions: [[{ type: "pick" }]] };
const advice = { match_forecast: { lanes: { TOP: { my_key: "Ahri", enemy_key: "Darius" }, MID: { enemy_key: "Zed" } } } };

test("the client's word counts first, then the analysis; champions are named as in the session", () => {
    const { myLaneAssignments, enemyLaneAssignments, ownRole } = lineupOf(withPicks, advice, {});
    expect(myLaneAssignments).toEqual({ lanes: { MID: "103", TOP: "86" }, others: [] });
    expect(enemyLaneAssignments).toEqual({ lanes: { TOP: "122", JUNGLE: "64" }, others: [] });
    expect(ownRole).toBe("TOP");
    expect(lineupOf({ ...session, localPlayerCellId: 2 }, null, {}).ownRole).toBe("JUNGLE");
    expect(lineupOf(session, null, {}).myLaneAssignments.lanes).toEqual({ MID: "Ahri", TOP: "Garen" });
});

test("opponents whose lane is plain are placed, and a guess as good as another isn't made", () => {
    const placed = (...keys: string[]) => {
        const { lanes, others } = lineupOf({ theirTeam: keys.map((championKey) => ({ championId: 1, championKey })) }, null, {}).enemyLaneAssignments;
        return [...roles.filter((role) => lanes[role]).map((role) => `${role} ${lanes[role]}`), ...others];
    };
    expect(placed("Syndra", "Nautilus", "Darius", "Caitlyn", "LeeSin")).toEqual(["TOP Darius", "JUNGLE LeeSin", "MID Syndra", "ADC Caitlyn", "SUPPORT Nautilus"]);
    expect(placed("Yasuo", "Vi", "Pantheon")).toEqual(["JUNGLE Vi", "Yasuo", "Pantheon"]);
    expect(placed("Yasuo", "Vi", "Garen")).toEqual(["TOP Garen", "JUNGLE Vi", "MID Yasuo"]);
});

test("whom the player moves changes places with who was there", () => {
    const lineup = (by: object) => lineupOf(withPicks, advice, by);
    const swapped = moved({}, lineup({}).myLaneAssignments, "103", "TOP");
    expect(swapped).toEqual({ TOP: "103", MID: "86" });
    const after = lineup({ myLaneAssignments: swapped }).myLaneAssignments;
    expect(after.lanes).toEqual(swapped);
    expect(moved(swapped, after, "103", "JUNGLE")).toEqual({ MID: "86", JUNGLE: "103" });

    const placed = moved({}, lineup({}).enemyLaneAssignments, "64", "TOP");
    expect(lineup({ enemyLaneAssignments: placed }).enemyLaneAssignments).toEqual({ lanes: { TOP: "64", JUNGLE: "122" }, others: [] });
    expect(lineup({ myLaneAssignments: { TOP: "999" } }).myLaneAssignments.lanes).toEqual({ MID: "103", TOP: "86" });
});
